import { textPixels, textWidth } from "../pixel/font";
import { INK } from "../pixel/palette";

/** Everything in the office is drawn with filled rectangles at whole art pixels, still or live. */
export interface Paint {
  rect(x: number, y: number, w: number, h: number, color: number, alpha?: number): void;
}

export interface Area {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A filled rectangle in a one-pixel outline of ink. */
export function box(g: Paint, x: number, y: number, w: number, h: number, fill: number, outline = INK): void {
  g.rect(x, y, w, h, outline);
  g.rect(x + 1, y + 1, w - 2, h - 2, fill);
}

/** A box with its corners taken off, lit from above and shaded below. */
export function softBox(g: Paint, x: number, y: number, w: number, h: number, tones: [number, number, number]): void {
  const [lit, fill, dark] = tones;
  g.rect(x + 1, y, w - 2, h, INK);
  g.rect(x, y + 1, w, h - 2, INK);
  g.rect(x + 1, y + 1, w - 2, h - 2, fill);
  g.rect(x + 1, y + 1, w - 2, 1, lit);
  g.rect(x + 1, y + h - 2, w - 2, 1, dark);
}

/** One rectangle a row, so that the edge stays crisp at any zoom. */
export function ellipse(g: Paint, cx: number, cy: number, rx: number, ry: number, color: number, alpha = 1): void {
  const reach = Math.floor(ry);
  for (let dy = -reach; dy <= reach; dy++) {
    const half = Math.round(rx * Math.sqrt(Math.max(0, 1 - (dy / ry) ** 2)));
    if (half) g.rect(Math.round(cx) - half, Math.round(cy) + dy, half * 2, 1, color, alpha);
  }
}

/** Writes in the pixel font; neighbouring ink becomes one rectangle. */
export function write(g: Paint, text: string, x: number, y: number, color: number, scale = 1): void {
  textPixels(text).forEach((row, dy) => {
    for (const run of row.matchAll(/#+/g))
      g.rect(x + run.index * scale, y + dy * scale, run[0].length * scale, scale, color);
  });
}

export function writeCentred(g: Paint, text: string, cx: number, y: number, color: number, scale = 1): void {
  write(g, text, Math.floor(cx - (textWidth(text) * scale) / 2), y, color, scale);
}

/** Scenery that looks random is the same on every start. */
export function rng(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
