/*
 * Checks `reachedFor` from the outside: the verdict and its words for single items, then the
 * order, the merged reasons, the sums and the choice of program. The counts sit close to the
 * limits, so a moved threshold shows up here.
 */
import { expect, test } from "vitest";
import type { ItemStats } from "../../../shared/library/uses";
import { reachedFor } from "./libraryStats";

/**
 * Gives the same counts to the item and to its one provider, "claude", so "both" and "claude" see
 * equal numbers.
 */
const item = (id: string, counts: Partial<ItemStats>): ItemStats => {
  const none = { delivered: 0, triggered: 0, answered: 0, used: 0, declined: 0, related: 0, relatedAnswered: 0 };
  return { id, ...none, reasons: [], ...counts, providers: [{ ...none, ...counts, id: "claude" }] };
};

// The last case sits just under two limits: 2 declined is short of 3, and 3 − 0 − 2 leaves 1
// silent, so it is fair despite no reads.
test.each([
  [{ triggered: 5 }, "few", "Reminded 5 times, none yet on a prompt that looked related."],
  [{ triggered: 12, related: 10, relatedAnswered: 2, declined: 6 }, "broad", 'It has no "when": write one.'],
  [{ triggered: 4, answered: 1, declined: 3 }, "broad", "Reminded 4 times: read 1, said no 3."],
  [{ triggered: 4, related: 4, relatedAnswered: 1 }, "ignored", "passed over 3 without a word"],
  [{ triggered: 10, related: 10, relatedAnswered: 6, declined: 1 }, "fair", "read 6 (60%)"],
  [{ triggered: 10, related: 10, relatedAnswered: 7 }, "working", "read 7 (70%). Working."],
  [{ triggered: 3, related: 3, declined: 2 }, "fair", "read 0 (0%)"],
] as const)("%o is judged as %s", (counts, kind, words) => {
  const { rows } = reachedFor({ items: [item("a", counts)], agents: [], top: [] }, "both", () => "");
  expect(rows[0]).toMatchObject({ kind, text: expect.stringContaining(words) });
});

test("the worst stands first, equal reasons are one, and a program has its own rows", () => {
  const reasons = ["No forms here.", "no forms here", "Old"];
  const working = item("a", { triggered: 4, related: 4, relatedAnswered: 4 });
  const stats = { items: [working, item("b", { triggered: 4, related: 4, reasons })], agents: [], top: [] };
  const reach = reachedFor(stats, "claude", () => "");
  expect(reach.rows.map(({ id }) => id)).toEqual(["b", "a"]);
  expect(reach.rows[0]!.reasons).toEqual([
    { reason: "no forms here", count: 2 },
    { reason: "old", count: 1 },
  ]);
  expect(reach).toMatchObject({ related: 8, read: 4, share: 50 });
  // No item has counts for "agy", so the rows are left out and not shown as zeros.
  expect(reachedFor(stats, "agy", () => "").rows).toEqual([]);
});
