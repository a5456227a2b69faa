// What the person wrote to agents and didn't send yet. Every window has message boxes of its own; what stood in those of a
// window that is gone goes to the next one that asks.
import { isRecord } from "../../shared/clean";
import type { Unsent } from "../../shared/unsent";
import { unspaced } from "../../shared/words";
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
  Array.isArray(value.leaving) &&
  value.leaving.every((one) => isRecord(one) && typeof one.text === "string" && typeof one.at === "number");

const entriesIn = (stored: unknown): Entry[] => (Array.isArray(stored) ? stored.filter(isEntry) : []);

interface UnsentDeps {
  file: string;
  isOpen(window: string): boolean;
  /** Whether the agent got a message that was on its way when the app ended. */
  arrived(agent: string, text: string, at: number): Promise<boolean>;
}

export type UnsentStore = ReturnType<typeof createUnsent>;

export function createUnsent({ file, isOpen, arrived }: UnsentDeps) {
  let entries = readClean(file, entriesIn);
  const ready = bringBack();

  function set(next: Entry[]): void {
    if (next.length === 0 && entries.length === 0) return;
    writeJson(file, next, PRIVATE);
    entries = next;
  }

  /** What was on its way before this start is brought to its agent by nobody any more. */
  async function bringBack(): Promise<void> {
    for (const entry of entries) {
      const lost: unknown[] = [];
      for (const { parts, text, at } of entry.leaving) {
        if (!(await arrived(entry.agent, text, at).catch(() => false))) lost.push(parts);
      }
      entry.boxed = [...lost, ...entry.boxed];
      entry.leaving = [];
    }
  }

  return {
    keep(window: string, agent: string, { boxed, leaving }: Unsent): void {
      const others = entries.filter((entry) => entry.agent !== agent || entry.window !== window);
      set(boxed.length || leaving.length ? [...others, { agent, window, boxed, leaving }] : others);
    },
    /** Gives a window that begins what it had before, and what windows had that are gone. */
    async take(window: string): Promise<{ agent: string; boxed: unknown[] }[]> {
      await ready;
      const isTheirs = (entry: Entry) => entry.window === window || !isOpen(entry.window);
      const theirs = entries.filter(isTheirs);
      set([...entries.filter((entry) => !isTheirs(entry)), ...theirs.map((entry) => ({ ...entry, window }))]);
      return theirs.map(({ agent, boxed }) => ({ agent, boxed }));
    },
    /** Whether that message stands in a box, maybe among other words. */
    async holds(agent: string, text: string): Promise<boolean> {
      await ready;
      const boxed = entries.flatMap((entry) => (entry.agent === agent ? entry.boxed : []));
      return boxed.some(
        (parts) => isRecord(parts) && typeof parts.text === "string" && unspaced(parts.text).includes(unspaced(text)),
      );
    },
    forget: (agent: string): void => set(entries.filter((entry) => entry.agent !== agent)),
  };
}
