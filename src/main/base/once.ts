// One run for all who ask the same slow question at the same time.
import { steadyNow } from "./clock";

export interface Shared<T> {
  /**
   * The key's answer while it is being made or still fresh, else `make`'s. A failure is shared only while it ran.
   * `withinMs` is for who needs a fresher one than others do.
   */
  get(key: string, make: () => Promise<T> | T, withinMs?: number): Promise<T>;
  /** What was asked before is not shared with anyone who asks from now on. */
  clear(): void;
}

/** Remembers answers by key for `ttlMs` after they came; 0 shares only a run under way. */
export function shared<T>(ttlMs: number, now: () => number = steadyNow): Shared<T> {
  interface Entry {
    answer: Promise<T>;
    endedAt?: number;
  }
  const entries = new Map<string, Entry>();
  return {
    get(key, make, withinMs = ttlMs) {
      const known = entries.get(key);
      if (known && (known.endedAt === undefined || now() - known.endedAt < withinMs)) return known.answer;
      const entry: Entry = { answer: (async () => make())() };
      entries.set(key, entry);
      // Each run ends its own entry, so that one from before a `clear` can't touch what followed it.
      entry.answer.then(
        () => {
          entry.endedAt = now();
        },
        () => {
          if (entries.get(key) === entry) entries.delete(key);
        },
      );
      return entry.answer;
    },
    clear: () => entries.clear(),
  };
}

interface SingleFlight<T> {
  (): Promise<T>;
  running(): boolean;
}

/** Everyone who asks while a run is under way gets that run's answer. */
export function singleFlight<T>(run: () => Promise<T>): SingleFlight<T> {
  let current: Promise<T> | undefined;
  const ask = () => {
    if (current) return current;
    const mine = (async () => run())().finally(() => {
      current = undefined;
    });
    current = mine;
    return mine;
  };
  return Object.assign(ask, { running: () => current !== undefined });
}
