import DOMPurify from "dompurify";
import { inTurn } from "../../../shared/inTurn";
import { pause } from "../../ui/pause";
import { loadWidget } from "../editor/load";

/** Longer code stays plain: the colours would cost more than they tell. */
const LONGEST = 60_000;
/** From this length on, code is coloured, cleaned and shown in a turn each. */
const LONG = 4_000;

const next = inTurn();

/** One piece after the other, and the window takes keys and draws in between. */
function whenFree(colour: () => Promise<void>): Promise<void> {
  const done = next(colour);
  void next(pause);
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
  const between = async () => void (text.length >= LONG && (await pause()));
  await whenFree(async () => {
    if (!element.isConnected) return;
    const html = await monaco.editor.colorize(text, id, { tabSize: 2 });
    await between();
    const coloured = DOMPurify.sanitize(html)
      .replace(/(?:<br>)+$/, "")
      // Line breaks and blanks as in the text itself, for whoever reads, searches or copies it.
      .replaceAll("<br>", "\n")
      .replaceAll("&nbsp;", " ");
    await between();
    if (element.isConnected) element.innerHTML = coloured;
  });
}
