import type { Point } from "../../cars/shouts";

/** Points on the floor: the thrower's feet, the feet of whom it hits, the wall, and where it comes to rest. */
export interface Toss {
  from: Point;
  hit: Point;
  wall: Point;
  rest: Point;
}

export type Mark = "hit" | "wall" | "bounce" | "rest";

export const MARKS: readonly (readonly [ms: number, mark: Mark])[] = [
  [280, "hit"],
  [600, "wall"],
  [860, "bounce"],
  [1060, "bounce"],
  [1960, "rest"],
];
const HAND = 14;
const HEAD = 17;
export const ON_WALL = 12;

const mix = (a: number, b: number, u: number) => a + (b - a) * u;
const between = (a: Point, b: Point, u: number): Point => ({ x: mix(a.x, b.x, u), y: mix(a.y, b.y, u) });
const arc = (u: number, peak: number) => 4 * peak * u * (1 - u);

/** Where the can is so many ms after the throw; `z` is its height over the floor. */
export function canAt(ms: number, { from, hit, wall, rest }: Toss): Point & { z: number } {
  const [first, second] = [between(wall, rest, 0.5), between(wall, rest, 0.8)];
  const part = (began: number, ends: number) => (ms - began) / (ends - began);
  if (ms < 280) {
    const u = part(0, 280);
    return { ...between(from, hit, u), z: mix(HAND, HEAD, u) + arc(u, 6) };
  }
  if (ms < 600) {
    const u = part(280, 600);
    return { ...between(hit, wall, u), z: mix(HEAD, ON_WALL, u) + arc(u, 10) };
  }
  if (ms < 860) {
    const u = part(600, 860);
    return { ...between(wall, first, u), z: ON_WALL * (1 - u) + arc(u, 9) };
  }
  if (ms < 1060) return { ...between(first, second, part(860, 1060)), z: arc(part(860, 1060), 4) };
  const u = Math.min(1, part(1060, 1960));
  return { ...between(second, rest, u * (2 - u)), z: 0 };
}
