/*
 * Turns a reading into a share, a color and a warning, and paints the tank that shows them.
 * `drawTank` paints what stands still and `drawMotion` what moves over it. Both ask `liquidOf`
 * where the liquid is, so ripple and bubbles stay within what was painted.
 */
import type { LimitReading } from "../../../shared/events";
import { textWidth } from "../../pixel/font";
import { INK, shade } from "../../pixel/palette";
import { type LimitView, limitView } from "../../ui/allowance";
import { type Area, box, type Paint, write } from "../paint";

const LIQUID = { ok: 0x46c8e6, warn: 0xf2b830, hot: 0xe05050 } as const;
const EMPTY = 0x3a4658;
const GLASS = 0x0e1420;
const STEEL = 0x8a92a8;

/** How full a tank stands. */
interface TankState {
  /** The share left in percent; null without a reading. */
  left: number | null;
  color: number;
  /** Nearly nothing is left: it leaks. */
  urgent: boolean;
}

function tankState({ pct, level }: LimitView): TankState {
  if (pct === null) return { left: null, color: EMPTY, urgent: false };
  // A use of 130 percent leaves 0, and one of -5 leaves 100.
  const left = Math.max(0, Math.min(100, 100 - pct));
  // The color follows the level of the view, the leak only the share left, with 10 included.
  return { left, color: LIQUID[level], urgent: left <= 10 };
}

export const stateOf = (reading: LimitReading | null, now: number) => tankState(limitView(reading, now));

export interface Tank extends Area {
  label: string;
  /** Of the program whose allowance it holds. */
  plate: number;
  state: TankState;
}

/** Where the liquid can stand. */
function glassOf({ x, y, w, h }: Area): Area {
  return { x: x + 3, y: y + 3, w: w - 6, h: h - 6 };
}

export function liquidOf(tank: Tank): Area {
  const { x, y, w, h } = glassOf(tank);
  // In a glass 24 high, 40 percent gives 9.6 and thus 10 rows; 2 percent gives 0.48 and no liquid
  // at all.
  const full = Math.round((h * (tank.state.left ?? 0)) / 100);
  // Measured from the bottom, so the surface sinks while the floor stays.
  return { x, y: y + h - full, w, h: full };
}

/** Everything of a tank that stands still. */
export function drawTank(g: Paint, tank: Tank): void {
  const { x, y, w, h, label, plate, state } = tank;
  box(g, x + Math.floor(w / 2) - 4, y - 4, 8, 3, STEEL);
  g.rect(x, y, w, h, INK);
  g.rect(x + 1, y + 1, w - 2, h - 2, 0x5c6478);
  g.rect(x + 1, y + 1, 1, h - 2, STEEL);
  box(g, x - 1, y - 2, w + 2, 4, STEEL);
  g.rect(x, y - 1, w, 1, 0xc4cad8);
  box(g, x - 1, y + h - 3, w + 2, 4, 0x6c7488);
  const glass = glassOf(tank);
  // One row is missing below, as the foot starts right under the glass.
  g.rect(glass.x - 1, glass.y - 1, glass.w + 2, glass.h + 1, INK);
  g.rect(glass.x, glass.y, glass.w, glass.h, GLASS);
  const liquid = liquidOf(tank);
  if (liquid.h) {
    g.rect(liquid.x, liquid.y, liquid.w, liquid.h, state.color);
    g.rect(liquid.x + liquid.w - 3, liquid.y, 3, liquid.h, shade(state.color, 0.82));
    g.rect(liquid.x, liquid.y, liquid.w, 1, shade(state.color, 1.3));
  }
  if (state.left === null) write(g, "?", x + Math.floor(w / 2) - 3, y + Math.floor(h / 2) - 4, 0x7a8aa0, 2);
  for (const share of [0.25, 0.5, 0.75])
    g.rect(glass.x + glass.w - 3, glass.y + Math.round(glass.h * share), 3, 1, 0xe8f0f8, 0.55);
  g.rect(glass.x + 1, glass.y, 2, glass.h, 0xffffff, 0.16);
  if (state.urgent)
    for (const [dx, dy] of [
      [5, 6],
      [6, 7],
      [5, 8],
      [6, 9],
      [7, 10],
    ] as const)
      g.rect(x + dx, y + dy, 1, 1, 0xc4cad8);
  const wide = textWidth(label) + 4;
  g.rect(x, y - 13, wide, 9, INK);
  g.rect(x, y - 13, wide, 8, plate);
  write(g, label, x + 2, y - 11, INK);
}

/** A bubble rises by a pixel in that time. */
export const BUBBLE_MS = 140;

/** What moves in a tank: bubbles, a ripple and, when little is left, a drip. */
export function drawMotion(g: Paint, tank: Tank, seed: number, now: number): void {
  const { x, y, h, state } = tank;
  const liquid = liquidOf(tank);
  if (liquid.h) {
    // The ripple is 3 wide and starts at most 3 before the right edge, so it never leaves the
    // liquid.
    const ripple = (Math.floor(now / 260) + seed) % (liquid.w - 2);
    g.rect(liquid.x + ripple, liquid.y, 3, 1, shade(state.color, 0.8));
  }
  if (liquid.h > 6)
    for (let i = 0; i < 3; i++) {
      // Ends 2 rows below the surface and starts again at the bottom. That is why liquid of 6 rows
      // or less has no bubbles. The 23 spreads the three over the height.
      const rise = (Math.floor(now / BUBBLE_MS) + 23 * i + 7 * seed) % (liquid.h - 3);
      // The bound of 1 keeps a narrow tank from a remainder by 0, which is NaN.
      const bx = liquid.x + 2 + ((5 * i + seed) % Math.max(1, liquid.w - 4));
      g.rect(bx, liquid.y + liquid.h - 2 - rise, 1, 1, shade(state.color, 1.5), 0.8);
    }
  // The drop falls for 9 steps of 14 and is gone for the other 5.
  const fallen = Math.floor(now / 110) % 14;
  if (state.urgent && fallen < 9) g.rect(x + 5, y + h + fallen, 1, 2, state.color);
}
