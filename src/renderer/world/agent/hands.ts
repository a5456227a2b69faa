import { type Colors, INK } from "../../pixel/palette";
import type { View } from "../../pixel/sprites";
import type { Paint } from "../paint";
import { type Doing, drinks } from "./gestures";

const WIDTH = 16;
/** How high a sleeper's breath rises. */
const RISE = 12;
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

interface Moment {
  doing: Doing;
  /** Which of its pictures. */
  beat: number;
  top: number;
  view: View;
  flip: boolean;
}

type ByView = Readonly<Record<View, readonly [x: number, y: number]>>;
const SIPPED: ByView = { front: [3, 8], back: [13, 9], side: [10, 8] };
const HELD: ByView = { front: [6, 13], back: [13, 13], side: [12, 12] };

/** Which picture of what they do it is, so many ms after that began. */
export function beatOf(doing: Doing, age: number): number {
  if (doing === "nap") return Math.floor(age / 200) % RISE;
  const steams = Math.floor(age / 300) % 2;
  if (doing === "eat") return steams;
  return doing === "sip" || doing === "coffee" ? steams + (drinks(age) ? 2 : 0) : 0;
}

/** Draws what the hands hold, and a sleeper's breath, at the body's top line. */
export function drawDoing(paint: Paint, { doing, beat, top, view, flip }: Moment): void {
  const g = mirrored(paint, flip);
  const steams = beat % 2 === 1;
  switch (doing) {
    case "sip":
    case "coffee": {
      const [x, y] = (beat < 2 ? HELD : SIPPED)[view];
      g.rect(x, top + y, 5, 4, INK);
      g.rect(x + 1, top + y + 1, 3, 2, 0xffffff);
      if (doing === "coffee" && steams) g.rect(x + 2, top + y - 3, 1, 2, 0xffffff, 0.7);
      return;
    }
    case "eat": {
      // From behind the body hides it.
      if (view === "back") return;
      const x = view === "side" ? 10 : 4;
      g.rect(x, top + 12, 8, 3, INK);
      g.rect(x + 1, top + 13, 6, 2, 0xe8a03c);
      g.rect(x + 3, top + 13, 2, 1, 0x6ac05a);
      g.rect(x - 1, top + 15, 10, 3, INK);
      g.rect(x, top + 15, 8, 1, 0xffffff);
      g.rect(x + 1, top + 16, 6, 1, 0xc8c8d4);
      if (steams) g.rect(x + 5, top + 9, 1, 2, 0xffffff, 0.7);
      return;
    }
    case "draw":
      g.rect(13, top, 2, 3, 0xd83a3a);
      return;
    case "nap":
      // Two of them rise from the head in turn.
      for (const rise of [0, 6].map((ahead) => (beat + ahead) % RISE)) {
        const [x, y] = [13 + [0, 1, 1, 0][rise % 4]!, top - rise];
        for (const [dx, dy, w] of Z) g.rect(x + dx, y + dy, w, 1, 0xf4f4f8, 1 - rise / 14);
      }
  }
}
