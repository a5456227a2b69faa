/*
 * Decides what the supervisor and the office boy do next and returns it as steps for others to
 * perform. For the supervisor it drops the outings that aren't possible now, draws one by weight
 * and builds its steps. For the boy a standing order comes first, then low supplies, then tea
 * time, then a weighted draw. The two meet in `order`, which the supervisor's plan sets and the
 * boy's next plan takes away. The gaps between visits and orders are measured on a clock that only
 * moves when tick() is called.
 */
import { PLACES, type Stand } from "../life/places";
import { type Choice, walk } from "./choice";
import { CHORES, type Chore } from "./chores";
import { STROLLS, type Stroll } from "./outings";
import type { Step } from "./performer";
import { besides, type Scene } from "./scene";
import type { Supplies } from "./supplies";

export type Outing = Stroll | "visit" | "order" | "catch" | "rest";

/** What the supervisor does next. */
const GAP_MS = { order: 120_000, visit: 150_000, sameAgent: 300_000 };
const SUPERVISOR_REST = [40_000, 90_000] as const;
const BOY_REST = [45_000, 90_000] as const;

/** Where the boy waits for work: not behind the table, where one sees but a head. */
const BREAK: readonly Stand[] = [PLACES.counter, { x: 22, y: 13, facing: "down" }, { x: 27, y: 13, facing: "down" }];

const REMARKS = ["Any blockers?", "ETA?", "Is it in the sprint?", "Per my last email"];
/**
 * Coffee can be ordered too but has no line here, so it gets the general "Get on it!".
 */
const ORDERS: Partial<Record<Chore, string>> = {
  refill: "Refill the cooler!",
  bin: "Empty the bin!",
  counter: "Wipe the counter!",
  plants: "Water the plants!",
  sweep: "Sweep the floor!",
};
/**
 * Refill and coffee are absent because command() orders them only when they run low.
 */
const ORDERABLE: readonly Chore[] = ["bin", "counter", "plants", "sweep"];

/**
 * With everything possible and no last outing the weights add up to 24, so a catch comes up 6
 * times in 24. What isn't possible is filtered out first, which raises the odds of the rest.
 */
const OUTINGS: readonly (readonly [Outing, number])[] = [
  ["visit", 3],
  ["read", 3],
  ["coffee", 2],
  ["water", 2],
  ["paint", 2],
  ["call", 2],
  ["look", 1],
  ["outside", 1.5],
  ["order", 1.5],
  ["catch", 6],
];
/**
 * "rest" isn't in the table, so it is refused here although it is an Outing.
 */
export const isOuting = (word: string): word is Outing => OUTINGS.some(([kind]) => kind === word);

const DAY: readonly (readonly [Chore, number])[] = [
  ["bin", 1],
  ["counter", 1],
  ["plants", 1.5],
  ["sweep", 1.5],
  ["printer", 1],
  ["tables", 1],
  ["parcel", 1],
  ["tray", 1.5],
];
const NIGHT: readonly (readonly [Chore, number])[] = [
  ["sweep", 3],
  ["counter", 1],
  ["bin", 1],
  ["tables", 1],
];

/** Plans the days of the supervisor and the office boy; it moves nobody. */
export class Director {
  /** What the boy was told to do and hasn't begun. */
  order: Chore | null = null;
  private clock = 0;
  /**
   * Minus infinity makes the time since the last order endless, so the first one needn't wait for
   * the gap.
   */
  private orderedAt = Number.NEGATIVE_INFINITY;
  private visitedAt = Number.NEGATIVE_INFINITY;
  private readonly visited = new Map<string, number>();
  private lastOuting: Outing | undefined;
  private lastChore: Chore | undefined;

  constructor(
    private readonly choice: Choice,
    private readonly supplies: Supplies,
  ) {}

  /** In ms of the staff's time, which may run faster. */
  tick(ms: number): void {
    this.clock += ms;
  }

  supervisor(scene: Scene, only?: Outing) {
    const open = OUTINGS.filter(([kind]) => this.possible(kind, scene));
    // `only` skips both the check and the draw, so the outings below must cope with a scene that
    // doesn't suit them.
    const kind = only ?? this.choice.weighted(open, this.lastOuting) ?? "rest";
    this.lastOuting = kind;
    const steps = this.outing(kind, scene);
    // After an order or a catch no way back to the corner is planned, so those plans end where the
    // supervisor stands.
    if (kind !== "order" && kind !== "catch")
      steps.push(walk(PLACES.corner), this.choice.wait(SUPERVISOR_REST, { face: "down" }));
    return { kind, steps };
  }

  /** `salute` is the way to look at who gave the order. */
  boy(scene: Scene, salute: Stand["facing"], only?: Chore): Step[] {
    // A chore forced by `only` leaves the standing order in place for the next plan. Otherwise the
    // order is taken and cleared here, so it is planned just once, with a salute before it.
    const ordered = only ? null : this.order;
    if (!only) this.order = null;
    const chore = only ?? ordered ?? this.chore(scene);
    this.lastChore = chore;
    return [
      ...(ordered ? [this.choice.wait(1100, { face: salute, pose: "salute" })] : []),
      ...CHORES[chore](this.choice, scene.free),
      walk(BREAK),
      this.choice.wait(BOY_REST),
    ];
  }

  /**
   * Low supplies are checked before the draw and pay no heed to `lastChore`, so a refill can
   * follow a refill while the water stays low.
   */
  private chore({ ritual, free }: Scene): Chore {
    if (this.supplies.waterLow) return "refill";
    if (this.supplies.coffeeLow) return "coffee";
    if (ritual === "chai" && free.length) return "tray";
    const chores = ritual === "night" ? NIGHT : DAY.filter(([chore]) => chore !== "tray" || free.length);
    return this.choice.weighted(chores, this.lastChore) ?? "sweep";
  }

  private possible(kind: Outing, scene: Scene): boolean {
    const { water, coffee } = this.supplies;
    switch (kind) {
      case "visit":
        // Both gaps must have passed: 150 s since any visit, and 300 s for at least one working
        // agent.
        return this.clock - this.visitedAt >= GAP_MS.visit && this.unvisited(scene).length > 0;
      case "coffee":
        return coffee >= 0.15;
      case "water":
        return water >= 0.1 && !this.supplies.changing;
      case "order":
        return !scene.boyBusy && this.clock - this.orderedAt >= GAP_MS.order;
      case "catch":
        return scene.catchFrom !== null;
      default:
        return true;
    }
  }

  private unvisited({ working }: Scene) {
    return working.filter(
      ({ agent }) => this.clock - (this.visited.get(agent) ?? Number.NEGATIVE_INFINITY) >= GAP_MS.sameAgent,
    );
  }

  private outing(kind: Outing, scene: Scene): Step[] {
    switch (kind) {
      case "rest":
        return [];
      case "visit":
        return this.visit(scene);
      case "order":
        return this.command(scene);
      case "catch":
        return scene.catchFrom ? [walk(scene.catchFrom)] : [];
      default:
        return STROLLS[kind](this.choice);
    }
  }

  private visit(scene: Scene): Step[] {
    const open = this.unvisited(scene);
    // A forced visit may find everybody recently visited, and then anyone at work will do.
    const among = open.length ? open : scene.working;
    if (!among.length) return [];
    const { agent, places } = this.choice.pick(among);
    // Entries older than the gap count the same as none at all, so dropping them keeps the map
    // small without changing who may be visited.
    for (const [key, at] of this.visited) if (this.clock - at >= GAP_MS.sameAgent) this.visited.delete(key);
    this.visited.set(agent, this.clock);
    this.visitedAt = this.clock;
    return [walk(places), this.choice.wait([3000, 5000], { say: this.choice.pick(REMARKS) })];
  }

  private command({ boy }: Scene): Step[] {
    const { waterLow, coffeeLow } = this.supplies;
    const chore = waterLow ? "refill" : coffeeLow ? "coffee" : this.choice.pick(ORDERABLE);
    // Set while planning, before the supervisor has walked over, and it replaces an order the boy
    // hasn't begun.
    this.order = chore;
    this.orderedAt = this.clock;
    const say = ORDERS[chore] ?? "Get on it!";
    return [walk(besides(boy, 1)), this.choice.wait(1700, { pose: "point", say, event: "order" })];
  }
}
