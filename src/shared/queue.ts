import type { QueueItem } from "./chat";
import { asMessage, partsOf, signed } from "./pasted";

/** What an agent is told whose turn was cut off, to go on with it. */
export const GO_ON = "continue";

/** For the program itself, or a shell. A message that begins with a path is for the agent. */
export const isCommand = (text: string): boolean => /^(?:!|\/[\w:.-]+(?:\s|$))/.test(text);

/** Several as one text: a command would take what stands behind it for its own words, or have it run as well. */
export function together(texts: readonly string[]): string {
  const inOrder = [...texts.filter((text) => !isCommand(text)), ...texts.filter(isCommand)];
  return asMessage(partsOf(inOrder.map(signed).join("\n")));
}

/** Further apart two lines never change places: then the clock was set. */
const SWAPPED_MS = 10_000;

/** A program that is still starting may write down what happened to its queue in another order. */
export function asHappened<T extends { at: number }>(changes: readonly T[]): T[] {
  const ordered: T[] = [];
  for (const change of changes) {
    const before = ordered.findLastIndex(({ at }) => !(at > change.at && at - change.at < SWAPPED_MS));
    ordered.splice(before + 1, 0, change);
  }
  return ordered;
}

const equal = (one: string, other: string) => one === other;

/** Follows an agent program's own queue by one of its changes; gives what left it to become a turn. */
export function changeQueue(queue: string[], { op, text }: QueueItem, isSame = equal): string[] {
  if (op === "dequeue") return queue.splice(0, 1);
  if (op === "enqueue") queue.push(text);
  // A line for each: shell commands stay when messages are taken back.
  else if (op === "popAll" && !text && !queue.includes("")) queue.length = 0;
  else {
    const known = queue.findIndex((one) => isSame(one, text));
    // It may have been queued without its words.
    const at = known < 0 ? queue.indexOf("") : known;
    if (at >= 0) queue.splice(at, 1);
  }
  return [];
}
