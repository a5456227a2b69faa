import { readFileSync } from "node:fs";
import { writeWhole } from "../../base/files";

/** How old the list may be for its agents to be started again: a restart, not a new day. */
export const RESTART_MS = 20_000;

/** The ids in the list of running agents, when it is young enough; read once, before the start takes its time. */
export function recentlyRunning(file: string, now: number, maxAgeMs: number): string[] {
  try {
    const { at, ids } = JSON.parse(readFileSync(file, "utf8"));
    if (typeof at !== "number" || now - at > maxAgeMs || !Array.isArray(ids)) return [];
    return ids.filter((id) => typeof id === "string");
  } catch {
    return [];
  }
}

export function writeRunning(file: string, ids: readonly string[], now: number): void {
  try {
    writeWhole(file, JSON.stringify({ at: now, ids }));
  } catch {
    // The next beat is two seconds away.
  }
}
