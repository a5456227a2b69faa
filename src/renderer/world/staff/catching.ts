import type { Facing, Tile } from "../layout";
import { PLACES } from "../life/places";
import { type Choice, walk } from "./choice";
import { cleaning } from "./chores";
import type { Goal, Step } from "./performer";

const AHEAD: Readonly<Record<Facing, readonly [number, number]>> = {
  up: [0, -1],
  down: [0, 1],
  left: [-1, 0],
  right: [1, 0],
};

/** Whether somebody who looks that way notices who comes: in front and beside them, but not from behind. */
export function notices(who: Tile, face: Facing, comer: Tile, range = 6): "out" | "sees" | "behind" {
  const [dx, dy] = [comer.x - who.x, comer.y - who.y];
  if (Math.hypot(dx, dy) > range) return "out";
  const [ax, ay] = AHEAD[face];
  return ax * dx + ay * dy >= 0 ? "sees" : "behind";
}

/** The supervisor finds the boy at play, and throws what he has in his hand. */
export function watchAndThrow(choice: Choice, face: Facing): Step[] {
  return [
    choice.wait(2000, { face, pose: "chin" }),
    choice.wait(550, { face, pose: "wipe", prop: "tin", say: "Oi!" }),
    choice.wait(450, { face, pose: "point", event: "throw" }),
    choice.wait(2500, { face, pose: "clasp" }),
  ];
}

/** The boy was hit: he says sorry, throws the can away where it belongs, and cleans for a while. */
export function sorry(choice: Choice, face: Facing, can: Goal, ms: number): Step[] {
  return [
    choice.wait(900, { face: "down" }),
    choice.wait(1500, { face, pose: "salute", say: "Sorry, boss!" }),
    walk(can),
    choice.wait(500, { face: "down", pose: "hold", event: "pickCan" }),
    walk(PLACES.bin),
    choice.wait(700, { event: "canIn" }),
    ...cleaning(choice, ms),
  ];
}
