/*
 * Brings couriers and pizza riders from the street into the office and away again. `order` puts a
 * rider on the road, and `update` moves each one's trip until it is inside; then a `StaffActor`
 * acts out the steps while the trip waits. Once that figure has faded out, the trip is told to
 * finish and the rider leaves. The map holds one caller of a kind, from the order until the trip
 * is gone or the office rests.
 */
import { Container } from "pixi.js";
import type { Moment, Office, Part } from "../../life/part";
import { PLACES, type Stand } from "../../life/places";
import { BRINGS, RiderView } from "../../parcels/rider";
import { StaffActor } from "../actor";
import { Choice, walk } from "../choice";
import type { Step } from "../performer";
import { besides } from "../scene";
import { Trip } from "./trip";

type Kind = "courier" | "pizza";

interface Caller {
  trip: Trip;
  view: RiderView;
  steps: readonly Step[];
  /** While they are in the office. */
  actor: StaffActor | null;
}

/** Those who bring something from the street: a parcel for the printer, a pizza for who has worked late. */
export class Callers implements Part {
  private readonly riders = new Container({ sortableChildren: true });
  private readonly here = new Map<Kind, Caller>();
  private readonly choice: Choice;
  private live = false;

  constructor(private readonly office: Office) {
    this.choice = new Choice(office.random, office.speed);
    office.layers.road.addChild(this.riders);
  }

  /** "courier", "pizza", or "pizza:" and the agent who gets it; one of a kind at a time. */
  order(word: string): boolean {
    // Splits at the first colon only: "pizza:a:b" gives "pizza" and "a:b", so an id may hold
    // colons itself.
    const [kind, agentId = ""] = word.split(/:(.*)/s);
    if (kind !== "courier" && kind !== "pizza") return false;
    // True means that the word is known here, not that somebody comes.
    if (!this.live || this.here.has(kind)) return true;
    const view = new RiderView(kind);
    this.riders.addChild(view);
    const steps = kind === "courier" ? this.bring([PLACES.printer]) : this.bring(this.beside(agentId), "Pizza!");
    // The size is read before this caller is added: the first parks at x 120, a second at 120 - 30
    // = 90.
    this.here.set(kind, { trip: new Trip(this.office.speed, this.here.size), view, steps, actor: null });
    return true;
  }

  get moves(): boolean {
    return this.here.size > 0;
  }

  update({ dt, now, live }: Moment): void {
    this.live = live;
    for (const [kind, caller] of this.here) {
      const { trip, view } = caller;
      trip.update(dt);
      view.update(trip, now);
      if (trip.mode === "inside") this.callInside(kind, caller, dt, now);
      else this.office.hurry();
      if (trip.mode === "gone") this.drop(kind, caller);
    }
  }

  seldom(): void {
    this.office.publish("ambience.callers", [...this.here.keys()]);
    this.office.publish(
      "ambience.trips",
      [...this.here].map(([kind, { trip }]) => {
        const { x, y } = trip.scooter;
        return { kind, mode: trip.mode, x: Math.round(x), y: Math.round(y) };
      }),
    );
  }

  rest(): void {
    this.live = false;
    for (const [kind, caller] of this.here) this.drop(kind, caller);
  }

  private callInside(kind: Kind, caller: Caller, dt: number, now: number): void {
    caller.actor ??= this.letIn(kind, caller.steps);
    const { actor } = caller;
    actor.update(dt, now);
    if (actor.free) actor.setShown(false);
    if (!actor.faded) return;
    actor.destroy();
    // Forgotten before the trip goes on, so that `drop` doesn't destroy the figure a second time.
    caller.actor = null;
    caller.trip.finish();
  }

  private letIn(kind: Kind, steps: readonly Step[]): StaffActor {
    const actor = new StaffActor(this.office, {
      key: kind,
      kind,
      start: { ...PLACES.door, facing: "up" },
      // The only step with an event is the drop, so the word needn't be looked at.
      onEvent: () => {
        actor.carrying = "";
      },
    });
    actor.carrying = BRINGS[kind];
    actor.give(steps);
    actor.setShown(true);
    return actor;
  }

  /**
   * The walk back to the door must come last, because the trip goes on from there as soon as the
   * figure has faded.
   */
  private bring(to: readonly Stand[], say?: string): Step[] {
    const { choice } = this;
    return [
      choice.wait(600),
      walk(to),
      choice.wait(say ? 1500 : 600, { say }),
      choice.wait(700, { event: "drop" }),
      walk(PLACES.door),
    ];
  }

  /**
   * Looked up when the order comes: an agent who moves later isn't followed. Without a figure, or
   * a place beside it, the worktop serves.
   */
  private beside(agentId: string): readonly Stand[] {
    const figure = this.office.people.figures.get(agentId);
    const places = figure ? besides(figure.at) : [];
    return places.length ? places : [PLACES.worktop];
  }

  private drop(kind: Kind, { view, actor }: Caller): void {
    actor?.destroy();
    view.destroy({ children: true });
    this.here.delete(kind);
  }
}
