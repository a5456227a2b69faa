import { FPS } from "../pacer";
import { clockNow, takeCall } from "../switches";
import type { Events } from "./events/events";
import type { Moment, Part } from "./part";

const NOON = { hour: 12, minute: 0 };
const CLOCK_MS = 5000;
/** It goes on in no more frames than a calm office has, however fast an agent walks meanwhile. */
const STEP_MS = 1000 / FPS.calm - 4;
/** Nobody jumps after a pause; who merely waits has done so meanwhile. */
const LONGEST_MS = { moves: 200, stands: 2000 };
/** How often those go on who only stand there. */
const STAND_MS = 3 * (1000 / FPS.calm) - 4;
/** How often the parts do what needs no haste. */
const SELDOM_MS = 1000;

/** A part, and the time since it last went on. */
interface Runner {
  part: Part;
  wall: number;
}

/** Runs the parts in each frame, and puts everything away when office life goes off. */
export class LifeRun {
  private live = false;
  private clock = NOON;
  private clockRead = Number.NEGATIVE_INFINITY;
  private since = 0;
  /** The real time since the parts last did what needs no haste. */
  private waited = SELDOM_MS;
  private hurried = true;
  private stood = STAND_MS;
  private readonly runners: readonly Runner[];

  constructor(
    private readonly parts: readonly Part[],
    private readonly events: Events,
  ) {
    this.runners = parts.map((part) => ({ part, wall: 0 }));
  }

  get moves(): boolean {
    return this.parts.some(({ moves }) => moves);
  }

  /** One of the parts moves fast: it goes on in the next frame. */
  hurry(): void {
    this.hurried = true;
  }

  frame({ wall: passed, now, pulse }: Pick<Moment, "wall" | "now" | "pulse">, live: boolean): void {
    this.since += passed;
    if (this.since < STEP_MS && !this.hurried && live === this.live) return;
    const wall = this.since;
    this.since = 0;
    this.hurried = false;
    if (this.live && !live) for (const part of this.parts) part.rest?.();
    const before = this.live;
    this.waited = live === before ? this.waited + wall : SELDOM_MS;
    this.live = live;
    const { event, dark } = this.events;
    const moment = { dt: 0, wall, now, pulse, live, ...(live ? this.clockAt(now) : NOON), event, dark };
    this.stood = live === before ? this.stood + wall : STAND_MS;
    const all = this.stood >= STAND_MS;
    if (all) this.stood = 0;
    for (const runner of this.runners) {
      runner.wall += wall;
      const { moves } = runner.part;
      if (!all && !moves) continue;
      moment.dt = Math.min(moves ? LONGEST_MS.moves : LONGEST_MS.stands, runner.wall);
      moment.wall = runner.wall;
      runner.wall = 0;
      runner.part.update(moment);
    }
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
