/*
 * Checks that the bar stays within reach of the pointer, at whole pixels, and that stored text
 * without two finite numbers gives no place.
 */
import { expect, test } from "vitest";
import { clampBar, readBar } from "./barPlace";

/**
 * In this room, x runs from 80 - 500 = -420 to 1200 - 80 = 1120, and y from 0 to 700 - 40 = 660.
 */
const bar = { width: 500, height: 50 };
const room = { width: 1200, height: 700 };

test.each([
  [
    { x: 5000, y: 5000 },
    { x: 1120, y: 660 },
  ],
  [
    { x: -5000, y: -20 },
    { x: -420, y: 0 },
  ],
  [
    { x: 10.4, y: 20.6 },
    { x: 10, y: 21 },
  ],
])("at %j the bar can still be found", (place, inside) => expect(clampBar(place, bar, room)).toEqual(inside));

// The least x, 80 - 60 = 20, wins over the most, 50 - 80 = -30.
test("a window smaller than the bar's handle has it at its edge", () =>
  expect(clampBar({ x: 9, y: 9 }, { width: 60, height: 50 }, { width: 50, height: 30 })).toEqual({ x: 20, y: 0 }));

test.each(["{", "null", '{"x":1}', '{"x":"1","y":2}', null])("%j is no place", (stored) =>
  expect(readBar(stored)).toBeUndefined(),
);
