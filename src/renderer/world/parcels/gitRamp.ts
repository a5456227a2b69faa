// The timetable of the parcels: from a desk over the floor, down the chute, and off on a scooter. Every place follows
// from the clock alone, so that the motion is the same at any frame rate.
import type { Parcel } from "../../../shared/events";

export interface Point {
  x: number;
  y: number;
}

export interface RampPoints {
  /** The middle of the opening in the front wall. */
  hatch: Point;
  /** The crate's corner on the pavement. */
  crate: Point;
  wallY: number;
  laneY: number;
  /** The road's ends, out of sight. */
  left: number;
  right: number;
}

interface Run {
  /** When its scooter stops at the crate. */
  arrive: number;
  count: number;
}

interface Sent {
  kind: Parcel;
  from: Point;
  began: number;
  hop: number;
  land: number;
  slot: number;
  run: Run;
}

export interface RampFrame {
  parcels: (Point & { kind: Parcel })[];
  scooters: (Point & { mode: "ride" | "park" | "leave" })[];
}

const POP = 180;
const SLIDE = 420;
/** A scooter comes so long after the parcel that called it. */
const LEAD = 1600;
const RIDE_IN = 1500;
const PICK = 120;
const HOP_PICK = 160;
const DWELL = 400;
const RIDE_OUT = 1900;
const MAX_PARCELS = 6;

const share = (value: number) => Math.max(0, Math.min(1, value));
const leaveOf = ({ arrive }: Run) => arrive + DWELL;
const goneOf = (run: Run) => leaveOf(run) + RIDE_OUT;

/** Between two points, thrown as high as `arc` on the way. */
function thrown(from: Point, to: Point, at: number, arc = 0): Point {
  return { x: from.x + (to.x - from.x) * at, y: from.y + (to.y - from.y) * at - arc * 4 * at * (1 - at) };
}

export class GitRamp {
  private parcels: Sent[] = [];
  private runs: Run[] = [];

  constructor(private readonly at: RampPoints) {}

  /** Drops what is more than the courier can carry. */
  add(kind: Parcel, from: Point, now: number): void {
    if (this.parcels.length >= MAX_PARCELS) return;
    const hop = Math.min(800, 480 + 1.2 * this.way(from));
    const land = now + POP + hop + SLIDE;
    let run = this.runs.at(-1);
    if (!run || land > run.arrive) {
      run = { arrive: Math.max(land + LEAD, run ? goneOf(run) + RIDE_IN : 0), count: 0 };
      this.runs.push(run);
    }
    this.parcels.push({ kind, from, began: now, hop, land, slot: run.count++, run });
  }

  frame(now: number): RampFrame {
    this.parcels = this.parcels.filter(({ run }) => now <= goneOf(run));
    this.runs = this.runs.filter((run) => now <= goneOf(run));
    return {
      parcels: this.parcels.map((parcel) => ({ kind: parcel.kind, ...this.placeOf(parcel, now) })),
      scooters: this.runs
        .filter(({ arrive }) => now >= arrive - RIDE_IN)
        .map((run) => ({
          x: this.scooterX(run, now),
          y: this.at.laneY,
          mode: now < run.arrive ? "ride" : now < leaveOf(run) ? "park" : "leave",
        })),
    };
  }

  clear(): void {
    this.parcels = [];
    this.runs = [];
  }

  get size(): number {
    return this.parcels.length;
  }

  private way({ x, y }: Point): number {
    return Math.hypot(this.at.hatch.x - x, this.at.hatch.y - y);
  }

  private placeOf({ from, began, hop, land, slot, run }: Sent, now: number): Point {
    const { hatch, crate, wallY, laneY } = this.at;
    const gone = now - began;
    if (gone < POP) return { x: from.x, y: from.y - 7 * Math.sin((Math.PI * gone) / POP) };
    if (gone < POP + hop)
      return thrown(from, hatch, (gone - POP) / hop, Math.max(24, Math.min(60, 0.3 * this.way(from))));
    const stored = { x: crate.x + 4 + (slot % 3) * 9, y: crate.y + 4 - 5 * Math.floor(slot / 3) };
    if (now < land) return thrown({ x: hatch.x, y: wallY }, stored, share((now - (land - SLIDE)) / SLIDE) ** 1.6);
    const pick = run.arrive + PICK;
    if (now < pick) return stored;
    const loaded = { x: this.scooterX(run, now) - 6 + (slot % 2) * 8, y: laneY - 11 - 6 * Math.floor(slot / 2) };
    const up = share((now - pick) / HOP_PICK);
    const { x, y } = thrown(stored, loaded, up);
    return { x, y: y - 8 * Math.sin(Math.PI * up) };
  }

  /** It comes fast and slows down to its stop, and leaves the other way round. */
  private scooterX(run: Run, now: number): number {
    const { crate, left, right } = this.at;
    const stop = crate.x + 40;
    if (now < run.arrive) return stop - (stop - left) * (1 - share((now - (run.arrive - RIDE_IN)) / RIDE_IN)) ** 2;
    return stop + (right - stop) * share((now - leaveOf(run)) / RIDE_OUT) ** 2;
  }
}
