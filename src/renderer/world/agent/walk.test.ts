/*
 * Steps a walk through the office layout in simulated 16 ms frames and checks where it stands.
 * Each test starts a new walk at the door, so they share only the layout; moving the first desk
 * breaks the fixed numbers.
 */
import { expect, test } from "vitest";
import { OFFICE, type Spot } from "../layout";
import { Walk } from "./walk";

const { map, door, desks, sofas } = OFFICE;

/** Walks on in frames until it has arrived; answers how long it took. */
function until(walk: Walk, most = 60_000): number {
  // The cap ends the loop for a walk that never arrives, leaving the expectations after it to fail
  // instead of hanging.
  let ms = 0;
  while (!walk.arrived && ms < most) {
    walk.advance(16);
    ms += 16;
  }
  return ms;
}

test("a walk of 18 tiles takes under four seconds and ends on the chair's middle", () => {
  const walk = new Walk(map, door);
  walk.goTo(desks[0]!);
  const ms = until(walk);
  expect(ms).toBeGreaterThan(3400);
  expect(ms).toBeLessThan(4200);
  expect([walk.px, walk.py]).toEqual([2 * 16 + 8, 4 * 16]);
});

test("a new goal is taken up after the step under way; one without a way is ignored", () => {
  const walk = new Walk(map, door);
  walk.goTo(desks[0]!);
  walk.advance(300);
  const { px, py } = walk;
  walk.goTo(sofas[0]!);
  walk.advance(16);
  // One frame after the change it may have moved less than 2 pixels, so a new goal must not make
  // it jump.
  expect(Math.hypot(walk.px - px, walk.py - py)).toBeLessThan(2);
  walk.goTo({ x: 5, y: 0, facing: "up", ox: 0, seated: false } satisfies Spot);
  until(walk);
  expect(walk.tile).toEqual({ x: sofas[0]!.x, y: sofas[0]!.y });
});

test("from a car through the door, and out again to it", () => {
  const walk = new Walk(map, door);
  walk.goTo(desks[0]!);
  walk.appearAt(90, 290, [{ x: 144, y: 286 }]);
  // The position is offset from the point given: 90 - 8 = 82 and 290 - 16 = 274.
  expect([walk.px, walk.py]).toEqual([82, 274]);
  until(walk);
  expect(walk.tile).toEqual({ x: 2, y: 4 });
  walk.goTo(door);
  walk.walkOutVia([
    { x: 144, y: 286 },
    { x: 90, y: 290 },
  ]);
  until(walk);
  expect([walk.px, walk.py]).toEqual([82, 274]);
});

test("who is called back on the pavement comes in by the door again", () => {
  const walk = new Walk(map, door);
  walk.walkOutVia([{ x: 90, y: 290 }]);
  // 20 frames are 320 ms, meant to turn it back while still on its way out.
  for (let i = 0; i < 20; i++) walk.advance(16);
  walk.turnBack([{ x: 144, y: 286 }]);
  walk.goTo(desks[0]!);
  until(walk);
  expect([walk.px, walk.py]).toEqual([40, 64]);
});
