import { readFileSync } from "node:fs";
import { writeWhole } from "../../base/files";
import { noteSaving } from "../../base/saving";

/** How old the list may be for its agents to be started again: a restart, not a new day. */
export const RESTART_MS = 20_000;

/** Whose programs ran when the app was last seen running. */
export interface LastRun {
  at: number;
  ids: string[];
}

/** Read once, before the start takes its time. */
export function readLastRun(file: string): LastRun {
  try {
    const { at, ids } = JSON.parse(readFileSync(file, "utf8"));
    if (typeof at === "number" && Array.isArray(ids)) return { at, ids: ids.filter((id) => typeof id === "string") };
  } catch {
    // As at the very first start.
  }
  return { at: 0, ids: [] };
}

/** The agents whose programs ran until a moment ago. */
export const recentlyRunning = ({ at, ids }: LastRun, now: number, maxAgeMs: number): string[] =>
  now - at <= maxAgeMs ? ids : [];

export function writeRunning(file: string, ids: readonly string[], now: number): void {
  try {
    writeWhole(file, JSON.stringify({ at: now, ids }));
    noteSaving();
  } catch (error) {
    // The next beat is two seconds away.
    noteSaving(error);
  }
}

/** How many programs start side by side: with forty the window would have to wait for all. */
const AT_ONCE = 4;

/** Starts the agents' programs, a few at a time. Each agent stays in `due` until its program runs. */
export async function wakeInTurns(due: Set<string>, wake: (id: string) => Promise<void>): Promise<void> {
  const waiting = [...due];
  const startNext = async (): Promise<void> => {
    const id = waiting.shift();
    if (id === undefined) return;
    await wake(id);
    due.delete(id);
    await startNext();
  };
  await Promise.all(Array.from({ length: AT_ONCE }, startNext));
}
