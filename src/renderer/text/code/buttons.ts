// The buttons on code and quotes in a drawn reply, which is plain HTML.
import { showUnseen } from "../../../shared/unseen";
import { copyIconMarkup, runIconMarkup, tickIconMarkup } from "../../ui/icons";
import { runInTerminal } from "../../ui/runInTerminal";
import { toast } from "../../ui/toasts";
import { runnable } from "./runnable";

const SAID_MS = 1200;

function button(className: string, name: string, content: string, onClick: (made: HTMLButtonElement) => void) {
  const made = document.createElement("button");
  made.type = "button";
  made.className = className;
  made.setAttribute("aria-label", name);
  made.title = name;
  made.innerHTML = content;
  made.addEventListener("click", () => onClick(made));
  return made;
}

/** Puts a text on the clipboard and says so for a moment. */
function copy(text: string, made: HTMLButtonElement, before: string, after: string): void {
  const show = (done: boolean) => {
    made.innerHTML = done ? after : before;
    made.classList.toggle("copied", done);
  };
  navigator.clipboard.writeText(text).then(() => {
    show(true);
    setTimeout(() => show(false), SAID_MS);
  }, toast);
}

/** The fence language of a block's code, or empty. */
export const fenceOf = (code: Element | null): string =>
  /(?:^|\s)language-([\w+-]+)/.exec(code?.className ?? "")?.[1] ?? "";

/** Adds Copy to a code block, and Run when it is a command. The code keeps its text as it is shown before colouring. */
export function codeButtons(block: HTMLElement): void {
  const code = block.querySelector("code");
  const text = code?.textContent ?? block.textContent ?? "";
  if (code) {
    code.dataset.raw = showUnseen(text);
    if (code.dataset.raw !== text) code.textContent = code.dataset.raw;
  }
  const actions = document.createElement("div");
  actions.className = "code-actions";
  const command = runnable(fenceOf(code), text);
  if (command) {
    const run = button("lifts brightens", "Run in terminal", runIconMarkup(), () => runInTerminal(command));
    run.title = "Run in terminal: types this into a terminal in the project folder and presses Enter";
    actions.append(run);
  }
  actions.append(button("small-btn", "Copy", "Copy", (made) => copy(text, made, "Copy", "Copied")));
  block.append(actions);
}

export function quoteButton(quote: HTMLElement): void {
  const parts = [...quote.children] as HTMLElement[];
  // As it is seen: its breaks are the text's.
  const words = () =>
    parts
      // biome-ignore lint/performance/useDomNodeTextContent: only it has the line breaks
      .map((part) => part.innerText.trim())
      .join("\n\n")
      .trim();
  const two = copyIconMarkup();
  quote.append(button("lifts brightens quote-copy", "Copy", two, (made) => copy(words(), made, two, tickIconMarkup())));
}
