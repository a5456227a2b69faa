import { Walk } from "../agent/walk";
import { type Facing, OFFICE, type Tile } from "../layout";
import type { People } from "../life/people";
import type { StaffPose } from "./arms";
import type { Carried, Prop } from "./things";

/** Where one goes, and how one looks from there if that matters. */
export type Goal = Tile & { facing?: Facing };

export type Step =
  /** To the first of these places that is free. */
  | { kind: "walk"; to: Goal | readonly Goal[] }
  | {
      kind: "wait";
      ms: number;
      /** Otherwise one looks as the place asks. */
      face?: Facing;
      pose?: StaffPose;
      prop?: Prop;
      say?: string;
      /** A word for the owner, as the wait begins. */
      event?: string;
    };

type Wait = Extract<Step, { kind: "wait" }>;

/** Agents are quicker. */
const PACE = 0.8;
const HOLD_MS = 25_000;

/** Somebody who acts out the steps they are given, one after another, and never stands in anybody else. */
export class Performer {
  carrying: Carried | "" = "";
  protected readonly walk: Walk;
  protected facing: Facing;
  private steps: Step[] = [];
  private current: Step | null = null;
  private left = 0;
  private held = 0;

  constructor(
    private readonly people: People,
    /** Their name among the people. */
    readonly key: string,
    start: Goal,
    private readonly heard: { event(word: string): void; say(text: string, ms: number): void },
  ) {
    this.facing = start.facing ?? "down";
    this.walk = new Walk(OFFICE.map, { x: start.x, y: start.y, facing: this.facing, ox: 0, seated: false });
    this.walk.speedMul = PACE;
  }

  get at(): Tile {
    return this.walk.tile;
  }

  /** Nothing to do. */
  get free(): boolean {
    return !this.held && !this.current && !this.steps.length && this.standing;
  }

  get isHeld(): boolean {
    return this.held > 0;
  }

  get standing(): boolean {
    return !this.walk.moving;
  }

  /** Walks, or begins something at once. */
  get acts(): boolean {
    return this.walk.moving || (!this.current && !this.held && this.steps.length > 0);
  }

  /** Merely stands about. */
  get isResting(): boolean {
    const { wait } = this;
    return Boolean(wait && !wait.pose && !wait.prop && !wait.say && !wait.event && !this.carrying);
  }

  get pose(): StaffPose {
    return this.wait?.pose ?? "stand";
  }

  get said(): string {
    return this.wait?.say ?? "";
  }

  protected get wait(): Wait | null {
    return this.current?.kind === "wait" ? this.current : null;
  }

  give(steps: readonly Step[]): void {
    this.steps.push(...steps);
  }

  /** Drops everything, also what is in the hands. */
  cancel(): void {
    this.stop();
    this.carrying = "";
  }

  /** Stands where they are and begins nothing until `release`, but not for ever. */
  hold(): void {
    this.stop();
    this.held = HOLD_MS;
  }

  release(): void {
    this.held = 0;
  }

  place(tile: Goal): void {
    const { x, y } = this.people.claimNear(this.key, tile);
    this.walk.jumpTo({ x, y, facing: tile.facing ?? this.facing, ox: 0, seated: false });
  }

  /** The way to look at somebody. */
  faceTile({ x, y }: Tile): Facing {
    const [dx, dy] = [x - this.at.x, y - this.at.y];
    if (Math.abs(dx) >= Math.abs(dy)) return dx < 0 ? "left" : "right";
    return dy < 0 ? "up" : "down";
  }

  protected perform(dtMs: number): void {
    this.held = Math.max(0, this.held - dtMs);
    // Who sets out now walks from the next frame on: this one may be long.
    if (this.walk.moving) this.walk.advance(dtMs);
    if (!this.held && !this.current) this.begin(this.steps.shift());
    if (this.current?.kind === "walk") {
      if (!this.walk.moving) this.current = null;
    } else if (this.current) {
      this.left -= dtMs;
      if (this.left <= 0) this.current = null;
    }
  }

  private stop(): void {
    this.steps = [];
    this.current = null;
    this.walk.halt();
  }

  private begin(step: Step | undefined): void {
    if (!step) return;
    this.current = step;
    if (step.kind === "walk") this.setOut(Array.isArray(step.to) ? step.to : [step.to as Goal]);
    else {
      this.left = step.ms;
      if (step.face) this.facing = step.face;
      if (step.say) this.heard.say(step.say, step.ms);
      if (step.event) this.heard.event(step.event);
    }
  }

  private setOut(places: readonly Goal[]): void {
    const [first] = places;
    if (!first) return;
    const free: Goal = this.people.claim(this.key, places) ?? this.people.claimNear(this.key, first);
    this.facing = free.facing ?? first.facing ?? this.facing;
    this.walk.goTo({ x: free.x, y: free.y, facing: this.facing, ox: 0, seated: false });
  }
}
