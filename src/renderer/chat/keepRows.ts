// Rows are worked out anew with every event; those that say the same stay the same object, and are not drawn again.
import type { ChatRow, ShownRow } from "./row";

function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || !a || !b) return false;
  if (Array.isArray(a)) return Array.isArray(b) && a.length === b.length && a.every((one, i) => same(one, b[i]));
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>];
  let fields = 0;
  for (const key in left) {
    if (!same(left[key], right[key])) return false;
    fields++;
  }
  for (const _ in right) fields--;
  return fields === 0;
}

/** Returns what takes the place of rows by the equal ones it saw last. */
export function rowKeeper<Row extends ShownRow = ChatRow>(): (rows: readonly Row[]) => readonly Row[] {
  let before: readonly Row[] = [];
  return (rows) => {
    let places: Map<string, number> | undefined;
    /** Where the next row stood: mostly right behind the last one. */
    let next = 0;
    const find = (id: string): Row | undefined => {
      // One may have gone, most of all the oldest.
      if (before[next]?.id !== id && before[next + 1]?.id === id) next++;
      // Behind the last one all are new.
      if (next >= before.length) return undefined;
      if (before[next]!.id !== id) {
        places ??= new Map(before.map((one, place) => [one.id, place]));
        const place = places.get(id);
        if (place === undefined) return undefined;
        next = place;
      }
      return before[next++];
    };
    let changed = rows.length !== before.length;
    const kept = rows.map((row, i) => {
      const old = find(row.id);
      const stays = old !== undefined && same(old, row);
      changed ||= !stays || old !== before[i];
      return stays ? old : row;
    });
    if (changed) before = kept;
    return before;
  };
}
