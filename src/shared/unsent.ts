/** What waits to be sent to an agent. Its parts only pages understand, apart from `text`: the message that they make. */
export interface Unsent {
  /** In the message box. */
  boxed: unknown[];
  /** It left the box, and may not have reached the agent yet. */
  leaving: { parts: unknown; text: string; at: number }[];
}
