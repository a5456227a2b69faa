// Where the slips stand in the chats: one reader for each chat in sight, and margins that draw only their own.
import { useEffect } from "react";
import { create } from "zustand";
import type { ReadAlong } from "../../chat/parts";
import { LibrarySlips } from "./LibrarySlips";
import { type RowSlips, slipsByRow } from "./slips";
import { useLibraryUses } from "./uses";

type Known = ReadonlyMap<string, ReadonlyMap<string, RowSlips>>;

/** By the agent's id and the row's. What says the same stays the same object. */
const useSlips = create<Known>(() => new Map());

function keep(agentId: string, found: ReadonlyMap<string, RowSlips>): void {
  const all = useSlips.getState();
  const before = all.get(agentId);
  const same = (a: RowSlips, b: RowSlips | undefined) => b && JSON.stringify(a) === JSON.stringify(b);
  const next = new Map([...found].map(([id, slips]) => [id, same(slips, before?.get(id)) ? before!.get(id)! : slips]));
  if (before?.size === next.size && [...next].every(([id, slips]) => before.get(id) === slips)) return;
  useSlips.setState(new Map(all).set(agentId, next), true);
}

export function SlipsReader({ agentId, rows, whole }: ReadAlong) {
  const uses = useLibraryUses(agentId);
  useEffect(() => {
    if (uses) keep(agentId, slipsByRow(rows, uses, whole));
  }, [agentId, rows, uses, whole]);
  return null;
}

export function SlipsMargin({ agentId, rowId, before }: { agentId: string; rowId: string; before: boolean }) {
  const around = useSlips((known) => known.get(agentId)?.get(rowId));
  if (!around) return null;
  const { start, told, slips, refresh } = around;
  if (!before) return <LibrarySlips told={0} slips={slips} refresh={refresh} />;
  return start ? <LibrarySlips start={start} told={told} slips={[]} refresh={[]} /> : null;
}
