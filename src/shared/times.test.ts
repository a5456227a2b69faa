/*
 * Pins down the wording of times and durations, mostly at the values where the unit or the
 * rounding changes. Inputs are milliseconds, except for `ranFor`, which takes seconds. The forms
 * differ on purpose in these tables, so a change to one shouldn't be copied to another without
 * looking at its cases.
 */
import { expect, test } from "vitest";
import {
  ago,
  agoInHours,
  agoLabel,
  agoRounded,
  agoTold,
  DAY,
  delayLabel,
  durationLabel,
  elapsedLabel,
  formatDuration,
  HOUR,
  inWords,
  MINUTE,
  ranFor,
  secondsLabel,
  untilReset,
  weekStartOf,
} from "./times";

const SECOND = 1000;

type Cases = [number, string][];

// Each moment is 0 and the case's number is "now", so a negative number means a moment still to
// come. `agoRounded` turns 90 s into "2m ago", yet one second short of an hour stays "60m ago":
// there the unit is chosen before rounding.
test.each<{ form: (at: number, now: number) => string; cases: Cases }>([
  {
    form: ago,
    cases: [
      [-HOUR, "just now"],
      [59 * SECOND, "just now"],
      [61 * SECOND, "1 min ago"],
      [23.9 * HOUR, "23 h ago"],
      [47 * HOUR, "yesterday"],
      [49 * HOUR, "2 days ago"],
    ],
  },
  {
    form: agoLabel,
    cases: [
      [-HOUR, "just now"],
      [HOUR - SECOND, "59m ago"],
      [61 * MINUTE, "1h ago"],
      [76 * HOUR + 10 * MINUTE, "3d 4h ago"],
    ],
  },
  {
    form: agoRounded,
    cases: [
      [-HOUR, "just now"],
      [89 * SECOND, "1m ago"],
      [90 * SECOND, "2m ago"],
      [HOUR - SECOND, "60m ago"],
      [36 * HOUR, "2d ago"],
    ],
  },
  {
    form: agoTold,
    cases: [
      [89 * SECOND, "just now"],
      [90 * SECOND, "2 min ago"],
      [90 * MINUTE, "2 h ago"],
      [36 * HOUR, "2 days ago"],
    ],
  },
  {
    form: agoInHours,
    cases: [
      [HOUR - 1, "under an hour ago"],
      [2 * DAY - 1, "47 h ago"],
      [2 * DAY, "2 days ago"],
    ],
  },
])("how long ago: $form.name", ({ form, cases }) =>
  expect(cases.map(([ms]) => form(0, ms))).toEqual(cases.map(([, words]) => words)),
);

// `durationLabel` and `elapsedLabel` cut off, so 4,290 ms reads "4.2 s", while `inWords` rounds:
// 59 min 40 s becomes "1 h 0 m". `formatDuration` leaves out zero minutes.
test.each<{ form: (ms: number) => string; cases: Cases }>([
  {
    form: durationLabel,
    cases: [
      [-1, "0s"],
      [30_900, "30s"],
      [49 * MINUTE - SECOND, "48m"],
      [25 * HOUR + 12 * MINUTE, "25h 12m"],
    ],
  },
  {
    form: formatDuration,
    cases: [
      [MINUTE - 1, "under 1m"],
      [43 * MINUTE - 1, "42m"],
      [61 * MINUTE - 1, "1 h"],
      [25 * HOUR + 5 * MINUTE, "25 h 5 m"],
    ],
  },
  {
    form: elapsedLabel,
    cases: [
      [-1, "0.0 s"],
      [4_290, "4.2 s"],
      [65 * SECOND, "1m 05s"],
      [75 * MINUTE, "75m 00s"],
    ],
  },
  { form: secondsLabel, cases: [[1_150, "1.2 s"]] },
  {
    form: delayLabel,
    cases: [
      [949, "at once"],
      [12_340, "12.3 s"],
      [MINUTE, "1 min"],
    ],
  },
  {
    form: inWords,
    cases: [
      [-5_000, "now"],
      [400, "now"],
      [89_400, "89 s"],
      [90_000, "2 min"],
      [59 * MINUTE + 40_000, "1 h 0 m"],
      [30 * HOUR, "1 d 6 h"],
    ],
  },
])("how long: $form.name", ({ form, cases }) =>
  expect(cases.map(([ms]) => form(ms))).toEqual(cases.map(([, words]) => words)),
);

test.each([
  [0.9, "0s"],
  [60, "1m 00s"],
  [3599, "59m 59s"],
  [86_399, "23h 59m"],
  [90_061, "1d 1h"],
  [-5, "0s"],
])("what ran for %d seconds: %s", (seconds, words) => expect(ranFor(seconds)).toBe(words));

test("until a reset", () => {
  // The 1 added to the reset time equals the "now" passed in, so exactly the listed minutes
  // remain. The last, 48 * 60 + 61, is 49 h 1 min and reads "2d 1h".
  const after = [0, 0.5, 59.9, 60, 47 * 60 + 59, 48 * 60 + 61].map((minutes) => untilReset(minutes * MINUTE + 1, 1));
  expect(after).toEqual(["now", "<1m", "59m", "1h 0m", "47h 59m", "2d 1h"]);
});

test("a week begins on Monday, also seen from a Sunday and over a change of the clocks", () => {
  // Months count from 0, so 9 is October. The 25th is a Sunday, day 0 in JavaScript though the
  // last of this week, and European clocks go back that day: six days of 24 hours don't lead back
  // to Monday's midnight there.
  const monday = new Date(2026, 9, 19).getTime();
  expect([19, 22, 25].map((day) => weekStartOf(new Date(2026, 9, day, 23, 59).getTime()))).toEqual([
    ...[monday, monday, monday],
  ]);
});
