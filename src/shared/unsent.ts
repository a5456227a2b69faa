/** What waits to be sent to an agent, in parts that only pages understand. */
export interface Unsent {
  /** In the message box. */
  boxed: unknown[];
  /** It left the box, and the agent hasn't got it yet. */
  leaving: unknown[];
}
