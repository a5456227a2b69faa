import type { MailMessage } from "../../shared/agents";

/** What one agent said to one or to all others. */
export interface Trace extends Pick<MailMessage, "id" | "fromId" | "at" | "text"> {
  broadcast: boolean;
  /** A message for each who was told. */
  copies: MailMessage[];
}

/** The copies of a broadcast are one trace, which stands where the first of them stood. */
export function tracesOf(messages: readonly MailMessage[]): Trace[] {
  const traces = new Map<string, Trace>();
  for (const message of messages) {
    const { broadcast, fromId, at, text } = message;
    const id = broadcast ?? message.id;
    const known = traces.get(id);
    if (known) known.copies.push(message);
    else traces.set(id, { id, fromId, at, text, broadcast: broadcast !== undefined, copies: [message] });
  }
  return [...traces.values()];
}

/** It never reached the agent that it was for. */
export const isLost = ({ status }: MailMessage): boolean =>
  status === "dropped" || status === "asleep" || status === "limit";

/** Why a message isn't there yet, or never will be. */
export function reasonOf({ reason, status }: MailMessage): string {
  if (reason) return reason;
  if (status === "dropped") return "it was closed before it could read this";
  return status === "queued" ? "busy: gets it when its turn ends" : "";
}
