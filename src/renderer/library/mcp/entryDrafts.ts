// Entries that are being written. Another row, another tab or Esc doesn't throw one away: it waits until its entry is
// opened again.
import { create } from "zustand";
import type { EntryToSave } from "../../../shared/mcp/connection";

export interface EntryDraft extends Required<Pick<EntryToSave, "name" | "json" | "target">> {
  /** Of the entry as it was when this was begun. */
  digest?: string;
}

const TEMPLATE = JSON.stringify({ type: "stdio", command: "", args: [], env: {} }, null, 2);
export const NEW_ENTRY: EntryDraft = { name: "", json: TEMPLATE, target: "claude" };

/** By the row's id; a new server has none. */
const useDrafts = create<ReadonlyMap<string, EntryDraft>>(() => new Map());

export const useDraft = (id = ""): EntryDraft | undefined => useDrafts((drafts) => drafts.get(id));

export function keepDraft(id: string | undefined, draft: EntryDraft | undefined): void {
  const next = new Map(useDrafts.getState());
  if (draft) next.set(id ?? "", draft);
  else next.delete(id ?? "");
  useDrafts.setState(next, true);
}
