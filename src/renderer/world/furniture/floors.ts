/*
 * Draws the whole ground in one pass: each tile of the map picks a painter by its letter, then
 * shadows, rugs, the front and the doormat go on top. Planks and carpet share one random source
 * and take from it in map order, so an extra draw in one tile changes the specks of later ones.
 * Rugs and shadows sit at fixed pixel positions and do not follow a changed map.
 */
import { TILE, type TileMap } from "../layout";
import { ellipse, type Paint, rng } from "../paint";
import { doormat, front } from "./front";
import { P } from "./tones";

/**
 * A board's length in pixels; it is longer than a tile, so boards run on across tile borders.
 */
const BOARD = 40;
const FLOOR_KINDS = new Set(["w", "b", "k"]);
/**
 * The order is the priority: direct neighbours come before tiles two steps away, and left before
 * right. Diagonals are not looked at.
 */
const AROUND = [
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
  [-2, 0],
  [2, 0],
  [0, 2],
  [0, -2],
] as const;

/** A covered tile shows the floor of its room. */
function floorUnder(map: TileMap, x: number, y: number): string {
  // The first floor found wins: with carpet to the left and wood to the right the tile becomes
  // carpet. With no floor within reach it becomes wood.
  const near = AROUND.map(([dx, dy]) => map.at(x + dx, y + dy)).find((kind) => FLOOR_KINDS.has(kind));
  return near ?? "w";
}

function planks(g: Paint, x: number, y: number, rand: () => number): void {
  const tones = [P.woodA, P.woodB, P.woodC];
  for (let row = 0; row < 4; row++) {
    // Counts board rows over the whole map, not within the tile, so that the pattern joins up from
    // tile to tile.
    const course = 4 * y + row;
    // Shifts each row by 17 more than the one above, modulo 40: 0, 17, 34, 11. Seams of
    // neighbouring rows therefore don't line up.
    const shift = (17 * course) % BOARD;
    const top = y * TILE + row * 4;
    for (let i = 0; i < TILE; i++) {
      const gx = x * TILE + i + shift;
      const tone = tones[(7 * Math.floor(gx / BOARD) + 3 * course) % 3]!;
      // Goes pixel by pixel because a seam can fall anywhere in a tile: in row 1 of the map's
      // boards, tile 1 has it at i = 7, where gx is 40.
      g.rect(x * TILE + i, top, 1, 3, gx % BOARD === 0 ? P.woodSeam : tone);
    }
    g.rect(x * TILE, top + 3, TILE, 1, P.woodSeam, 0.75);
    // Starts at 3 to 12 and is 4 long, so the grain ends within its tile.
    if (rand() < 0.2) g.rect(x * TILE + 3 + Math.floor(rand() * 10), top + 1, 4, 1, P.woodGrain);
  }
}

function carpet(g: Paint, x: number, y: number, rand: () => number): void {
  g.rect(x * TILE, y * TILE, TILE, TILE, P.carpet);
  for (let i = 0; i < 7; i++) {
    const [dx, dy] = [Math.floor(rand() * TILE), Math.floor(rand() * TILE)];
    g.rect(x * TILE + dx, y * TILE + dy, 1, 1, rand() < 0.5 ? P.carpetDot : P.carpetLit);
  }
  // Small diamonds, woven in.
  if ((x + y) % 2) return;
  // Only tiles with an even x + y get here, so the diamonds stand like the squares of one colour
  // on a chessboard.
  const [mx, my] = [x * TILE + 7, y * TILE + 7];
  for (const [dx, dy] of [
    [0, -2],
    [-2, 0],
    [2, 0],
    [0, 2],
  ] as const)
    g.rect(mx + dx, my + dy, 2, 2, P.carpetLit, 0.7);
}

function checks(g: Paint, x: number, y: number): void {
  for (const cy of [0, 1])
    for (const cx of [0, 1]) {
      const [px, py] = [x * TILE + cx * 8, y * TILE + cy * 8];
      // 2 * x and 2 * y are even, so cx + cy alone decides. All tiles look the same, and their
      // squares still alternate across the borders.
      const even = (2 * x + cx + 2 * y + cy) % 2 === 0;
      g.rect(px, py, 8, 8, even ? P.checkA : P.checkB);
      g.rect(px, py, 8, 1, 0xffffff, 0.18);
      g.rect(px, py + 7, 8, 1, P.ink, 0.12);
    }
}

function wall(g: Paint, map: TileMap, x: number, y: number): void {
  // Columns from 19 on take the lounge's colours.
  const lounge = x > 18;
  const [px, py] = [x * TILE, y * TILE];
  g.rect(px, py, TILE, TILE, lounge ? P.loungeWall : P.wall);
  for (let i = 2; i < TILE; i += 4) g.rect(px + i, py, 1, TILE, lounge ? P.loungeLine : P.wallLine);
  // The top trim and the skirting below appear only where the wall begins and ends, so a wall
  // several tiles high gets one of each.
  if (map.at(x, y - 1) !== "F") {
    g.rect(px, py, TILE, 3, lounge ? P.loungeTop : P.wallTop);
    g.rect(px, py + 3, TILE, 1, P.ink, 0.3);
  }
  if (map.at(x, y + 1) !== "F") {
    g.rect(px, py + 11, TILE, 1, lounge ? P.loungeTrim : P.wallTrim);
    g.rect(px, py + 12, TILE, 1, P.baseLit);
    g.rect(px, py + 13, TILE, 3, P.base);
  }
}

/** A solid tile is the top of a wall, dark with a lit inner rim. */
function solid(g: Paint, map: TileMap, x: number, y: number): void {
  const [px, py] = [x * TILE, y * TILE];
  g.rect(px, py, TILE, TILE, P.rim);
  // The lit stripe needs wall both above and below; otherwise its opacity is 0 and nothing shows.
  g.rect(px + 6, py, 4, TILE, P.rimLit, map.at(x, y + 1) === "#" && map.at(x, y - 1) === "#" ? 0.5 : 0);
  const open = (dx: number, dy: number) => {
    const [nx, ny] = [x + dx, y + dy];
    // Places beyond the map don't count as open, so the outer edge gets no dark rim.
    return nx >= 0 && ny >= 0 && nx < map.w && ny < map.h && map.at(nx, ny) !== "#";
  };
  if (open(1, 0)) g.rect(px + TILE - 2, py, 2, TILE, P.ink);
  if (open(-1, 0)) g.rect(px, py, 2, TILE, P.ink);
  if (open(0, -1)) g.rect(px, py, TILE, 2, P.ink);
  // Comes last because the wall's face covers the side rims from the third row down.
  if (open(0, 1)) wallEnd(g, px, py);
}

/** Where a wall ends above an opening one sees its face, as at the back of the rooms. */
function wallEnd(g: Paint, x: number, y: number): void {
  g.rect(x, y + 2, TILE, 14, P.ink);
  g.rect(x + 2, y + 3, TILE - 4, 2, P.wallTop);
  g.rect(x + 2, y + 5, TILE - 4, 8, P.wall);
  for (let i = 4; i < TILE - 2; i += 4) g.rect(x + i, y + 5, 1, 7, P.wallLine);
  g.rect(x + 2, y + 12, TILE - 4, 1, P.baseLit);
  g.rect(x + 2, y + 13, TILE - 4, 2, P.base);
}

/**
 * Position and size are in pixels, not tiles; the tones are border, field and thread.
 */
interface Rug {
  x: number;
  y: number;
  w: number;
  h: number;
  tones: [number, number, number];
}

const RUGS: readonly Rug[] = [
  { x: 68, y: 154, w: 120, h: 76, tones: [0x8a4452, 0xa85a5e, 0xe0b070] },
  { x: 340, y: 122, w: 88, h: 76, tones: [0x2f5a6e, 0x3f748a, 0xe8c88a] },
  { x: 309, y: 52, w: 96, h: 34, tones: [0x7a4a62, 0x93607a, 0xf0c8a0] },
];

function rug(g: Paint, { x, y, w, h, tones }: Rug): void {
  const [dark, fill, thread] = tones;
  // The fringe lies outside the given size, two pixels on either side.
  for (let i = 1; i < h; i += 3) {
    g.rect(x - 2, y + i, 2, 1, thread);
    g.rect(x + w, y + i, 2, 1, thread);
  }
  g.rect(x, y, w, h, dark);
  g.rect(x + 2, y + 2, w - 4, h - 4, fill);
  for (let i = 4; i < w - 6; i += 6) {
    g.rect(x + i, y + 4, 3, 1, thread, 0.75);
    g.rect(x + i, y + h - 5, 3, 1, thread, 0.75);
  }
  for (let i = 8; i < h - 8; i += 6) {
    g.rect(x + 4, y + i, 1, 3, thread, 0.75);
    g.rect(x + w - 5, y + i, 1, 3, thread, 0.75);
  }
  g.rect(x + 8, y + 8, w - 16, h - 16, dark, 0.35);
}

/** The house's sign: a quill, woven into a round rug. */
const QUILL = [
  "..............###",
  "...........####.#",
  ".........#####.##",
  "........#####.##.",
  ".......####..###.",
  "......####.####..",
  ".....####.####...",
  ".....###.####....",
  "....###.####.....",
  "....##.####......",
  "...##.###........",
  "...#.###.........",
  "..#.##...........",
  "..#..............",
  ".#...............",
  "#................",
];

function quillRug(g: Paint, x: number, y: number): void {
  // Large to small: each ellipse leaves a ring of the one before it, one pixel wide between radius
  // 27 and 26. The factor 0.82 flattens the circles.
  for (const [r, color] of [
    [27, 0xd8b070],
    [26, 0x234a52],
    [23, 0xd8b070],
    [22, 0x2f626a],
  ] as const)
    ellipse(g, x, y, r, r * 0.82, color);
  QUILL.forEach((row, dy) => {
    // Draws each run of # as one strip; the offsets of 8 centre the 17 by 16 sign on the rug.
    for (const run of row.matchAll(/#+/g)) g.rect(x - 8 + run.index, y - 8 + dy, run[0].length, 1, 0xf0d49a);
  });
}

/** All floors and walls, one still drawing. */
export function drawFloors(g: Paint, map: TileMap): void {
  const rand = rng(11);
  for (let y = 0; y < map.h; y++)
    for (let x = 0; x < map.w; x++) {
      const tile = map.at(x, y);
      // X and S stand for covered tiles, so the floor is taken from around them before a painter
      // is chosen.
      const kind = tile === "X" || tile === "S" ? floorUnder(map, x, y) : tile;
      if (kind === "w" || kind === "E") planks(g, x, y, rand);
      else if (kind === "b") carpet(g, x, y, rand);
      else if (kind === "k") checks(g, x, y);
      else if (kind === "F") wall(g, map, x, y);
      else solid(g, map, x, y);
    }
  // A light shadow where walls meet the floor.
  for (const [x, y, w] of [
    [16, 32, 272],
    [304, 32, 160],
    [288, 48, 16],
    [288, 160, 16],
  ] as const) {
    // A stronger strip over a weaker one makes the shadow fade. It must follow the tile loop,
    // which would paint over it.
    g.rect(x, y, w, 2, P.ink, 0.28);
    g.rect(x, y + 2, w, 2, P.ink, 0.12);
  }
  g.rect(304, 207, 160, 1, P.ink, 0.45);
  for (const each of RUGS) rug(g, each);
  quillRug(g, 238, 184);
  // The front covers the map's bottom row, so it has to come after the tiles.
  front(g, map);
  doormat(g, map);
}
