/*
 * Holds the arm pieces for the staff's lifted-arm poses, looked up by pose and then by view. A
 * pose that is listed must have all three views, but nothing forces a pose to be listed: `stand`
 * has no entry, so a lookup can give undefined. The hand positions in `StaffBody` are a separate
 * table in the figure's pixels, so moving an arm here doesn't move the prop held in it. `sip` and
 * `chin` have the same arms from the side and from behind, and differ only from the front.
 */
import { type Arms, arms } from "../../pixel/arms";
import type { View } from "../../pixel/sprites";

/**
 * Some poses mean more than arms to `StaffBody`: `clasp` brings the whistled note and a quicker
 * breath, `stand` turns into `hold` while something carried needs both hands, and anybody in
 * mid-step is drawn as `stand`.
 */
export type StaffPose = "stand" | "reach" | "clasp" | "sip" | "call" | "chin" | "hold" | "wipe" | "point" | "salute";

/** Where the arms are in poses that lift them, by view; the side faces right. */
export const ARMS: Partial<Record<StaffPose, Readonly<Record<View, Arms>>>> = {
  reach: {
    front: arms("right", [11, 13, 3, 2, "c"], [13, 5, 2, 9, "c"], [13, 3, 2, 2, "s"]),
    back: arms("right", [11, 13, 3, 2, "c"], [13, 5, 2, 9, "c"], [13, 3, 2, 2, "s"]),
    side: arms("both", [8, 13, 4, 2, "c"], [12, 6, 2, 8, "c"], [12, 4, 2, 2, "s"]),
  },
  clasp: {
    front: arms("both", [2, 13, 2, 3, "c"], [12, 13, 2, 3, "c"]),
    back: arms(
      "both",
      [3, 13, 2, 3, "c"],
      [11, 13, 2, 3, "c"],
      [5, 15, 2, 2, "c"],
      [9, 15, 2, 2, "c"],
      [7, 15, 2, 2, "s"],
    ),
    side: arms("both", [5, 13, 3, 2, "c"], [4, 15, 2, 1, "c"], [3, 16, 2, 2, "s"]),
  },
  sip: {
    front: arms("left", [3, 12, 2, 3, "c"], [4, 11, 2, 1, "s"]),
    back: arms("right", [12, 12, 2, 3, "c"]),
    side: arms("both", [8, 13, 3, 2, "c"], [10, 11, 2, 2, "s"]),
  },
  call: {
    front: arms("left", [2, 13, 2, 2, "c"], [1, 11, 2, 4, "c"], [2, 8, 2, 3, "s"]),
    back: arms("right", [13, 11, 2, 4, "c"], [12, 8, 2, 3, "s"]),
    side: arms("both", [6, 12, 2, 3, "c"], [6, 9, 2, 3, "s"]),
  },
  chin: {
    front: arms("left", [3, 13, 3, 2, "c"], [5, 11, 2, 2, "s"]),
    back: arms("right", [12, 12, 2, 3, "c"]),
    side: arms("both", [8, 13, 3, 2, "c"], [10, 11, 2, 2, "s"]),
  },
  hold: {
    front: arms("both", [3, 14, 2, 2, "c"], [11, 14, 2, 2, "c"], [5, 15, 2, 2, "s"], [9, 15, 2, 2, "s"]),
    back: arms("both", [2, 13, 2, 3, "c"], [12, 13, 2, 2, "c"], [13, 15, 2, 1, "s"]),
    side: arms("both", [7, 14, 4, 2, "c"], [11, 14, 2, 2, "s"]),
  },
  wipe: {
    front: arms("both", [3, 14, 2, 2, "c"], [11, 14, 2, 2, "c"], [5, 16, 2, 2, "s"], [9, 16, 2, 2, "s"]),
    back: arms("right", [12, 10, 2, 4, "c"], [13, 8, 2, 2, "s"]),
    side: arms("both", [7, 13, 6, 2, "c"], [13, 13, 2, 2, "s"]),
  },
  point: {
    front: arms("right", [11, 13, 3, 2, "c"], [14, 13, 2, 2, "s"]),
    back: arms("right", [11, 13, 3, 2, "c"], [14, 13, 2, 2, "s"]),
    side: arms("both", [7, 13, 5, 2, "c"], [12, 13, 2, 2, "s"], [14, 13, 1, 1, "s"]),
  },
  salute: {
    front: arms("left", [1, 12, 3, 2, "c"], [1, 8, 2, 4, "c"], [2, 6, 3, 2, "s"]),
    back: arms("right", [12, 12, 3, 2, "c"], [13, 8, 2, 4, "c"], [12, 6, 2, 2, "s"]),
    side: arms("both", [8, 12, 5, 2, "c"], [12, 8, 2, 4, "c"], [10, 6, 3, 2, "s"]),
  },
};
