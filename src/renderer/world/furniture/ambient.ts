/*
 * Animates the arcade meters, the television, steam and the clock, each on a live surface of its
 * own. The count given to busy sets a target level, and update eases the shown level towards it
 * before anything is drawn. Each surface then gets a drawing callback with a key made from the
 * time step, level or minute it shows. The drawing functions keep no state: the same time, level
 * and place give the same picture.
 */
import { INK } from "../../pixel/palette";
import { TILE, type Tile } from "../layout";
import type { Paint } from "../paint";
import { LivePaint } from "../surface";

const LEVELS = [0, 0.35, 0.6, 0.8, 1];

/** How full the arcade meters stand for so many agents running a command. */
function loadFor(running: number): number {
  // Floors and clamps the count to an index, so 2 gives 0.6, 7 gives 1 and a negative count gives
  // 0.
  return LEVELS[Math.max(0, Math.min(LEVELS.length - 1, Math.floor(running)))]!;
}

function settle(shown: number, target: number, dt: number): number {
  // Covers a share of the gap that depends on elapsed time alone: 600 units close about 63% of it,
  // in one call or in several. A negative dt counts as 0 and leaves the level as it was.
  return shown + (target - shown) * (1 - Math.exp(-Math.max(0, dt) / 600));
}

/** Three whole numbers to a fixed value from 0 up to 1. */
function noise(a: number, b: number, c: number): number {
  // Math.imul keeps the low 32 bits exact, where a plain product of large numbers would round them
  // away.
  let x = (Math.imul(a + 1, 374761393) + Math.imul(b + 1, 668265263) + Math.imul(c, 1274126177)) | 0;
  x = Math.imul(x ^ (x >>> 13), 1274126177);
  // The unsigned shift drops the sign before the division, which keeps the result below 1.
  return ((x ^ (x >>> 16)) >>> 0) / 2 ** 32;
}

function barsAt(level: number, cabinet: number, t: number): number[] {
  // A step lasts 260 at level 0 and 120 at level 1, so busier meters flicker faster.
  const step = Math.floor(t / (260 - 140 * level));
  // At level 1 the heights run from 2 to 7, at level 0.35 only from 1 to 2.
  return [0, 1, 2, 3, 4].map((bar) => Math.round(level * 7 * (0.35 + 0.65 * noise(bar, cabinet + 1, step))));
}

function drawMeter(g: Paint, { x, y }: Tile, cabinet: number, level: number, t: number): void {
  g.rect(x, y, 10, 7, 0x0c0a14);
  // Easing only approaches 0, so a threshold decides. This low, each bar would round to height 0,
  // and one blinking dot stands in for them.
  const quiet = level < 0.02;
  if (quiet) g.rect(x + 1, y + 6, 1, 1, 0x8a60c8, Math.floor(t / 900) % 2 ? 0.4 : 1);
  else
    barsAt(level, cabinet, t).forEach((height, bar) => {
      // Bars grow upwards from row y + 6, and the greatest height, 7, just reaches the top row y.
      for (let row = 0; row < height; row++)
        g.rect(x + 1 + 2 * bar, y + 6 - row, 1, 1, row < 4 ? 0x58e078 : row < 6 ? 0xf2d23c : 0xf070a8);
    });
  // Adding the cabinet's index puts neighbours in opposite phase: an even beat lights the left
  // button, an odd one the right.
  const beat = Math.floor(t / (900 - 600 * level)) + cabinet;
  const dim = 0x3a2c54;
  g.rect(x + 2, y + 11, 2, 1, quiet || beat % 2 ? dim : 0xf04848);
  g.rect(x + 6, y + 11, 2, 1, quiet || beat % 2 === 0 ? dim : 0x58e0f0);
}

const SKY = [0x3a2a5a, 0x7a3f74, 0xc85a70, 0xf0985a];

/** The television shows a sunset over a town, all day long. */
function drawTv(g: Paint, x: number, y: number, w: number, h: number, t: number): void {
  SKY.forEach((color, i) => {
    // Rounding the height up closes gaps between bands: for h = 22 they start at 0, 5, 11 and 16,
    // each 6 high.
    g.rect(x, y + Math.floor((i * h) / 4), w, Math.ceil(h / 4), color);
  });
  const s = Math.floor(t / 600) % 10;
  // Goes up and back down over ten steps, 0 to 2.5 and back, so the sun sinks two pixels and rises
  // again without a jump.
  const sunk = (s <= 5 ? s : 10 - s) / 2;
  const sun = Math.floor(y + 8 + sunk);
  g.rect(x + w / 2 - 2, sun - 1, 4, 7, 0xffe27a);
  g.rect(x + w / 2 - 3, sun, 6, 5, 0xffe27a);
  // Painted after the sun, so the houses cover its lower part. The last one is cut to the screen's
  // width.
  for (let i = 0; i < w; i += 4) {
    const tall = 6 + ((7 * i) % 5);
    g.rect(x + i, y + h - tall, Math.min(3, w - i), tall, 0x241834);
    if (i % 12 === 4) g.rect(x + i + 1, y + h - tall + 2, 1, 1, 0xffe27a);
  }
  g.rect(x, y, w, 1, 0xffffff, 0.08);
}

const FACE = [
  "..#####..",
  ".#.....#.",
  "#.......#",
  "#.......#",
  "#.......#",
  "#.......#",
  "#.......#",
  ".#.....#.",
  "..#####..",
];

/** The computer's own time, whatever hour the office's light plays. */
function drawClock(g: Paint, cx: number, cy: number, now: Date): void {
  g.rect(cx - 3, cy - 3, 7, 7, 0xf8f4ea);
  FACE.forEach((row, y) => {
    for (const run of row.matchAll(/#+/g)) g.rect(cx - 4 + run.index, cy - 4 + y, run[0].length, 1, 0xd04848);
  });
  g.rect(cx - 5, cy - 3, 1, 5, INK);
  g.rect(cx + 5, cy - 3, 1, 5, INK);
  // Turns are radians clockwise from twelve; the cosine is subtracted because y grows downwards.
  const hand = (turn: number, length: number, color: number) => {
    for (let i = 1; i <= length; i++)
      g.rect(cx + Math.round(Math.sin(turn) * i), cy - Math.round(Math.cos(turn) * i), 1, 1, color);
  };
  const minutes = now.getMinutes();
  hand((minutes * Math.PI) / 30, 3, 0x4a4656);
  // The minutes carry the hour hand on: 3:30 gives 3.5 × π / 6, halfway between three and four.
  hand((((now.getHours() % 12) + minutes / 60) * Math.PI) / 6, 2, INK);
  g.rect(cx, cy, 1, 1, INK);
}

function drawSteam(g: Paint, { x, y }: Tile, t: number): void {
  for (const i of [0, 1]) {
    // k runs from 0 to 1 every 450, the second puff a third ahead. Opacity 1 - k has faded a puff
    // out by the time it starts again at the bottom.
    const k = (t / 450 + i / 3) % 1;
    g.rect(x + Math.round(Math.sin(6 * k + i) * 1.5), Math.round(y - 10 * k), 1, 1, 0xffffff, 1 - k);
  }
}

/** The small things that move all day: the arcade's meters, the television, steam, the clock. */
export class Ambient {
  readonly meters = new LivePaint();
  readonly tv = new LivePaint();
  readonly steam = new LivePaint();
  readonly clock = new LivePaint();
  private target = 0;
  private shown = 0;
  private last = 0;

  constructor(
    private readonly arcades: readonly Tile[],
    private readonly coffee: Tile,
  ) {
    for (const live of [this.meters, this.tv, this.steam]) live.zIndex = 48;
    this.clock.zIndex = 32;
  }

  busy(running: number): void {
    this.target = loadFor(running);
  }

  update(t: number): void {
    // last starts at 0, so a first call with a large t brings the level almost straight to its
    // target.
    this.shown = settle(this.shown, this.target, t - this.last);
    this.last = t;
    // These two divisions repeat those in barsAt and drawMeter; change them together, or the key
    // no longer follows the picture.
    const pace = Math.floor(t / (260 - 140 * this.shown));
    const beat = Math.floor(t / (900 - 600 * this.shown));
    // Two decimals let the key come to rest, while the level itself goes on creeping towards its
    // target.
    this.meters.redraw(`${pace}/${beat}/${this.shown.toFixed(2)}`, (g) => {
      this.arcades.forEach((corner, i) => {
        drawMeter(g, corner, i, this.shown, t);
      });
    });
    this.tv.redraw(`${Math.floor(t / 600)}`, (g) => drawTv(g, 20 * TILE + 3, 4, 74, 22, t));
    this.steam.redraw(`${Math.floor(t / 45)}`, (g) => drawSteam(g, this.coffee, t));
    const now = new Date();
    this.clock.redraw(`${now.getHours()}:${now.getMinutes()}`, (g) => drawClock(g, 104, 14, now));
  }
}
