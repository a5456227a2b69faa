// An agent's character as a small picture: the office's sprite, a little larger and happier.
import { type AgentActivity, WORKING } from "../../shared/agents";
import { paletteFor } from "./palette";
import { characterPixels, type Role, type View } from "./sprites";

type Mood = "working" | "asleep" | "idle";

interface FigureOptions {
  /** The agent's id: it picks hair and colours. */
  key: string;
  role: Role;
  mood: Mood;
  /** Milliseconds; drives the motion. */
  t: number;
  /** One still frame. */
  reduced: boolean;
}

const WIDTH = 16;
const HEIGHT = 24;
const STEP_MS = 420;
const HOP_MS = 600;
const BLINK_MS = 100;

const INK = 0x1a1522;
const CREAM = 0xfff4d6;
const BLUSH = 0xff6e82;
const MOUTH = 0x963246;
const LAPTOP = 0x70788c;
const DREAM = 0x5a78be;
const WHITE = 0xffffff;

/** Facing the reader, then turning to one side and to the other, as in the office. */
const LOOK: readonly [View, mirrored: boolean][] = [
  ["front", false],
  ["front", false],
  ["side", false],
  ["side", false],
  ["front", false],
  ["front", false],
  ["side", true],
  ["side", true],
];

/**
 * No activity at all counts as idle, and so does one that is neither asleep nor in `WORKING`.
 */
export function figureMood(activity: AgentActivity | undefined): Mood {
  if (activity === "asleep") return "asleep";
  return activity && WORKING.has(activity) ? "working" : "idle";
}

/**
 * Cuts fractions off where the palette's `mix` rounds: from 248 to 255 with a share of 0.55 is
 * 251.85, so 251 here and 252 there. Swapping one for the other shifts colours slightly.
 */
function mix(a: number, b: number, share: number): number {
  const channel = (shift: number) => {
    const from = (a >> shift) & 255;
    return Math.trunc(from + (((b >> shift) & 255) - from) * share) << shift;
  };
  return channel(16) | channel(8) | channel(0);
}

/**
 * Row by row, `y * WIDTH + x`; undefined is a pixel where the background shows through.
 */
type Grid = (number | undefined)[];

/**
 * Drops what lies outside. Without the check on `x`, column 16 would come out as column 0 of the
 * next row.
 */
function put(grid: Grid, x: number, y: number, color: number): void {
  if (x >= 0 && x < WIDTH && y >= 0 && y < HEIGHT) grid[y * WIDTH + x] = color;
}

/**
 * The side view has half of the smile. These dots are given in final columns, so they are mirrored
 * by hand: 9 becomes 15 - 9 = 6, and 8 becomes 7.
 */
function drawFace(grid: Grid, view: View, mirrored: boolean, skin: number): void {
  const dots: [number, number][] =
    view === "front"
      ? [
          [6, 9],
          [9, 9],
          [7, 10],
          [8, 10],
        ]
      : mirrored
        ? [
            [6, 9],
            [7, 10],
          ]
        : [
            [9, 9],
            [8, 10],
          ];
  if (view === "front") for (const x of [4, 11]) put(grid, x, 9, mix(skin, BLUSH, 0.55));
  for (const [x, y] of dots) put(grid, x, y, MOUTH);
}

function drawLaptop(grid: Grid, step: number, wave: number, skin: number, emblem: number): void {
  for (let y = 14; y <= 19; y++)
    for (let x = 3; x <= 12; x++) put(grid, x, y, y === 14 || y === 19 || x === 3 || x === 12 ? INK : LAPTOP);
  // The emblem is lit for two steps and dark for the third.
  if (step % 3 !== 2) for (const y of [16, 17]) for (const x of [7, 8]) put(grid, x, y, emblem);
  // The hands move against each other: rows 14 and 15, then 15 and 14.
  put(grid, 2, 14 + wave, skin);
  put(grid, 13, 15 - wave, skin);
}

function drawWave(grid: Grid, wave: number, skin: number, clothes: number): void {
  const x = 13 + wave;
  put(grid, x, 11, INK);
  put(grid, x, 10, clothes);
  for (const [dx, y] of [
    [0, 9],
    [1, 9],
    [0, 8],
  ] as const)
    put(grid, x + dx, y, skin);
  put(grid, x + 1, 8, INK);
  put(grid, x - 1, 8, INK);
}

const Z: readonly [number, number][] = [
  [12, 2],
  [13, 2],
  [14, 2],
  [13, 3],
  [12, 4],
  [13, 4],
  [14, 4],
];
const SPARKLES: readonly (readonly [number, number] | undefined)[] = [[2, 3], [2, 14], [13, 4], undefined];

/** RGBA pixels, row by row from the top left. */
export function renderFigure({ key, role, mood, t, reduced }: FigureOptions) {
  // Both counters come from `t` alone, so the same time gives the same picture. At 2600 ms `step`
  // is 6, which looks to the mirrored side, and `hop` is 0.
  const step = reduced ? 0 : Math.floor(t / STEP_MS);
  const hop = reduced ? 0 : Math.floor(t / HOP_MS) % 2;
  const wave = step % 2;
  // The eyes are shut for the first 100 ms of every 4 seconds: 4050 ms gives 40 % 40 = 0, 4100 ms
  // gives 1. A still frame has to leave this out, or it could be caught in a blink.
  const closed = mood === "asleep" || (!reduced && Math.floor(t / BLINK_MS) % 40 === 0);
  const [view, mirrored] = LOOK[step % LOOK.length]!;
  const palette = paletteFor(key, role);
  const [skin, shade, clothes, gold] = [palette.s!, palette.S!, palette.c, palette.g!];

  const figure: Grid = new Array(WIDTH * HEIGHT);
  characterPixels(key, role, view, mood === "idle" ? "stand" : "sit").forEach((row, y) => {
    for (let x = 0; x < WIDTH; x++) {
      const letter = row[mirrored ? WIDTH - 1 - x : x]!;
      // A closed eye is painted in the darker skin tone.
      if (letter !== ".") figure[y * WIDTH + x] = letter === "e" && closed ? shade : palette[letter];
    }
  });
  // Face, laptop and arm go over the finished sprite and into `figure`, not `picture`, so that
  // they hop along with the body.
  drawFace(figure, view, mirrored, skin);
  if (mood === "working") drawLaptop(figure, step, wave, skin, gold);
  else if (mood === "idle" && view === "front") drawWave(figure, wave, skin, clothes);

  const light = mix(clothes, CREAM, 0.74);
  const deep = mix(clothes, CREAM, 0.6);
  const picture: Grid = [];
  // A hop reads one row further down, which lifts the figure by a pixel. The bottom row then reads
  // past the end of `figure`, gets undefined and shows background. The stripes depend on `x + y`
  // of the picture and stand still.
  for (let y = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++) picture.push(figure[(y + hop) * WIDTH + x] ?? ((x + y) % 6 < 3 ? light : deep));

  // Every fourth step has no sparkle.
  const sparkle = SPARKLES[step % 4];
  if (mood === "asleep") for (const [x, y] of Z) put(picture, x, y, DREAM);
  else if (sparkle) {
    const [x, y] = sparkle;
    for (const [dx, dy] of [
      [0, 0],
      [1, 0],
      [-1, 0],
      [0, 1],
      [0, -1],
    ] as const)
      put(picture, x + dx, y + dy, WHITE);
  }

  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4);
  // The background has filled every gap by now, so each pixel has a colour and is opaque. Pixel
  // (2, 3) is number 50 and starts at byte 200.
  for (const [i, color] of picture.entries()) data.set([color! >> 16, (color! >> 8) & 255, color! & 255, 255], i * 4);
  return { width: WIDTH, height: HEIGHT, data };
}
