/*
 * Pins the wording of each age and length label at the edges where its unit changes, with the
 * clock passed in so that results stay fixed. Times ahead of now count as no age.
 */
import { expect, test } from "vitest";

import { ago, agoLabel, agoRounded, agoShort, durationLabel } from "./ages";

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

test.each([
  [-HOUR, "just now", "new"],
  [59 * SECOND, "just now", "new"],
  [59 * MINUTE + 59 * SECOND, "59m ago", "59m"],
  [61 * MINUTE, "1h ago", "1h"],
  [50 * HOUR, "2d 2h ago", "2d"],
  [76 * HOUR + 10 * MINUTE, "3d 4h ago", "3d"],
])("an age of %d ms", (age, long, short) => {
  const now = 1_700_000_000_000;
  expect(agoLabel(now - age, now)).toBe(long);
  expect(agoShort(now - age, now)).toBe(short);
});

// Here the units round instead of being cut: 89 s is 1.48 minutes and gives 1, 90 s is 1.5 and
// gives 2. 3599 s is still below the hour, so it reads 60m.
test.each([
  [-HOUR, "just now"],
  [59 * SECOND, "just now"],
  [89 * SECOND, "1m ago"],
  [90 * SECOND, "2m ago"],
  [HOUR - SECOND, "60m ago"],
  [36 * HOUR, "2d ago"],
])("a rounded age of %d ms", (age, label) => expect(agoRounded(0, age)).toBe(label));

test.each([
  [59 * SECOND, "just now"],
  [61 * SECOND, "1 min ago"],
  [23.9 * HOUR, "23 h ago"],
  [47 * HOUR, "yesterday"],
  [49 * HOUR, "2 days ago"],
])("%d ms ago in words", (age, words) => expect(ago(0, age)).toBe(words));

test.each([
  [72 * MINUTE, "1h 12m"],
  [48 * MINUTE + 59 * SECOND, "48m"],
  [30_900, "30s"],
  [-1, "0s"],
])("a length of %d ms", (ms, label) => expect(durationLabel(ms)).toBe(label));
