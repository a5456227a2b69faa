// The rows in lots of a few dozen: a new row then costs the page one lot, however long the conversation is.
import type { ChatRow } from "../row";

export interface Chunk {
  id: string;
  rows: readonly ChatRow[];
}

const SIZE = 30;

const alike = (a: readonly ChatRow[], b: readonly ChatRow[]) =>
  a.length === b.length && a.every((row, i) => row === b[i]);

/** Returns what cuts rows into chunks. One begins where it began the last time, also when rows come in before it. */
export function chunker(size = SIZE): (rows: readonly ChatRow[]) => Chunk[] {
  let before = new Map<string, Chunk>();
  return (rows) => {
    const chunks: { id: string; rows: ChatRow[] }[] = [];
    for (const row of rows) {
      const last = chunks.at(-1);
      if (last && last.rows.length < size && !before.has(row.id)) last.rows.push(row);
      else chunks.push({ id: row.id, rows: [row] });
    }
    const kept = chunks.map((chunk) => {
      const old = before.get(chunk.id);
      return old && alike(old.rows, chunk.rows) ? old : chunk;
    });
    before = new Map(kept.map((chunk) => [chunk.id, chunk]));
    return kept;
  };
}

/** The rows that are still going on: calls without a result, and the newest steps. */
export function liveRows(rows: readonly ChatRow[]): ReadonlySet<string> {
  const live = new Set<string>();
  let newest = true;
  for (const row of rows.toReversed()) {
    if (row.kind === "user") {
      if (row.pending) continue;
      break;
    }
    const open =
      (row.kind === "tool" && !row.run.result) ||
      (row.kind === "delegation" && row.calls.some(({ run }) => !run.result)) ||
      (row.kind === "group" && newest);
    if (open) live.add(row.id);
    newest = false;
  }
  return live;
}
