import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { type Paint, write } from "../paint";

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

/** One speech bubble, its tail at `cx`; the top of its last line is at `y`. */
export function bubble(g: Paint, text: string, cx: number, y: number): void {
  const lines = text.split("\n");
  const more = LINE * (lines.length - 1);
  const w = Math.max(...lines.map(textWidth)) + 6;
  const [x, top] = [Math.round(cx) - Math.floor(w / 2), Math.round(y) - more];
  g.rect(x, top, w, 11 + more, INK);
  g.rect(x + 1, top + 1, w - 2, 9 + more, 0xfaf8f2);
  g.rect(Math.round(cx) - 1, top + more + 11, 3, 2, INK);
  g.rect(Math.round(cx), top + more + 10, 1, 2, 0xfaf8f2);
  for (const [i, line] of lines.entries()) write(g, line, x + 3, top + 3 + LINE * i, INK);
}
