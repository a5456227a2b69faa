// What the person is writing and saved nowhere yet. The page's own storage is written late: a browser that is killed takes
// the last seconds of it along.
import type { Handlers } from "../../bridge/table";
import { isRecord } from "../../shared/clean";
import { readClean, writeJson } from "../base/files";
import { quietly } from "../base/saving";

interface Kept {
  value: object;
  /** Whose it is, until that is gone. */
  window: string;
}
const isKept = (one: unknown): one is Kept => isRecord(one) && isRecord(one.value) && typeof one.window === "string";

const PRIVATE = 0o600;

export function writingRequests(file: string, isOpen: (window: string) => boolean): Handlers {
  const all = new Map(
    readClean(file, (stored) => Object.entries(isRecord(stored) ? stored : {}).filter((entry) => isKept(entry[1]))),
  ) as Map<string, Kept>;
  const save = () => writeJson(file, Object.fromEntries(all), PRIVATE);
  return {
    "writing:take"({ id }) {
      for (const kept of all.values()) if (!isOpen(kept.window)) kept.window = id;
      return [...all].flatMap(([key, { value, window }]) => (window === id ? [[key, value]] : []));
    },
    "writing:keep"({ id }, key, value) {
      if (value) all.set(key, { value, window: id });
      else all.delete(key);
      quietly(save);
    },
  };
}
