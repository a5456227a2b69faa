/*
 * Runs the boy and the supervisor: while the office is live, each update lets the supplies sink
 * and asks the director for new steps for whoever is free. As waits begin, their words come back
 * to `hear`, which changes what the boy carries and the state of the supplies. Each of the two has
 * one plan that marks him as taken by this class, and the end of that plan clears his steps. So a
 * new task first ends the old plan, then takes him again, and only then gives steps.
 */
import { sameTile, type Tile } from "../layout";
import type { Guest } from "../life/carrom/table";
import type { Moment, Office, Part } from "../life/part";
import type { Plan } from "../life/people";
import { PLACES, type Stand } from "../life/places";
import { ritualAt } from "../life/rituals";
import { FULL, SuppliesView } from "../life/supplies";
import { staffSpeed } from "../switches";
import { StaffActor } from "./actor";
import { sorry, watchAndThrow } from "./catching";
import { Choice, walk } from "./choice";
import { CHORES, type Chore, cleaning } from "./chores";
import { Director, isOuting, type Outing } from "./director";
import type { Step } from "./performer";
import { Report } from "./report";
import { countResting, lookAround, type Scene } from "./scene";
import { Supplies } from "./supplies";
import type { Carried } from "./things";

const CLEAN_MS = 90_000;
/**
 * One wait of an hour keeps him at the table until `getUp` cancels it.
 */
const SEAT_MS = 3_600_000;

/** What is in the boy's hands after a word of his steps. */
const HANDS: Readonly<Record<string, Carried | "">> = {
  swapOut: "old-jar",
  fill: "",
  takeJar: "jar",
  swapIn: "",
  bag: "bag",
  parcel: "parcel",
  tray: "tray",
  drop: "",
  pickCan: "tin",
  canIn: "",
};

/**
 * `hasOwn` keeps inherited names such as "toString" from passing as chores.
 */
const isChore = (word: string): word is Chore => Object.hasOwn(CHORES, word);

/** The office boy and the supervisor go about by themselves, and look after the water and the coffee. */
export class Staff implements Part {
  readonly supplies: Supplies;
  readonly boy: StaffActor;
  readonly supervisor: StaffActor;
  /** The boy at the carrom table. */
  readonly player: Guest;
  /** From where the supervisor may catch the boy at play; none while there is nothing to catch. */
  catchFrom: () => Stand | null = () => null;
  /** Hears "throw" and "pickCan", and "called off" when the supervisor is taken off whatever he does. */
  onCan: (word: string) => void = () => {};
  private readonly choice: Choice;
  private readonly director: Director;
  private readonly view: SuppliesView;
  private readonly chores: Plan;
  private readonly rounds: Plan;
  private readonly report = new Report();
  private ritual: Scene["ritual"] = null;
  /** Asked for, and waits until an agent works. */
  private visitWanted = false;

  constructor(private readonly office: Office) {
    const { random, speed } = office;
    // Speeds are handed over as functions and asked at each use, so a change takes effect at once.
    this.supplies = new Supplies(speed, () => staffSpeed("qm.waterFast", speed()));
    this.choice = new Choice(random, speed);
    this.director = new Director(this.choice, this.supplies);
    this.view = new SuppliesView(office.layers.sorted);
    const onEvent = (word: string) => this.hear(word);
    // `facing` follows the spread, so it wins over a facing that the door may have.
    this.boy = new StaffActor(office, { key: "boy", kind: "boy", start: { ...PLACES.door, facing: "down" }, onEvent });
    this.supervisor = new StaffActor(office, {
      key: "supervisor",
      kind: "supervisor",
      start: { ...PLACES.door, facing: "down" },
      onEvent,
    });
    // Made once and kept, because `has` compares plans by identity.
    this.chores = { ended: () => this.dropChore() };
    this.rounds = { ended: () => this.dropRound() };
    this.player = {
      sit: (seat) => this.boy.give([walk(seat), { kind: "wait", ms: SEAT_MS, face: seat.facing, pose: "wipe" }]),
      // The tile alone doesn't tell that the walk is over, so he must be standing too.
      seated: (seat) => sameTile(this.boy.at, seat) && this.boy.standing,
      getUp: () => this.boy.cancel(),
    };
  }

  get moves(): boolean {
    return this.boy.moves || this.supervisor.moves;
  }

  /**
   * Planning comes before the actors' own update, so that steps given in this frame are already in
   * the queue when they move on.
   */
  update({ dt, wall, pulse, live, hour, minute }: Moment): void {
    for (const actor of [this.boy, this.supervisor]) actor.setShown(live);
    if (live) {
      this.ritual = ritualAt(hour, minute);
      this.director.tick(wall * this.office.speed());
      this.supplies.update(wall, dt, countResting(this.office.people));
      this.plan();
    }
    // An office that isn't live shows full supplies, but the real levels stay as they were: water
    // at 0.4 is at 0.4 again on return.
    this.view.show(live ? this.supplies.levels() : FULL);
    for (const actor of [this.boy, this.supervisor]) actor.update(dt, pulse, live);
  }

  seldom({ live }: Moment): void {
    this.report.publish(this.office.publish, live, this.supplies.water, [this.boy, this.supervisor]);
  }

  /**
   * A visit still waiting for a working agent is forgotten too, or it would begin after the rest.
   */
  rest(): void {
    this.visitWanted = false;
    for (const key of ["boy", "supervisor"]) this.office.people.callBack(key);
  }

  /**
   * Takes "boy:" with a chore, "sup:" with an outing, or one of two fixed words. True means that
   * the word was known, not that it was carried out: `sendSupervisor` may put a visit off or skip
   * an order.
   */
  order(word: string): boolean {
    const [who, what = ""] = word.split(":");
    if (who === "boy" && isChore(what)) this.sendBoy(this.director.boy(this.scene(), "down", what));
    else if (who === "sup" && isOuting(what)) this.sendSupervisor(what);
    else if (word === "boss") this.appear({ x: 14, y: 5 }, [walk({ x: 19, y: 5, facing: "right" })]);
    else if (word === "bosseast") this.appear({ x: 28, y: 5 }, [{ kind: "wait", ms: 3000, face: "left" }]);
    else return false;
    return true;
  }

  /** The boy is busy with this from now on, whatever he did. */
  sendBoy(steps: readonly Step[]): void {
    const { people } = this.office;
    // Steps must come last: the end of the old plan runs `dropChore`, which empties the queue.
    people.callBack("boy");
    people.take("boy", this.chores);
    this.boy.give(steps);
  }

  /** The boy shows how busy he is. */
  cleanUp(): void {
    this.sendBoy(cleaning(this.choice, CLEAN_MS));
  }

  /** The can hit the boy, and lies there now. */
  saySorry(can: Tile): void {
    this.sendBoy(sorry(this.choice, this.boy.faceTile(this.supervisor.at), can, CLEAN_MS));
  }

  /** The supervisor has found the boy at play. */
  throwCan(): void {
    this.direct(watchAndThrow(this.choice, this.supervisor.faceTile(this.boy.at)));
  }

  private plan(): void {
    // Tried again in each frame until somebody works; `sendSupervisor` then clears the wish.
    if (this.visitWanted) this.sendSupervisor("visit");
    // The supervisor goes first: if he sets out to give an order, the boy is held, is no longer
    // free, and gets no chore below.
    if (this.supervisor.free && this.has("supervisor", this.rounds)) {
      this.office.people.take("supervisor", this.rounds);
      this.follow(this.director.supervisor(this.scene()));
    }
    if (this.boy.free && this.has("boy", this.chores)) {
      this.office.people.take("boy", this.chores);
      this.boy.give(this.director.boy(this.scene(), this.boy.faceTile(this.supervisor.at)));
    }
  }

  /** Nobody else has plans for them. */
  private has(key: string, own: Plan): boolean {
    // The own plan doesn't count as an obstacle, so he can get his next steps while it still
    // stands.
    const plan = this.office.people.planOf(key);
    return !plan || plan === own;
  }

  private scene(): Scene {
    // `isResting` needs a plain wait under way and empty hands, so a boy who walks or has no step
    // at all counts as busy.
    return {
      ...lookAround(this.office.people),
      boy: this.boy.at,
      boyBusy: !this.boy.isResting || !this.has("boy", this.chores),
      ritual: this.ritual,
      catchFrom: this.catchFrom(),
    };
  }

  private sendSupervisor(kind: Outing): void {
    const scene = this.scene();
    // A visit needs an agent at work, and is only noted while there is none. Any other outing
    // clears an earlier wish.
    this.visitWanted = kind === "visit" && !scene.working.length;
    if (this.visitWanted || (kind === "order" && !this.has("boy", this.chores))) return;
    // The old round ends before the director is asked, because `dropRound` may set
    // `director.order` to null.
    this.direct([]);
    this.follow(this.director.supervisor(scene, kind));
  }

  private follow({ kind, steps }: { kind: Outing; steps: readonly Step[] }): void {
    this.supervisor.give(steps);
    // He waits for what he is told.
    if (kind !== "order") return;
    // This order matters: `dropChore` releases the boy, so the hold must follow. It lasts until
    // the word "order" is heard, the round is dropped or 25 seconds are over.
    this.dropChore();
    this.boy.hold();
  }

  private appear(at: Tile, steps: readonly Step[]): void {
    this.direct([]);
    this.supervisor.place(at);
    this.supervisor.give(steps);
  }

  /** The supervisor does this from now on, whatever he did. */
  private direct(steps: readonly Step[]): void {
    const { people } = this.office;
    people.callBack("supervisor");
    people.take("supervisor", this.rounds);
    this.supervisor.give(steps);
  }

  /**
   * Stopped between "swapOut" and "swapIn", the boy loses what he carries and the old jar is back
   * with the water it had, say 0.1, not a full one.
   */
  private dropChore(): void {
    this.boy.cancel();
    this.boy.release();
    this.supplies.putBack();
  }

  private dropRound(): void {
    this.supervisor.cancel();
    this.onCan("called off");
    // A boy still held waits for an order that won't come now, so he is let go at once instead of
    // when the hold runs out.
    if (!this.boy.isHeld) return;
    this.boy.release();
    this.director.order = null;
  }

  /**
   * Both actors' words arrive here, but only the boy's hands change.
   */
  private hear(word: string): void {
    const { supplies } = this;
    const hands = HANDS[word];
    // Compared with undefined because an empty string counts: "fill" empties his hands, while
    // "brew" isn't in the table and leaves them as they are.
    if (hands !== undefined) this.boy.carrying = hands;
    // "swapIn" sets the water to 1 at once but the visible level to 0, which then climbs over 900
    // ms and stands at 0.5 after 450.
    if (word === "swapOut") supplies.takeJar();
    else if (word === "fill") supplies.openTap();
    else if (word === "takeJar") supplies.closeTap();
    else if (word === "swapIn") supplies.newJar();
    else if (word === "brew") supplies.brew();
    else if (word === "sipWater") supplies.sip("water");
    else if (word === "sipCoffee") supplies.sip("coffee");
    else if (word === "order") this.boy.release();
    else if (word === "throw" || word === "pickCan") this.onCan(word);
  }
}
