import type { Arms } from "../../pixel/arms";
import type { View } from "../../pixel/sprites";

export type StaffPose = "stand" | "reach" | "clasp" | "sip" | "call" | "chin" | "hold" | "wipe" | "point" | "salute";

/** Where the arms are in poses that lift them, by view; the side faces right. */
export const ARMS: Partial<Record<StaffPose, Readonly<Record<View, Arms>>>> = {
  reach: {
    front: {
      lifts: "right",
      limbs: [
        [11, 13, 3, 2, "c"],
        [13, 5, 2, 9, "c"],
        [13, 3, 2, 2, "s"],
      ],
    },
    back: {
      lifts: "right",
      limbs: [
        [11, 13, 3, 2, "c"],
        [13, 5, 2, 9, "c"],
        [13, 3, 2, 2, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [8, 13, 4, 2, "c"],
        [12, 6, 2, 8, "c"],
        [12, 4, 2, 2, "s"],
      ],
    },
  },
  clasp: {
    front: {
      lifts: "both",
      limbs: [
        [2, 13, 2, 3, "c"],
        [12, 13, 2, 3, "c"],
      ],
    },
    back: {
      lifts: "both",
      limbs: [
        [3, 13, 2, 3, "c"],
        [11, 13, 2, 3, "c"],
        [5, 15, 2, 2, "c"],
        [9, 15, 2, 2, "c"],
        [7, 15, 2, 2, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [5, 13, 3, 2, "c"],
        [4, 15, 2, 1, "c"],
        [3, 16, 2, 2, "s"],
      ],
    },
  },
  sip: {
    front: {
      lifts: "left",
      limbs: [
        [3, 12, 2, 3, "c"],
        [4, 11, 2, 1, "s"],
      ],
    },
    back: { lifts: "right", limbs: [[12, 12, 2, 3, "c"]] },
    side: {
      lifts: "both",
      limbs: [
        [8, 13, 3, 2, "c"],
        [10, 11, 2, 2, "s"],
      ],
    },
  },
  call: {
    front: {
      lifts: "left",
      limbs: [
        [2, 13, 2, 2, "c"],
        [1, 11, 2, 4, "c"],
        [2, 8, 2, 3, "s"],
      ],
    },
    back: {
      lifts: "right",
      limbs: [
        [13, 11, 2, 4, "c"],
        [12, 8, 2, 3, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [6, 12, 2, 3, "c"],
        [6, 9, 2, 3, "s"],
      ],
    },
  },
  chin: {
    front: {
      lifts: "left",
      limbs: [
        [3, 13, 3, 2, "c"],
        [5, 11, 2, 2, "s"],
      ],
    },
    back: { lifts: "right", limbs: [[12, 12, 2, 3, "c"]] },
    side: {
      lifts: "both",
      limbs: [
        [8, 13, 3, 2, "c"],
        [10, 11, 2, 2, "s"],
      ],
    },
  },
  hold: {
    front: {
      lifts: "both",
      limbs: [
        [3, 14, 2, 2, "c"],
        [11, 14, 2, 2, "c"],
        [5, 15, 2, 2, "s"],
        [9, 15, 2, 2, "s"],
      ],
    },
    back: {
      lifts: "both",
      limbs: [
        [2, 13, 2, 3, "c"],
        [12, 13, 2, 2, "c"],
        [13, 15, 2, 1, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [7, 14, 4, 2, "c"],
        [11, 14, 2, 2, "s"],
      ],
    },
  },
  wipe: {
    front: {
      lifts: "both",
      limbs: [
        [3, 14, 2, 2, "c"],
        [11, 14, 2, 2, "c"],
        [5, 16, 2, 2, "s"],
        [9, 16, 2, 2, "s"],
      ],
    },
    back: {
      lifts: "right",
      limbs: [
        [12, 10, 2, 4, "c"],
        [13, 8, 2, 2, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [7, 13, 6, 2, "c"],
        [13, 13, 2, 2, "s"],
      ],
    },
  },
  point: {
    front: {
      lifts: "right",
      limbs: [
        [11, 13, 3, 2, "c"],
        [14, 13, 2, 2, "s"],
      ],
    },
    back: {
      lifts: "right",
      limbs: [
        [11, 13, 3, 2, "c"],
        [14, 13, 2, 2, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [7, 13, 5, 2, "c"],
        [12, 13, 2, 2, "s"],
        [14, 13, 1, 1, "s"],
      ],
    },
  },
  salute: {
    front: {
      lifts: "left",
      limbs: [
        [1, 12, 3, 2, "c"],
        [1, 8, 2, 4, "c"],
        [2, 6, 3, 2, "s"],
      ],
    },
    back: {
      lifts: "right",
      limbs: [
        [12, 12, 3, 2, "c"],
        [13, 8, 2, 4, "c"],
        [12, 6, 2, 2, "s"],
      ],
    },
    side: {
      lifts: "both",
      limbs: [
        [8, 12, 5, 2, "c"],
        [12, 8, 2, 4, "c"],
        [10, 6, 3, 2, "s"],
      ],
    },
  },
};
