import { type PixelRows, stamp, undressed, type View } from "../../pixel/sprites";
import { ARMS, type Limb, type StaffPose } from "./arms";
import { COSTUMES, type Costume } from "./costumes";

export type StaffKind = keyof typeof COSTUMES;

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

function dressed({ hair, head, clothes, legs }: Costume, view: View, step: "stand" | "walk1" | "walk2"): string[] {
  let rows = undressed(hair, view, step);
  rows = stamp(rows, head[view], 0);
  if (legs) rows = [...rows.slice(0, 19), ...legs[view === "side" ? "side" : "front"][step]];
  return stamp(rows, clothes[view], 12);
}

/** The figure of one who isn't an agent, 16 by 24, standing or in mid-step; the side view faces right. */
export function staffPixels(kind: StaffKind, view: View, pose: StaffPose, step?: "walk1" | "walk2"): PixelRows {
  const costume: Costume = COSTUMES[kind];
  const rows = dressed(costume, view, step ?? "stand");
  const arms = ARMS[pose]?.[view];
  if (!arms) return rows;
  const grid = rows.map((row) => [...row]);
  const { stout = 0 } = costume;
  lower(grid, arms.lifts, view === "side", stout);
  drawLimbs(grid, moved(arms.limbs, view === "side", stout));
  return grid.map((row) => row.join(""));
}
