import { type Arms, arms } from "../../pixel/arms";
import type { View } from "../../pixel/sprites";
import { ARMS } from "../staff/arms";

/** What the hands do away from the keyboard. */
export type Doing = "" | "sip" | "coffee" | "play" | "cheer" | "clap" | "draw" | "eat" | "nap" | "stretch";

type ByView = Readonly<Record<View, Arms>>;

const up: Arms = arms(
  "both",
  [2, 13, 3, 2, "c"],
  [11, 13, 3, 2, "c"],
  [1, 5, 2, 9, "c"],
  [13, 5, 2, 9, "c"],
  [1, 3, 2, 2, "s"],
  [13, 3, 2, 2, "s"],
);
const overHead: Arms = arms(
  "both",
  [2, 13, 3, 2, "c"],
  [11, 13, 3, 2, "c"],
  [1, 5, 2, 9, "c"],
  [13, 5, 2, 9, "c"],
  [2, 3, 2, 2, "c"],
  [12, 3, 2, 2, "c"],
  [4, 1, 3, 2, "s"],
  [9, 1, 3, 2, "s"],
);

/** Where an agent's arms are while it has something else to do than to type. */
const GESTURES = {
  sip: ARMS.sip!,
  hold: ARMS.hold!,
  reach: ARMS.reach!,
  point: ARMS.point!,
  up: { front: up, back: up, side: ARMS.reach!.side },
  open: {
    front: arms("both", [2, 13, 2, 3, "c"], [12, 13, 2, 3, "c"], [4, 13, 2, 2, "s"], [10, 13, 2, 2, "s"]),
    // From behind only hands over the head can be seen.
    back: up,
    side: ARMS.hold!.side,
  },
  clap: {
    front: arms("both", [3, 14, 3, 2, "c"], [10, 14, 3, 2, "c"], [6, 13, 2, 2, "s"], [8, 13, 2, 2, "s"]),
    back: overHead,
    side: ARMS.sip!.side,
  },
} satisfies Record<string, ByView>;

export type Gesture = keyof typeof GESTURES;

export const armsIn = (gesture: Gesture, view: View): Arms => GESTURES[gesture][view];

/** Between sips the cup is held before the body. */
export const drinks = (age: number): boolean => age % 4500 < 1800;

/** What the arms do so many ms after it began. */
export function gestureOf(doing: Doing, age: number): Gesture | "" {
  switch (doing) {
    case "sip":
    case "coffee":
      return drinks(age) ? "sip" : "hold";
    case "eat":
      return "hold";
    case "cheer":
    case "stretch":
      return "up";
    case "clap":
      return Math.floor(age / 150) % 2 ? "open" : "clap";
    case "draw":
      return "reach";
    case "play":
      return age < 300 ? "point" : "hold";
    default:
      return "";
  }
}
