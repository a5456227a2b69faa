/*
 * Checks how linesFor divides an axis, with and without a finest step, and how columnsOf gathers a
 * long row of days into weeks.
 */
import { expect, test } from "vitest";
import { midnight } from "../../../shared/times";
import { columnsOf, linesFor } from "./scale";

// For 11, steps of 2 would need more than five intervals, so 2.5 is taken and five of them reach
// 12.5.
test.each([
  [0, [0]],
  [4.31, [0, 1, 2, 3, 4, 5]],
  [0.3, [0, 0.1, 0.2, 0.3]],
  [100, [0, 20, 40, 60, 80, 100]],
  [11, [0, 2.5, 5, 7.5, 10, 12.5]],
  [7_300_000, [0, 2_000_000, 4_000_000, 6_000_000, 8_000_000]],
])("an axis up to %d", (most, lines) => expect(linesFor(most)).toEqual(lines));

// For 0.12 the round step would be 0.025; whole cents make it 0.03.
test.each([
  [0.0088, [0, 0.01]],
  [0.12, [0, 0.03, 0.06, 0.09, 0.12]],
  [4.31, [0, 1, 2, 3, 4, 5]],
])("an axis up to %d never says the same cents twice", (most, lines) => expect(linesFor(most, 0.01)).toEqual(lines));

test("a year is drawn by week from where the ledger begins, and no day is lost", () => {
  const today = new Date(2026, 11, 30).getTime();
  // Ascending midnights, the last of them today's.
  const days = Array.from({ length: 365 }, (_, n) => midnight(today, n - 364));
  const since = new Date(2026, 2, 25).getTime();
  const daily: number[] = days.map((at) => (at >= since ? 1 : 0));
  const { columns, gather } = columnsOf(days, since);
  const sums = gather(daily);
  expect(new Date(columns[0]!.at).toDateString()).toBe("Mon Mar 23 2026");
  // From March 23 to December 28 are 40 weeks, and both ends count.
  expect(columns).toHaveLength(41);
  // The first week began before the ledger; the last one isn't over.
  expect([sums[0], sums[1], sums.at(-1)]).toEqual([5, 7, 3]);
  // Gathering must keep the total: 5 + 39 × 7 + 3 = 281 days.
  expect(sums.reduce((all, one) => all + one)).toBe(daily.filter(Boolean).length);
});
