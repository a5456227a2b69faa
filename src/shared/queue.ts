import type { QueueItem } from "./chat";

const equal = (one: string, other: string) => one === other;

/** Follows an agent program's own queue by one of its changes; gives what left it to become a turn. */
export function changeQueue(queue: string[], { op, text }: QueueItem, isSame = equal): string[] {
  if (op === "dequeue") return queue.splice(0, 1);
  if (op === "enqueue") queue.push(text);
  else if (op === "popAll") queue.length = 0;
  else {
    const at = queue.findIndex((one) => isSame(one, text));
    if (at >= 0) queue.splice(at, 1);
  }
  return [];
}
