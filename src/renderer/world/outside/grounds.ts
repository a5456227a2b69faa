/*
 * Paints the ground around the building, measured from the building's corner, so that what lies
 * west or north of it has negative coordinates. drawGrounds fills the rectangle of groundsArea
 * from the lawn up; lamp posts and glows have functions of their own and can go on other layers.
 * Tufts, flower beds and the northern trees draw from one random sequence, so taking more or fewer
 * numbers for one moves what comes after it.
 */
import { INK } from "../../pixel/palette";
import { TILE, type TileMap } from "../layout";
import { type Area, ellipse, type Paint, rng } from "../paint";

/** How far the grounds reach beyond the building, in art pixels. */
export const GROUNDS = { west: 224, east: 224, north: 64, south: 112 };
export const GRASS = 0x1e3326;
const TUFTS = [0x2a4a34, 0x17291e];
const FLOWERS = [0xf07ab0, 0xf2d23c, 0xf4f4f8, 0xa884f0, 0xf0924a];
const HEDGE = { dark: 0x14301f, leaf: 0x245a36, lit: 0x327a46 };
const PAVING = 0x55556a;
const JOINT = 0x454558;
const KERB = 0x7c7c94;
const ROAD = 0x2c2b38;
const PAINT = 0xe8dc9c;

export function groundsArea(map: TileMap): Area {
  const { west, east, north, south } = GROUNDS;
  return { x: -west, y: -north, w: map.w * TILE + west + east, h: map.h * TILE + north + south };
}

/**
 * x and y are the middle of the crown, and s scales the offsets around it. Rectangles are rounded
 * to whole pixels, because s may be a fraction.
 */
export function drawTree(g: Paint, x: number, y: number, s: number): void {
  ellipse(g, x + 2, y + 10 * s, 9 * s, 4 * s, 0x000000, 0.28);
  g.rect(x - 2, Math.round(y + 2 * s), 5, Math.round(8 * s) + 1, INK);
  g.rect(x - 1, Math.round(y + 2 * s), 3, Math.round(8 * s), 0x5a3c2c);
  ellipse(g, x, y, 10 * s + 1, 10 * s + 1, 0x0c1a14);
  ellipse(g, x, y, 10 * s, 10 * s, 0x1c4a30);
  ellipse(g, x - 4 * s, y - 3 * s, 6 * s, 6 * s, 0x28643c);
  ellipse(g, x + 4 * s, y - 2 * s, 5 * s, 5 * s, 0x235a38);
  ellipse(g, x - s, y - 6 * s, 3 * s, 3 * s, 0x3f8a4c);
  for (const [dx, dy] of [
    [-6, 3],
    [2, 4],
    [6, -5],
    [-3, -1],
  ] as const)
    g.rect(Math.round(x + dx * s), Math.round(y + dy * s), 2, 1, 0x3f8a4c, 0.8);
}

/** Kept free on the north lawn: the tanks stand here. */
const YARD = { from: 304, to: 472 };
const inYard = (x: number, reach = 0) => x + reach > YARD.from && x - reach < YARD.to;

function hedge(g: Paint, { x, w }: Area, top: number, tall: number, free = false): void {
  for (let i = 0; i * 6 < w; i++) {
    const [cx, cy] = [x + i * 6, top + (i % 2)];
    // Tests the clump's own six pixels, so the gap is exactly the yard: with x at -224 the clump
    // at 298 still stands, those from 304 to 466 are left out and the one at 472 stands again.
    if (free && inYard(cx + 3, 3)) continue;
    g.rect(cx, top + 2, 6, tall - 1, HEDGE.dark);
    g.rect(cx, cy, 5, tall, i % 3 ? HEDGE.leaf : HEDGE.lit);
    g.rect(cx + 1, cy, 2, 1, 0x4c9a58);
    g.rect(cx + 5, cy + 2, 1, tall - 2, HEDGE.dark);
    g.rect(cx + 1 + (i % 3), cy + 4, 1, 1, HEDGE.dark);
  }
}

function flowerBed(g: Paint, x: number, y: number, rand: () => number): void {
  const [w, h] = [48, 9];
  g.rect(x - 1, y - 1, w + 2, h + 2, 0x14201a);
  g.rect(x, y, w, h, 0x3e2c28);
  g.rect(x, y, w, 1, 0x5c4438);
  // Makes 17 flowers and takes three numbers for each from the caller's sequence. The -3 in both
  // ranges keeps heads and stems within the soil.
  for (let i = 0; i < (w * h) / 26; i++) {
    const fx = x + 1 + Math.floor(rand() * (w - 3));
    const fy = y + 1 + Math.floor(rand() * (h - 3));
    g.rect(fx, fy, 1, 2, 0x3f8a4c);
    g.rect(fx, fy - 1, 2, 2, FLOWERS[Math.floor(rand() * FLOWERS.length)]!);
  }
}

function pavement(g: Paint, { x, w }: Area, top: number, tall: number): void {
  g.rect(x, top, w, tall, PAVING);
  g.rect(x, top, w, 1, 0x66667c);
  for (let joint = x; joint < x + w; joint += 16) {
    g.rect(joint, top, 1, tall, JOINT);
    // Shades every third slab. This needs x to be a multiple of 16, as -224 is; with another x the
    // remainder is never 0. At -192 it is -0, which still equals 0.
    if ((joint / 16) % 3 === 0) g.rect(joint + 1, top + 1, 15, tall - 2, 0x5c5c72, 0.6);
  }
}

/**
 * Fits between the two pavements: kerb at 300, tarmac from 302 to 341, kerb at 342, the next
 * pavement at 344. These heights are fixed and do not follow map.h.
 */
function road(g: Paint, { x, w }: Area): void {
  g.rect(x, 300, w, 2, KERB);
  g.rect(x, 302, w, 40, ROAD);
  g.rect(x, 302, w, 1, INK, 0.5);
  g.rect(x, 342, w, 2, KERB);
  for (let stripe = x + 40; stripe < x + w; stripe += 160) g.rect(stripe, 302, 3, 40, PAINT, 0.25);
  for (let dash = x; dash < x + w; dash += 32) g.rect(dash, 321, 16, 2, PAINT);
}

/** The lawn with all that stands still on it, painted as a night scene; the hour's light brightens it. */
export function drawGrounds(g: Paint, map: TileMap): void {
  const rand = rng(11);
  const area = groundsArea(map);
  const { x: x0, y: y0, w, h } = area;
  const x1 = x0 + w;
  g.rect(x0, y0, w, h, GRASS);
  for (let y = y0; y < y0 + h; y += 32) g.rect(x0, y, w, 16, 0xffffff, 0.02);
  for (let i = 0; i < (w * h) / 70; i++) {
    const tx = x0 + Math.floor(rand() * w);
    const ty = y0 + Math.floor(rand() * h);
    g.rect(tx, ty, 1, 2, TUFTS[Math.floor(rand() * 2)]!);
  }
  for (let i = 0; i < 5; i++) flowerBed(g, 12 + i * 60, -12, rand);
  hedge(g, area, -32, 9, true);
  pavement(g, area, 280, 20);
  road(g, area);
  // The doorstep follows the map's first E spot, so the map must have one.
  const door = map.spots("E")[0]!.x * TILE;
  g.rect(door, 272, 32, 8, 0x7c7c94);
  g.rect(door, 272, 32, 2, INK, 0.5);
  g.rect(door, 279, 32, 1, 0x9a9ab0);
  pavement(g, area, 344, 14);
  hedge(g, area, 364, 12);
  for (let i = 0; i < 27; i++) {
    const x = x0 + 16 + i * 34 + Math.floor(rand() * 10);
    const y = -42 + Math.floor(rand() * 8);
    const size = 1 + rand() * 0.4;
    // The three random numbers are taken before this test, so a tree left out does not shift those
    // after it.
    if (!inYard(x, 12)) drawTree(g, x, y, size);
  }
  for (const [x, y] of [
    [x0 + 10, 40],
    [x0 + 24, 150],
    [x0 + 12, 230],
    [x1 - 14, 60],
    [x1 - 22, 170],
    [x1 - 12, 240],
  ] as const)
    drawTree(g, x, y, 1.1);
  // The house stands on the lawn.
  g.rect(-2, 2, 2, 272, INK, 0.5);
  g.rect(map.w * TILE, 4, 5, 270, INK, 0.3);
}

/** They stand before the front, which paints them; the second beside the door, not in it. */
export const NEAR_LAMPS = [20, 168, 342, 428];
const FAR_LAMPS = Array.from({ length: 8 }, (_, i) => -GROUNDS.west + 60 + i * 120);

export function lampPost(g: Paint, x: number, y: number): void {
  g.rect(x - 1, y + 6, 4, 2, INK);
  g.rect(x, y - 12, 2, 20, 0x14121c);
  g.rect(x - 3, y - 15, 8, 5, INK);
  g.rect(x - 2, y - 14, 6, 3, 0xffe9a0);
}

/** Those across the road stand in front of the traffic. */
export function drawLampPosts(g: Paint): void {
  for (const x of FAR_LAMPS) lampPost(g, x, 344);
}

export function drawLampGlows(g: Paint): void {
  // Four ellipses lie over each other around the foot of the post: the middle gets all four
  // layers, the rim at 32 by 16 just one, so the light fades outwards.
  for (const [lamps, y] of [
    [NEAR_LAMPS, 276],
    [FAR_LAMPS, 344],
  ] as const)
    for (const x of lamps) for (let k = 4; k > 0; k--) ellipse(g, x + 1, y + 8, 8 * k, 4 * k, 0xffe9a0, 0.04);
}

/** The part of the grounds where the lamps stand and shine. */
export function lampArea(map: TileMap): Area {
  // Rows 262 to 373 hold the glows, which reach from 268 to 368, and the posts across the road,
  // from 329 to 351.
  return { ...groundsArea(map), y: 262, h: 112 };
}
