/*
 * Holds the cat's pictures as rows of letters, two frames for each way it can be, side by side
 * with a bar between them. The heights differ, 9 rows asleep, 14 sitting and 12 walking, so the
 * cat must be placed by its last row to stay on the floor when it changes. Where the second frame
 * sinks by a pixel, an empty row on top keeps both frames equally high.
 */
import { sheet } from "../../../pixel/sheet";
import type { PixelRows } from "../../../pixel/sprites";

/** The office cat, 16 wide, its feet on the last row; it looks to the right. */
export const CAT: Readonly<Record<"sleep" | "sit" | "walk", readonly PixelRows[]>> = {
  sleep: sheet(
    "..........o..o..|................",
    "...ooooo..ofofo.|..........o..o..",
    "..offFfFooffffo.|...ooooooofofo..",
    ".offfFfFffFffFo.|..offFfFffffffo.",
    "offfffffffffnffo|.offfffffFffFfo.",
    "offffffffffwwwo.|offffffffffnwwo.",
    "oFFfffffffffffo.|oFFfffffffffffo.",
    "ofFFffFFffFFfwo.|ofFFffFFffFFfwo.",
    ".oooooooooooooo.|.oooooooooooooo.",
  ),
  sit: sheet(
    ".....oo...oo....|................",
    ".....ofo.ofo....|.....oo...oo....",
    "....offfFfffo...|.....ofo.ofo....",
    "....offfFfffo...|....offfFfffo...",
    "....ofefffefo...|....offfFfffo...",
    "....ofewnwefo...|....ofFfffFfooo.",
    "....offwwwffo...|....offwnwwwwfo.",
    ".....offwffo....|o....offwwwooo..",
    ".o..offwwwffo...|ofo.offwwwffo...",
    "ofo.offwwwffo...|oFo.offwwwffo...",
    "oFooffFwwwFffo..|ofooffFwwwFffo..",
    "offofffwwwfffo..|offofffwwwfffo..",
    ".oFffwwofowwfo..|.oFffwwofffffo..",
    "..oooooooooooo..|..oooooooooooo..",
  ),
  walk: sheet(
    "oo........o..o..|oo........o..o..",
    "ofo.......ofofo.|ofo.......ofofo.",
    "oFo.......offfo.|oFo.......offfo.",
    "ofo..ooooofffefo|ofo..ooooofffefo",
    ".ofoofFfFffffewn|.ofoofFfFffffewn",
    ".offffFfFfffwwo.|.offffFfFfffwwo.",
    "..offffffffffo..|..offffffffffo..",
    "..offwwwwwwffo..|..offwwwwwwffo..",
    "..ofo.ofo.offo..|...ofofo.ofofo..",
    ".ofo..ofo..ofo..|...ofofo.ofofo..",
    ".owo..owo..owo..|...owowo.owowo..",
    ".ooo..ooo..ooo..|...ooooo.ooooo..",
  ),
};

/**
 * Upper and lower case are different colours, `F` being the darker fur. A new letter in the rows
 * needs an entry here; the dot has none.
 */
export const CAT_COLORS = {
  o: 0x1a1522,
  f: 0xe8a058,
  F: 0xb0682c,
  w: 0xfaf2e4,
  e: 0x2f7a3f,
  n: 0xe87a88,
};
