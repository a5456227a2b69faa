/*
 * Sends agents from their seats to a drink, a meal or the whiteboard and back. An errand begins
 * with a plan taken and a place claimed, and is listed only once both are had. While it is in "go"
 * each update waits for the figure to arrive; then the hands get busy and the stay runs down.
 * Whether it runs out or is ended from outside, drop takes it off the list and empties the hands.
 */
import type { Doing } from "../../agent/gestures";
import { OFFICE } from "../../layout";
import type { Moment, Office } from "../part";
import type { Plan } from "../people";
import { PLACES, type Stand, standsBy } from "../places";
import { sayAbove, setDoing } from "./agents";
import type { Drink } from "./planner";

interface Errand extends Plan {
  kind: "drink" | "eat" | "huddle";
  what: Drink | "";
  phase: "go" | "do";
  /** How long the person stays there. */
  left: number;
}

/**
 * For meals and talks; drinks draw a time of their own.
 */
const STAY_MS = 30_000;
const IDEAS = ["What if we split it?", "Arrow goes here.", "Ship it?", "Draw the boxes first."];

/** A place, and those beside it from which one looks the same way. */
const along = (place: Stand, ...steps: readonly number[]): Stand[] =>
  [0, ...steps].map((step) => ({ ...place, x: place.x + step }));

const BISTRO = OFFICE.furniture.find(({ kind }) => kind === "bistro")!;
/**
 * In order of the places offered to claim; the extra ones lie to the left, so several agents can
 * be there at once.
 */
const SPOTS: Readonly<Record<Drink | "eat", readonly Stand[]>> = {
  water: along(PLACES.cooler, -1),
  coffee: along(PLACES.worktop, -1, -2),
  // Around the table, where one sees what they eat.
  eat: [...standsBy(BISTRO, "right").filter(({ facing }) => facing !== "up"), ...along(PLACES.fridge, -1)],
};

/** Agents away from their seats: for a cup, for a meal, at the whiteboard. */
export class Errands {
  private readonly list = new Map<string, Errand>();

  constructor(
    private readonly office: Office,
    private readonly sip: (what: Drink) => void,
    /** Somebody is back from an errand that ended by itself. */
    private readonly done: (key: string) => void,
  ) {}

  get size(): number {
    return this.list.size;
  }

  get talking(): boolean {
    return [...this.list.values()].some(({ kind }) => kind === "huddle");
  }

  /** What somebody fetches, or went to fetch. */
  drinkOf(key: string): Drink | "" {
    // Empty also for those who eat or talk, as their errands carry no drink.
    return this.list.get(key)?.what ?? "";
  }

  callBack(): void {
    for (const key of [...this.list.keys()]) this.office.people.callBack(key);
  }

  drink(key: string, what: Drink): void {
    this.send(key, "drink", SPOTS[what], what);
  }

  eat(key: string): void {
    this.send(key, "eat", SPOTS.eat);
  }

  /** Nobody stands at the whiteboard alone and talks. */
  huddle(agents: readonly string[]): void {
    // Places are claimed for all before anybody sets off. If two are asked and one gets no place,
    // both give up theirs.
    const places = agents.map((key) => this.office.people.claim(key, PLACES.kanban));
    agents.forEach((key, i) => {
      const place = places[i];
      if (places.every(Boolean) && place) this.send(key, "huddle", [place]);
      else this.office.people.leave(key);
    });
  }

  private send(key: string, kind: Errand["kind"], places: readonly Stand[], what: Drink | "" = ""): void {
    const { people, speed, random } = this.office;
    const figure = people.figures.get(key);
    if (!figure) return;
    const stay = kind === "drink" ? 25_000 + random() * 20_000 : STAY_MS;
    // The stay is in real time, shortened by the speed: a drink with a draw of 0.5 lasts 35,000
    // ms, at speed 10 only 3,500.
    const errand: Errand = { kind, what, phase: "go", left: stay / speed(), ended: () => this.drop(key) };
    people.take(key, errand);
    const place = people.claim(key, places);
    if (!place) {
      people.finish(key, errand);
      return;
    }
    // Listed after take, not before: drop goes by key, so an older errand ended by take would
    // remove the new entry.
    this.list.set(key, errand);
    figure.goTo({ ...place, ox: 0, seated: false });
  }

  update({ wall, now }: Moment): void {
    for (const [key, errand] of this.list) {
      const figure = this.office.people.figures.get(key);
      if (!figure) continue;
      if (errand.phase === "go") {
        if (figure.arrived) this.arrive(key, errand, now);
        continue;
      }
      errand.left -= wall;
      if (errand.left > 0) continue;
      this.drop(key);
      this.office.people.finish(key, errand);
      // Only a stay that ran its full time gets here; who is called back is dropped without it.
      this.done(key);
    }
  }

  private arrive(key: string, errand: Errand, now: number): void {
    errand.phase = "do";
    const doing: Doing = errand.kind === "eat" ? "eat" : errand.kind === "huddle" ? "draw" : "sip";
    // The figure is there, as update has just looked it up. Coffee has its own gesture and comes
    // before the one for the kind.
    setDoing(this.office.people.figures.get(key)!, errand.what === "coffee" ? "coffee" : doing, now);
    if (errand.what) this.sip(errand.what);
    const { random } = this.office;
    if (errand.kind === "huddle" && random() < 0.5)
      sayAbove(this.office, key, "huddle", IDEAS[Math.floor(random() * IDEAS.length)]!, 2400);
  }

  private drop(key: string): void {
    this.list.delete(key);
    const figure = this.office.people.figures.get(key);
    if (figure) setDoing(figure, "");
  }
}
