/*
 * Checks the marks' history, the least length of a mark, and the sizes of strokes and arrow heads,
 * all on plain values without a canvas.
 */
import { expect, test } from "vitest";
import { add, arrowHead, clear, counts, empty, lineWidth, redo, type Shape, undo } from "./annotate";

const dot = (x: number): Shape => ({ kind: "pen", color: "#d83a3a", pts: [{ x, y: 0 }] });

test("cleared marks come back with one undo; a new mark ends what could be redone", () => {
  const three = [1, 2, 3].map(dot).reduce(add, empty);
  const cleared = clear(three);
  // Clearing is a step like any other: it puts the three marks in `past`, so one undo returns them
  // all.
  expect([cleared.done, undo(cleared).done, redo(undo(cleared)).done]).toEqual([[], three.done, []]);
  const other = add(undo(undo(three)), dot(4));
  expect(other.done).toEqual([dot(1), dot(4)]);
  // With nothing to redo, the very same object comes back, hence `toBe`.
  expect(redo(other)).toBe(other);
  expect([undo(empty), clear(empty)]).toEqual([empty, empty]);
});

test("a press that hardly moved is a dot of the pen, and nothing else", () => {
  const [a, b] = [
    { x: 5, y: 5 },
    { x: 6, y: 7 },
  ];
  expect(counts(dot(1))).toBe(true);
  // The distance is √(1² + 2²) ≈ 2.24, below 3; the line after it is exactly 3 long, which counts.
  expect(counts({ kind: "hide", a, b })).toBe(false);
  expect(counts({ kind: "line", color: "#ffffff", a, b: { x: 5, y: 8 } })).toBe(true);
});

test("strokes are as wide as the picture asks, and an arrow's head points back along its line", () => {
  // 1920 / 300 = 6.4 gives 6.
  expect([lineWidth(1920, 1080), lineWidth(600, 1049), lineWidth(4000, 3000)]).toEqual([6, 3, 13]);
  const [one, other] = arrowHead({ x: 0, y: 0 }, { x: 100, y: 0 }, 10);
  expect([one.x, other.x]).toEqual([expect.closeTo(90.99), expect.closeTo(90.99)]);
  expect([one.y, other.y].map(Math.abs)).toEqual([expect.closeTo(4.339), expect.closeTo(4.339)]);
  expect(one.y).toBeCloseTo(-other.y);
});
