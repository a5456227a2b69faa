// What the person is writing and saved nowhere yet. The page's own storage is written late: a browser that is killed takes
// the last seconds of it along.
import type { Handlers } from "../../bridge/table";
import { entriesOf } from "../../shared/clean";
import { readClean, writeJson } from "../base/files";
import { quietly } from "../base/saving";

/** A value, and the window whose it is until that is gone. */
type Kept = [value: object, window: string];

const PRIVATE = 0o600;

export function writingRequests(file: string, isOpen: (window: string) => boolean): Handlers {
  const all = new Map(readClean(file, entriesOf) as [string, Kept][]);
  const save = () => writeJson(file, Object.fromEntries(all), PRIVATE);
  return {
    "writing:take": ({ id }) =>
      [...all].flatMap(([key, [value, window]]) => {
        if (window !== id && isOpen(window)) return [];
        all.set(key, [value, id]);
        return [[key, value]];
      }),
    "writing:keep"({ id }, key, value) {
      if (value) all.set(key, [value, id]);
      else all.delete(key);
      quietly(save);
    },
  };
}
