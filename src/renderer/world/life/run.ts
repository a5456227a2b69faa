/*
 * Hands one shared moment to all parts in each frame, in the order of the list. Then it passes on
 * a waiting call, so an order reaches parts that have already been updated in this frame.
 */
import { clockNow, takeCall } from "../switches";
import type { Events } from "./events/events";
import type { Moment, Part } from "./part";

const NOON = { hour: 12, minute: 0 };
const CLOCK_MS = 500;

/** Runs the parts in each frame, and puts everything away when office life goes off. */
export class LifeRun {
  private live = false;
  private clock = NOON;
  private clockRead = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly parts: readonly Part[],
    private readonly events: Events,
  ) {}

  frame(times: Pick<Moment, "dt" | "wall" | "now">, live: boolean): void {
    // Only on the change from on to off, and before the update that tells the parts of it.
    if (this.live && !live) for (const part of this.parts) part.rest?.();
    this.live = live;
    const { event, dark } = this.events;
    const moment = { ...times, live, ...(live ? this.clockAt(times.now) : NOON), event, dark };
    for (const part of this.parts) part.update(moment);
    // While office life is off, no call is fetched.
    const call = live && takeCall();
    if (call) this.order(call);
  }

  order(word: string): void {
    // Stops at the first part that takes the word, so the order of the parts decides.
    this.parts.some((part) => part.order?.(word));
  }

  private clockAt(now: number): { hour: number; minute: number } {
    if (now - this.clockRead >= CLOCK_MS) {
      this.clockRead = now;
      this.clock = clockNow();
    }
    return this.clock;
  }
}
