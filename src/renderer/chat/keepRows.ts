// Rows are worked out anew with every event; those that say the same stay the same object, and are not drawn again.
import type { ChatRow } from "./row";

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
export function rowKeeper(): (rows: ChatRow[]) => ChatRow[] {
  let before: ChatRow[] = [];
  return (rows) => {
    // Mostly rows were added at the end, so that the same place holds the same row.
    let places: Map<string, ChatRow> | undefined;
    let changed = rows.length !== before.length;
    const kept = rows.map((row, i) => {
      let old = before[i];
      if (old?.id !== row.id) {
        places ??= new Map(before.map((one) => [one.id, one]));
        old = places.get(row.id);
      }
      const stays = old !== undefined && same(old, row);
      changed ||= !stays || old !== before[i];
      return stays ? old! : row;
    });
    if (changed) before = kept;
    return before;
  };
}
