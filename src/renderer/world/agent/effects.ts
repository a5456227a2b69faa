import type { Texture } from "pixi.js";
import { oneLine } from "../../../shared/words";
import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { fitting } from "../../state/fold";
import { type Area, ellipse, type Paint, write } from "../paint";
import { paintedCanvas } from "../surface";
import { cached } from "../textures";

const CYAN = 0x5ae4ff;
const GREEN = 0x8aff9a;
const VIOLET = 0xb08aff;
const PLATE = 0x0c0a12;

/** The larger scene that takes the bubble's place. */
export type Effect = "reading" | "thought" | "hologram" | "writing" | "";

/** A scene of its own size: a still plate, and what moves on it. */
export interface Scene {
  w: number;
  h: number;
  /** How long one of its pictures stands, in ms. */
  beat: number;
  plate: (g: Paint) => void;
  live: (g: Paint, t: number) => void;
}

type Puffs = readonly (readonly [x: number, y: number, r: number])[];

function cloud(g: Paint, puffs: Puffs): void {
  const layer = (shrink: number, dy: number, color: number) => {
    for (const [x, y, r] of puffs) ellipse(g, x, y + dy, r - shrink, r - shrink, color);
  };
  layer(0, 0, INK);
  layer(1, 0, 0x8a78d0);
  layer(1, 1, 0x352a60);
  // Where the shadow of that reached over the edge.
  for (const [x, y, r] of puffs) g.rect(Math.round(x) - Math.round(r / 2), y + r, 2 * Math.round(r / 2), 1, INK);
}

/** A thought: a small web that turns in a cloud, one of its nodes lit at a time. */
function web(w: number, h: number, rx: number, ry: number, count: number): Scene["live"] {
  const [cx, cy] = [Math.floor(w / 2) - 1, Math.floor(h / 2)];
  return (g, t) => {
    const lit = Math.floor(t / 180) % count;
    const nodes = Array.from({ length: count }, (_, i) => {
      const turn = t / 900 + (i * 2 * Math.PI) / count;
      return { x: cx + Math.round(Math.cos(turn) * rx), y: cy + Math.round(Math.sin(turn) * ry) };
    });
    nodes.forEach(({ x, y }, i) => {
      for (const share of [0.35, 0.7])
        g.rect(
          cx + Math.round((x - cx) * share),
          cy + Math.round((y - cy) * share),
          1,
          1,
          VIOLET,
          i === lit ? 0.9 : 0.45,
        );
    });
    nodes.forEach(({ x, y }, i) => {
      g.rect(x, y, 2, 2, i === lit ? 0xffffff : 0x8fb0ff);
    });
    const glow = Math.floor(t / 300) % 2;
    g.rect(cx - glow, cy - glow, 2 + 2 * glow, 2 + 2 * glow, VIOLET, 0.8);
    g.rect(cx, cy, 2, 2, 0xffffff);
  };
}

const thought = (w: number, h: number, puffs: Puffs, live: Scene["live"]): Scene => ({
  w,
  h,
  beat: 60,
  plate: (g) => cloud(g, puffs),
  live,
});

/** A command runs: a projected panel whose lines scroll over a bar that fills. */
const hologram = (w: number, h: number): Scene => ({
  w,
  h,
  beat: 90,
  plate(g) {
    g.rect(0, 0, w, h, INK, 0.85);
    g.rect(1, 1, w - 2, h - 2, 0x0a1a48, 0.95);
    for (let row = 2; row < h - 1; row += 2) g.rect(1, row, w - 2, 1, CYAN, 0.07);
    const corner = Math.min(4, Math.floor(w / 4));
    for (const x of [0, w - corner]) for (const y of [0, h - 1]) g.rect(x, y, corner, 1, CYAN);
    for (const x of [0, w - 1]) for (const y of [0, h - corner]) g.rect(x, y, 1, corner, CYAN);
    g.rect(3, h - 4, w - 6, 1, CYAN, 0.3);
  },
  live(g, t) {
    const scroll = Math.floor(t / 90);
    for (let row = 0; 3 + row * 2 < h - 5; row++) {
      const n = scroll + row;
      g.rect(3, 3 + row * 2, 3 + ((13 * n) % (w - 8)), 1, n % 5 ? CYAN : GREEN, 0.9);
    }
    g.rect(3, h - 4, Math.round((w - 6) * ((t % 1800) / 1800)), 1, GREEN);
  },
});

const WRITE_MS = 2600;

/** A file is edited: a page that fills line by line. */
const writing = (w: number, h: number, lines: readonly number[]): Scene => ({
  w,
  h,
  beat: 65,
  plate(g) {
    g.rect(0, 0, w, h, INK);
    g.rect(1, 1, w - 2, h - 2, 0xfaf6ea);
    g.rect(w - 4, 1, 3, 3, 0xd8d0b8);
  },
  live(g, t) {
    const written = ((t % WRITE_MS) / WRITE_MS) * lines.length;
    lines.forEach((length, i) => {
      const part = Math.max(0, Math.min(1, written - i));
      if (!part) return;
      const long = Math.max(1, Math.round(length * part));
      g.rect(2, 3 + i * 2, long, 1, i ? 0x9a94a4 : 0x4a80d0);
      if (part < 1) g.rect(2 + long, 2 + i * 2, 1, 3, 0xe03c3c);
    });
  },
});

/** Small ones are for those with people around them. */
export const SCENES: Record<"thought" | "hologram" | "writing", { large: Scene; small: Scene }> = {
  thought: {
    large: thought(
      26,
      15,
      [
        [6, 8, 5],
        [12, 6, 6],
        [19, 7, 6],
        [13, 9, 5],
      ],
      web(26, 15, 7, 4, 5),
    ),
    small: thought(
      16,
      11,
      [
        [4, 6, 4],
        [9, 5, 5],
        [12, 6, 4],
      ],
      web(16, 11, 4, 2, 3),
    ),
  },
  hologram: { large: hologram(38, 18), small: hologram(15, 11) },
  writing: { large: writing(16, 18, [10, 8, 11, 6, 9, 7]), small: writing(12, 12, [6, 7, 4]) },
};

function painted(key: string, area: Area, draw: (g: Paint) => void): Texture {
  return cached(key, () => paintedCanvas(area, draw));
}

export function plateTexture(effect: keyof typeof SCENES, size: "large" | "small"): Texture {
  const { w, h, plate } = SCENES[effect][size];
  return painted(`scene/${effect}/${size}`, { x: 0, y: 0, w, h }, plate);
}

/** What a scene is about, in one ink on a dark plate. */
export function captionTexture(effect: "hologram" | "writing", detail: string | undefined): Texture {
  const otherwise = effect === "hologram" ? "running" : "writing";
  const text = fitting(oneLine(detail ?? "") || otherwise, 10);
  return painted(`caption/${effect}/${text}`, { x: 0, y: 0, w: textWidth(text) + 2, h: 7 }, (g) => {
    g.rect(0, 0, textWidth(text) + 2, 7, PLATE, 0.82);
    write(g, text, 1, 1, effect === "hologram" ? CYAN : 0xf6e27a);
  });
}

/** Reading at the shelf: a pill with a little book and the item's name. */
export function pillTexture(text: string): Texture {
  const w = textWidth(text) + 12;
  const middle = Math.floor(w / 2);
  return painted(`pill/${text}`, { x: 0, y: 0, w, h: 13 }, (g) => {
    g.rect(0, 0, w, 11, INK);
    g.rect(1, 1, w - 2, 9, 0xfaf8f2);
    g.rect(middle - 1, 11, 3, 1, INK);
    g.rect(middle, 10, 1, 2, 0xfaf8f2);
    g.rect(middle, 12, 1, 1, INK);
    g.rect(2, 3, 5, 5, 0xb83c40);
    g.rect(4, 3, 1, 5, INK);
    write(g, text, 9, 3, INK);
  });
}
