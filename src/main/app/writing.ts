// What the person is writing and saved nowhere yet. The page's own storage is written late: a browser that is killed takes
// the last seconds of it along.
import type { Handlers } from "../../bridge/table";
import { entriesOf, isRecord } from "../../shared/clean";
import { readClean, writeJson } from "../base/files";
import { quietly } from "../base/saving";

type Texts = Record<string, object>;

const PRIVATE = 0o600;

const textsIn = (stored: unknown) =>
  Object.fromEntries(entriesOf(stored).filter((entry): entry is [string, Texts] => isRecord(entry[1])));

export function writingRequests(file: string, isOpen: (window: string) => boolean): Handlers {
  /** By window: two may write in the same place. */
  const all = readClean(file, textsIn);
  const of = (window: string) => (all[window] ??= {});
  const save = () => writeJson(file, all, PRIVATE);
  return {
    "writing:take"({ id }) {
      const own = of(id);
      for (const [window, left] of Object.entries(all)) {
        if (window === id || isOpen(window)) continue;
        for (const key of Object.keys(left)) {
          // Where this window writes, too, the other's text waits for the next one.
          if (key in own) continue;
          own[key] = left[key]!;
          delete left[key];
        }
      }
      return Object.entries(own);
    },
    "writing:keep"({ id }, key, value) {
      if (value) of(id)[key] = value;
      else delete of(id)[key];
      quietly(save);
    },
  };
}
