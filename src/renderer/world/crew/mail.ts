/*
 * Animates envelopes from one figure to another or to the door, and stacks those still queued
 * beside their figures. Sending only records a flight; `update` then drops those that have ended,
 * works out the stacks and redraws everything into the one `view`. Flights start by
 * `performance.now()`, so the time given to `update` has to come from the same clock.
 */
import { INK } from "../../pixel/palette";
import type { Character } from "../agent/character";
import type { Point } from "../agent/walk";
import { OFFICE, TILE } from "../layout";
import type { Paint } from "../paint";
import { LivePaint } from "../surface";

const FLIGHT_MS = 1400;
const ARC = 28;
const MAX_STACK = 4;

interface Flight {
  from: Point;
  to: Point;
  start: number;
}

function envelope(g: Paint, x: number, y: number): void {
  g.rect(x - 4, y - 3, 9, 7, INK);
  g.rect(x - 3, y - 2, 7, 5, 0xf8f6ee);
  g.rect(x - 2, y - 1, 1, 1, 0xd83a3a);
  g.rect(x + 2, y - 1, 1, 1, 0xd83a3a);
  g.rect(x - 1, y, 3, 1, 0xb0aa98);
}

const aboveHead = ({ x, y }: Character): Point => ({ x: x + 8, y: y - 4 });

/** Envelopes on their way between figures, and those that wait beside one. */
export class Mail {
  readonly view = new LivePaint();
  private flights: Flight[] = [];

  constructor(private readonly figures: ReadonlyMap<string, Character>) {}

  get flying(): boolean {
    return this.flights.length > 0;
  }

  send(fromKey: string, toKey: string): void {
    const [from, to] = [this.figures.get(fromKey), this.figures.get(toKey)];
    if (from && to) this.fly(from, aboveHead(to));
  }

  sendToDoor(fromKey: string): void {
    const from = this.figures.get(fromKey);
    const { x, y, ox } = OFFICE.door;
    if (from) this.fly(from, { x: x * TILE + ox, y: y * TILE - 4 });
  }

  update(t: number, queued: ReadonlyMap<string, number>): void {
    this.flights = this.flights.filter(({ start }) => t - start < FLIGHT_MS);
    const stacks = [...queued].flatMap(([id, count]) => {
      const figure = this.figures.get(id);
      // At most four envelopes are drawn, however many wait.
      return figure && count > 0 ? [{ x: figure.x, y: figure.y, count: Math.min(MAX_STACK, count) }] : [];
    });
    // In flight the time is the key, so it changes from frame to frame. Otherwise it changes only
    // when a stack moves, grows or shrinks, or once the last flight has ended.
    const key = this.flying ? `${t}` : stacks.map(({ x, y, count }) => `${x},${y},${count}`).join("/");
    this.view.redraw(key, (g) => {
      for (const flight of this.flights) this.drawFlight(g, flight, t);
      for (const { x, y, count } of stacks) for (let i = 0; i < count; i++) envelope(g, x - 4, y + 4 - 3 * i);
    });
  }

  private fly(sender: Character, to: Point): void {
    // Both ends are fixed now: an envelope doesn't follow a receiver who walks on.
    this.flights.unshift({ from: aboveHead(sender), to, start: performance.now() });
  }

  private drawFlight(g: Paint, { from, to, start }: Flight, t: number): void {
    // A flight sent after the frame's time was taken would have a negative share.
    const share = Math.max(0, (t - start) / FLIGHT_MS);
    // Fast at first, then slowing: halfway in time, at 700 ms, the envelope has covered 0.75 of
    // the way and is lifted by the full 28 pixels.
    const eased = 1 - (1 - share) ** 2;
    const x = from.x + (to.x - from.x) * eased;
    const y = from.y + (to.y - from.y) * eased - Math.sin(share * Math.PI) * ARC;
    for (let k = 1; k <= 4; k++)
      g.rect(Math.round(x - (to.x - from.x) * 0.03 * k), Math.round(y + 2 * k), 1, 1, 0xf6e27a, 0.6 - 0.12 * k);
    envelope(g, Math.round(x), Math.round(y));
  }
}
