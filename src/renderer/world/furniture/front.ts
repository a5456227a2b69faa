/*
 * Paints the map's bottom row as the street side of the house and works out where its panes and
 * lamps are. Both functions that need those places use the same list, so light and frame cannot
 * drift apart. Door, lamps and mat follow the first E tile, which the map must have, while windows
 * keep a fixed spacing.
 */
import { TILE, type TileMap } from "../layout";
import { lampPost, NEAR_LAMPS } from "../outside/grounds";
import { type Area, box, type Paint } from "../paint";
import { P } from "./tones";

/** Here is an opening for parcels instead of a window. */
const HATCH_X = 264;

/** The panes and lamps of the front that shine after dark. */
export function frontLights(map: TileMap): Area[] {
  const top = (map.h - 1) * TILE;
  const door = map.spots("E")[0]!.x * TILE;
  // Candidates stand at 24, 72 and so on up to 408. Those near the door are dropped: with the door
  // at 224, the one at 216 goes.
  const windows = Array.from({ length: 9 }, (_, i) => 24 + i * 48)
    .filter((x) => (x < door - 30 || x > door + 40) && x !== HATCH_X)
    .map((x) => ({ x: x + 1, y: top + 6, w: 16, h: 7 }));
  // Both lamps keep three pixels of distance from the two-tile doorway.
  return [...windows, ...[door - 5, door + 2 * TILE + 3].map((x) => ({ x, y: top + 6, w: 2, h: 4 }))];
}

/** The front of the house as seen from the street: bricks, windows, lamps beside the door. */
export function front(g: Paint, map: TileMap): void {
  const top = (map.h - 1) * TILE;
  const width = map.w * TILE;
  const door = map.spots("E")[0]!.x * TILE;
  // Two stretches of brick leave the doorway open between them.
  bricks(g, top, 0, door);
  bricks(g, top, door + 2 * TILE, width);
  for (const { x, y, w, h } of frontLights(map)) {
    // Width tells the two apart: panes are 16 wide, lamps 2.
    const lamp = w < 4;
    box(g, x - 1, y - 1, w + 2, h + 2, lamp ? 0xd8b070 : 0x5c7890);
    if (lamp) continue;
    g.rect(x, y, w, 2, 0x8fb4cc);
    g.rect(x + 7, y, 2, h, P.ink);
    g.rect(x - 2, y + h + 1, w + 4, 1, 0xa88890);
  }
  for (const x of [door - 2, door + 2 * TILE]) g.rect(x, top, 2, TILE, P.ink);
  for (const x of NEAR_LAMPS) lampPost(g, x, 276);
}

function bricks(g: Paint, top: number, from: number, to: number): void {
  g.rect(from, top + 2, to - from, 2, P.ink);
  g.rect(from, top + 4, to - from, 12, P.brick);
  for (let row = 0; row < 3; row++) {
    const y = top + 5 + row * 4;
    // Every second row starts 4 pixels further left to stagger the joints. Bricks are clipped to
    // the stretch: from 0, the one at -4 shows pixels 0 to 2 and its joint at 3.
    for (let x = from - (row % 2) * 4; x < to; x += 8) {
      const left = Math.max(from, x);
      const right = Math.min(to, x + 7);
      if (right > left) g.rect(left, y, right - left, 1, P.brickLit, 0.55);
      if (x + 7 < to && x + 7 >= from) g.rect(x + 7, y, 1, 3, P.brickDark);
    }
    g.rect(from, y + 3, to - from, 1, P.brickDark);
  }
  g.rect(from, top + 15, to - from, 1, P.ink);
}

export function doormat(g: Paint, map: TileMap): void {
  const { x, y } = map.spots("E")[0]!;
  g.rect(x * TILE + 3, y * TILE + 2, 26, 11, 0x4a3a3a);
  g.rect(x * TILE + 5, y * TILE + 4, 22, 7, 0x7a5a44);
  // i is even, so (i % 4) / 2 is 0 or 1 and the stripes alternate by one row.
  for (let i = 0; i < 22; i += 2) g.rect(x * TILE + 5 + i, y * TILE + 4 + (i % 4) / 2, 1, 6, 0x8f6c50);
}
