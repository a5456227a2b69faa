import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import type { Paint } from "../paint";

const CYAN = 0x5ae4ff;
const GREEN = 0x8aff9a;
const VIOLET = 0xb08aff;

/** The larger scene that takes the bubble's place. */
export type Effect = "reading" | "thought" | "hologram" | "writing" | "";

export interface Caption {
  text: string;
  color: number;
  x: number;
  y: number;
}

export const EFFECT_BEAT: Record<Exclude<Effect, "">, number> = {
  reading: Number.POSITIVE_INFINITY,
  thought: 60,
  hologram: 90,
  writing: 65,
};

const words = (text: string | undefined, otherwise: string, most: number) =>
  (text?.replace(/\s+/g, " ").trim() || otherwise).slice(0, most);

/** A command runs: a projected panel whose lines scroll, above the head. */
export function hologram(g: Paint, top: number, t: number, detail: string | undefined): Caption {
  const [x, y, w, h] = [-16, top - 58, 48, 28];
  for (let row = 0; row < 12; row++) {
    const spread = (row + 1) / 12;
    const left = Math.round(6 - 18 * spread);
    g.rect(left, top - 19 - row, Math.round(10 + 18 * spread) - left, 1, CYAN, 0.1);
  }
  g.rect(6, top - 18, 4, 1, CYAN, 0.8);
  g.rect(x, y, w, h, 0x0a1a48, 0.55);
  for (let row = 0; row < h; row += 2) g.rect(x, y + row, w, 1, CYAN, 0.06);
  for (const [cx, sx] of [
    [x, 0],
    [x + w - 4, 3],
  ] as const)
    for (const cy of [y, y + h - 1]) {
      g.rect(cx, cy, 4, 1, CYAN);
      g.rect(cx + sx, cy === y ? y : y + h - 4, 1, 4, CYAN);
    }
  g.rect(x + 3, y + 9, w - 6, 1, CYAN, 0.45);
  const scroll = Math.floor(t / 90);
  for (let row = 0; row < 6; row++) {
    const n = scroll + row;
    const length = 6 + ((13 * n) % 36);
    g.rect(x + 3 + (n % 17 ? 0 : 1), y + 11 + row * 2, length, 1, n % 5 ? CYAN : GREEN, 0.85);
  }
  g.rect(x + 3, y + h - 4, 42, 1, CYAN, 0.25);
  g.rect(x + 3, y + h - 4, Math.round(42 * ((t % 1800) / 1800)), 1, GREEN);
  return { text: words(detail, "running", 11), color: CYAN, x: x + 3, y: y + 3 };
}

/** A thought: a small web that turns, one of its nodes lit at a time. */
export function thought(g: Paint, top: number, t: number, atDesk: boolean): void {
  const [cx, cy] = [8, top - (atDesk ? 30 : 8)];
  const lit = Math.floor(t / 180) % 5;
  const nodes = [0, 1, 2, 3, 4].map((i) => {
    const turn = t / 900 + (i * 2 * Math.PI) / 5;
    return { x: cx + Math.round(Math.cos(turn) * 8), y: cy + Math.round(Math.sin(turn) * 4) };
  });
  nodes.forEach(({ x, y }, i) => {
    for (let dot = 1; dot <= 5; dot++)
      g.rect(
        cx + Math.round(((x - cx) * dot) / 6),
        cy + Math.round(((y - cy) * dot) / 6),
        1,
        1,
        VIOLET,
        i === lit ? 0.9 : 0.25,
      );
  });
  nodes.forEach(({ x, y }, i) => {
    g.rect(x - 1, y - 1, 3, 3, INK);
    g.rect(x, y, 1, 1, i === lit ? 0xffffff : 0xa8c8ff);
  });
  const glow = Math.floor(t / 300) % 2;
  g.rect(cx - 1 - glow, cy - 1 - glow, 3 + 2 * glow, 3 + 2 * glow, VIOLET, glow ? 0.45 : 0.8);
  g.rect(cx, cy, 1, 1, 0xffffff);
}

const LINES = [10, 8, 11, 6, 9, 7];
const WRITE_MS = 2600;

/** A file is edited: a page that fills line by line beside the head. */
export function writing(g: Paint, top: number, t: number, detail: string | undefined): Caption {
  const share = (t % WRITE_MS) / WRITE_MS;
  const [x, y] = [17, top + 2 - Math.floor(share * 4)];
  g.rect(x - 1, y - 1, 16, 18, INK);
  g.rect(x, y, 14, 16, 0xfaf6ea);
  g.rect(x + 11, y, 3, 3, 0xd8d0b8);
  const written = share * LINES.length;
  LINES.forEach((length, i) => {
    const part = Math.max(0, Math.min(1, written - i));
    if (!part) return;
    const long = Math.max(1, Math.round(length * part));
    g.rect(x + 1, y + 2 + i * 2, long, 1, i ? 0x9a94a4 : 0x4a80d0);
    if (part < 1) g.rect(x + 1 + long, y + 1 + i * 2, 1, 3, 0xe03c3c);
  });
  const text = words(detail, "writing", 10);
  g.rect(x - 2, y - 9, textWidth(text) + 2, 7, 0x0c0a12, 0.82);
  return { text, color: 0xf6e27a, x: x - 1, y: y - 8 };
}

/** Reading at the shelf: a pill with a little book and the item's name. */
export function readingPill(g: Paint, top: number, text: string): Caption {
  const w = textWidth(text) + 10;
  const [x, y] = [8 - Math.floor(w / 2), top - 14];
  g.rect(x - 1, y - 1, w + 2, 11, INK);
  g.rect(x, y, w, 9, 0xfaf8f2);
  g.rect(7, y + 10, 3, 1, INK);
  g.rect(8, y + 9, 1, 3, 0xfaf8f2);
  g.rect(x + 2, y + 2, 5, 5, 0xb83c40);
  g.rect(x + 4, y + 2, 1, 5, INK);
  return { text, color: INK, x: x + 8, y: y + 2 };
}
