// What the person took out of a conversation by a stop or a rewind, as far as its file still ends with that.
import { type ChatItem, goesAlong } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { unspaced } from "../../../shared/words";
import { onTheClock } from "../../base/clock";
import type { WentBack } from "./said";

const words = (text: string) => unspaced(unwrapPasted(text));

/** The first message of what was taken out; nothing when something else was said since. */
export function takenOut(items: readonly ChatItem[], wentBack: WentBack | undefined): string | undefined {
  if (!wentBack) return undefined;
  const { texts, item: to, at } = wentBack;
  const known = new Set(texts.map(words));
  const talk = items.filter((item) => item.kind !== "queue" && !goesAlong(item));
  const last = talk.findLastIndex((item) => item.kind !== "user" || !known.has(words(item.text)));
  const from = to ? talk.findIndex(({ id }) => id === to) : last + 1;
  const left = from < 0 ? [] : talk.slice(from);
  return left.every((item) => item.at <= onTheClock(at)) ? left[0]?.id : undefined;
}
