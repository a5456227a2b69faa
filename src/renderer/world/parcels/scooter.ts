/*
 * Pictures of a scooter, its rack and a box as rows of letters, with the table that turns those
 * letters into colors. One table serves all three pictures, and only `b` and `B` in it depend on
 * the rider. The dot has no entry there.
 */
import type { Colors } from "../../pixel/palette";
import type { PixelRows } from "../../pixel/sprites";

export type RiderKind = "courier" | "git" | "pizza";

/** From the side, its lamp to the right; 24 by 14. */
export const SCOOTER: PixelRows = [
  "................ooo.....",
  "...............oWWoo....",
  "................ooobo...",
  "..................obo...",
  ".oooooooo.........obbo..",
  "ossssssssoo.......obbool",
  "..oooooooooooooobbbo...l",
  "..obbbbbbbbbbbbbbbbo....",
  ".obbbbbbbbbbbbbbbbbbbo..",
  "obBBBBBBBBBBBBBBoooobbo.",
  "oBoooooooBBBBBooowwwooo.",
  "owwWWwwo......owwWWwwo..",
  "owwwwwwo......owwwwwwo..",
  ".oooooo........oooooo...",
];

/** Carries parcels behind the rider. */
export const RACK: PixelRows = ["oooooooooooooooo", "oWwWwWwWwWwWwWwo", ".o....o...o...o."];

/** What a pizza travels in. */
export const BOX: PixelRows = ["oooooooo", "otttttto", "oxxxxxxo", "oXXXXXXo", "oooooooo"];

/**
 * The first color goes to `b`, the second and darker one to `B`.
 */
const BODY: Record<RiderKind, [number, number]> = {
  courier: [0xd8782a, 0xb05a1c],
  git: [0x2e8c7a, 0x1f6a5c],
  pizza: [0xc8302e, 0x9a2024],
};

export function scooterColors(kind: RiderKind): Colors {
  const [b, B] = BODY[kind];
  // Of the three pictures only BOX uses these letters.
  const box = { t: 0xf4f0e0, x: 0xe8e0c8, X: 0xc8bfa0 };
  return { o: 0x1a1522, b, B, w: 0x2a2a32, W: 0xc8ccd8, s: 0x2a2030, l: 0xffe9a0, ...box };
}
