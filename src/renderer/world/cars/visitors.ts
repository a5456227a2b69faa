/*
 * Turns the state of the fleet and the shouts into pixels: car sprites, tyre marks, smoke,
 * blinking lights and bubbles. It only reads those two, so their time has to be advanced
 * elsewhere. An update places the cars and lets them leave marks and puffs, then removes the
 * sprites of cars that have gone, then draws the layers from what is left. One clock ages marks
 * and puffs, and it stands still while there is nothing to show.
 */
import { Container } from "pixi.js";
import { Latest } from "../latest";
import { carTexture, turnStep } from "../outside/car";
import type { Area, Paint } from "../paint";
import { LivePaint } from "../surface";
import { Picture } from "../textures";
import type { Fleet, Visit } from "./fleet";
import { turned } from "./motion";
import { bubbles, drawBubble, type Point, type Shouts } from "./shouts";

const MARK_LIFE = 9000;
const PUFF_LIFE = 560;
const MAX_MARKS = 600;
/** How often a bubble that stays looks for a better place. */
const LOOK_MS = 250;
const MARK_GAP = 1.4;
const WHEELS = [-5, 5] as const;
const HAZARDS = [
  [-13, -6],
  [-13, 5],
  [12, -6],
  [12, 5],
] as const;
/** A puff's size and opacity by the quarters of its life. */
const PUFF = [
  [2, 0.85],
  [3, 0.65],
  [4, 0.4],
  [3, 0.2],
] as const;

interface Mark extends Point {
  born: number;
}

/**
 * Speeds are in art pixels a millisecond; the place drawn is worked out from the puff's age, so x
 * and y stay where it was born.
 */
interface Puff extends Mark {
  vx: number;
  vy: number;
}

interface Trail {
  /** The last mark of each rear wheel. */
  wheels: (Point | null)[];
  smokeMs: number;
}

/** Draws the subagents' cars with their tyre marks and smoke, and everyone's speech bubbles. */
export class VisitorsView {
  readonly view = new Container({ eventMode: "none", interactiveChildren: false });
  /**
   * Not a child of `view`, so it has to be added to the scene and destroyed on its own.
   */
  readonly bubbles = new LivePaint();
  /** Set while the system asks for reduced motion. */
  calm = false;
  private readonly ground = new LivePaint();
  private readonly cars = new Container();
  private readonly air = new LivePaint();
  private readonly pictures = new Map<string, Picture>();
  private readonly trails = new Map<string, Trail>();
  private marks: Mark[] = [];
  private puffs: Puff[] = [];
  private clock = 0;
  /**
   * Whether the last update had something to show. It allows one more pass after the end, which
   * clears what the layers still hold.
   */
  private drew = false;
  private readonly spoken = new Latest();

  constructor(
    private readonly fleet: Fleet,
    private readonly shouts: Shouts,
    /** Where names stand, and what of the office can be seen. */
    private readonly around: () => { names: readonly Area[]; view: Area },
  ) {
    // Child order is drawing order: marks under the cars, smoke and lights over them.
    this.view.addChild(this.ground, this.cars, this.air);
  }

  /** Cars come or go, or their tracks fade. */
  get moves(): boolean {
    const { fleet, marks, puffs, pictures } = this;
    return Boolean(fleet.visits.size || marks.length || puffs.length || pictures.size);
  }

  update(dtMs: number): void {
    const goesOn = this.moves || this.shouts.size > 0;
    if (!goesOn && !this.drew) return;
    this.clock += dtMs;
    for (const visit of this.fleet.visits.values()) {
      this.place(visit);
      if (!this.calm) this.emit(visit, dtMs);
    }
    for (const [key, picture] of this.pictures)
      if (!this.fleet.has(key)) {
        picture.destroy();
        this.pictures.delete(key);
        this.trails.delete(key);
      }
    this.draw();
    this.drew = goesOn;
  }

  destroy(): void {
    this.view.destroy({ children: true });
    this.bubbles.destroy({ children: true });
  }

  private place({ key, color, pose }: Visit): void {
    let picture = this.pictures.get(key);
    if (!picture) {
      picture = new Picture();
      picture.anchor.set(0.5);
      this.pictures.set(key, picture);
      this.cars.addChild(picture);
    }
    picture.wear(carTexture(color, turnStep(pose.h)));
    picture.position.set(Math.round(pose.x), Math.round(pose.y + pose.bounce));
  }

  private emit({ key, pose }: Visit, dtMs: number): void {
    const trail = this.trails.get(key) ?? { wheels: [null, null], smokeMs: 0 };
    this.trails.set(key, trail);
    const wheels = WHEELS.map((side) => turned(pose, -9, side));
    wheels.forEach((wheel, i) => {
      const last = trail.wheels[i];
      // Without a skid the last mark is forgotten, so the next skid starts marking at once instead
      // of measuring from where the old one ended.
      if (!pose.skid) trail.wheels[i] = null;
      else if (!last || Math.hypot(wheel.x - last.x, wheel.y - last.y) > MARK_GAP) {
        trail.wheels[i] = wheel;
        this.marks.push({ ...wheel, born: this.clock });
      }
    });
    if (this.marks.length > MAX_MARKS) this.marks.splice(0, this.marks.length - MAX_MARKS);
    trail.smokeMs += dtMs;
    // Time adds up without smoke too, so a car that has driven for a while puffs in its first
    // smoky frame. A long frame still gives one puff a wheel. In 10 ms frames heavy smoke comes
    // every third, as 30 is the first sum above 28.
    if (!pose.smoke || trail.smokeMs <= (pose.heavy ? 28 : 55)) return;
    trail.smokeMs = 0;
    const jitter = (reach: number) => (Math.random() * 2 - 1) * reach;
    for (const { x, y } of wheels)
      this.puffs.push({
        x: x + jitter(1),
        y: y + jitter(1),
        vx: -0.012 + jitter(0.005),
        vy: -0.006 + jitter(0.005),
        born: this.clock,
      });
  }

  private draw(): void {
    this.marks = this.marks.filter(({ born }) => this.clock - born <= MARK_LIFE);
    this.puffs = this.puffs.filter(({ born }) => this.clock - born <= PUFF_LIFE);
    this.ground.clear();
    for (const { x, y, born } of this.marks)
      this.ground.rect(Math.round(x), Math.round(y), 1, 1, 0x14121a, 0.75 * (1 - (this.clock - born) / MARK_LIFE));
    this.ground.done();
    this.air.clear();
    for (const { x, y, vx, vy, born } of this.puffs) {
      const age = this.clock - born;
      // A puff aged exactly 560 ms is still in the list and would give index 4, hence the cap. At
      // 300 ms the index is floor(2.14) = 2: size 4, opacity 0.4.
      const [size, alpha] = PUFF[Math.min(3, Math.floor((age / PUFF_LIFE) * 4))]!;
      const half = size / 2;
      this.air.rect(Math.round(x + vx * age - half), Math.round(y + vy * age - half), size, size, 0xd8d8e0, alpha);
    }
    // The blink hangs on the shared clock, so parked cars flash together, 250 ms on and 250 off.
    for (const visit of this.fleet.visits.values())
      if (visit.phase === "parked" && Math.floor(this.clock / 250) % 2 === 0) hazards(this.air, visit);
    this.air.done();
    this.drawBubbles();
  }

  private drawBubbles(): void {
    const said = this.calm ? [] : this.shouts.active();
    // Cars' texts go in at the front, so they get their places before the shouts do.
    if (!this.calm)
      for (const { pose } of this.fleet.visits.values())
        if (pose.text) said.unshift({ text: pose.text, x: pose.x, y: pose.y - 24 });
    // The names around seldom move while somebody speaks.
    const look = said.length ? Math.floor(this.clock / LOOK_MS) : 0;
    // Names and view aren't among the values compared. While the texts stand still, a change in
    // them is noticed when `look` next counts up, within 250 ms.
    if (!this.spoken.differs(look, ...said.flatMap(({ text, x, y }) => [text, x, y]))) return;
    const placed = said.length ? bubbles(said, this.around()) : [];
    const key = placed.map(({ text, tail, area }) => `${text}@${tail},${area.x},${area.y}`).join();
    this.bubbles.redraw(key, (g) => {
      for (const bubble of placed) drawBubble(g, bubble);
    });
  }
}

function hazards(g: Paint, { pose }: Visit): void {
  for (const [ahead, right] of HAZARDS) {
    const { x, y } = turned(pose, ahead, right);
    g.rect(Math.round(x) - 1, Math.round(y) - 1, 2, 2, 0xffb030);
  }
}
