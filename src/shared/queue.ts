import type { QueueItem } from "./chat";
import { asMessage, partsOf, signed } from "./pasted";

/** Tells an agent to go on with a turn that was cut off. */
export const GO_ON = "continue";

/** Whether a text is for the program itself, or for a shell. A message that begins with a path is for the agent. */
export const isCommand = (text: string): boolean => /^(?:!|\/[\w:.-]+(?:\s|$))/.test(text);

/** The one command that takes a program long: its end may cut that off. */
export const isCompaction = (text: string): boolean => /^\/compact(?:\s|$)/.test(text);

/** Whether it begins a new conversation; the program has three names for that. */
export const isClear = (text: string): boolean => /^\/(?:clear|reset|new)\s*$/i.test(text);

/** Parts a "/clear" from what stands below it: the program would take that for the command's own words, and drop it. */
export function partClear(text: string): string[] {
  const [, first = "", below] = /^(\S+)\s*\n\s*(.+)/s.exec(text) ?? [];
  return isClear(first) && below ? [first, below] : [text];
}

/**
 * Joins messages to one text, with the commands last: a command takes the text behind it for its own words. Only what was
 * said behind a "/clear" stays there: it is meant for the new conversation.
 */
export function together(texts: readonly string[]): string {
  const inOrder: string[] = [];
  const commands: string[] = [];
  for (const text of texts.flatMap(partClear)) {
    if (!isClear(text)) (isCommand(text) ? commands : inOrder).push(text);
    // At the very beginning stands no other command.
    else inOrder.push(...(inOrder.length ? commands.splice(0) : []), text);
  }
  return asMessage(partsOf([...inOrder, ...commands].map(signed).join("\n")));
}

/** Lines that are further apart in time didn't change places: the clock was set. */
const SWAPPED_MS = 10_000;

/** Puts changes of a program's queue in order: a program that is still starting may write them in another one. */
export function asHappened<T extends { at: number }>(changes: readonly T[]): T[] {
  const ordered: T[] = [];
  for (const change of changes) {
    const before = ordered.findLastIndex(({ at }) => !(at > change.at && at - change.at < SWAPPED_MS));
    ordered.splice(before + 1, 0, change);
  }
  return ordered;
}

const equal = (one: string, other: string) => one === other;

/** Makes one change to the copy of a program's queue; gives the messages that left it to become a turn. */
export function changeQueue(queue: string[], { op, text }: QueueItem, isSame = equal): string[] {
  if (op === "dequeue") return queue.splice(0, 1);
  if (op === "enqueue") queue.push(text);
  // Messages that are taken back have a line each: shell commands stay in the queue.
  else if (op === "popAll" && !text && !queue.includes("")) queue.length = 0;
  else {
    const known = queue.findIndex((one) => isSame(one, text));
    // The message may have been queued without its words.
    const at = known < 0 ? queue.indexOf("") : known;
    if (at >= 0) queue.splice(at, 1);
  }
  return [];
}
