import { flickDeparture, type Lot, type Motion, type Pose, spinArrival } from "./motion";

const DOOR_MS = 420;
const BOARD_MS = 260;
const WAY_MARGIN = 40;
/** Cars called at the same moment come one after the other, the next when the one before it turns off the lane. */
const FOLLOW_MS = 650;

export interface Visit {
  key: string;
  slot: number;
  color: number;
  phase: "driving" | "parked" | "boarding" | "departing";
  /** Milliseconds in the phase; below zero while its car is still beyond the road's end. */
  t: number;
  pose: Pose;
  parkedH: number;
  doorSent: boolean;
  leaving: boolean;
  arrival: Motion;
  departure?: Motion;
}

/** A parked car's passenger may step out; a car has left the road. */
export interface FleetEvent {
  type: "door" | "gone";
  key: string;
}

/** Two places on either side of the entrance, none in front of it. */
export function parkingSlots(doorX: number): number[] {
  return [doorX - 52, doorX + 52, doorX - 104, doorX + 104];
}

/** The free slot nearest to the door; of two, the one further west. */
export function pickSlot(slots: readonly number[], taken: ReadonlySet<number>, doorX: number): number | null {
  const free = slots.map((x, slot) => ({ x, slot })).filter(({ slot }) => !taken.has(slot));
  free.sort((a, b) => Math.abs(a.x - doorX) - Math.abs(b.x - doorX) || a.x - b.x);
  return free[0]?.slot ?? null;
}

/** The cars of subagents, from the road to the pavement and away again. */
export class Fleet {
  readonly visits = new Map<string, Visit>();
  private readonly slots: number[];

  constructor(
    private readonly lot: Lot,
    private readonly speed = 1,
  ) {
    this.slots = parkingSlots(lot.doorX);
  }

  has(key: string): boolean {
    return this.visits.has(key);
  }

  occupied(): Set<number> {
    return new Set([...this.visits.values()].map(({ slot }) => slot));
  }

  /** Sends a car; false when none can come. */
  arrive(key: string, color: number): boolean {
    const known = this.visits.get(key);
    if (known) return !known.leaving;
    const slot = pickSlot(this.slots, this.occupied(), this.lot.doorX);
    if (slot === null) return false;
    const arrival = spinArrival(this.lot, this.slots[slot]!, this.speed);
    const ahead = [...this.visits.values()].filter(({ phase }) => phase === "driving").map(({ t: since }) => since);
    const t = Math.min(0, ...ahead.map((since) => since - FOLLOW_MS / this.speed));
    this.visits.set(key, {
      key,
      slot,
      color,
      phase: "driving",
      t,
      pose: arrival.at(t),
      parkedH: arrival.parkedH,
      doorSent: false,
      leaving: false,
      arrival,
    });
    return true;
  }

  /** The passenger is back, or never got out: the car goes as soon as it can. */
  leave(key: string): void {
    const visit = this.visits.get(key);
    if (visit) visit.leaving = true;
  }

  /** Takes a car off the road at once. */
  drop(key: string): void {
    this.visits.delete(key);
  }

  busy(): boolean {
    return [...this.visits.values()].some(({ phase }) => phase !== "parked");
  }

  /** The stretches of the upper lane that ordinary traffic must keep out of. */
  wayRanges(): { from: number; to: number }[] {
    return [...this.visits.values()].flatMap(({ phase, slot }) => {
      const x = this.slots[slot]!;
      if (phase === "parked") return [];
      if (phase === "driving") return [{ from: this.lot.left, to: x + WAY_MARGIN }];
      return [{ from: x - WAY_MARGIN, to: this.lot.right }];
    });
  }

  update(dtMs: number): FleetEvent[] {
    return [...this.visits.values()].flatMap((visit) => {
      visit.t += dtMs;
      const type = this.advance(visit);
      return type ? [{ type, key: visit.key }] : [];
    });
  }

  private advance(visit: Visit): FleetEvent["type"] | null {
    const enter = (phase: Visit["phase"]) => {
      visit.phase = phase;
      visit.t = 0;
    };
    switch (visit.phase) {
      case "driving":
        visit.pose = visit.arrival.at(Math.min(visit.t, visit.arrival.total));
        if (visit.t < visit.arrival.total) return null;
        visit.pose = { ...visit.pose, bounce: 0, smoke: false, skid: false, text: null };
        enter("parked");
        return null;
      case "parked": {
        const open = visit.t >= DOOR_MS / this.speed;
        if (visit.leaving) {
          if (visit.doorSent || open) enter("boarding");
        } else if (open && !visit.doorSent) {
          visit.doorSent = true;
          return "door";
        }
        return null;
      }
      case "boarding":
        if (visit.t < BOARD_MS / this.speed) return null;
        visit.departure = flickDeparture(this.lot, this.slots[visit.slot]!, visit.parkedH, this.speed);
        enter("departing");
        return null;
      case "departing": {
        const motion = visit.departure!;
        visit.pose = motion.at(Math.min(visit.t, motion.total));
        if (visit.t < motion.total) return null;
        this.visits.delete(visit.key);
        return "gone";
      }
    }
  }
}
