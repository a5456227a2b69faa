/*
 * Checks the librarian's queue of wishes and the functions that place and mark books. Times are
 * passed in as plain numbers, so expiry, cooldowns and the one-day limit are tested without a
 * clock.
 */
import { expect, test } from "vitest";
import { OFFICE } from "../layout";
import { bookAt, floorAt, freshItems, marksOf, SLOTS, shelfSlot } from "./shelves";
import { type BeatKind, Wishes } from "./wishes";

const kinds = (wishes: Wishes, now: number) => {
  const served: BeatKind[] = [];
  for (let beat = wishes.next(now); beat; beat = wishes.next(now)) served.push(beat.kind);
  return served;
};

test("the most useful wish comes first; what waited too long or was just served is dropped", () => {
  const wishes = new Wishes();
  for (const kind of ["dust", "shush", "tap", "fetch", "fetch", "ledger", "ledger"] as const) wishes.want({ kind }, 0);
  for (let i = 0; i < 5; i++) wishes.want({ kind: "shelve" }, 0);
  // The second fetch replaced the first, the second ledger was refused, and of five shelve wishes
  // three were kept.
  expect(kinds(wishes, 100)).toEqual(["fetch", "shelve", "shelve", "shelve", "ledger", "tap", "shush", "dust"]);

  wishes.want({ kind: "tap" }, 500_000);
  wishes.want({ kind: "ledger" }, 500_000);
  wishes.want({ kind: "fetch" }, 500_000);
  // The fetch is 5,000 ms old and may wait 4,000; tap was served at 100 and rests for 600,000 ms.
  // Ledger rests for only 20,000.
  expect(kinds(wishes, 505_000)).toEqual(["ledger"]);
  wishes.want({ kind: "tap" }, 700_000);
  expect(kinds(wishes, 700_000)).toEqual(["tap"]);
});

test("every book stands on a shelf, before floor that one can stand on", () => {
  // For "abc" the hash runs 97, 3105, 96354, and 96354 % 48 is 18.
  expect([SLOTS, shelfSlot("abc")]).toEqual([48, 18]);
  for (let slot = 0; slot < SLOTS; slot++) {
    const { x } = bookAt(slot);
    expect(OFFICE.shelves.some((shelf) => x >= shelf.x * 16 && x + 2 <= (shelf.x + shelf.w) * 16)).toBe(true);
    expect(floorAt(slot).x).toBeGreaterThanOrEqual(2);
  }
});

test("the three most used glow, the unused gather dust", () => {
  const used = new Map([
    ["b", 3],
    ["a", 5],
    ["c", 3],
    ["d", 3],
    ["e", 0],
  ]);
  // b, c and d tie at 3; the sort keeps the order of the ids, so d is left out.
  expect(marksOf(["a", "b", "c", "d", "e", "f"], used)).toEqual({ glow: ["a", "b", "c"], dusty: ["e", "f"] });
});

test("what comes later is new for a day, but nothing on the first look", () => {
  const [now, hour] = [1_000_000_000, 3_600_000];
  const first = freshItems(["a"], null, now);
  expect(first.fresh).toEqual([]);
  const second = freshItems(["a", "b"], first.seen, now);
  expect(second.fresh).toEqual(["b"]);
  expect(freshItems(["a", "b"], second.seen, now + 23 * hour).fresh).toEqual(["b"]);
  expect(freshItems(["a", "b"], second.seen, now + 25 * hour).fresh).toEqual([]);
});
