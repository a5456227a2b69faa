/*
 * Checks that times are grouped under day labels without being sorted, and that calendar days
 * count, not spans of 24 hours.
 */
import { afterEach, expect, test, vi } from "vitest";
import { groupByDay } from "./days";

const at = (day: number, hour = 0, month = 2) => new Date(2026, month, day, hour).getTime();
const labels = (times: number[], now: number) =>
  groupByDay(times, (time) => time, now).map(({ label, items }) => [label, items.length]);

afterEach(() => vi.unstubAllEnvs());

test("things stand under their days, in their own order", () => {
  const date = new Date(2026, 2, 2).toLocaleDateString(undefined, { month: "short", day: "numeric" });
  // The last time is today's again, but another day stands between, so it opens a second "Today".
  expect(labels([at(12, 9), at(12), at(11, 23), at(2), at(12, 1)], at(12, 9))).toEqual([
    ["Today", 2],
    ["Yesterday", 1],
    [date, 1],
    ["Today", 1],
  ]);
});

test.each([
  [30, 2],
  [26, 9],
])("the day before is yesterday when the clocks change, too", (day, month) => {
  vi.stubEnv("TZ", "Europe/Berlin");
  const [now, before] = [at(day, 0, month), at(day - 1, 0, month)];
  // In Berlin these days before last 23 and 25 hours; a remainder of 0 would mean the zone wasn't
  // applied.
  expect((now - before) % 86_400_000).not.toBe(0);
  expect(labels([before], now)).toEqual([["Yesterday", 1]]);
});
