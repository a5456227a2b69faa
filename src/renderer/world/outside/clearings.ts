/*
 * Paints the scenes in the woods from a table of centres and radii. clearingArea gives the
 * rectangle an entry needs; drawClearing lays its ground, scatters tufts and flowers and then
 * calls the entry's own draw function, which works in offsets from the centre and must fit radii
 * it is not told. Later shapes cover earlier ones, so the order of calls is part of the picture.
 */
import { INK } from "../../pixel/palette";
import { type Area, box, ellipse, type Paint, rng } from "../paint";
import { GRASS } from "./grounds";

interface Clearing {
  x: number;
  y: number;
  rx: number;
  ry: number;
  draw: (g: Paint, x: number, y: number) => void;
}

/** What one finds in the woods around the office. */
export const CLEARINGS: readonly Clearing[] = [
  { x: 64, y: -196, rx: 66, ry: 36, draw: pond },
  { x: 396, y: -206, rx: 54, ry: 36, draw: cabin },
  { x: 452, y: 470, rx: 50, ry: 30, draw: camp },
  { x: 40, y: 486, rx: 52, ry: 28, draw: stones },
  { x: -330, y: 110, rx: 50, ry: 34, draw: stones },
  { x: 826, y: 120, rx: 62, ry: 36, draw: pond },
];

/**
 * The margin of 16 has to hold the dark rim, which reaches 4 beyond the radii. The pond at 64,
 * -196 with radii 66 and 36 gets x -18, y -248, w 164, h 104.
 */
export function clearingArea({ x, y, rx, ry }: Clearing): Area {
  return { x: x - rx - 16, y: y - ry - 16, w: 2 * rx + 32, h: 2 * ry + 32 };
}

/** The open ground with what stands on it; the trees around it are painted by the woods. */
export function drawClearing(g: Paint, { x, y, rx, ry, draw }: Clearing): void {
  const rand = rng(x * 7 + y);
  ellipse(g, x, y, rx + 4, ry + 4, 0x0c1c16);
  ellipse(g, x, y, rx, ry, GRASS);
  ellipse(g, x, y, rx - 8, ry - 6, 0x24402e);
  for (let i = 0; i < rx; i++) {
    // The square root spreads the tufts evenly over the ellipse; without it they would crowd at
    // the centre. The factor 0.9 keeps them off the rim.
    const [turn, far] = [rand() * 2 * Math.PI, Math.sqrt(rand()) * 0.9];
    const [tx, ty] = [Math.round(x + Math.cos(turn) * rx * far), Math.round(y + Math.sin(turn) * ry * far)];
    g.rect(tx, ty, 1, 2, 0x3a6a44);
    if (i % 7 === 0) g.rect(tx, ty - 1, 2, 2, [0xf2d23c, 0xf4f4f8, 0xf07ab0][i % 3]!);
  }
  draw(g, x, y);
}

function pond(g: Paint, x: number, y: number): void {
  // The water lies one pixel lower and its radii are two smaller, so the bank shows 3 pixels at
  // the top and 1 at the bottom.
  ellipse(g, x, y + 2, 42, 20, 0x5a4a3c);
  ellipse(g, x, y + 3, 40, 18, 0x1c3a5c);
  ellipse(g, x - 4, y + 1, 32, 13, 0x26507a);
  for (const [dx, dy, w] of [
    [-24, -4, 12],
    [2, -8, 16],
    [-10, 6, 14],
    [14, 4, 9],
  ] as const)
    g.rect(x + dx, y + dy, w, 1, 0x6aa4cc, 0.7);
  for (const [dx, dy] of [
    [-22, 8],
    [-15, 11],
    [20, -5],
  ] as const) {
    ellipse(g, x + dx, y + dy, 3, 1.5, 0x3f8a4c);
    g.rect(x + dx, y + dy - 1, 2, 1, 0xf0a0c0);
  }
  // A little pier with a boat.
  for (const dx of [26, 32, 38]) g.rect(x + dx, y + 8, 2, 5, INK);
  g.rect(x + 22, y + 5, 24, 5, INK);
  g.rect(x + 23, y + 6, 22, 3, 0x9a6840);
  for (let dx = 25; dx < 44; dx += 4) g.rect(x + dx, y + 6, 1, 3, 0x6a4428);
  ellipse(g, x + 8, y + 9, 9, 4, INK);
  ellipse(g, x + 8, y + 9, 8, 3, 0xb84a40);
  ellipse(g, x + 8, y + 8, 6, 2, 0x5c3828);
}

function cabin(g: Paint, x: number, y: number): void {
  ellipse(g, x + 2, y + 16, 30, 5, 0x000000, 0.3);
  g.rect(x + 10, y - 26, 7, 12, INK);
  g.rect(x + 11, y - 25, 5, 11, 0x7a5a5c);
  // Each row is 2 wider than the one above, from 28 to 58, and every fourth is dark. The chimney
  // is already there, so the roof covers part of its foot.
  for (let row = 0; row < 16; row++) g.rect(x - 14 - row, y - 18 + row, 28 + 2 * row, 1, row % 4 ? 0x8a3c3c : 0x6a2c30);
  g.rect(x - 15, y - 19, 30, 1, INK);
  g.rect(x - 31, y - 3, 62, 2, INK);
  g.rect(x - 25, y - 1, 50, 18, INK);
  for (let row = 0; row < 16; row += 4) {
    g.rect(x - 24, y + row, 48, 3, 0x9a6840);
    g.rect(x - 24, y + row, 48, 1, 0xb88454);
  }
  box(g, x - 4, y + 4, 9, 13, 0x5c3828);
  g.rect(x + 2, y + 10, 1, 1, 0xf2c230);
  for (const dx of [-18, 11]) {
    box(g, x + dx, y + 4, 8, 7, 0xffd070);
    g.rect(x + dx + 3, y + 5, 1, 5, INK);
  }
  for (let i = 0; i < 4; i++) g.rect(x - 2 + (i % 2) * 2, y + 19 + i * 3, 5, 2, 0x7c7c94);
  for (const [dx, dy, size] of [
    [13, -31, 3],
    [16, -36, 4],
    [20, -42, 5],
  ] as const)
    ellipse(g, x + dx, y + dy, size, size - 1, 0xc8ccd8, 0.35);
}

function camp(g: Paint, x: number, y: number): void {
  ellipse(g, x - 14, y + 9, 22, 4, 0x000000, 0.3);
  for (let row = 0; row < 20; row++) {
    g.rect(x - 15 - row, y - 11 + row, 2 + 2 * row, 1, INK);
    // One pixel narrower at either side than the ink beneath, which leaves the outline; the first
    // two rows stay ink and form the peak.
    if (row > 1) g.rect(x - 14 - row, y - 11 + row, 2 * row, 1, row % 6 < 3 ? 0xe0983a : 0xc87c2c);
  }
  for (let row = 0; row < 11; row++) g.rect(x - 14 - Math.floor(row / 2), y - 2 + row, 1 + row, 1, 0x2a1c24);
  for (const [dx, dy] of [
    [18, 6],
    [28, 6],
    [23, 9],
    [20, 3],
    [26, 3],
  ] as const)
    g.rect(x + dx - 1, y + dy, 3, 2, 0x7c7c94);
  ellipse(g, x + 23, y + 3, 14, 8, 0xffb040, 0.14);
  g.rect(x + 21, y + 1, 5, 5, 0xf06a2c);
  g.rect(x + 22, y - 2, 3, 6, 0xf8a83c);
  g.rect(x + 23, y - 4, 1, 5, 0xffe890);
}

function stones(g: Paint, x: number, y: number): void {
  for (const [dx, dy, tall] of [
    [-28, -4, 13],
    [-14, -12, 16],
    [4, -13, 15],
    [20, -6, 12],
    [24, 6, 10],
    [-22, 8, 10],
  ] as const) {
    ellipse(g, x + dx + 4, y + dy + 5, 7, 2, 0x000000, 0.3);
    // The foot stays at y + dy + 5 whatever the height: with dy -12 and tall 16 the stone spans y
    // - 22 to y - 7.
    g.rect(x + dx, y + dy - tall + 6, 8, tall, INK);
    g.rect(x + dx + 1, y + dy - tall + 7, 6, tall - 2, 0x6c7084);
    g.rect(x + dx + 1, y + dy - tall + 7, 3, tall - 4, 0x8a90a4);
    g.rect(x + dx + 2, y + dy + 1, 4, 2, 0x3f7a4c);
  }
  ellipse(g, x, y + 3, 8, 3, 0x6c7084);
}
