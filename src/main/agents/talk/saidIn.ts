// What an agent's conversation tells of a message.

import type { ChatItem } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { unspaced } from "../../../shared/words";

/** How much earlier than its Enter a message may be stamped. */
const CLOCK_MS = 1_000;

/** Whether a conversation has that message, said at that time or later. */
export function isIn(items: readonly ChatItem[], message: string, at: number): boolean {
  const words = (text: string) => unspaced(unwrapPasted(text));
  const its = words(message);
  const isSaid = (item: ChatItem) => {
    if (item.kind === "shell") return words(`!${item.command}`) === its;
    if (item.kind === "command") return words(`${item.name}${item.args}`) === its;
    // An answer may well hold a short one, too.
    if (item.kind === "assistant" || !("text" in item)) return false;
    // The queue keeps shell commands without their mark.
    return words(item.text).includes(its) || (item.kind === "queue" && `!${words(item.text)}` === its);
  };
  return items.some((item) => item.at >= at - CLOCK_MS && isSaid(item));
}

/** What was said since the last answer. What a stop took back stays in there; of any other it has a note. */
export function unanswered(items: readonly ChatItem[]): string[] {
  const isOver = (item: ChatItem) =>
    item.kind === "assistant" || item.kind === "tool" || (item.kind === "note" && item.event === "interrupted");
  const answer = items.findLastIndex(isOver);
  return items.slice(answer + 1).flatMap((item) => (item.kind === "user" ? unspaced(item.text) : []));
}

/** A conversation names what was said when it is queued, there without the mark of a shell command, and again when it begins. */
export function hasBegun(items: readonly ChatItem[], said: string): boolean {
  const its = unspaced(said);
  const last = items.findLast((item) => {
    if (item.kind === "shell") return unspaced(`!${item.command}`) === its;
    if (item.kind !== "user" && item.kind !== "queue") return false;
    const words = unspaced(unwrapPasted(item.text));
    return words === its || (item.kind === "queue" && `!${words}` === its);
  });
  return last !== undefined && last.kind !== "queue";
}
