/*
 * Counts down a wait and then picks one pastime by chance, from who is free and what the mood
 * allows. The caller acts it out; nothing is remembered here but the wait, so `away`, `huddle` and
 * `game` have to be current at each call.
 */
import type { Ritual } from "../rituals";

/** What one or two resting agents could do next. */
export type Pastime =
  | { kind: "drink"; agent: string; what: Drink }
  | { kind: "eat"; agent: string }
  | { kind: "huddle" | "game"; agents: [string, string] };

export type Drink = "water" | "coffee";

/** What the planner is told each time. */
export interface Mood {
  ritual: Ritual;
  game: boolean;
  huddle: boolean;
  /** How many are away from their seats. */
  away: number;
  water: number;
  coffee: number;
}

const FIRST_MS = 15_000;
const AGAIN_MS = 5_000;
/** More than two at a time would make the office restless. */
const MOST_AWAY = 2;
const CHANCE = { ritual: 0.7, huddle: 0.3, game: 0.45 };
const ENOUGH_COFFEE = 0.15;
const ENOUGH_WATER = 0.05;

/** Now and then thinks of something for agents that rest. */
export class PastimePlanner {
  private wait: number;

  constructor(
    private readonly random: () => number,
    private readonly speed: () => number,
  ) {
    this.wait = FIRST_MS / speed();
  }

  next(ms: number, whoIsFree: () => readonly string[], mood: Mood): Pastime | null {
    this.wait -= ms;
    if (this.wait > 0) return null;
    const free = whoIsFree();
    // The wait stays used up, so the next call asks again and the first agent to become free
    // needn't wait.
    if (!free.length) return null;
    if (mood.away >= MOST_AWAY) {
      this.wait = AGAIN_MS / this.speed();
      return null;
    }
    // Set before the choice, so a round that ends in null costs a full wait too, 25 to 50 seconds
    // at speed 1.
    this.wait = (25_000 + this.random() * 25_000) / this.speed();
    const coffee = mood.coffee > ENOUGH_COFFEE;
    if (mood.ritual === "lunch" && this.chance(CHANCE.ritual)) return { kind: "eat", agent: this.pick(free) };
    if (mood.ritual === "chai" && coffee && this.chance(CHANCE.ritual))
      return { kind: "drink", agent: this.pick(free), what: "coffee" };
    // With nobody away and both allowed, a huddle comes in 0.3 of the rounds, a game in 0.7 * 0.45
    // = 0.315, and the rest go on to the drinks.
    if (!mood.away && free.length >= 2) {
      if (!mood.huddle && this.chance(CHANCE.huddle)) return { kind: "huddle", agents: this.two(free) };
      if (!mood.game && this.chance(CHANCE.game)) return { kind: "game", agents: this.two(free) };
    }
    const water = mood.water >= ENOUGH_WATER;
    // With both in stock it is even odds; with one, that one; with neither, nothing.
    if (coffee && (!water || this.chance(0.5))) return { kind: "drink", agent: this.pick(free), what: "coffee" };
    return water ? { kind: "drink", agent: this.pick(free), what: "water" } : null;
  }

  private chance(share: number): boolean {
    return this.random() < share;
  }

  private pick(free: readonly string[]): string {
    return free[Math.floor(this.random() * free.length)]!;
  }

  /**
   * Needs two different keys in `free`, or the second pick finds an empty list.
   */
  private two(free: readonly string[]): [string, string] {
    const first = this.pick(free);
    return [first, this.pick(free.filter((key) => key !== first))];
  }
}
