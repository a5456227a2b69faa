/*
 * Holds the pictures of what staff have in their hands, as rows of characters, with the colours
 * for these characters and the numbers that place and move each thing. Things used during a wait
 * and things carried about are two tables of the same shape, so both can be drawn and tested
 * alike. A new name in either type needs an entry in its table, or the code doesn't compile.
 */
import { sheet } from "../../pixel/sheet";
import type { PixelRows } from "../../pixel/sprites";

/** What staff hold for a moment, and what they carry about. */
export type Prop = "cup" | "phone" | "book" | "can" | "tin" | "cloth" | "broom" | "paper";
/**
 * "tin" is also a `Prop`: the two entries share their picture but have different grips.
 */
export type Carried = "jar" | "old-jar" | "bag" | "parcel" | "pizza" | "tin" | "tray";

/**
 * There is one grip for all frames, so the held part must stay at the same pixel in each picture,
 * or the thing jumps in the hand. The broom shows this: its bristles shift from frame to frame
 * while the handle stays in its columns.
 */
export interface Thing {
  frames: readonly PixelRows[];
  /** How long a frame stands, in ms. */
  beat: number;
  /** The pixel of it that lies in the hand. */
  grip: readonly [x: number, y: number];
  /** How far it swings to both sides, and how fast. */
  swing?: { px: number; ms: number };
  /** Carried before the body, with both hands. */
  both?: boolean;
}

/**
 * Case matters: where a letter comes in both forms, the capital is the darker shade, as with `b`
 * and `B`. The dot has no entry because it marks an empty pixel, and any other character in a
 * picture must be listed here.
 */
export const THING_COLORS = {
  o: 0x1a1522,
  w: 0xffffff,
  W: 0xd4dce8,
  v: 0xf4f8ff,
  b: 0x6ab8f4,
  B: 0x3a80c8,
  p: 0xfaf4e0,
  l: 0x9a8c74,
  m: 0xb8442e,
  M: 0x7a2a20,
  n: 0xb88448,
  N: 0x8a5c30,
  y: 0xf2c230,
  Y: 0xc08c20,
  r: 0xd8303a,
  g: 0x6a6a78,
  G: 0x484854,
  t: 0x3fa88a,
  T: 0x2a7a68,
  d: 0x8ad0ff,
  u: 0xe8dcc0,
};

/**
 * Ten rows of nine characters, with the neck in the middle column, 4, which is also where the
 * jar's grip lies. `EMPTY` is made from these rows by their index, so adding or removing one
 * shifts what is recoloured there.
 */
const BOTTLE = [
  "...ooo...",
  "...oWo...",
  ".ooWWWoo.",
  "owbbbbbbo",
  "owbbbbbbo",
  "oWWWWWWWo",
  "owbbbbbbo",
  "owbbbbbBo",
  "oBBBBBBBo",
  ".ooooooo.",
];

/**
 * Only rows 0 to 7 lose their blue: row 7, "owbbbbbBo", becomes "owWWWWWWo", while row 8,
 * "oBBBBBBBo", keeps its dark blue as a last line at the bottom. Outline and size stay the same,
 * so one grip fits both jars.
 */
const EMPTY = BOTTLE.map((row, y) => (y < 8 ? row.replaceAll("b", "W").replaceAll("B", "W") : row));

/**
 * In a `sheet`, each string is one row across all frames, with a bar between them: the cup's first
 * string holds the top row of both its frames. So each string needs the same number of parts. With
 * two frames at a beat of 300, the steam is back where it began after 600 ms. The cloth has a
 * single frame and moves only by its swing.
 */
export const PROPS: Readonly<Record<Prop, Thing>> = {
  cup: {
    beat: 300,
    grip: [2, 5],
    frames: sheet("..v...|...v..", "...v..|..v...", "ooooo.|ooooo.", "owwwoo|owwwoo", "owWwoo|owWwoo", "ooooo.|ooooo."),
  },
  phone: {
    beat: 1000,
    grip: [3, 7],
    frames: [["o...", "o...", "oooo", "oWWo", "obbo", "obbo", "oWWo", "oWWo", "oooo"]],
  },
  book: {
    beat: 800,
    grip: [6, 5],
    frames: sheet(
      "ooooooooooooo|ooooooooooooo|ooooooowwoooo",
      "opppppNpppppo|opppppNpppppo|opppppwwwpppo",
      "opllppNplllpo|oplllpNpllppo|oplllpwwwllpo",
      "opppppNpppppo|opppppNpppppo|opppppwwwpppo",
      "oplllpNpllppo|opllppNplllpo|opllppwwwllpo",
      "opppppNpppppo|opppppNpppppo|opppppNwppppo",
      "ommmmmMmmmmmo|ommmmmMmmmmmo|ommmmmMmmmmmo",
      ".ooooooooooo.|.ooooooooooo.|.ooooooooooo.",
    ),
  },
  can: {
    beat: 160,
    grip: [3, 1],
    frames: sheet(
      "..ooo.......|..ooo.......",
      ".o...o....oo|.o...o....oo",
      "oooooooo.oto|oooooooo.oto",
      "ottttttooto.|ottttttooto.",
      "otttttttto..|otttttttto..",
      "ottttttto.d.|ottttttto..d",
      "oTTTTTToo..d|oTTTTTToo...",
      ".oooooo.....|.oooooo...d.",
      "..........d.|............",
      "............|...........d",
    ),
  },
  tin: { beat: 1000, grip: [2, 4], frames: [[".ooo.", "oWWWo", "obbbo", "owwwo", "obbbo", ".ooo."]] },
  paper: {
    beat: 1000,
    grip: [1, 4],
    frames: [["ooooooo.", "owwwwwoo", "owllwwwo", "owwwwwwo", "owlllwwo", "owwwwwwo", "oooooooo"]],
  },
  cloth: {
    beat: 1000,
    grip: [3, 1],
    swing: { px: 3, ms: 90 },
    frames: [[".oooooo.", "obbwbbbo", "owbbbwbo", "obbwbbo.", ".ooooo.."]],
  },
  broom: {
    beat: 220,
    grip: [2, 4],
    swing: { px: 2, ms: 110 },
    frames: sheet(
      "...ono....|...ono....",
      "...ono....|...ono....",
      "...ono....|...ono....",
      "...ono....|...ono....",
      "...ono....|...ono....",
      "...ono....|...ono....",
      "...ono....|...ono....",
      "..oooooo..|..oooooo..",
      ".orrrrrro.|.orrrrrro.",
      ".oyyyyyyo.|.oyyyyyyo.",
      "oyYyyYyyYo|.oyYyyYyyo",
      "oyYyYyyYyo|.oyYyYyyYo",
      "oooooooooo|.ooooooooo",
    ),
  },
};

/**
 * This table must stand below `PROPS`, as the tin takes its frames from there while the module
 * loads; a change to that picture shows in both. Things held with both hands have their grip near
 * the middle of their width, such as column 7 of the tray's 15.
 */
export const CARRIED: Readonly<Record<Carried, Thing>> = {
  jar: { both: true, beat: 1000, grip: [4, 6], frames: [BOTTLE] },
  "old-jar": { both: true, beat: 1000, grip: [4, 6], frames: [EMPTY] },
  bag: {
    beat: 1000,
    grip: [4, 1],
    frames: [
      [
        "...o.o...",
        "...ogo...",
        "..oggGo..",
        ".oggggGo.",
        "oggwgggGo",
        "ogwggggGo",
        "oggggggGo",
        "oGgggGGGo",
        ".ooooooo.",
      ],
    ],
  },
  parcel: {
    both: true,
    beat: 1000,
    grip: [6, 4],
    frames: [
      [
        "oooooooooooo",
        "onnnnuunnnno",
        "onnnnuunnnno",
        "oNNNNuuNNNNo",
        "onnnnuunwwno",
        "onnnnnnnwwno",
        "onnnnnnnnnNo",
        "oNNNNNNNNNNo",
        "oooooooooooo",
      ],
    ],
  },
  pizza: {
    both: true,
    beat: 1000,
    grip: [7, 4],
    frames: [
      [
        "..oooooooooo..",
        ".owwwyyyywwwo.",
        ".owwyyryyywwo.",
        "owwwyyyyryywwo",
        "owwwyryyyyywwo",
        "owwwwyyyyywwwo",
        "orrrrrrrrrrrro",
        "oooooooooooooo",
      ],
    ],
  },
  tin: { beat: 1000, grip: [2, 2], frames: PROPS.tin.frames },
  tray: {
    both: true,
    beat: 300,
    grip: [7, 6],
    frames: sheet(
      "..v....v...v...|...v..v...v....",
      "...v..v...v....|..v....v...v...",
      ".oooo.oooo.oooo|.oooo.oooo.oooo",
      ".owwo.owwo.owwo|.owwo.owwo.owwo",
      ".owwo.owwo.owwo|.owwo.owwo.owwo",
      "ooooooooooooooo|ooooooooooooooo",
      "onnnnnnnnnnnnno|onnnnnnnnnnnnno",
      "ooooooooooooooo|ooooooooooooooo",
    ),
  },
};
