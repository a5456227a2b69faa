/*
 * Draws the parcels and the fixed scenery that they pass through: the hatch in the wall, the chute
 * and the crate. Parcels are painted from their own corner at zero, while the scenery takes its
 * place from the ramp's points. Each piece of scenery has an area beside its drawing function, and
 * the two have to change together.
 */
import type { Parcel } from "../../../shared/events";
import { INK } from "../../pixel/palette";
import { type Area, box, type Paint } from "../paint";
import type { RampPoints } from "./gitRamp";

const WHITE = 0xffffff;
const STEEL = 0x9aa2b4;
const CHUTE = [0x5c6478, 0x6c7488, 0x5c6478, 0x6c7488, 0x5c6478];

interface Wrapped {
  w: number;
  h: number;
  draw: (g: Paint) => void;
}

/**
 * Width and height have to match what is painted, as they give both the texture's size and the
 * parcel's middle.
 */
export const WRAPPED: Record<Parcel, Wrapped> = {
  commit: {
    w: 8,
    h: 6,
    draw(g) {
      box(g, 0, 0, 8, 6, 0xc8923c);
      g.rect(1, 1, 6, 1, 0xe0ac58);
      g.rect(3, 1, 2, 4, 0xf0dcb0);
    },
  },
  push: {
    w: 9,
    h: 7,
    draw(g) {
      box(g, 0, 0, 9, 7, 0x3c8c6c);
      g.rect(4, 1, 1, 5, 0xe4f4e8);
      g.rect(3, 2, 3, 1, 0xe4f4e8);
      g.rect(2, 3, 5, 1, 0xe4f4e8);
    },
  },
  pr: {
    w: 10,
    h: 7,
    draw(g) {
      box(g, 0, 0, 10, 7, 0xf1ecd9);
      for (const [x, y] of [
        [1, 1],
        [2, 2],
        [7, 2],
        [8, 1],
      ] as const)
        g.rect(x, y, 1, 1, 0xb8ae90);
      g.rect(4, 2, 3, 3, 0xd83a3a);
      g.rect(5, 3, 1, 1, 0xffb0a0);
    },
  },
};

/** Git's mark: a branch on a diamond, 13 pixels across. */
function gitPlate(g: Paint, x: number, y: number): void {
  const [cx, cy] = [x + 6, y + 6];
  for (let dy = -6; dy <= 6; dy++) {
    // The middle row is 13 pixels of ink with 11 of colour on it. At the tips half is 0 and the
    // colour's width would be -1, so only ink is drawn.
    const half = 6 - Math.abs(dy);
    g.rect(cx - half, cy + dy, 2 * half + 1, 1, INK);
    if (half) g.rect(cx - half + 1, cy + dy, 2 * half - 1, 1, 0xf05033);
  }
  g.rect(cx - 1, cy - 3, 1, 7, WHITE);
  for (const end of [-3, 3]) g.rect(cx - 2, cy + end, 3, 1, WHITE);
  g.rect(cx, cy, 2, 1, WHITE);
  g.rect(cx + 2, cy - 1, 1, 3, WHITE);
  g.rect(cx + 3, cy, 1, 1, WHITE);
}

export const hatchArea = ({ hatch, wallY }: RampPoints): Area => ({ x: hatch.x - 24, y: wallY - 16, w: 32, h: 16 });

/** The opening in the front wall that parcels leave by. */
export function drawHatch(g: Paint, { hatch, wallY }: RampPoints): void {
  const [x, y] = [hatch.x - 8, wallY - 14];
  box(g, x, y, 16, 12, 0x6b7388);
  g.rect(x + 1, y + 1, 14, 1, 0x8a92a8);
  g.rect(x + 2, y + 3, 12, 8, 0x14101c);
  gitPlate(g, hatch.x - 23, wallY - 14);
}

/**
 * Its sides follow the crate alone, so the 16 pixels wide chute fits only while the hatch's middle
 * is 4 to 22 pixels east of the crate's corner.
 */
export const chuteArea = ({ crate, wallY }: RampPoints): Area => ({
  x: crate.x - 4,
  y: wallY,
  w: 34,
  h: crate.y + 15 - wallY,
});

/** The chute under the hatch and the crate that it ends in. */
export function drawChute(g: Paint, { hatch, crate, wallY }: RampPoints): void {
  const { x, y } = crate;
  g.rect(x - 3, y + 12, 32, 2, 0x000000, 0.35);
  g.rect(x - 2, y + 1, 30, 12, INK);
  // The crate's dark inside comes before the chute and its planks after, so that the chute seems
  // to end within it.
  g.rect(x - 1, y + 2, 28, 5, 0x2a1c1c);
  for (const [i, color] of CHUTE.entries()) {
    g.rect(hatch.x - 8, wallY + 1 + 4 * i, 16, 4, INK);
    g.rect(hatch.x - 7, wallY + 1 + 4 * i, 14, 4, color);
    g.rect(hatch.x - 7, wallY + 1 + 4 * i, 14, 1, STEEL);
  }
  // The rails cover the outermost column on either side of the chute's 16.
  for (const rail of [-8, 7]) g.rect(hatch.x + rail, wallY, 1, 22, 0x3c4258);
  for (const [row, color] of [0x9a6840, 0x84562f].entries()) {
    g.rect(x - 1, y + 7 + row * 3, 28, 2, color);
    g.rect(x - 1, y + 9 + row * 3, 28, 1, 0x54341e);
  }
  for (const post of [-1, 12, 24]) g.rect(x + post, y + 6, 3, 6, 0xa87444);
}
