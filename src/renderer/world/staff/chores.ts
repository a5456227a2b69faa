/*
 * Turns a chore's name into the steps the office boy will perform, without carrying anything out.
 * Each recipe alternates walks with waits, and the events on the waits mark when something should
 * happen to the props or supplies, so their order matters. Sweeping is shared by the daily chore
 * and by cleaning(), which only differ in how many rounds they ask for.
 */
import { PLACES, type Stand } from "../life/places";
import { type Choice, walk } from "./choice";
import type { Step } from "./performer";
import type { Beside } from "./scene";

export type Chore =
  "refill" | "coffee" | "bin" | "counter" | "plants" | "sweep" | "printer" | "tables" | "parcel" | "tray";

const SWEEP_MS = 6500;

/** From one free spot of the floor to the next. */
function sweeping(choice: Choice, times: number): Step[] {
  // Remembers the first choice of the previous round. It is left out of the next draw, so two
  // rounds running don't start from the same spot, and its x decides which way he faces.
  let before: Stand | undefined;
  return Array.from({ length: times }).flatMap(() => {
    const spots = choice.shuffled(PLACES.sweep.filter((spot) => spot !== before));
    const face = before && spots[0]!.x < before.x ? "left" : "right";
    before = spots[0];
    return [walk(spots), choice.wait(SWEEP_MS, { face, pose: "wipe", prop: "broom" })];
  });
}

/** What the office boy does about the house; `free` are those who would take a cup of tea. */
export const CHORES: Readonly<Record<Chore, (choice: Choice, free: readonly Beside[]) => Step[]>> = {
  refill: (choice) => [
    walk(PLACES.cooler),
    choice.wait(700, { event: "swapOut" }),
    walk(PLACES.sink),
    choice.wait(2200, { pose: "hold", event: "fill" }),
    choice.wait(400, { event: "takeJar" }),
    walk(PLACES.cooler),
    choice.wait(1000, { event: "swapIn" }),
  ],
  coffee: (choice) => [
    walk({ ...PLACES.worktop, facing: "right" }),
    choice.wait(2200, { pose: "hold", prop: "cup", event: "brew" }),
  ],
  bin: (choice) => [
    walk(PLACES.bin),
    choice.wait(900, { event: "bag" }),
    walk(PLACES.door),
    choice.wait(500, { face: "down", event: "drop" }),
  ],
  counter: (choice) => [walk(PLACES.worktop), choice.wait(7000, { pose: "wipe", prop: "cloth" })],
  plants: (choice) => [walk(choice.shuffled(PLACES.plants)), choice.wait(7000, { pose: "hold", prop: "can" })],
  sweep: (choice) => sweeping(choice, 2),
  printer: (choice) => [walk(PLACES.printer), choice.wait(6000, { pose: "hold", prop: "paper" })],
  tables: (choice) => [walk(choice.shuffled(PLACES.tables)), choice.wait(7000, { pose: "wipe", prop: "cloth" })],
  parcel: (choice) => [
    walk(PLACES.door),
    choice.wait(900, { face: "down", event: "parcel" }),
    walk(PLACES.printer),
    choice.wait(800, { event: "drop" }),
  ],
  // With nobody free there is no tea to carry, and the empty list lets the caller go straight on
  // to what follows.
  tray: (choice, free) => {
    const guest = free.length ? choice.pick(free) : null;
    if (!guest) return [];
    return [
      walk(PLACES.worktop),
      choice.wait(1200, { event: "tray" }),
      walk(guest.places),
      choice.wait(1800, { pose: "hold", prop: "cup", event: "drop" }),
    ];
  },
};

/** A spell of cleaning, to show how busy he is. */
export function cleaning(choice: Choice, ms: number): Step[] {
  // Rounds up to whole spells: 20,000 ms makes 4 rounds of 6500, and 0 makes none.
  return sweeping(choice, Math.ceil(ms / SWEEP_MS));
}
