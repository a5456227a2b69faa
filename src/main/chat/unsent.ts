// What the person wrote to agents and didn't send yet. Every window has message boxes of its own; what stood in those of a
// window that is gone goes to the next one that asks.
import { isRecord } from "../../shared/clean";
import type { Unsent } from "../../shared/unsent";
import { readClean, writeJson } from "../base/files";

interface Entry extends Unsent {
  agent: string;
  window: string;
}

const PRIVATE = 0o600;

const isEntry = (value: unknown): value is Entry =>
  isRecord(value) &&
  typeof value.agent === "string" &&
  typeof value.window === "string" &&
  Array.isArray(value.boxed) &&
  Array.isArray(value.leaving);

const entriesIn = (stored: unknown): Entry[] => (Array.isArray(stored) ? stored.filter(isEntry) : []);

export type UnsentStore = ReturnType<typeof createUnsent>;

export function createUnsent(file: string, isOpen: (window: string) => boolean) {
  let entries = readClean(file, entriesIn);
  /** From before this start: nobody brings their messages to the agents any more. */
  const old = new Set(entries);

  function set(next: Entry[]): void {
    if (next.length === 0 && entries.length === 0) return;
    writeJson(file, next, PRIVATE);
    entries = next;
  }

  return {
    keep(window: string, agent: string, { boxed, leaving }: Unsent): void {
      const others = entries.filter((entry) => entry.agent !== agent || entry.window !== window);
      set(boxed.length || leaving.length ? [...others, { agent, window, boxed, leaving }] : others);
    },
    /** Gives a window that begins what it had before, and what windows had that are gone. */
    take(window: string): { agent: string; boxed: unknown[] }[] {
      const isTheirs = (entry: Entry) => entry.window === window || !isOpen(entry.window);
      const theirs = entries.filter(isTheirs).map((entry) => ({
        ...{ agent: entry.agent, window, leaving: [] },
        boxed: old.has(entry) ? [...entry.leaving, ...entry.boxed] : entry.boxed,
      }));
      set([...entries.filter((entry) => !isTheirs(entry)), ...theirs]);
      return theirs.map(({ agent, boxed }) => ({ agent, boxed }));
    },
    forget: (agent: string): void => set(entries.filter((entry) => entry.agent !== agent)),
  };
}
