/*
 * Gathers the agents before the door and lets them go again. start puts those present under one
 * shared plan, update waits until they have arrived or time is up and then holds them a while, and
 * end hands them back. Who takes part is read from the people's current plans, not from a list
 * kept here.
 */
import { OFFICE } from "../../layout";
import { agentsIn, setDoing } from "../idle/agents";
import type { Office } from "../part";
import type { Plan } from "../people";
import { tilesAround } from "../reach";

const GATHER_MS = 15_000;
const STAY_MS = 6_000;
/** Before the door, the nearest first: so far apart that nobody hides another or a name. */
const PLACES = tilesAround(OFFICE.map, { x: 8.5, y: 15 }).filter(({ x, y }) => x % 2 && y % 2 && x < 18 && y >= 9);

/** Everybody stands before the door, also who has work, until all are there. */
export class Drill {
  private plan: Plan | null = null;
  private began = 0;
  /**
   * 0 while they still gather, afterwards the time at which the drill ends.
   */
  private until = 0;

  constructor(private readonly office: Office) {}

  get on(): boolean {
    return this.plan !== null;
  }

  start(now: number): void {
    const { people } = this.office;
    const here = agentsIn(people).filter(({ arrived, waiting }) => arrived && !waiting);
    if (this.on || !here.length) return;
    const plan: Plan = { kind: "drill", binding: true, ended: () => {} };
    Object.assign(this, { plan, began: now, until: 0 });
    for (const figure of here) {
      people.take(figure.key, plan);
      setDoing(figure, "");
      const place = people.claim(figure.key, PLACES);
      // Somebody for whom no place is left joins the drill but isn't sent anywhere.
      if (place) figure.goTo({ ...place, facing: "down", ox: 0, seated: false });
    }
    this.shout("FIRE DRILL!", 3200);
  }

  update(now: number): void {
    if (!this.plan) return;
    const { speed } = this.office;
    // Once this is set, latecomers are no longer waited for.
    if (this.until) {
      if (now < this.until) return;
      this.end();
      this.shout("All clear", 2200);
    } else if (this.gathered().every(({ arrived }) => arrived) || now - this.began > GATHER_MS / speed())
      this.until = now + STAY_MS / speed();
  }

  end(): void {
    const { plan } = this;
    if (!plan) return;
    // gathered compares with this.plan, so it must run before the plan is cleared.
    const gathered = this.gathered();
    this.plan = null;
    for (const { key } of gathered) this.office.people.finish(key, plan);
  }

  private gathered() {
    const { people } = this.office;
    // Somebody who has got another plan since drops out here, and end doesn't touch that plan.
    return agentsIn(people).filter(({ key }) => people.planOf(key) === this.plan);
  }

  private shout(text: string, ms: number): void {
    const { x, y, ox } = OFFICE.door;
    this.office.shouts.say("drill", text, ms, () => ({ x: x * 16 + ox + 8, y: y * 16 - 46 }));
  }
}
