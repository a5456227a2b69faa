// What other views offer to an agent's message box, and how they hear what waits in it. All of it goes through the window.

import { listen } from "./together";

/** Heard by the agent's message box. */
export const CONTEXT_EVENT = "qm-context";
export const CONTEXT_CHANGED = "qm-context-changed";
export const CONTEXT_REMOVE = "qm-context-remove";
export const CONTEXT_ASK = "qm-context-ask";
/** Asks the views that show a selection to attach it; the first that does marks it handled. */
export const ADD_SELECTION_EVENT = "qm-add-selection";

export interface ContextChip {
  agentId: string;
  /** Goes into the message as it stands. */
  text: string;
  /** What the chip reads. */
  label?: string;
  /** Where it comes from: "Code", "Diagram". */
  source?: string;
  /** The sender's way back to it; the box only hands it on. */
  jump?: unknown;
  /** The device view in which a page's element was picked. */
  view?: { label: string; w: number; h: number };
  /** A picture of it. */
  file?: File | null;
  /** The box that takes it sets this, so that no second one does. */
  handled?: boolean;
}

/** A chip as the box reports it. */
export interface HeldChip {
  id: string;
  label: string;
  source: string;
  jump?: unknown;
}

export interface HeldChips {
  agentId: string;
  chips: HeldChip[];
}

/** Offers something to an agent's message box; whether one took it. */
export function offerContext(chip: ContextChip): boolean {
  const detail: ContextChip = { ...chip, handled: false };
  window.dispatchEvent(new CustomEvent(CONTEXT_EVENT, { detail }));
  return detail.handled === true;
}

/** Attaches selected words, quoted, under a line that says where they are from. */
export function attachSelection(agentId: string, from: string, words: string, label: string): void {
  const lines = words.split("\n").map((line) => `> ${line}`.trimEnd());
  offerContext({ agentId, text: [`From ${from}:`, ...lines].join("\n"), label });
}

export interface AddSelection {
  handled: boolean;
}

/** Hears the add-the-selection key; `take` attaches what the view has selected and says whether it had anything. */
export function onAddSelection(take: () => boolean): () => void {
  const listener = (event: Event) => {
    const detail = (event as CustomEvent<AddSelection>).detail;
    if (!detail.handled && take()) detail.handled = true;
  };
  return listen(window, ADD_SELECTION_EVENT, listener);
}
