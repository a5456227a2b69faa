import DOMPurify from "dompurify";
import { inTurn } from "../../../shared/inTurn";
import { loadWidget } from "../editor/load";

/** Longer code stays plain: the colours would cost more than they tell. */
const LONGEST = 60_000;

const next = inTurn();

/** One piece after the other, and the window takes keys and draws in between. */
function whenFree(colour: () => Promise<void>): Promise<void> {
  const done = next(colour);
  void next(() => new Promise((resolve) => setTimeout(resolve)));
  return done;
}

/**
 * Colours a piece of code as the editor would. `language` is a file extension, a name or empty; an unknown one leaves the
 * text plain, and so does any failure.
 */
export async function colourCode(element: Element, text: string, language: string): Promise<void> {
  if (!language || text.length > LONGEST) return;
  const { monaco, languageFor } = await loadWidget();
  const known = languageFor(`x.${language}`);
  const id = known === "plaintext" ? language.toLowerCase() : known;
  await whenFree(async () => {
    if (!element.isConnected) return;
    const html = await monaco.editor.colorize(text, id, { tabSize: 2 });
    if (!element.isConnected) return;
    element.innerHTML = DOMPurify.sanitize(html)
      .replace(/(?:<br>)+$/, "")
      // Line breaks and blanks as in the text itself, for whoever reads, searches or copies it.
      .replaceAll("<br>", "\n")
      .replaceAll("&nbsp;", " ");
  });
}
