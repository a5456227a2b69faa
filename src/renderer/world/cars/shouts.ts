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
  /** Since the last frame: it has been there for none of the time before this one. */
  isNew: boolean;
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
    if (!this.list.some((shout) => shout.id === id)) this.list.push({ id, text, left: ms, isNew: true, at });
  }

  update(dtMs: number): void {
    if (!this.list.length) return;
    for (const shout of this.list) {
      if (!shout.isNew) shout.left -= dtMs;
      shout.isNew = false;
    }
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
/** It stays with its speaker: so far down to the head, and up; the shortest way first. */
const [DOWN, UP] = [6, 24];
const WAYS = Array.from({ length: UP + 1 }, (_, way) => (way <= DOWN ? [way, -way] : [-way])).flat();

export interface Bubble {
  text: string;
  area: Area;
  /** Where its tail hangs. */
  tail: number;
}

/** A bubble whose tail is at x; the top of its last line is at y. Who can be seen is also heard: it ends where the view ends. */
function bubbleOf({ text, x, y }: Point & { text: string }, view: Area): Bubble {
  const lines = text.split("\n");
  const more = LINE * (lines.length - 1);
  const w = Math.max(...lines.map(textWidth)) + 6;
  const tail = Math.round(x);
  const [left, right] = [Math.ceil(view.x) + 1, Math.floor(view.x + view.w) - w - 1];
  const isSeen = tail > left && tail < right + w;
  const middle = tail - Math.floor(w / 2);
  const at = isSeen ? Math.max(left, Math.min(right, middle)) : middle;
  return { text, tail, area: { x: at, y: Math.round(y) - more, w, h: 11 + more } };
}

/** Moves bubbles by as little as it takes to be read: within the view, behind no name, and not on one another. */
export function bubbles(
  said: readonly (Point & { text: string })[],
  { names, view }: { names: readonly Area[]; view: Area },
): Bubble[] {
  const taken = [...names];
  return said.map((each) => {
    const bubble = bubbleOf(each, view);
    const moved = (dy: number) => ({ ...bubble.area, y: bubble.area.y + dy });
    const isFree = (area: Area) => !taken.some((other) => overlap(other, area));
    const area = moved(WAYS.find((dy) => isFree(moved(dy))) ?? 0);
    taken.push(area);
    return { ...bubble, area };
  });
}

export function drawBubble(g: Paint, { text, tail, area: { x, y, w, h } }: Bubble): void {
  g.rect(x, y, w, h, INK);
  g.rect(x + 1, y + 1, w - 2, h - 2, 0xfaf8f2);
  g.rect(tail - 1, y + h, 3, TAIL, INK);
  g.rect(tail, y + h - 1, 1, TAIL, 0xfaf8f2);
  for (const [i, line] of text.split("\n").entries()) write(g, line, x + 3, y + 3 + LINE * i, INK);
}
