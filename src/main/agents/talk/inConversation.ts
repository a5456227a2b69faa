// Looks for messages in an agent's conversation.

import type { ChatItem } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { unspaced } from "../../../shared/words";

/** The conversation may stamp a message that much earlier than its Enter. */
export const CLOCK_MS = 1_000;

/** Whether the conversation has that message, said at that time or later. */
export function conversationHas(items: readonly ChatItem[], message: string, at: number): boolean {
  const words = (text: string) => unspaced(unwrapPasted(text));
  const messageWords = words(message);
  const isMessage = (item: ChatItem) => {
    if (item.kind === "shell") return words(`!${item.command}`) === messageWords;
    if (item.kind === "command") return words(`${item.name}${item.args}`) === messageWords;
    // The model's answer may repeat a short message.
    if (item.kind === "assistant" || !("text" in item)) return false;
    // The queue keeps shell commands without "!".
    return (
      words(item.text).includes(messageWords) || (item.kind === "queue" && `!${words(item.text)}` === messageWords)
    );
  };
  return items.some((item) => item.at >= at - CLOCK_MS && isMessage(item));
}

/** The messages since the last answer, or since a stop that gave none back: only such a stop leaves a note. */
export function unansweredMessages(items: readonly ChatItem[]): string[] {
  const endsWait = (item: ChatItem) =>
    item.kind === "assistant" || item.kind === "tool" || (item.kind === "note" && item.event === "interrupted");
  const answer = items.findLastIndex(endsWait);
  return items.slice(answer + 1).flatMap((item) => (item.kind === "user" ? unspaced(item.text) : []));
}

/** The conversation names a message when it is queued, and again when its turn begins. */
export function hasBegunTurn(items: readonly ChatItem[], message: string): boolean {
  const messageWords = unspaced(message);
  const last = items.findLast((item) => {
    if (item.kind === "shell") return unspaced(`!${item.command}`) === messageWords;
    if (item.kind !== "user" && item.kind !== "queue") return false;
    const words = unspaced(unwrapPasted(item.text));
    return words === messageWords || (item.kind === "queue" && `!${words}` === messageWords);
  });
  return last !== undefined && last.kind !== "queue";
}
