import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { overlap } from "../crew/spread";
import { type Area, type Paint, write } from "../paint";

export interface Point {
  x: number;
  y: number;
}

interface Shout {
  id: string;
  text: string;
  left: number;
  at: () => Point | null;
}

/** Short texts in bubbles that follow a person for a while. */
export class Shouts {
  private list: Shout[] = [];

  get size(): number {
    return this.list.length;
  }

  /** `at` gives the point above the speaker, or null once it is gone. One shout an id at a time. */
  say(id: string, text: string, ms: number, at: () => Point | null): void {
    if (!this.list.some((shout) => shout.id === id)) this.list.push({ id, text, left: ms, at });
  }

  update(dtMs: number): void {
    if (!this.list.length) return;
    for (const shout of this.list) shout.left -= dtMs;
    this.list = this.list.filter(({ left, at }) => left > 0 && at());
  }

  active(): { text: string; x: number; y: number }[] {
    return this.list.flatMap(({ text, at }) => {
      const point = at();
      return point ? [{ text, ...point }] : [];
    });
  }
}

const LINE = 8;
const TAIL = 2;
/** It stays with its speaker: so far down to the head, and up. */
const [DOWN, UP] = [6, 24];

/** Where a bubble lies whose tail is at `cx`; the top of its last line is at `y`. */
function areaOf(text: string, cx: number, y: number): Area {
  const lines = text.split("\n");
  const more = LINE * (lines.length - 1);
  const w = Math.max(...lines.map(textWidth)) + 6;
  return { x: Math.round(cx) - Math.floor(w / 2), y: Math.round(y) - more, w, h: 11 + more };
}

/** Moves bubbles up or down by as little as it takes to be read: behind no name, and not on one another. */
export function apart<T extends Point & { text: string }>(said: readonly T[], names: readonly Area[]): T[] {
  const taken = [...names];
  return said.map((each) => {
    const area = areaOf(each.text, each.x, each.y);
    const isFree = (dy: number) => !taken.some((other) => overlap(other, { ...area, y: area.y + dy }));
    const ways = Array.from({ length: UP + 1 }, (_, way) => (way <= DOWN ? [way, -way] : [-way])).flat();
    const dy = ways.find(isFree) ?? 0;
    taken.push({ ...area, y: area.y + dy });
    return { ...each, y: each.y + dy };
  });
}

export function bubble(g: Paint, text: string, cx: number, at: number): void {
  const { x, y, w, h } = areaOf(text, cx, at);
  const tail = Math.round(cx);
  g.rect(x, y, w, h, INK);
  g.rect(x + 1, y + 1, w - 2, h - 2, 0xfaf8f2);
  g.rect(tail - 1, y + h, 3, TAIL, INK);
  g.rect(tail, y + h - 1, 1, TAIL, 0xfaf8f2);
  for (const [i, line] of text.split("\n").entries()) write(g, line, x + 3, y + 3 + LINE * i, INK);
}
