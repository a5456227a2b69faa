export const RUN_EVENT = "qm-run-in-terminal";

/** Types a command into the project's terminal and presses Enter. */
export function runInTerminal(text: string): void {
  window.dispatchEvent(new CustomEvent(RUN_EVENT, { detail: { text } }));
}
