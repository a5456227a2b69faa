/*
 * Checks the pure geometry of the notes window on made-up screens: where it is placed, how it
 * grows for a panel and shrinks back, and which screen it counts as being on.
 */
import { expect, test } from "vitest";
import { growBounds, placeFor, screenOf, shrinkBounds } from "./windowBounds";

const screen = { x: 0, y: 25, width: 1440, height: 875 };
const second = { x: 1440, y: 0, width: 1000, height: 800 };

// The default place is 1440 - 380 - 40 = 1020 across and 25 + 80 = 105 down. At x -50 the handle
// point lies at 10, still on the screen; at -60 it lies at 0, on the edge, which doesn't count.
test.each([
  ["nothing saved", {}, { x: 1020, y: 105, width: 380, height: 560 }],
  [
    "on a screen that is gone",
    { x: 3000, y: 50, width: 500, height: 600 },
    { x: 900, y: 105, width: 500, height: 600 },
  ],
  ["partly off a screen", { x: -50, y: 10, width: 10, height: 10 }, { x: -50, y: 10, width: 280, height: 220 }],
  ["all but off a screen", { x: -60, y: 10 }, { x: 1020, y: 105, width: 380, height: 560 }],
])("%s", (_, saved, place) => expect(placeFor(saved, [screen])).toEqual(place));

test("without any screen it has a place all the same", () => {
  expect(placeFor({}, [])).toEqual({ x: 1020, y: 80, width: 380, height: 560 });
});

test.each([
  ["room on the right", 700, "right", { x: 700, width: 660 }],
  ["room on the left", 1000, "left", { x: 720, width: 660 }],
  ["little room anywhere", 100, "left", { x: 0, width: 480 }],
])("a panel takes %s and gives it back", (_, x, side, grown) => {
  // On a screen 500 wide, neither side has 280 to spare. The window goes left as far as 0 and
  // gains only 100.
  const area = x === 100 ? { ...screen, width: 500 } : screen;
  const bounds = { x, y: 100, width: 380, height: 560 };
  const growth = growBounds(bounds, 280, area);
  expect(growth).toMatchObject({ side, after: grown });
  expect(shrinkBounds(growth.after, growth)).toEqual(bounds);
  // Moving or resizing while the panel is open must survive the shrinking.
  const moved = { ...growth.after, x: growth.after.x + 5, height: 700 };
  expect(shrinkBounds(moved, growth)).toEqual({ ...bounds, x: x + 5, height: 700 });
});

test("the screen that a window covers most", () => {
  // The window covers 140 by 375 of the first screen and 260 by 400 of the second. Further right
  // it covers neither, and the first one wins.
  expect(screenOf({ x: 1300, y: 0, width: 400, height: 400 }, [screen, second])).toBe(second);
  expect(screenOf({ x: 5000, y: 0, width: 400, height: 400 }, [screen, second])).toBe(screen);
});
