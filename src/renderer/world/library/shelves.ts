// Which book on the office's shelves stands for which item of the library.
import { DAY } from "../../../shared/times";
import { OFFICE, TILE, type Tile } from "../layout";

const PER_SHELF = 24;
const PER_TIER = 8;
export const SLOTS = PER_SHELF * OFFICE.shelves.length;

/** An item always has the same place; some share one. */
export function shelfSlot(id: string): number {
  let hash = 0;
  for (const char of id) hash = (Math.imul(hash, 31) + char.charCodeAt(0)) >>> 0;
  return hash % SLOTS;
}

/** The upper left corner of a book, in art pixels. */
export function bookAt(slot: number): Tile {
  const shelf = OFFICE.shelves[Math.floor(slot / PER_SHELF)]!;
  const [place, tier] = [slot % PER_TIER, Math.floor((slot % PER_SHELF) / PER_TIER)];
  return { x: shelf.x * TILE + 6 + place * 4, y: 9 + tier * 7 };
}

/** The floor before a book. */
export function floorAt(slot: number): Tile {
  return { x: Math.floor(bookAt(slot).x / TILE), y: 2 };
}

/** The most used items, and those that nobody used in 30 days. */
export function marksOf(ids: readonly string[], used: ReadonlyMap<string, number>) {
  const uses = (id: string) => used.get(id) ?? 0;
  const read = ids.filter((id) => uses(id) > 0).sort((a, b) => uses(b) - uses(a));
  return { glow: read.slice(0, 3), dusty: ids.filter((id) => uses(id) === 0) };
}

/**
 * The items first seen within a day, and the record of when each was. Without a record everything was there before: a
 * first look finds nothing new.
 */
export function freshItems(ids: readonly string[], before: Readonly<Record<string, number>> | null, now: number) {
  const seen = Object.fromEntries(ids.map((id) => [id, before ? now : 0]));
  Object.assign(seen, before);
  return { seen, fresh: ids.filter((id) => seen[id]! > 0 && now - seen[id]! < DAY) };
}
