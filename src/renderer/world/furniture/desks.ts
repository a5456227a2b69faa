/*
 * Paints desks, chairs, the meeting table and smaller office pieces out of plain shapes, starting
 * from a pixel position. That position is an anchor and not always the top edge: monitor, chair
 * posts and printer paper reach above it. Order is depth: later shapes cover earlier ones, and a
 * dark shape with a smaller coloured one on it leaves an outline. Only the desk uses random
 * numbers.
 */
import { box, ellipse, type Paint, softBox } from "../paint";
import { P, WOOD } from "./tones";

const MUGS = [0xe05a50, 0x4a88d8, 0xf4f0e4, 0x58b070];
const CHAIR: [number, number, number] = [P.chairLit, P.chair, P.chairDark];
const SEAT_WOOD: [number, number, number] = [0xe0aa6c, 0xb87c48, 0x8a5634];

export function drawDesk(g: Paint, x: number, y: number, rand: () => number): void {
  // Legs come before the top, which covers their first two rows.
  g.rect(x + 2, y + 11, 3, 5, P.ink);
  g.rect(x + 27, y + 11, 3, 5, P.ink);
  g.rect(x + 3, y + 11, 1, 4, P.steel);
  g.rect(x + 28, y + 11, 1, 4, P.steel);
  softBox(g, x, y, 32, 13, [0xf0c488, P.deskTop, P.deskEdge]);
  g.rect(x + 1, y + 9, 30, 1, P.deskEdge);
  g.rect(x + 1, y + 10, 30, 1, P.desk);
  g.rect(x + 3, y + 4, 5, 1, P.desk, 0.6);
  g.rect(x + 12, y + 8, 8, 1, P.desk, 0.6);
  // The monitor's foot lands on rows y + 4 and y + 5, so it must follow the desk top; the keyboard
  // drawn next hides the foot's lower row.
  monitor(g, x + 9, y - 7);
  box(g, x + 9, y + 5, 14, 4, P.key);
  // The key dots alternate between two rows, giving a zigzag.
  for (let i = 0; i < 5; i++) g.rect(x + 11 + i * 2, y + 6 + (i % 2), 1, 1, P.keyDot);
  lamp(g, x + 26, y - 6);
  // A desk with a mug takes two random numbers, one with a note takes one. That count affects
  // whatever is drawn next from the same source.
  if (rand() < 0.5) mug(g, x + 25, y + 4, MUGS[Math.floor(rand() * MUGS.length)]!);
  else {
    g.rect(x + 25, y + 6, 3, 3, P.ink);
    g.rect(x + 25, y + 6, 2, 2, P.key);
  }
}

function monitor(g: Paint, x: number, y: number): void {
  g.rect(x + 3, y + 11, 8, 2, P.ink);
  // A 12 by 12 and a 14 by 10 block overlap to make an outline with its corner pixels left out.
  g.rect(x + 1, y, 12, 12, P.ink);
  g.rect(x, y + 1, 14, 10, P.ink);
  g.rect(x + 1, y + 1, 12, 10, P.crt);
  g.rect(x + 1, y + 1, 12, 1, 0xf4eedc);
  g.rect(x + 1, y + 10, 12, 1, P.crtShade);
  g.rect(x + 10, y + 10, 1, 1, 0x58b070);
}

function lamp(g: Paint, x: number, y: number): void {
  g.rect(x + 2, y + 3, 1, 5, P.ink);
  g.rect(x, y + 8, 5, 2, P.ink);
  g.rect(x + 1, y + 8, 3, 1, P.metal);
  g.rect(x, y, 5, 4, P.ink);
  g.rect(x + 1, y + 1, 3, 2, 0xe0604c);
  // Lights the shade's lowest row over its dark edge, so the bulb seems to shine downwards.
  g.rect(x + 1, y + 3, 3, 1, 0xffe9a0);
}

export function mug(g: Paint, x: number, y: number, color: number): void {
  g.rect(x, y, 5, 5, P.ink);
  g.rect(x + 5, y + 1, 1, 3, P.ink);
  g.rect(x + 1, y + 1, 3, 3, color);
  g.rect(x + 1, y + 1, 3, 1, 0x4a2e24);
  // The gloss starts one row below the dark drink, so it lies on the cup alone.
  g.rect(x + 1, y + 2, 1, 2, 0xffffff, 0.35);
}

/** The backrest stands between the reader and who sits there, low enough to show the shoulders. */
export function drawDeskChair(g: Paint, x: number, y: number): void {
  g.rect(x + 11, y + 18, 10, 1, P.ink, 0.25);
  // The stem's top row disappears under the backrest painted below.
  g.rect(x + 15, y + 16, 2, 3, P.steel);
  for (const leg of [10, 15, 20]) g.rect(x + leg, y + 18, 2, 2, P.ink);
  softBox(g, x + 9, y + 10, 14, 7, CHAIR);
  g.rect(x + 11, y + 13, 10, 1, P.chairDark, 0.7);
}

/** The seat alone, which its sitter covers. */
export function drawChairSeat(g: Paint, x: number, y: number, kind: string): void {
  const tones: [number, number, number] =
    kind === "chair-desk" ? [P.chair, P.chairDark, 0x28583c] : [0xf08a78, 0xd8584c, 0x9a3a3c];
  softBox(g, x + 10, y + 4, 12, 9, tones);
}

/**
 * Posts first, then rails across them, then the seat, which hides the posts' feet at y + 9.
 */
export function drawTopChair(g: Paint, x: number, y: number): void {
  for (const post of [9, 20]) {
    g.rect(x + post, y - 5, 3, 15, P.ink);
    g.rect(x + post + 1, y - 4, 1, 13, 0xb87c48);
  }
  for (const rail of [-4, 0]) softBox(g, x + 10, y + rail, 12, 4, SEAT_WOOD);
  softBox(g, x + 8, y + 5, 16, 7, [0xf08a78, 0xd8584c, 0x9a3a3c]);
}

/**
 * Has no backrest: the seat covers the legs down to y + 14, leaving two rows of them in view above
 * the shadow.
 */
export function drawBottomChair(g: Paint, x: number, y: number): void {
  g.rect(x + 10, y + 17, 12, 1, P.ink, 0.25);
  for (const leg of [10, 20]) {
    g.rect(x + leg - 1, y + 11, 4, 6, P.ink);
    g.rect(x + leg, y + 11, 2, 5, 0x8a5634);
  }
  softBox(g, x + 9, y + 10, 14, 5, SEAT_WOOD);
}

/**
 * Left edges of the laptops from the table's corner. Each is 16 wide, so their middles fall at 16,
 * 48 and 80, the centres of three places 32 wide.
 */
export const LAPTOP_XS = [8, 40, 72];

export function drawMeetingTable(g: Paint, x: number, y: number): void {
  for (const leg of [4, 88]) {
    g.rect(x + leg, y + 26, 5, 6, P.ink);
    g.rect(x + leg + 1, y + 26, 3, 5, P.steel);
  }
  // The top reaches down to y + 27 and covers the upper two rows of the legs.
  softBox(g, x, y - 1, 96, 29, WOOD);
  g.rect(x + 1, y + 23, 94, 1, P.deskEdge);
  g.rect(x + 1, y + 24, 94, 3, 0xb07840);
  for (const [dx, dy, w] of [
    [10, 5, 20],
    [44, 8, 26],
    [60, 3, 14],
    [26, 20, 16],
    [70, 19, 12],
  ] as const)
    g.rect(x + dx, y + dy, w, 1, 0xb07840, 0.5);
  for (const dx of LAPTOP_XS) {
    // Each place holds a pale lid above and an open laptop below, with row y + 8 free between
    // them.
    softBox(g, x + dx, y + 1, 16, 7, [0xd8dee8, 0xb4bccc, 0x8890a4]);
    g.rect(x + dx + 7, y + 4, 2, 1, 0xffffff);
    openLaptop(g, x + dx, y + 9);
  }
  // Sheets lie in the gaps between laptops, 24 to 39 and 56 to 71. The shadow sits one row lower
  // and goes first, so only its bottom row shows.
  for (const dx of [28, 62]) {
    g.rect(x + dx, y + 11, 7, 5, P.ink, 0.2);
    g.rect(x + dx, y + 10, 7, 5, P.paper);
    g.rect(x + dx + 1, y + 11, 4, 1, 0xa8a498);
    g.rect(x + dx + 1, y + 13, 5, 1, 0xa8a498);
  }
}

function openLaptop(g: Paint, x: number, y: number): void {
  // The screen is 14 wide and the base under it 16, so the base sticks out by one pixel on either
  // side.
  box(g, x + 1, y, 14, 8, 0x3a4054);
  g.rect(x, y + 8, 16, 5, P.ink);
  g.rect(x + 1, y + 8, 14, 3, 0xb4bccc);
  g.rect(x + 3, y + 9, 10, 1, 0x6c7488);
}

export function drawLectern(g: Paint, x: number, y: number): void {
  g.rect(x + 6, y + 5, 4, 9, P.ink);
  g.rect(x + 7, y + 5, 2, 9, 0x9a6638);
  g.rect(x + 3, y + 13, 10, 3, P.ink);
  g.rect(x + 4, y + 13, 8, 1, 0xc58a50);
  // Covers the upper end of the post, which starts at y + 5.
  softBox(g, x + 1, y - 2, 14, 9, WOOD);
  g.rect(x + 3, y - 1, 10, 5, P.ink, 0.35);
  g.rect(x + 3, y - 1, 5, 4, P.paper);
  // The right page is a shade darker, which marks the fold without a line.
  g.rect(x + 8, y - 1, 5, 4, 0xe4dfcc);
  for (const line of [0, 2]) {
    g.rect(x + 4, y + line, 3, 1, 0xa8a498);
    g.rect(x + 9, y + line, 3, 1, 0xa8a498);
  }
}

export function drawCooler(g: Paint, x: number, y: number): void {
  softBox(g, x + 3, y + 1, 10, 14, [0xffffff, 0xe0e6ee, 0xa8b2c4]);
  g.rect(x + 5, y + 5, 2, 2, 0xe05a50);
  g.rect(x + 9, y + 5, 2, 2, 0x4a88d8);
  g.rect(x + 5, y + 8, 6, 3, 0x6c7488);
}

export function drawPrinter(g: Paint, x: number, y: number): void {
  // The sheet at the back is painted before the body, which hides its last two rows so that it
  // seems to feed in.
  g.rect(x + 8, y - 5, 16, 7, P.ink);
  g.rect(x + 9, y - 4, 14, 6, P.paper);
  g.rect(x + 11, y - 2, 9, 1, 0xa8a498);
  softBox(g, x + 3, y, 26, 14, [0xf4f6fa, 0xd0d6e2, 0x98a2b8]);
  g.rect(x + 6, y + 6, 20, 3, P.ink);
  g.rect(x + 9, y + 7, 14, 3, P.paper);
  g.rect(x + 24, y + 3, 2, 1, 0x58d078);
  g.rect(x + 5, y + 3, 4, 1, 0x98a2b8);
}

export function drawBin(g: Paint, x: number, y: number): void {
  ellipse(g, x + 8, y + 3, 5, 2, P.ink);
  g.rect(x + 3, y + 3, 10, 11, P.ink);
  g.rect(x + 4, y + 4, 8, 9, 0x7c869c);
  for (const slot of [5, 8, 10]) g.rect(x + slot, y + 6, 1, 6, 0x525a70);
  // Painted last, so the paper lies over the rim and sticks out of the bin.
  g.rect(x + 5, y + 1, 6, 4, P.paper);
  g.rect(x + 6, y + 2, 2, 1, 0xc0bcb0);
}
