/*
 * Turns each kind of stroll into steps for a performer: a walk to one of several places, then
 * waits with a pose, a thing in the hand or a line to say. Steps are built anew at each call, so
 * places and lengths can differ from one stroll to the next.
 */
import { PLACES } from "../life/places";
import { type Choice, walk } from "./choice";
import type { Step } from "./performer";

/** What the supervisor does on his rounds by himself. */
export type Stroll = "read" | "coffee" | "water" | "paint" | "look" | "call" | "outside";

const CALLS = ["Hello? Yes, yes...", "Let me circle back.", "Can we take this offline?"];

export const STROLLS: Readonly<Record<Stroll, (choice: Choice) => Step[]>> = {
  // He reaches up to the shelf twice, before and after reading, as if to take the book and put it
  // back.
  read: (choice) => [
    walk(choice.shuffled(PLACES.shelves)),
    choice.wait(800, { face: "up", pose: "reach" }),
    choice.wait([7000, 11_000], { face: "down", pose: "hold", prop: "book" }),
    choice.wait(800, { face: "up", pose: "reach" }),
  ],
  // The event is heard as the sip begins, and lowers the coffee by one cup.
  coffee: (choice) => [
    walk(PLACES.coffee),
    choice.wait(900, { pose: "hold" }),
    walk(PLACES.worktop),
    choice.wait(2800, { face: "down", pose: "sip", prop: "cup", event: "sipCoffee" }),
  ],
  // He fills his cup with his back to the room, then turns to see who works.
  water: (choice) => [
    walk(PLACES.cooler),
    choice.wait(900, { pose: "hold" }),
    choice.wait(2800, { face: "down", pose: "sip", prop: "cup", event: "sipWater" }),
  ],
  paint: (choice) => [walk(choice.shuffled(PLACES.paintings)), choice.wait([4000, 6500], { pose: "chin" })],
  look: (choice) => [walk(choice.shuffled(PLACES.kanban)), choice.wait([3500, 5500], { pose: "chin" })],
  // The line is picked while the steps are built, not when he reaches the phone.
  call: (choice) => [
    walk(choice.shuffled(PLACES.phone)),
    choice.wait([5000, 7500], { face: "down", pose: "call", prop: "phone", say: choice.pick(CALLS) }),
  ],
  outside: (choice) => [walk(choice.shuffled(PLACES.outside)), choice.wait([6000, 10_000], { pose: "clasp" })],
};
