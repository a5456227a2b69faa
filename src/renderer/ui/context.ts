// What other views offer to an agent's message box, and how they hear what waits in it. All of it goes through the window.

export const CONTEXT_EVENT = "qm-context";
export const CONTEXT_CHANGED = "qm-context-changed";
export const CONTEXT_REMOVE = "qm-context-remove";
export const CONTEXT_ASK = "qm-context-ask";

export interface ContextChip {
  agentId: string;
  /** Goes into the message as it stands. */
  text: string;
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
  handled: boolean;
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
export function offerContext(chip: Omit<ContextChip, "handled">): boolean {
  const detail: ContextChip = { ...chip, handled: false };
  window.dispatchEvent(new CustomEvent(CONTEXT_EVENT, { detail }));
  return detail.handled;
}
