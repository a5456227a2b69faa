// What an agent's conversation tells of a message.

import type { ChatItem } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { unspaced } from "../../../shared/words";

/** How much earlier than its Enter a message may be stamped. */
const CLOCK_MS = 1_000;

/** Whether a conversation has that message, said at that time or later. */
export function conversationHas(items: readonly ChatItem[], message: string, at: number): boolean {
  const words = (text: string) => unspaced(unwrapPasted(text));
  const messageWords = words(message);
  const isMessage = (item: ChatItem) => {
    if (item.kind === "shell") return words(`!${item.command}`) === messageWords;
    if (item.kind === "command") return words(`${item.name}${item.args}`) === messageWords;
    // An answer may well hold a short one, too.
    if (item.kind === "assistant" || !("text" in item)) return false;
    // The queue keeps shell commands without their mark.
    return (
      words(item.text).includes(messageWords) || (item.kind === "queue" && `!${words(item.text)}` === messageWords)
    );
  };
  return items.some((item) => item.at >= at - CLOCK_MS && isMessage(item));
}

/** What was said since the last answer. What a stop took back stays in there; of any other it has a note. */
export function unansweredMessages(items: readonly ChatItem[]): string[] {
  const endsWait = (item: ChatItem) =>
    item.kind === "assistant" || item.kind === "tool" || (item.kind === "note" && item.event === "interrupted");
  const answer = items.findLastIndex(endsWait);
  return items.slice(answer + 1).flatMap((item) => (item.kind === "user" ? unspaced(item.text) : []));
}

/** A conversation names what was said when it is queued, there without the mark of a shell command, and again when it begins. */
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
