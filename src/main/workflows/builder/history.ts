// What the person saved through the workflow builder, a file for each workflow, so that the builder and the person can
// read why it is as it is.
import { createHash } from "node:crypto";
import { join } from "node:path";
import { isRecord } from "../../../shared/clean";
import type { Scope } from "../../../shared/workflows/definition";
import type { HistoryEntry } from "../../../shared/workflows/drafts";
import { readClean, writeWhole } from "../../base/files";

const KEPT = 100;

export type WorkflowHistory = ReturnType<typeof createHistory>;

export function createHistory(folder: string) {
  const fileOf = (key: string) => join(folder, `${key.replace(/[^A-Za-z0-9_-]/g, "_")}.json`);
  /** Oldest first, as the file has them. */
  const read = (key: string) => readClean(fileOf(key), entriesIn);

  return {
    /** Newest first. */
    list: (key: string): HistoryEntry[] => read(key).reverse(),
    add: (key: string, entry: HistoryEntry): void =>
      writeWhole(fileOf(key), JSON.stringify([...read(key), entry].slice(-KEPT))),
  };
}

/** Workflows of the same id that two projects keep for themselves have histories of their own. */
export function historyKey(project: string | undefined, scope: Scope, id: string): string {
  if (scope !== "project" || !project) return `global-${id}`;
  return `p-${createHash("sha1").update(project).digest("hex").slice(0, 8)}-${id}`;
}

const entriesIn = (stored: unknown): HistoryEntry[] => (Array.isArray(stored) ? stored.filter(isEntry) : []);

const isEntry = (value: unknown): value is HistoryEntry =>
  isRecord(value) && typeof value.at === "number" && typeof value.summary === "string";
