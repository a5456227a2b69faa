// The messages that a stop or a rewind took out of a conversation, as long as its file still ends with them.
import { type ChatItem, goesAlong } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { unspaced } from "../../../shared/words";
import { onTheClock } from "../../base/clock";
import type { LastStop } from "./said";

const words = (text: string) => unspaced(unwrapPasted(text));

/** The id of the first such message; nothing when the conversation went on since. */
export function firstStoppedMessage(items: readonly ChatItem[], stop: LastStop | undefined): string | undefined {
  if (!stop) return undefined;
  const { texts, item: rewoundTo, at } = stop;
  const stoppedWords = new Set(texts.map(words));
  const spoken = items.filter((item) => item.kind !== "queue" && !goesAlong(item));
  const last = spoken.findLastIndex((item) => item.kind !== "user" || !stoppedWords.has(words(item.text)));
  const from = rewoundTo ? spoken.findIndex(({ id }) => id === rewoundTo) : last + 1;
  const stopped = from < 0 ? [] : spoken.slice(from);
  return stopped.every((item) => item.at <= onTheClock(at)) ? stopped[0]?.id : undefined;
}
