import type { PrefillReason } from "./events";

/** Words on their way back into an agent's message box: stopped, refused, or taken out of its queue. */
export interface ComingBack {
  id: string;
  text: string;
  reason: PrefillReason | "queue";
}

/** What waits to be sent to an agent. Its parts only pages understand, apart from `text`: the message that they make. */
export interface Unsent {
  /** In the message box. */
  boxed: unknown[];
  /** It left the box, and may not have reached the agent yet. */
  leaving: { parts: unknown; text: string; at: number }[];
}
