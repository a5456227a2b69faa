/*
 * Plays whole games with a constant in place of chance, and follows the can's path ms by ms.
 */
import { expect, test } from "vitest";
import { Carrom, type Stroke } from "./game";
import { canAt } from "./toss";

function play(random: () => number): { strokes: Stroke[]; game: Carrom } {
  const game = new Carrom(random, () => 1);
  const strokes: Stroke[] = [];
  // A wait is at most 2,880 ms at speed 1, so each call brings a strike.
  for (let i = 0; i < 60 && !game.over; i++) strokes.push(...game.update(3000));
  return { strokes, game };
}

test("who pockets strikes again, and the game ends when the table is empty or nobody gets on", () => {
  const misses = play(() => 0.9);
  // Nobody scored; a tie goes to player 0.
  expect(misses.strokes.at(-1)).toEqual({ type: "over", winner: 0 });
  expect(misses.game.strikes).toBe(26);
  expect(misses.strokes.slice(0, 2)).toEqual([0, 1].map((player) => ({ type: "strike", player })));
  const hits = play(() => 0.05);
  expect(hits.game.coins).toEqual({ black: 0, white: 0, queen: 0 });
  // 0.05 is below both 0.5 and 0.1, so player 0 pockets the queen first for 3, then 18 coins, and
  // never loses the turn.
  expect(hits.game.scores).toEqual([21, 0]);
});

test("the thrown can flies without a jump from hand to head to wall to floor", () => {
  const toss = { from: { x: 300, y: 90 }, hit: { x: 392, y: 94 }, wall: { x: 462, y: 97 }, rest: { x: 424, y: 142 } };
  let [last, furthest] = [canAt(0, toss), 0];
  for (let ms = 1; ms < 2100; ms++) {
    const next = canAt(ms, toss);
    furthest = Math.max(furthest, Math.hypot(next.x - last.x, next.y - last.y, next.z - last.z));
    last = next;
  }
  // A gap where two parts of the path meet would show as a larger step.
  expect(furthest).toBeLessThan(1);
  expect(last).toEqual({ ...toss.rest, z: 0 });
});
