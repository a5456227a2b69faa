import type { Colors } from "../../pixel/palette";
import type { Facing } from "../layout";
import type { Paint } from "../paint";

/** What the hands do away from the keyboard. */
export type Doing = "" | "sip" | "coffee" | "play" | "cheer" | "clap" | "draw" | "eat" | "nap" | "stretch";

const WIDTH = 16;
const Z = [
  [0, 0, 4],
  [2, 1, 1],
  [1, 2, 1],
  [0, 3, 4],
] as const;

/** Draws for a figure that faces right or the reader; mirrored within its cell for one that faces left. */
function mirrored(g: Paint, flip: boolean): Paint {
  if (!flip) return g;
  return { rect: (x, y, w, h, color, alpha) => g.rect(WIDTH - x - w, y, w, h, color, alpha) };
}

/** An arm straight up, its hand at `top`. */
function raised(g: Paint, x: number, top: number, long: number, colors: Colors): void {
  g.rect(x - 1, top - 1, 4, long + 2, colors.o!);
  g.rect(x, top + 2, 2, long - 2, colors.c!);
  g.rect(x, top, 2, 2, colors.s!);
}

export function typing(g: Paint, top: number, colors: Colors, beat: number): void {
  g.rect(1, top + 13 + beat, 2, 3, colors.C!);
  g.rect(13, top + 14 - beat, 2, 3, colors.C!);
}

/** The raised hand of one who waits for the person. */
export function asking(g: Paint, top: number, colors: Colors, wave: number): void {
  g.rect(12, top + 3 + wave, 4, 11, colors.o!);
  g.rect(13, top + 4 + wave, 2, 9, colors.c!);
  g.rect(11, top - 1 + wave, 5, 5, colors.o!);
  g.rect(12, top + wave, 3, 3, colors.s!);
  g.rect(12, top + 2 + wave, 3, 1, colors.S!);
}

function cupArm(g: Paint, x: number, top: number, colors: Colors): void {
  g.rect(x - 1, top + 11, 4, 5, colors.o!);
  g.rect(x, top + 12, 2, 3, colors.c!);
  g.rect(x, top + 11, 2, 1, colors.s!);
}

interface Moment {
  doing: Doing;
  /** Since it began, in ms. */
  age: number;
  top: number;
  side: boolean;
  flip: boolean;
  facing: Facing;
}

/** Draws the hands' business at the body's top line. */
export function drawDoing(paint: Paint, { doing, age, top, side, flip, facing }: Moment, colors: Colors): void {
  const g = mirrored(paint, flip);
  const beat = (ms: number) => Math.floor(age / ms) % 2;
  switch (doing) {
    case "sip":
    case "coffee": {
      // From behind one sees it beside the head.
      const x = side ? 9 : facing === "up" ? 13 : 3;
      const drinks = age % 4500 < 1800;
      const y = top + (drinks ? 8 : 13);
      if (drinks) cupArm(g, x, top, colors);
      g.rect(x, y, 5, 4, colors.o!);
      g.rect(x + 1, y + 1, 3, 2, 0xffffff);
      if (!drinks) g.rect(x, y + 2, 1, 2, colors.s!);
      if (doing === "coffee" && beat(300)) g.rect(x + 2, y - 3, 1, 2, 0xffffff, 0.7);
      return;
    }
    case "cheer":
    case "stretch": {
      const up = doing === "cheer" ? beat(150) : 2 * beat(500);
      for (const x of [1, 13]) raised(g, x, top + 2 - up, 12 + up, colors);
      return;
    }
    case "eat": {
      cupArm(g, side ? 9 : 3, top, colors);
      const x = side ? 8 : 4;
      g.rect(x, top + 14, 7, 2, 0x4a4656);
      g.rect(x + 1, top + 14, 5, 1, 0xffffff);
      if (beat(600)) g.rect(x + 3, top + 11, 1, 2, 0xd0d0d8);
      return;
    }
    case "draw": {
      const phase = Math.floor(age / 220) % 4;
      const [x, y] = [11 + ([-1, 0, 1, 0][phase] ?? 0), top + (phase % 2)];
      raised(g, x, y, 12, colors);
      g.rect(x, y - 2, 2, 2, 0xd83a3a);
      return;
    }
    case "nap": {
      // Two of them rise from the head in turn.
      for (const rise of [0, 6].map((ahead) => (Math.floor(age / 200) + ahead) % 12)) {
        const [x, y] = [13 + [0, 1, 1, 0][rise % 4]!, top - rise];
        for (const [dx, dy, w] of Z) g.rect(x + dx, y + dy, w, 1, 0xf4f4f8, 1 - rise / 14);
      }
      return;
    }
    case "clap": {
      const apart = beat(150) * 3;
      // From behind only hands over the head can be seen.
      if (facing === "up") {
        for (const x of [4 - apart, 10 + apart]) raised(g, x, top, 12, colors);
        return;
      }
      for (const x of [6 - apart, 8 + apart]) {
        g.rect(x - 1, top + 12, 4, 4, colors.o!);
        g.rect(x, top + 13, 2, 2, colors.s!);
      }
      return;
    }
    case "play":
      strike(paint, top, facing, age < 300 ? 2 : 0, colors);
  }
}

/** One arm toward the carrom board; longer for a moment as it strikes. */
function strike(g: Paint, top: number, facing: Facing, reach: number, colors: Colors): void {
  const arm = (x: number, y: number, w: number, h: number, hx: number, hy: number) => {
    g.rect(x - 1, y - 1, w + 2, h + 2, colors.o!);
    g.rect(hx - 1, hy - 1, 4, 4, colors.o!);
    g.rect(x, y, w, h, colors.c!);
    g.rect(hx, hy, 2, 2, colors.s!);
  };
  const long = 3 + reach;
  if (facing === "right") arm(9, top + 14, long, 2, 9 + long, top + 14);
  else if (facing === "left") arm(7 - long, top + 14, long, 2, 5 - long, top + 14);
  else if (facing === "down") arm(7, top + 16, 2, long, 7, top + 16 + long);
  else arm(7, top + 8 - reach, 2, 4, 7, top + 6 - reach);
}
