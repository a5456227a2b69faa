// What a role wears, laid over the figure: an intern's cap, a boss's crown, a senior's hood, and their tops.
import { views } from "./sheet";

/**
 * Each string is one row across three drawings, parted by bars and 16 columns wide each. An edit
 * has to keep the bars and these widths.
 */
export const CAP = views(
  "................|................|................",
  "................|................|................",
  "....oooooooo....|....oooooooo....|....ooooooo.....",
  "...oAAalAAAAo...|...oAAaaAAAAo...|...oAAaaAAAo....",
  "..oAAAllAAAAAo..|...oAAAAAAAAo...|...oAAAAAAAooo..",
  "..oooooooooooo..|...oAAooooAAo...|...oooooooAAAo..",
);

/**
 * The first two drawings are alike; the third has three points and an uneven outline, so it is
 * drawn on its own.
 */
export const CROWN = views(
  ".....g.gg.g.....|.....g.gg.g.....|.....g.g.g......",
  "....oggggggo....|....oggggggo....|....ogggggo.....",
  "....oooooooo....|....oooooooo....|....oooooooo....",
);

/**
 * The first drawing has letters only towards its edges and leaves the middle open, while the
 * second closes right across.
 */
export const HOOD = views(
  "...oc......co...|...oCccccccCo...|...occ..........",
  "...occ....cco...|...occccccCco...|...occco........",
);

/**
 * The two rows of dots hold a place: without them the last row would follow directly on the
 * second.
 */
export const SENIOR_OUTFIT = views(
  "......a..a......|.....cCCCCc.....|.........a......",
  "......a..a......|.....CccccC.....|.........a......",
  "................|................|................",
  "................|................|................",
  "......CCCC......|................|................",
);

/**
 * In the first drawing `a` runs down columns 7 and 8, counted from 0, through all five rows.
 */
export const BOSS_OUTFIT = views(
  "......waaw......|.....wwwwww.....|........wa......",
  "......waaw......|................|.........a......",
  ".......aa.......|................|..........a.....",
  ".......aa.......|.......CC.......|................",
  ".......aa.......|.......CC.......|................",
);

/**
 * The block of `l` is four columns wide in the first drawing, two in the third and absent from the
 * second.
 */
export const INTERN_OUTFIT = views(
  ".....aa..aa.....|.....a....a.....|........a.......",
  "......aaaa......|................|.........a......",
  "......llll......|................|.........ll.....",
  "......llll......|................|.........ll.....",
);
