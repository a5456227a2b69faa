import { FPS } from "../pacer";
import { clockNow, takeCall } from "../switches";
import type { Events } from "./events/events";
import type { Moment, Part } from "./part";

const NOON = { hour: 12, minute: 0 };
const CLOCK_MS = 5000;
/** It goes on in no more frames than a calm office has, however fast an agent walks meanwhile. */
const STEP_MS = 1000 / FPS.calm - 4;
const LONGEST_MS = 100;
/** How often the parts do what needs no haste. */
const SELDOM_MS = 1000;

/** Runs the parts in each frame, and puts everything away when office life goes off. */
export class LifeRun {
  private live = false;
  private clock = NOON;
  private clockRead = Number.NEGATIVE_INFINITY;
  private since = { dt: 0, wall: 0 };
  /** The real time since the parts last did what needs no haste. */
  private waited = SELDOM_MS;
  private hurried = true;

  constructor(
    private readonly parts: readonly Part[],
    private readonly events: Events,
  ) {}

  /** One of the parts moves fast: it goes on in the next frame. */
  hurry(): void {
    this.hurried = true;
  }

  frame({ dt, wall, now, pulse }: Pick<Moment, "dt" | "wall" | "now" | "pulse">, live: boolean): void {
    const times = { dt: Math.min(LONGEST_MS, this.since.dt + dt), wall: this.since.wall + wall, now, pulse };
    this.since = times;
    if (times.wall < STEP_MS && !this.hurried && live === this.live) return;
    this.since = { dt: 0, wall: 0 };
    this.hurried = false;
    if (this.live && !live) for (const part of this.parts) part.rest?.();
    this.waited = live === this.live ? this.waited + times.wall : SELDOM_MS;
    this.live = live;
    const { event, dark } = this.events;
    const moment = { ...times, live, ...(live ? this.clockAt(now) : NOON), event, dark };
    for (const part of this.parts) part.update(moment);
    if (this.waited < SELDOM_MS) return;
    const slow = { ...moment, wall: this.waited };
    this.waited = 0;
    for (const part of this.parts) part.seldom?.(slow);
    const call = live && takeCall();
    if (call) this.order(call);
  }

  order(word: string): void {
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
