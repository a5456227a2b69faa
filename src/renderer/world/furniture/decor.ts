/*
 * Paints the pieces along the back wall, picking a painter by the piece's kind and turning its
 * tiles into pixels on the way. The painters take x and w in pixels but hold their heights as
 * fixed rows from the top of the picture. Shelf, vine and one of the framed pictures draw numbers
 * from the caller's rand, so taking more or fewer in one painter shifts what later pieces get from
 * the same source.
 */
import { type Decor, TILE } from "../layout";
import { box, type Paint } from "../paint";
import { P } from "./tones";

type Draw = (g: Paint, x: number, w: number, rand: () => number, variant: number) => void;

const SPINES = [0xc8424a, 0x3f6fc0, 0xe0b040, 0x4a9a5c, 0x2f9a98, 0xe07c3c, 0xf0ead8, 0xd87a98];

const shelf: Draw = (g, x, w, rand) => {
  g.rect(x + 1, 5, w - 2, 26, P.ink);
  g.rect(x + 2, 6, w - 4, 24, 0x9a6840);
  g.rect(x + 2, 6, w - 4, 1, 0xc89460);
  g.rect(x + 4, 8, w - 8, 21, 0x3a2630);
  for (let tier = 0; tier < 3; tier++) {
    // Boards lie at rows 14, 21 and 28. A book is at most 5 high, so on the second board it starts
    // at row 16, just under the first board's shadow at 15.
    const board = 14 + tier * 7;
    // Each book moves bx on by at least 1, which ends the loop. The last may start at x + w - 7
    // and be 2 wide, still inside the back panel.
    for (let bx = x + 5; bx < x + w - 6; ) {
      const width = 1 + Math.floor(rand() * 2);
      const height = 3 + Math.floor(rand() * 3);
      const color = SPINES[Math.floor(rand() * SPINES.length)]!;
      g.rect(bx, board - height, width, height, color);
      // Only books two pixels wide get a lit edge; on a single pixel it would tint the whole
      // spine.
      if (width > 1) g.rect(bx, board - height, 1, height, 0xffffff, 0.25);
      bx += width + (rand() < 0.12 ? 2 : 0);
    }
    g.rect(x + 4, board, w - 8, 1, 0xb07c4c);
    g.rect(x + 4, board + 1, w - 8, 1, P.ink, 0.5);
  }
};

const kanban: Draw = (g, x, w) => {
  g.rect(x, 0, w, 28, P.ink);
  g.rect(x + 1, 1, w - 2, 26, 0x8f96a8);
  g.rect(x + 2, 2, w - 4, 24, 0xeef0f2);
  g.rect(x + 2, 2, w - 4, 1, 0xffffff);
  // wallNotes.ts works out its note columns with the same formula and the same left margin of 5,
  // so a change here must be made there too or notes drift from their headings.
  const column = Math.floor((w - 8) / 3);
  for (const [i, color] of [0xd85a50, 0xe8a838, 0x58a868].entries()) {
    g.rect(x + 5 + i * column, 5, column - 3, 3, color);
    g.rect(x + 5 + i * column, 5, column - 3, 1, 0xffffff, 0.3);
    // Skips the first column, so lines stand only between columns.
    if (i) g.rect(x + 3 + i * column, 4, 1, 21, 0xc8ccd4);
  }
  g.rect(x + w - 22, 28, 18, 2, P.metalDark);
  for (const [i, color] of [0xd85a50, 0x3f6fc0, 0x58a868].entries()) g.rect(x + w - 20 + i * 5, 27, 4, 1, color);
};

const vine: Draw = (g, x, _w, rand) => {
  g.rect(x + 3, 3, 10, 1, P.metalDark);
  box(g, x + 3, 4, 10, 5, P.pot);
  g.rect(x + 4, 5, 8, 1, 0xf0a070);
  for (let i = 0; i < 7; i++) {
    const length = 6 + Math.floor(rand() * 16);
    const vx = x + 2 + i * 2;
    g.rect(vx, 7, 1, length, P.leafDark);
    for (let y = 0; y < length; y += 3) {
      // y moves in threes, so y / 3 is whole and leaves switch sides down a stem; adding i makes
      // neighbouring stems start on opposite sides.
      const side = (y / 3 + i) % 2 ? 1 : -1;
      g.rect(vx + side, 8 + y, 1, 2, P.leaf);
      g.rect(vx, 8 + y, 1, 1, P.leafLit);
    }
  }
};

const frame: Draw = (g, x, w, rand, variant) => {
  const [fx, fw] = [x + 2, w - 4];
  g.rect(fx - 1, 7, fw + 2, 13, P.ink);
  g.rect(fx, 8, fw, 11, 0xd8a840);
  g.rect(fx, 8, fw, 1, 0xf8dc88);
  const [ix, iw] = [fx + 2, fw - 4];
  // Variant 0 is a landscape, 1 random dabs of colour, and any other number a portrait.
  if (variant === 0) {
    g.rect(ix, 10, iw, 7, 0x8fc8e8);
    g.rect(ix + iw - 3, 11, 2, 2, 0xffe890);
    g.rect(ix, 14, iw, 3, 0x5a9a58);
    g.rect(ix, 13, 4, 1, 0x5a9a58);
  } else if (variant === 1) {
    g.rect(ix, 10, iw, 7, 0x241c34);
    for (let i = 0; i < 6; i++) {
      const dab = [0xe04848, 0xf2c838, 0x4a80e0][i % 3]!;
      // A dab starts at most at iw - 5 and is at most 4 wide, so it stays on the canvas as long as
      // iw is above 4.
      g.rect(ix + Math.floor(rand() * (iw - 4)), 10 + Math.floor(rand() * 5), 3 + Math.floor(rand() * 2), 2, dab);
    }
  } else {
    g.rect(ix, 10, iw, 7, 0xc8d8c8);
    g.rect(ix + 2, 15, 4, 2, 0x4a5a90);
    g.rect(ix + 2, 11, 4, 4, 0xe8b48c);
    g.rect(ix + 2, 10, 4, 2, 0x5a3828);
  }
};

const tv: Draw = (g, x, w) => {
  g.rect(x + w / 2 - 12, 27, 24, 3, P.ink);
  g.rect(x + w / 2 - 10, 28, 20, 1, P.metalDark);
  g.rect(x + 1, 3, w - 2, 24, P.ink);
  g.rect(x + 2, 3, w - 4, 1, 0x3a364a);
  g.rect(x + w - 6, 26, 2, 1, 0xe04848);
};

/** Where plugs go into the rack, from its tile's corner. */
export const RACK_SLOTS = [0, 1, 2, 3].map((slot) => ({ x: 4, y: 7 + slot * 6 }));

const rack: Draw = (g, x) => {
  box(g, x + 2, 5, 12, 26, 0x3a4054);
  g.rect(x + 3, 6, 10, 1, 0x5c6680);
  // Slot rows count from the top of the picture, so only x is added. Using the exported positions
  // keeps plugs and drawn sockets together.
  for (const slot of RACK_SLOTS) {
    g.rect(x + slot.x, slot.y, 8, 4, 0x191622);
    g.rect(x + slot.x + 1, slot.y + 1, 4, 2, 0x2c3042);
  }
};

// The clock, the windows' sky and the television's picture are live and drawn by others.
const DRAW: Record<string, Draw> = { shelf, kanban, vine, frame, tv, rack };

export function drawDecor(g: Paint, { kind, x, w, variant = 0 }: Decor, rand: () => number): void {
  // A kind without a painter in the table draws nothing.
  DRAW[kind]?.(g, x * TILE, w * TILE, rand, variant);
}
