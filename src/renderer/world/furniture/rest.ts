/*
 * Paints the lounge and kitchen pieces from small rectangles and ellipses, in art pixels counted
 * from the top left corner of a piece's footprint. Parts with a negative y rise above that
 * footprint. Later shapes cover earlier ones, so each function works from back to front and the
 * order of its calls matters. Nothing is kept between calls: variety comes from a piece's position
 * or, for plants, from the generator passed in.
 */
import { box, ellipse, type Paint, softBox } from "../paint";
import { mug } from "./desks";
import { P, WOOD } from "./tones";

/**
 * Lit, fill and dark, in the same order as an entry of BAGS.
 */
const SOFA: [number, number, number] = [P.sofaLit, P.sofa, P.sofaDark];

/**
 * Back, seat, arms and cushions, in that order, for a sofa whose sitters face the viewer. The
 * seams at 16, 32 and 48 split its 64 pixels into one seat a tile.
 */
export function drawSofaTop(g: Paint, x: number, y: number): void {
  softBox(g, x - 1, y - 7, 66, 16, SOFA);
  for (let i = 1; i < 4; i++) g.rect(x + i * 16, y - 5, 1, 10, P.sofaDark);
  softBox(g, x + 1, y + 4, 62, 11, [0xffb484, 0xe88a5c, P.sofaDark]);
  for (let i = 1; i < 4; i++) g.rect(x + i * 16, y + 5, 1, 8, P.sofaDark);
  for (const arm of [-3, 61]) softBox(g, x + arm, y - 2, 6, 17, SOFA);
  softBox(g, x + 5, y - 4, 8, 8, [0x9fe0d8, 0x4fb0a8, 0x2f8480]);
  softBox(g, x + 51, y - 4, 8, 8, [0xffe9a0, 0xf2c230, 0xb88a20]);
}

/**
 * Seen from behind: the back starts at y + 7, so that a sitter, who is sorted behind this sofa,
 * still shows above it.
 */
export function drawSofaBottom(g: Paint, x: number, y: number): void {
  g.rect(x + 1, y + 17, 62, 2, P.ink, 0.3);
  softBox(g, x - 1, y + 7, 66, 11, SOFA);
  g.rect(x, y + 10, 64, 1, P.sofaDark, 0.6);
  for (let i = 1; i < 4; i++) g.rect(x + i * 16, y + 11, 1, 6, P.sofaDark);
  for (const arm of [-3, 62]) softBox(g, x + arm, y, 5, 17, SOFA);
}

export function drawCoffeeTable(g: Paint, x: number, y: number): void {
  for (const leg of [3, 26]) g.rect(x + leg, y + 10, 3, 5, P.ink);
  softBox(g, x, y + 1, 32, 11, WOOD);
  g.rect(x + 1, y + 9, 30, 1, P.deskEdge);
  mug(g, x + 5, y + 2, 0xf4f0e4);
  g.rect(x + 16, y + 3, 11, 5, P.ink);
  g.rect(x + 17, y + 3, 9, 4, 0x58a0c8);
  g.rect(x + 18, y + 4, 4, 2, 0xffe08a);
}

const BAGS: [number, number, number][] = [
  [0xffc078, 0xe8903c, 0xb4662c],
  [0x84e0d4, 0x3fa89c, 0x2a7a74],
  [0xc8a0f0, 0x9468c8, 0x684898],
];

export function drawBeanbag(g: Paint, x: number, y: number): void {
  // x is in pixels and must be a multiple of 16, or the index isn't whole and the lookup finds
  // nothing to unpack. Tiles 20, 22 and 24 give 2, 1 and 0, so the three bags differ.
  const [lit, fill, dark] = BAGS[(x / 16) % 3]!;
  // One pixel wider and taller than the next ellipse, which leaves an outline.
  ellipse(g, x + 8, y + 10, 11, 9, P.ink);
  ellipse(g, x + 8, y + 10, 10, 8, dark);
  ellipse(g, x + 8, y + 9, 10, 7, fill);
  ellipse(g, x + 8, y + 5, 6, 2, dark, 0.45);
  ellipse(g, x + 4, y + 7, 3, 2, lit);
  g.rect(x + 7, y + 1, 3, 2, P.ink);
}

export function drawCarrom(g: Paint, x: number, y: number): void {
  // The legs come first, as the board reaches down to y + 25 and hides their tops.
  for (const leg of [2, 27]) {
    g.rect(x + leg, y + 22, 4, 9, P.ink);
    g.rect(x + leg + 1, y + 22, 2, 8, 0x8a5634);
  }
  softBox(g, x, y - 1, 32, 26, [0xb87848, 0x8a5634, 0x5e3828]);
  g.rect(x + 3, y + 2, 26, 18, 0xf0d8a4);
  g.rect(x + 3, y + 2, 26, 1, 0xfff0cc);
  for (const px of [3, 26]) for (const py of [2, 17]) g.rect(x + px, y + py, 3, 3, P.ink);
  g.rect(x + 9, y + 5, 14, 1, 0xc05048);
  g.rect(x + 9, y + 16, 14, 1, 0xc05048);
  g.rect(x + 7, y + 7, 1, 8, 0xc05048);
  g.rect(x + 24, y + 7, 1, 8, 0xc05048);
  ellipse(g, x + 16, y + 11, 4, 3, 0xd8a878);
}

export function drawArcade(g: Paint, x: number, y: number): void {
  // Odd tiles are red and even ones blue, so two cabinets side by side differ.
  const tone: [number, number, number] = (x / 16) % 2 ? [0xf08aa8, 0xc0506e, 0x84344c] : [0x88b0f8, 0x4a70c8, 0x304a90];
  softBox(g, x, y - 14, 16, 30, tone);
  g.rect(x + 2, y - 13, 12, 4, 0xffe08a);
  g.rect(x + 4, y - 12, 3, 2, 0xe05a50);
  g.rect(x + 9, y - 12, 3, 2, 0x4a88d8);
  g.rect(x + 2, y - 8, 12, 9, P.ink);
  g.rect(x + 1, y + 2, 14, 4, 0x2a2438);
  g.rect(x + 3, y + 2, 1, 2, 0xf4f0e4);
  g.rect(x + 9, y + 3, 2, 1, 0xe05a50);
  g.rect(x + 12, y + 3, 2, 1, 0xf2c230);
  g.rect(x + 5, y + 9, 6, 4, P.ink);
  g.rect(x + 7, y + 10, 2, 1, 0xf2c230);
}

export function drawCounter(g: Paint, x: number, y: number): void {
  // A dark slab under everything; what the doors and the top leave bare becomes the outline.
  g.rect(x, y - 2, 96, 18, P.ink);
  for (let i = 0; i < 6; i++) {
    // A door is 15 wide and runs up to the next seam. The last is 14 and ends before x + 95, where
    // the slab's edge must stay visible.
    g.rect(x + 1 + i * 16, y + 5, 14 + (i === 5 ? 0 : 1), 10, 0x4f8a94);
    g.rect(x + 1 + i * 16, y + 5, 14, 1, 0x74b0b8);
    g.rect(x + 12 + i * 16, y + 8, 1, 3, 0xf0e0b0);
    // The first door needs no seam, since the slab already shows at its left.
    if (i) g.rect(x + i * 16, y + 5, 1, 10, P.ink);
  }
  g.rect(x + 1, y - 1, 94, 5, 0xe8e2d4);
  g.rect(x + 1, y - 1, 94, 1, 0xffffff);
  g.rect(x + 1, y + 3, 94, 1, 0xb0a894);
  // The sink and its tap.
  g.rect(x + 18, y - 1, 18, 4, 0x8890a4);
  g.rect(x + 19, y, 16, 2, 0x5c6478);
  g.rect(x + 26, y - 7, 2, 7, P.ink);
  g.rect(x + 26, y - 7, 5, 2, P.ink);
  g.rect(x + 27, y - 6, 3, 1, 0xd8dee8);
  // From here on things stand on the worktop, so they have to follow it: the machine's foot at y +
  // 2 overlaps the top's surface.
  coffeeMachine(g, x + 49, y - 12);
  // The microwave.
  softBox(g, x + 66, y - 9, 20, 11, [0xf4f6fa, 0xc8ced8, 0x98a2b8]);
  g.rect(x + 68, y - 7, 11, 7, 0x2a2c3c);
  g.rect(x + 69, y - 6, 3, 1, 0x6c7488);
  g.rect(x + 81, y - 6, 3, 1, 0x58d078);
  g.rect(x + 81, y - 4, 3, 3, 0x98a2b8);
  for (const [dx, color] of [
    [4, 0xe05a50],
    [10, 0xf2c230],
  ] as const)
    mug(g, x + dx, y - 5, color);
}

/**
 * Here x and y are the corner of the machine itself, not of a footprint. The cup's lower edge
 * meets that of the dark opening, both at y + 11.
 */
function coffeeMachine(g: Paint, x: number, y: number): void {
  softBox(g, x, y, 12, 14, [0xe87868, 0xb83c40, 0x7c2a34]);
  g.rect(x + 2, y + 4, 8, 7, 0x241c28);
  g.rect(x + 5, y + 4, 2, 2, P.metal);
  g.rect(x + 4, y + 8, 4, 3, 0xf4f0e4);
  g.rect(x + 9, y + 2, 1, 1, 0x58d078);
}

export function drawFridge(g: Paint, x: number, y: number): void {
  // 41 pixels for a footprint of 32: the body rises 10 above it and ends one short of its lower
  // edge. The line at y + 3 parts the two doors.
  softBox(g, x, y - 10, 16, 41, [0xffffff, 0xdfe5ee, 0xa4aec2]);
  g.rect(x + 1, y + 3, 14, 1, 0x8890a4);
  g.rect(x + 3, y - 5, 1, 5, 0x6c7488);
  g.rect(x + 3, y + 7, 1, 8, 0x6c7488);
  g.rect(x + 8, y - 5, 3, 3, 0xe05a50);
  g.rect(x + 9, y + 9, 4, 5, 0xffe08a);
  g.rect(x + 10, y + 8, 2, 2, 0x4a88d8);
}

export function drawBistro(g: Paint, x: number, y: number): void {
  g.rect(x + 7, y + 7, 2, 7, P.ink);
  g.rect(x + 4, y + 13, 8, 2, P.ink);
  ellipse(g, x + 8, y + 5, 9, 5, P.ink);
  ellipse(g, x + 8, y + 5, 8, 4, 0xb07840);
  // One pixel above the darker ellipse of the same size, whose lower edge then shows as the
  // thickness of the tabletop.
  ellipse(g, x + 8, y + 4, 8, 4, 0xe8bc80);
  box(g, x + 6, y - 1, 4, 6, 0x8fd0f0);
  g.rect(x + 7, y - 5, 1, 4, P.leafDark);
  g.rect(x + 6, y - 7, 3, 3, 0xf07890);
  g.rect(x + 7, y - 6, 1, 1, 0xffe08a);
}

/** A potted plant, its pot standing on `base`. */
export function plantSprite(g: Paint, cx: number, base: number, rand: () => number): void {
  // Nine leaves, each taking two numbers, first for x and then for length; swapping these would
  // change every plant. They start from 5 left to 4 right of the middle and are 4 to 15 long.
  const leaves = Array.from({ length: 9 }, (_, i) => ({
    x: cx - 5 + Math.floor(rand() * 10),
    long: 4 + Math.floor(rand() * 12),
    color: [P.leaf, P.leafDark, P.leafLit][i % 3]!,
  }));
  const soil = base - 8;
  // Each leans further out the higher it gets.
  const parts = leaves.flatMap(({ x, long, color }) => {
    const out = x < cx ? -1 : 1;
    // Four pieces, from the soil up. A leaf 12 long is cut at 0, 3, 6, 9 and 12, and its pieces
    // lean 0, 0, 1 and 3 pixels outwards.
    return [0, 1, 2, 3].map((piece) => {
      const [from, to] = [piece, piece + 1].map((end) => Math.round((long * end) / 4)) as [number, number];
      const lean = out * Math.floor((piece * piece * long) / 36);
      // The extra pixel of height overlaps the piece below, so that rounding leaves no gap between
      // rows.
      return { x: x + lean, y: soil - to, w: piece === 3 ? 1 : 2, h: to - from + 1, color };
    });
  });
  // All outlines go down before any colour, otherwise the ink of one leaf would cut through
  // another. The two rectangles form a cross, which leaves the corners open.
  for (const { x, y, w, h } of parts) {
    g.rect(x - 1, y, w + 2, h, P.ink);
    g.rect(x, y - 1, w, h + 2, P.ink);
  }
  for (const { x, y, w, h, color } of parts) g.rect(x, y, w, h, color);
  // The pot comes last and covers the lower ends of the leaves.
  box(g, cx - 5, base - 8, 10, 8, P.pot);
  g.rect(cx - 6, base - 9, 12, 3, P.ink);
  g.rect(cx - 5, base - 8, 10, 1, 0xf0a070);
  g.rect(cx + 2, base - 6, 2, 5, P.potDark);
}
