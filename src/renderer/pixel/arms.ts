import type { PixelRows } from "./sprites";

/** A piece of an arm, as a rectangle of sleeve or skin. */
type Limb = readonly [x: number, y: number, w: number, h: number, letter: "c" | "s"];

export interface Arms {
  /** The arms that hang no longer: the one at the picture's left, right, or both. From the side there is one. */
  lifts: "left" | "right" | "both";
  limbs: readonly Limb[];
}

export const arms = (lifts: Arms["lifts"], ...limbs: Limb[]): Arms => ({ lifts, limbs });

const WIDTH = 16;
const SHOULDER_Y = 13;
const HIP_Y = 18;

type Grid = string[][];

function put(grid: Grid, x: number, y: number, letter: string): void {
  if (grid[y]?.[x] !== undefined) grid[y][x] = letter;
}

/** Takes an arm that hangs off the picture; from the side the coat behind it shows. */
function lower(grid: Grid, lifts: "left" | "right" | "both", side: boolean, stout: number): void {
  if (side) {
    for (let y = SHOULDER_Y + 1; y < HIP_Y; y++)
      for (let x = 5; x < 10; x++) put(grid, x, y, y === HIP_Y - 1 && stout ? "b" : "c");
    for (let x = 6; x < 10; x++) if (grid[HIP_Y]![x] === "o") put(grid, x, HIP_Y, "p");
    return;
  }
  for (let y = SHOULDER_Y + 1; y <= HIP_Y; y++)
    for (let x = 1; x < 4 - stout; x++) {
      if (lifts !== "right") put(grid, x, y, " ");
      if (lifts !== "left") put(grid, WIDTH - 1 - x, y, " ");
    }
}

function drawLimbs(grid: Grid, limbs: readonly Limb[]): void {
  const around = (edge: number) => {
    for (const [x, y, w, h, letter] of limbs)
      for (let dy = -edge; dy < h + edge; dy++)
        for (let dx = -edge; dx < w + edge; dx++) {
          const corner = (dx < 0 || dx >= w) && (dy < 0 || dy >= h);
          if (!corner) put(grid, x + dx, y + dy, edge ? "o" : letter);
        }
  };
  around(1);
  around(0);
}

/** A stout figure's arms stand further out. */
function moved(limbs: readonly Limb[], side: boolean, stout: number): Limb[] {
  return limbs.map(([x, y, w, h, letter]) => [x + (side ? 0 : x < 5 ? -stout : x > 10 ? stout : 0), y, w, h, letter]);
}

/** A figure with its arms elsewhere than at its sides; the side view faces right. */
export function withArms(rows: PixelRows, { lifts, limbs }: Arms, side: boolean, stout = 0): string[] {
  const grid = rows.map((row) => [...row]);
  lower(grid, lifts, side, stout);
  drawLimbs(grid, moved(limbs, side, stout));
  return grid.map((row) => row.join(""));
}
