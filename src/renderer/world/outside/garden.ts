/*
 * Paints the lawns beside the house. drawGarden fixes where things stand and calls a painter for
 * each; the painters work in offsets from the x and y they get and share no state. Within a
 * painter later shapes cover earlier ones, so the order matters. path and meadow seed their own
 * rng from their position, so moving one leaves the others as they are.
 */
import { INK } from "../../pixel/palette";
import { box, ellipse, type Paint, rng } from "../paint";
import { drawTree } from "./grounds";

/** What grows and stands on the lawns beside the house: vegetables to the west, rest to the east. */
export function drawGarden(g: Paint): void {
  path(g, -108, 82);
  vegetables(g, -142, 28);
  greenhouse(g, -84, 128);
  apples(g, -34, 60);
  bench(g, -51, 92);
  path(g, 584, 128);
  parasol(g, 584, 92);
  hives(g, 612, 30);
  hammock(g, 512, 182);
  meadow(g, { x: 602, y: 130, w: 50, h: 100 });
  meadow(g, { x: -66, y: 180, w: 44, h: 66 });
}

/** Stepping stones from the pavement up to a place. */
function path(g: Paint, x: number, to: number): void {
  const rand = rng(x + to);
  // Goes north from 268 in steps of 12 and stops short of the goal: with 82 the last of 16 stones
  // lies at 88. The sideways shift is a whole number from -3 to 3.
  for (let y = 268; y > to; y -= 12) {
    const dx = Math.round(rand() * 6 - 3);
    ellipse(g, x + dx, y + 1, 7, 4, 0x14241c);
    ellipse(g, x + dx, y, 6, 3, 0x66667c);
    g.rect(x + dx - 3, y - 2, 5, 1, 0x8a8aa0);
  }
}

function vegetables(g: Paint, x: number, y: number): void {
  const [w, h] = [70, 46];
  g.rect(x, y, w, h, 0x14201a);
  g.rect(x + 1, y + 1, w - 2, h - 2, 0x4a342c);
  const crops = [carrot, cabbage, tomato, pumpkin];
  // Rows are 10 apart and plants 9, so a crop function has to keep to about that size around the x
  // and y it gets. The fourth row starts at y + 35 in a bed 46 deep.
  crops.forEach((crop, row) => {
    const top = y + 5 + row * 10;
    g.rect(x + 3, top + 5, w - 6, 2, 0x382622);
    for (let i = 0; i < 7; i++) crop(g, x + 6 + i * 9, top);
  });
  for (const fy of [y - 5, y + h - 3]) {
    g.rect(x - 2, fy + 3, w + 4, 2, INK);
    g.rect(x - 2, fy + 3, w + 4, 1, 0x9a7448);
    for (let fx = x - 2; fx < x + w; fx += 12) box(g, fx, fy, 4, 8, 0xb08a58);
  }
  // Somebody has to keep the birds off.
  const [sx, sy] = [x + 34, y - 12];
  g.rect(sx, sy + 6, 2, 16, 0x6a4830);
  box(g, sx - 6, sy + 8, 14, 4, 0x3f6fc0);
  box(g, sx - 2, sy + 8, 6, 9, 0x3f6fc0);
  box(g, sx - 2, sy + 2, 6, 6, 0xe0c084);
  g.rect(sx - 4, sy + 1, 10, 2, INK);
  box(g, sx - 2, sy - 2, 6, 4, 0xb85c38);
}

function carrot(g: Paint, x: number, y: number): void {
  g.rect(x, y + 1, 1, 3, 0x4a9a4c);
  g.rect(x + 2, y, 1, 4, 0x6abf5c);
  g.rect(x, y + 4, 3, 2, 0xe8843c);
}

function cabbage(g: Paint, x: number, y: number): void {
  ellipse(g, x + 2, y + 3, 3, 2.5, 0x2d6a40);
  ellipse(g, x + 2, y + 3, 2, 1.5, 0x74b868);
}

function tomato(g: Paint, x: number, y: number): void {
  g.rect(x + 1, y - 2, 1, 8, 0x8a6a44);
  g.rect(x, y, 4, 4, 0x2f7a44);
  g.rect(x, y + 1, 2, 2, 0xe04838);
  g.rect(x + 3, y + 3, 1, 1, 0xe04838);
}

function pumpkin(g: Paint, x: number, y: number): void {
  ellipse(g, x + 2, y + 4, 3, 2.5, 0xa85424);
  ellipse(g, x + 2, y + 3, 2, 1.5, 0xf09a3c);
  g.rect(x + 2, y + 1, 1, 1, 0x3f7a3c);
}

function greenhouse(g: Paint, x: number, y: number): void {
  g.rect(x + 2, y + 34, 42, 3, 0x000000, 0.3);
  box(g, x, y, 42, 35, 0x4a8a90);
  for (let row = 0; row < 3; row++)
    for (let col = 0; col < 4; col++) {
      // Panes of 8 by 9 at steps of 10 and 11 leave a frame of 2 all round in the box of 42 by 35:
      // the last column ends at 2 + 30 + 8 = 40.
      const [px, py] = [x + 2 + col * 10, y + 2 + row * 11];
      g.rect(px, py, 8, 9, row < 2 ? 0x78bcc0 : 0x5a9a94);
      g.rect(px + 1, py + 1, 2, 3, 0xc8ecec, 0.8);
      if (row === 2) {
        g.rect(px + 1, py + 4, 2, 5, 0x2f7a44);
        g.rect(px + 4, py + 3, 2, 6, 0x4aa35c);
        g.rect(px + 4, py + 3, 2, 2, [0xf07ab0, 0xf2d23c, 0xe04838, 0xf4f4f8][col]!);
      }
    }
  g.rect(x, y + 12, 42, 1, 0xe4ecec);
  g.rect(x, y + 23, 42, 1, 0xe4ecec);
}

function apples(g: Paint, x: number, y: number): void {
  drawTree(g, x, y, 1.5);
  for (const [dx, dy] of [
    [-9, 2],
    [-4, -7],
    [2, 5],
    [6, -4],
    [10, 3],
    [-1, -1],
  ] as const) {
    g.rect(x + dx, y + dy, 3, 3, 0xd83c38);
    g.rect(x + dx, y + dy, 1, 1, 0xffb0a0);
  }
  for (const [dx, dy] of [
    [-8, 19],
    [9, 20],
  ] as const)
    g.rect(x + dx, y + dy, 2, 2, 0xc03834);
}

function bench(g: Paint, x: number, y: number): void {
  g.rect(x, y + 14, 34, 2, 0x000000, 0.3);
  for (const leg of [3, 28]) g.rect(x + leg, y + 8, 3, 7, INK);
  for (const rail of [0, 4]) box(g, x, y + rail, 34, 4, 0xa87444);
  box(g, x - 1, y + 8, 36, 4, 0xc08a54);
}

function parasol(g: Paint, x: number, y: number): void {
  ellipse(g, x + 3, y + 20, 24, 8, 0x000000, 0.25);
  for (const dy of [-16, 20]) box(g, x - 17, y + dy, 34, 5, 0xa87444);
  box(g, x - 15, y - 8, 30, 25, 0xc08a54);
  const r = 19;
  ellipse(g, x, y, r + 1, r * 0.8 + 1, INK);
  for (let dy = -15; dy <= 15; dy++) {
    // Half the canopy's width in this row. Dividing by 16, though dy ends at 15, keeps the outer
    // rows from shrinking to nothing: dy 0 gives 19 and dy 15 still gives 7.
    const half = Math.round(r * Math.sqrt(1 - (dy / 16) ** 2));
    for (let dx = -half; dx < half; dx++) {
      // Cuts the canopy into eight sectors of alternating colour. The factor 1.25 undoes the
      // flattening by 0.8, and 0.5 measures from the middle of the pixel. For dy 10 and dx 3 the
      // angle is about 1.30; adding pi and multiplying by 8 / (2 pi) gives 5.65, so sector 5,
      // which is red.
      const stripe = Math.floor(((Math.atan2(dy * 1.25, dx + 0.5) + Math.PI) * 8) / (2 * Math.PI)) % 2;
      g.rect(x + dx, y + dy, 1, 1, stripe ? 0xd8504c : 0xf0e6d4);
    }
  }
  box(g, x - 2, y - 2, 4, 4, 0xf2c230);
}

function hives(g: Paint, x: number, y: number): void {
  for (const [i, color] of [0xe0b040, 0x5a9ac0, 0xd87a98].entries()) {
    const hx = x - 30 + i * 17;
    g.rect(hx, y + 17, 13, 2, 0x000000, 0.3);
    box(g, hx, y + 2, 12, 8, color);
    box(g, hx, y + 9, 12, 8, color);
    g.rect(hx + 4, y + 13, 4, 2, INK);
    box(g, hx - 1, y - 1, 14, 4, 0xe4dfd2);
  }
  for (const [dx, dy] of [
    [-18, -6],
    [-4, -9],
    [14, 4],
    [6, 20],
  ] as const)
    g.rect(x + dx, y + dy, 2, 1, 0xf2d23c);
}

function hammock(g: Paint, x: number, y: number): void {
  for (let i = 0; i <= 44; i++) {
    // Half a sine wave: 0 at both ends and 8 in the middle, where i is 22.
    const sag = Math.round(8 * Math.sin((i / 44) * Math.PI));
    const cloth = i > 7 && i < 37;
    if (!cloth) g.rect(x + i, y + sag + 6, 1, 1, 0xd8c8a0);
    else {
      g.rect(x + i, y + sag + 3, 1, 8, INK);
      g.rect(x + i, y + sag + 4, 1, 6, Math.floor(i / 3) % 2 ? 0x4fb0a8 : 0xf0e6d4);
    }
  }
  // The trees come last so that their crowns hide the ends of the ropes.
  drawTree(g, x - 3, y - 4, 1.2);
  drawTree(g, x + 48, y - 4, 1.2);
}

function meadow(g: Paint, { x, y, w, h }: { x: number; y: number; w: number; h: number }): void {
  const rand = rng(x * 3 + y);
  // One flower for 90 square pixels, rounded up: 50 by 100 gives 56. The colours go round by
  // index, so their shares stay even wherever the flowers fall.
  for (let i = 0; i < (w * h) / 90; i++) {
    const [fx, fy] = [x + Math.floor(rand() * w), y + Math.floor(rand() * h)];
    g.rect(fx, fy + 1, 1, 3, 0x3f8a4c);
    const color = [0xf4f4f8, 0xf2d23c, 0xe8707c, 0xa884f0][i % 4]!;
    g.rect(fx - 1, fy, 3, 1, color);
    g.rect(fx, fy - 1, 1, 3, color);
  }
}
