/*
 * Lets an agent cheer under confetti and a bubble while free neighbours clap. Each gesture is kept
 * with the time it ends; update stops those that are due, and end stops them all and sweeps up.
 * Either way the hands are cleared and the plan that held a cheering agent is finished.
 */
import type { Character } from "../../agent/character";
import type { Office } from "../part";
import type { Plan } from "../people";
import { agentsIn, sayAbove, setDoing } from "./agents";
import { Confetti } from "./confetti";

const HEARD_TILES = 4;
const CLAP_MS = 2000;

/** An agent that cheers, the confetti over it, and the neighbours that clap. */
export class Applause {
  /** How many cheers there were. */
  count = 0;
  private readonly confetti: Confetti;
  private readonly until = new Map<Character, number>();
  /**
   * One plan serves all who cheer, as it keeps nothing about any of them. If it is ended from
   * elsewhere, the gesture ends with it.
   */
  private readonly staying: Plan = {
    ended: (key) => {
      const figure = this.office.people.figures.get(key);
      if (figure) this.stop(figure);
    },
  };

  constructor(private readonly office: Office) {
    this.confetti = new Confetti(office.random);
    office.layers.air.addChild(this.confetti);
  }

  /**
   * Somebody with a plan still gets the count, the confetti and the bubble, just no gesture.
   */
  cheer(figure: Character, big: boolean, now: number): void {
    const { key, at } = figure;
    const { people } = this.office;
    this.count++;
    // Who plays or drinks has no hand free.
    if (!people.planOf(key)) {
      // First the joy, then the sofa.
      if (figure.arrived) people.take(key, this.staying);
      this.gesture(figure, "cheer", now, big ? 3200 : 2200);
    }
    this.confetti.burst(figure.x + 8, figure.y + 4, big ? 70 : 26);
    sayAbove(this.office, key, "cheer", big ? "TASK DONE!" : "DONE!", 1600);
    for (const other of agentsIn(people)) {
      const near = Math.hypot(other.at.x - at.x, other.at.y - at.y) <= HEARD_TILES;
      // Who waits for the person keeps the hand up.
      const free = !other.doing && other.activity !== "permission" && !people.planOf(other.key);
      if (near && free && other !== figure) this.gesture(other, "clap", now, CLAP_MS);
    }
  }

  get goesOn(): boolean {
    return this.until.size > 0 || this.confetti.falls;
  }

  update(dtMs: number, now: number): void {
    // Who starts to wait for permission stops before the time is up. A map may lose entries while
    // it is walked, so stop can delete here.
    for (const [figure, until] of this.until) if (now >= until || figure.activity === "permission") this.stop(figure);
    this.confetti.update(dtMs);
  }

  end(): void {
    for (const figure of this.until.keys()) this.stop(figure);
    this.confetti.sweepUp();
  }

  private gesture(figure: Character, doing: "cheer" | "clap", now: number, ms: number): void {
    setDoing(figure, doing, now);
    this.until.set(figure, now + ms);
  }

  private stop(figure: Character): void {
    this.until.delete(figure);
    // Hands that have taken up something else meanwhile are left as they are.
    if (figure.doing === "cheer" || figure.doing === "clap") setDoing(figure, "");
    this.office.people.finish(figure.key, this.staying);
  }
}
