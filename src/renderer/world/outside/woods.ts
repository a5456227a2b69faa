/*
 * Builds the forest that frames the grounds and returns it as one layer that takes no pointer
 * events. One repeating tile of treetops fills four strips outside the grounds, the clearings are
 * laid over them, and loose trees along the edge cover the line where the strips begin. Trees are
 * sorted by height on the screen before they are painted, so that nearer crowns cover those
 * behind. Chance comes from seeded generators, so one draw more or less changes the trees that
 * follow it.
 */
import { Container, TilingSprite } from "pixi.js";
import type { TileMap } from "../layout";
import { type Area, ellipse, type Paint, rng } from "../paint";
import { crispTexture, paintedCanvas, still } from "../surface";
import { CLEARINGS, clearingArea, drawClearing } from "./clearings";
import { groundsArea } from "./grounds";

const TILE_SIZE = 256;
const TILE: Area = { x: 0, y: 0, w: TILE_SIZE, h: TILE_SIZE };
const FAR = 2400;
const EDGE = 46;
const CLEARING = 14;
type Crown = readonly [number, number, number];
const CROWNS: readonly Crown[] = [
  [0x14382a, 0x1c4a34, 0x28603e],
  [0x123428, 0x194430, 0x235638],
  [0x183a26, 0x22502e, 0x30683a],
  [0x163c30, 0x1f5040, 0x2e6a52],
  [0x1a3c20, 0x2a5828, 0x417a34],
];
/** Here and there one has turned. */
const AUTUMN: Crown = [0x44301e, 0x604324, 0x80602c];

function pick(rand: () => number): Crown {
  return rand() < 0.04 ? AUTUMN : CROWNS[Math.floor(rand() * CROWNS.length)]!;
}

/**
 * The shadow goes first, two pixels lower and a pixel wider on each side. The lighter tones
 * follow, each smaller and further to the upper left, so their order matters.
 */
function crown(g: Paint, x: number, y: number, r: number, tones: Crown): void {
  ellipse(g, x, y + 2, r + 1, r, 0x0a1612);
  ellipse(g, x, y, r, r - 1, tones[0]);
  ellipse(g, x - 1, y - 2, r * 0.72, r * 0.6, tones[1]);
  ellipse(g, x - 2, y - r * 0.45, r * 0.36, r * 0.26, tones[2]);
}

/** How far the largest crown reaches from its middle. */
const REACH = 16;
/**
 * A crown of radius 13 has a shadow that ends 15 pixels below its middle, so a margin of 16 misses
 * none that touches the area.
 */
const reaches = ({ x, y, w, h }: Area, cx: number, cy: number) =>
  cx > x - REACH && cx < x + w + REACH && cy > y - REACH && cy < y + h + REACH;

/** A seamless piece of treetops: what leaves at one side comes back at the other, and stands before what is behind it. */
function treetops(g: Paint): void {
  const rand = rng(5);
  g.rect(0, 0, TILE_SIZE, TILE_SIZE, 0x0c1c16);
  const trees: { x: number; y: number; r: number; tones: Crown }[] = [];
  for (let row = 0; row < 22; row++)
    for (let col = 0; col < 14; col++) {
      const x = Math.round((col + (row % 2) / 2) * (TILE_SIZE / 14) + rand() * 7);
      const y = Math.round(row * (TILE_SIZE / 22) + rand() * 4);
      const r = 8 + Math.floor(rand() * 4);
      const tones = pick(rand);
      // A tree at x 250 is also tried at -6 and 506. The copy at -6 still reaches into the tile
      // and is kept, which closes the seam.
      for (const dx of [-TILE_SIZE, 0, TILE_SIZE])
        for (const dy of [-TILE_SIZE, 0, TILE_SIZE])
          if (reaches(TILE, x + dx, y + dy)) trees.push({ x: x + dx, y: y + dy, r, tones });
    }
  // Equal heights are settled by x, so that two overlapping trees cover each other the same way at
  // both sides of the seam.
  trees.sort((a, b) => a.y - b.y || a.x - b.x);
  for (const { x, y, r, tones } of trees) crown(g, x, y, r, tones);
}

/** The trees at a clearing's edge, those in front last. */
function around(g: Paint, { x, y, rx, ry }: { x: number; y: number; rx: number; ry: number }): void {
  const rand = rng(x + y);
  // Radii of 40 and 28 give 20 trees, some 11 pixels apart, close enough for crowns of radius 8 to
  // 11 to overlap.
  const count = Math.round((rx + ry) / 3.4);
  const ring = Array.from({ length: count }, (_, i) => {
    const turn = (i * 2 * Math.PI) / count;
    return { cx: x + Math.cos(turn) * (rx + 3), cy: y + Math.sin(turn) * (ry + 3) };
  });
  for (const { cx, cy } of ring.sort((a, b) => a.cy - b.cy))
    crown(g, Math.round(cx), Math.round(cy), 8 + Math.floor(rand() * 4), pick(rand));
}

/** Woods all around the grounds: the road leads into them, and so do the cars. */
export function woods(map: TileMap): Container {
  const grounds = groundsArea(map);
  // The boards on the north lawn need the sky behind them.
  const { x, y, w, h } = { ...grounds, y: grounds.y - CLEARING, h: grounds.h + CLEARING };
  const layer = new Container({ eventMode: "none", interactiveChildren: false });
  const texture = crispTexture(paintedCanvas(TILE, treetops));
  // The shift puts the tile's corner on a multiple of 256 whatever the strip's start: at -2400 it
  // is 96, which leads to -2304.
  const strip = (sx: number, sy: number, width: number, height: number) => {
    const sprite = new TilingSprite({ texture, width, height });
    sprite.position.set(sx, sy);
    // The pieces continue one another.
    sprite.tilePosition.set(-sx % TILE_SIZE, -sy % TILE_SIZE);
    layer.addChild(sprite);
  };
  strip(x - FAR, y - FAR, w + 2 * FAR, FAR - 6);
  strip(x - FAR, y + h + 6, w + 2 * FAR, FAR);
  strip(x - FAR, y - 6, FAR - 6, h + 12);
  strip(x + w + 6, y - 6, FAR, h + 12);
  for (const clearing of CLEARINGS)
    layer.addChild(
      still(clearingArea(clearing), (g) => {
        drawClearing(g, clearing);
        around(g, clearing);
      }),
    );
  const rand = rng(23);
  const trees: [number, number, number][] = [];
  // These straddle the edge, from 6 pixels outside to 2 inside, and so cover the strips' border.
  for (let i = -10; i < w + 20; i += 9) {
    trees.push([x + i, y - 6 + rand() * 8, 9 + rand() * 4]);
    trees.push([x + i, y + h + 6 - rand() * 8, 9 + rand() * 4]);
  }
  for (let i = 0; i < h; i += 8) {
    trees.push([x - 8 + rand() * 10, y + i, 9 + rand() * 4]);
    trees.push([x + w + 8 - rand() * 10, y + i, 9 + rand() * 4]);
  }
  trees.sort((a, b) => a[1] - b[1]);
  const paint = (area: Area) => (g: Paint) => {
    // The index counts all trees, not just this area's, so a tree painted in two neighbouring
    // borders has the same colours in both.
    for (const [i, [tx, ty, r]] of trees.entries())
      if (reaches(area, tx, ty)) crown(g, Math.round(tx), Math.round(ty), Math.round(r), CROWNS[i % CROWNS.length]!);
  };
  // Four borders rather than one picture, most of which would be blended for nothing.
  const border = { x: x - EDGE, w: w + 2 * EDGE };
  // The side pieces start where the upper and lower ones end, so none overlap; this needs grounds
  // more than 92 pixels high.
  for (const area of [
    { ...border, y: y - EDGE, h: 2 * EDGE },
    { ...border, y: y + h - EDGE, h: 2 * EDGE },
    { x: x - EDGE, y: y + EDGE, w: 2 * EDGE, h: h - 2 * EDGE },
    { x: x + w - EDGE, y: y + EDGE, w: 2 * EDGE, h: h - 2 * EDGE },
  ])
    layer.addChild(still(area, paint(area)));
  return layer;
}
