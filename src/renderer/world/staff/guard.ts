/*
 * Shows a guard while the office is live from hour 17 until hour 23 begins, and publishes whether
 * he is there. Whenever he has run out of steps he gets the same two again, a long look at the
 * room and a short salute.
 */
import type { Moment, Office, Part } from "../life/part";
import { StaffActor } from "./actor";
import { Choice } from "./choice";

const SHIFT = { begins: 17, ends: 23 };

/** Stands beside the door in the evening, and greets whoever comes. */
export class Guard implements Part {
  private readonly actor: StaffActor;
  private readonly choice: Choice;

  constructor(private readonly office: Office) {
    this.actor = new StaffActor(office, { key: "guard", kind: "guard", start: { x: 10, y: 15, facing: "down" } });
    this.choice = new Choice(office.random, office.speed);
  }

  get moves(): boolean {
    return this.actor.moves;
  }

  update({ dt, pulse, live, hour }: Moment): void {
    const { actor, choice } = this;
    const onDuty = live && hour >= SHIFT.begins && hour < SHIFT.ends;
    actor.setShown(onDuty);
    this.office.publish("ambience.guard", onDuty);
    // Without the test for `free`, each frame would add two more waits to his queue.
    if (onDuty && actor.free)
      actor.give([choice.wait(18_000, { face: "down" }), choice.wait(1600, { face: "down", pose: "salute" })]);
    actor.update(dt, pulse, onDuty);
  }
}
