// Text that a view attaches to an agent's message.

/** Heard by the agent's message box. */
export const CONTEXT_EVENT = "qm-context";
/** Asks the views that show a selection to attach it; the first that does marks it handled. */
export const ADD_SELECTION_EVENT = "qm-add-selection";

export interface ContextDetail {
  agentId: string;
  text: string;
  /** What the chip reads. */
  label: string;
  file: string | null;
}

export interface AddSelection {
  handled: boolean;
}

/** Attaches selected words, quoted, under a line that says where they are from. */
export function attachSelection(agentId: string, from: string, words: string, label: string): void {
  const lines = words.split("\n").map((line) => `> ${line}`.trimEnd());
  const detail: ContextDetail = { agentId, text: [`From ${from}:`, ...lines].join("\n"), label, file: null };
  window.dispatchEvent(new CustomEvent(CONTEXT_EVENT, { detail }));
}

/** Hears the add-the-selection key; `take` attaches what the view has selected and says whether it had anything. */
export function onAddSelection(take: () => boolean): () => void {
  const listener = (event: Event) => {
    const detail = (event as CustomEvent<AddSelection>).detail;
    if (!detail.handled && take()) detail.handled = true;
  };
  window.addEventListener(ADD_SELECTION_EVENT, listener);
  return () => window.removeEventListener(ADD_SELECTION_EVENT, listener);
}
