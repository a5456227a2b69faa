/*
 * Checks the sums behind traffic and signs on plain objects, without a canvas: how many cars there
 * are, how they keep apart, which rows the scoreboard shows and how wide the billboard gets.
 */
import { expect, test } from "vitest";
import type { Paint } from "../paint";
import { paintBillboard, scoreboardRows } from "./signs";
import { carsFor, clearStart, driveLane } from "./traffic";

test("more work, more traffic, up to eight cars", () => {
  expect([0, 1, 2, 3, 4, 9].map(carsFor)).toEqual([1, 3, 5, 7, 8, 8]);
});

test("a fast car stays a length behind a slow one, in both directions, and never backs off", () => {
  for (const dir of [1, -1]) {
    const slow = { x: 100 * dir, speed: 0.03 * dir };
    const fast = { x: 60 * dir, speed: 0.06 * dir };
    const close = { x: 55 * dir, speed: 0.06 * dir };
    driveLane([close, fast, slow], 1000);
    // Unhindered they would reach 130, 120 and 115; a length of 32 holds the fast one at 98 and
    // the one behind it at 66.
    expect([slow.x, fast.x, close.x].map((x) => x * dir)).toEqual([130, 98, 66]);
    const stuck = { x: 120 * dir, speed: 0.06 * dir };
    driveLane([stuck, { x: 125 * dir, speed: 0.001 * dir }], 10);
    expect(stuck.x * dir).toBe(120);
  }
});

test("cars enter behind those that are just in", () => {
  expect(clearStart([], -294, 1)).toBe(-294);
  // -294 is within 32 of -290, and the next place, -322, is within 32 of -325, so the start falls
  // back to -325 - 32.
  expect(
    clearStart(
      [
        { x: -290, speed: 1 },
        { x: -325, speed: 1 },
      ],
      -294,
      1,
    ),
  ).toBe(-357);
});

test("the scoreboard shows the four who changed most, ties by name", () => {
  const lines = { ops: 0, zed: 40, reviewer: 400, amy: 40, "ops-2": 90, tim: 3 };
  const rows = scoreboardRows(Object.entries(lines).map(([name, count]) => ({ name, lines: count })));
  expect(rows.map(({ name, pct }) => `${name} ${pct}`)).toEqual(["REVIEW 100", "OPS-2 23", "AMY 10", "ZED 10"]);
});

test("however long the project's name, its board ends before the scoreboard", () => {
  for (const name of [
    "shop",
    "warm-mountain-meadow-monorepo",
    "wwwwwwwwwwwwwwwwwwwwwwwwwwwwwwww",
    "a name of twenty-two",
  ]) {
    let right = 0;
    // Notes the right edge of what is painted above y -10, which leaves out the shadow on the
    // ground: that is wider than the board.
    const g: Paint = { rect: (x, y, w) => (right = y < -10 ? Math.max(right, x + w) : right) };
    const next = paintBillboard(g, name, { text: "signed out of a very long account name indeed", out: true });
    expect(right, name).toBeLessThan(next);
    expect(next).toBeLessThanOrEqual(196);
  }
});
