import { useMemo, useState } from "react";
import { useAskedCalls } from "../state/held";
import { rowKeeper } from "./keepRows";
import { foldRows } from "./parts";
import type { ChatRow, PageItem } from "./row";
import { mergeItems, toRows } from "./rows";
import { shownItems, type TalkState } from "./talk";

const NONE: readonly PageItem[] = [];

interface UsedRows {
  /** Every row, for a copy of the conversation. */
  all: readonly ChatRow[];
  /** Without those that may be out of date. */
  found: readonly ChatRow[];
  /** As they are drawn: runs of steps folded into one row. */
  rows: readonly ChatRow[];
}

/** The rows of a conversation, with the window's own items among them. Each step is done again only when it must. */
export function useRows(state: TalkState, own = NONE, inTurn: boolean, asleep: boolean): UsedRows {
  const { items, gone, cut, sent, idleAt, undelivered } = state;
  const asked = useAskedCalls();
  const runsSince = asleep ? Number.POSITIVE_INFINITY : state.runsSince;
  const all = useMemo(
    () => toRows(mergeItems(shownItems({ items, gone, cut }), own), sent, { idleAt, undelivered, runsSince }, asked),
    [items, gone, cut, sent, own, idleAt, undelivered, runsSince, asked],
  );
  // What only the program's queue knows is sure to wait only while a turn is under way.
  const found = useMemo(
    () => (inTurn ? all : all.filter((row) => row.kind !== "user" || !row.waiting || row.undelivered)),
    [all, inTurn],
  );
  const [keep] = useState(() => rowKeeper());
  const rows = useMemo(() => keep(foldRows(found)), [keep, found]);
  return { all, found, rows };
}
