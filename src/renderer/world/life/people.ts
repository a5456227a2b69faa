import type { Character } from "../agent/character";
import type { Seats } from "../crew/seats";
import { OFFICE, type Tile } from "../layout";
import { reachable, tilesAround } from "./reach";

/** What somebody planned for a person: a cup of coffee, a game, a chore, a drill. */
export interface Plan {
  /** What takes an agent from its seat. */
  kind?: "drink" | "eat" | "huddle" | "game" | "drill";
  /** It is over for this person before its time: somebody else took them, or they have work. Puts away what was begun. */
  ended(key: string): void;
  /** Goes on although the agent has work, as a drill does. */
  binding?: boolean;
}

/**
 * Who is busy with what, and who stands where. Agents go by their id, staff by a word ("boy"). Everything that moves
 * people asks here first, so that nobody follows two plans and nobody is sent into somebody else.
 */
export class People {
  private readonly plans = new Map<string, Plan>();

  constructor(
    /** The agents' and subagents' figures. */
    readonly figures: ReadonlyMap<string, Character>,
    private readonly seats: Seats,
    /** Sends an agent to where its activity calls for. */
    private readonly sendBack: (key: string) => void,
  ) {}

  /** Somebody has a plan for this person from now on; the one before ends. */
  take(key: string, plan: Plan): void {
    const before = this.plans.get(key);
    if (before === plan) return;
    this.plans.set(key, plan);
    before?.ended(key);
  }

  /** The plan came to its end by itself; an agent goes back to its place. Nothing if somebody else has the person. */
  finish(key: string, plan: Plan): void {
    if (this.plans.get(key) !== plan) return;
    this.plans.delete(key);
    this.seats.leave(key);
    this.sendBack(key);
  }

  /** Ends whatever was planned; an agent goes back to its place, and who is leaving goes on to the door. */
  callBack(key: string): void {
    const plan = this.plans.get(key);
    if (!plan) return;
    this.plans.delete(key);
    this.seats.leave(key);
    plan.ended(key);
    this.sendBack(key);
  }

  planOf(key: string): Plan | undefined {
    return this.plans.get(key);
  }

  /**
   * The first of these places that one can get to and where nobody stands or is expected; it is kept for this person
   * until the next claim, or until the plan is over. None: nobody should be sent there now.
   */
  claim<T extends Tile>(key: string, places: readonly T[]): T | null {
    const place = places.find((each) => this.isOpen(key, each));
    if (place) this.seats.stand(key, place);
    return place ?? null;
  }

  /** Whether this person could be sent there now. */
  isOpen(key: string, place: Tile): boolean {
    return reachable(OFFICE.map, place) && !this.seats.taken(place, key);
  }

  /** For who has to stand somewhere: the tile itself, or else the nearest free one. */
  claimNear(key: string, tile: Tile): Tile {
    return this.claim(key, tilesAround(OFFICE.map, tile)) ?? tile;
  }

  /** Gives up the place of `claim`. */
  leave(key: string): void {
    this.seats.leave(key);
  }
}
