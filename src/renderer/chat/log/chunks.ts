// The rows in lots of a few dozen: a new row then costs the page one lot, however long the conversation is.
import type { ChatRow, ShownRow } from "../row";

export interface Chunk {
  id: string;
  rows: readonly ShownRow[];
}

const SIZE = 30;

const alike = (a: readonly ShownRow[], b: readonly ShownRow[]) =>
  a.length === b.length && a.every((row, i) => row === b[i]);

/** Returns what cuts rows into chunks. A row stays in its chunk, whatever comes or goes around it. */
export function chunker(size = SIZE): (rows: readonly ShownRow[]) => Chunk[] {
  let before = new Map<string, Chunk>();
  /** The chunk of every row that was ever seen, also of those that are gone. */
  const homes = new Map<string, string>();
  return (rows) => {
    const chunks = new Map<string, ShownRow[]>();
    let id = "";
    let current: ShownRow[] | undefined;
    for (const row of rows) {
      const home = homes.get(row.id);
      if (!current || home !== id) {
        const old = home !== undefined && !chunks.has(home);
        if (!current || old || current.length >= size) {
          id = old ? home : row.id;
          current = [];
          chunks.set(id, current);
        }
        homes.set(row.id, id);
      }
      current.push(row);
    }
    const kept = [...chunks].map(([id, rows]) => {
      const known = before.get(id);
      return known && alike(known.rows, rows) ? known : { id, rows };
    });
    before = new Map(kept.map((chunk) => [chunk.id, chunk]));
    return kept;
  };
}

/** The newest chunks that hold at least so many rows. */
export function newest(chunks: readonly Chunk[], count: number): readonly Chunk[] {
  let at = chunks.length;
  for (let rows = 0; at > 0 && rows < count; at--) rows += chunks[at - 1]!.rows.length;
  return chunks.slice(at);
}

/** From the newest on, those in a chip among them. */
function* backwards(rows: readonly ShownRow[]): Generator<ChatRow> {
  for (let at = rows.length - 1; at >= 0; at--) {
    const row = rows[at]!;
    if (row.kind === "pack") yield* backwards(row.items);
    else yield row;
  }
}

/** The rows that are still going on: calls without a result, and the newest steps. */
export function liveRows(rows: readonly ShownRow[]): ReadonlySet<string> {
  const live = new Set<string>();
  let last = true;
  for (const row of backwards(rows)) {
    if (row.kind === "user") {
      if (row.pending) continue;
      break;
    }
    const open =
      (row.kind === "tool" && !row.run.result) ||
      (row.kind === "delegation" && row.calls.some(({ run }) => !run.result)) ||
      ((row.kind === "group" || row.kind === "card") && last);
    if (open) live.add(row.id);
    last = false;
  }
  return live;
}
