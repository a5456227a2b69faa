// What each of the staff wears over the common figure: a head from row 0, clothes from row 12. A blank takes away what
// is under it.
import { views } from "../../pixel/sheet";
import type { PixelRows, View } from "../../pixel/sprites";

/**
 * One drawing for each way a figure can be seen. The calls to views() below write them side by
 * side, split by "|": from the front, from behind and from the side, 16 characters each. Keep all
 * three columns at that width when editing, or the pixels after the change shift sideways. A dot
 * leaves the common figure showing, unlike a blank: the supervisor's first head row is dots in two
 * views but blanks in the third, which clears whatever the common head has there.
 */
type Layers = Readonly<Record<View, PixelRows>>;

/**
 * What a costume must bring is small: a hair number and clothes. Everything else falls back on the
 * common figure when left out, as with the boy, who has neither head nor legs of his own. Rows
 * count downwards from the start of their layer, so the supervisor's seven rows of clothes cover
 * rows 12 to 18, while the boy's ten reach row 21 because his apron hangs lower. Legs are given
 * for front and side only, and both costumes that have them repeat the standing side view as
 * `walk2`, so seen from the side just `walk1` looks like a stride.
 */
export interface Costume {
  /**
   * Goes together with `head`. The costumes whose head layer starts within the top two rows, such
   * as the caps, the helmet and the supervisor's bald head, all use 0. The boy has no head layer
   * and uses 3. The librarian uses 2, since her layer only adds glasses from row 6 down and leaves
   * the hair above them visible.
   */
  hair: number;
  head?: Layers;
  clothes: Layers;
  /** Their own legs, by step. */
  legs?: Readonly<Record<"front" | "side", Readonly<Record<"stand" | "walk1" | "walk2", PixelRows>>>>;
  /** How much further out the arms hang. */
  stout?: number;
}

/** Tousled, in a neckerchief and a long white apron. */
const BOY: Costume = {
  hair: 3,
  clothes: views(
    "......rrrr......|.....rrrrrr.....|.......rrrr.....",
    ".....w.rR.w.....|.....wrrrrw.....|.........rr.....",
    ".....w.rR.w.....|......w..w......|..........ww....",
    ".....wwwwww.....|.......ww.......|..........ww....",
    ".....wwwwww.....|................|..........ww....",
    ".....WwwwwW.....|.....wwWWww.....|..........ww....",
    "....wwwwwwww....|......w..w......|.....wwwwwwwo...",
    "....owwwwwwo....|......w..w......|........wwwwo...",
    "....owwwwwwo....|................|........wwwwo...",
    "....oWWWWWWo....|................|........WWWWo...",
  ),
};

/** Bald on top, with a moustache, a tie and a belly. */
const SUPERVISOR: Costume = {
  hair: 0,
  stout: 1,
  head: views(
    "................|................|                ",
    ".....oooooo.....|.....oooooo.....|     oooooo     ",
    "....oswwssso....|....oswwssso....|    osswwsso    ",
    "...osswsssSso...|...osswsssSso...|   ossssssso    ",
    "...osssssssso...|...osssssssSo...|   ossssssso    ",
    "..oohssssssho...|..ohhssssSShho..|  oohhssssso    ",
    "..ohhhhsshhhho..|..ohhhhhhhhhho..|..ohhhhshhho....",
    "..ohsesssseSho..|..ohhhhhhhhhho..|..ohhhs.........",
    "...osesssseSo...|...oHhhhhhhHo...|...ohhs.........",
    "...oshhhhhhso...|...oHHHHHHHHo...|...ohss.hhhh....",
    "................|....osSSSSso....|................",
  ),
  clothes: views(
    "...occlyylcco...|...occllllcco...|....occccclo....",
    "..occclyylccco..|..occccccccCco..|...occccccyyo...",
    ".occcccyycccCco.|.occcccccccCcco.|...occccccyyyo..",
    ".ocoCccyyccCoco.|.ocoCccccccCoco.|...ocoCCocccyo..",
    ".osocccYycccoso.|.osoccccccccoso.|...ocossocccco..",
    ".osobbbggbbboso.|.osobbbbbbbboso.|...obossobbbgo..",
    "..ooppppppppoo..|..ooppppppppoo..|....oppooppppo..",
  ),
  legs: {
    front: {
      stand: ["...oppppppppo...", "...opppoopppo...", "...opppoopppo...", "..okkkkookkkko..", "..oooooooooooo.."],
      walk1: ["...oppppppppo...", "...opppoopppo...", "..okkkkoopppo...", "..ooooookkkko...", ".......oooooo..."],
      walk2: ["...oppppppppo...", "...opppoopppo...", "...opppookkkko..", "...okkkkoooooo..", "...oooooo......."],
    },
    side: {
      stand: ["....oppppppo....", "....oppppppo....", "....oppppppo....", "....okkkkkkko...", "....ooooooooo..."],
      walk1: ["....oppppppo....", "...oppPopppo....", "..oppo..opppo...", "..okkko.okkkko..", "..ooooo.oooooo.."],
      walk2: ["....oppppppo....", "....oppppppo....", "....oppppppo....", "....okkkkkkko...", "....ooooooooo..."],
    },
  },
};

/** A grey knot, round golden glasses and a long dress. */
const LIBRARIAN: Costume = {
  hair: 2,
  head: views(
    "................|................|................",
    "................|................|................",
    "................|................|................",
    "................|................|................",
    "................|................|................",
    "................|................|................",
    "....fff..fff....|................|.......ffff.....",
    "...ofewffewfo...|................|.....fffwef.....",
    "...ofewffewfo...|................|.......fwef.....",
    "....fff..fff....|................|.......ffff.....",
  ),
  clothes: views(
    ".....wwwwww.....|.....wwwwww.....|.......wwww.....",
    "......wggw......|......wwww......|........wwg.....",
    ".......ww.......|................|................",
    "................|................|................",
    "................|................|................",
    "................|................|................",
    "...ooccccccoo...|...ooccccccoo...|....occccccco...",
  ),
  legs: {
    front: {
      stand: ["...occcccccco...", "...oCccccccCo...", "..oCccCccCccCo..", "..oooooooooooo..", "....okkookko...."],
      walk1: ["...occcccccco...", "...oCccccccCo...", "..oCccCccCccCo..", "..oooooooooooo..", "....okko........"],
      walk2: ["...occcccccco...", "...oCccccccCo...", "..oCccCccCccCo..", "..oooooooooooo..", "........okko...."],
    },
    side: {
      stand: ["....occcccco....", "....oCcccccco...", "...oCccCcccCco..", "...ooooooooooo..", "......okkko....."],
      walk1: ["....occcccco....", "....oCcccccco...", "...oCccCcccCco..", "...ooooooooooo..", "....oko..okko..."],
      walk2: ["....occcccco....", "....oCcccccco...", "...oCccCcccCco..", "...ooooooooooo..", "......okkko....."],
    },
  },
};

/** As worn by those who bring something. */
const DELIVERY_CAP: Layers = views(
  "................|................|                ",
  ".....oooooo.....|.....oooooo.....|    oooooo      ",
  "....orllrrro....|....orrrrrro....|   orllrrro     ",
  "...orlrrrrrro...|...orrrrrrrro...|   orlrrrrwo    ",
  "...orrrwwrrro...|...orrrrrrrro...|   orrrrrrwo    ",
  "...oRRRwwRRRo...|...oRRooooRRo...|   orrrrrrRoooo ",
  "...oooooooooo...|................|...oHHHHooRRRRo.",
  "................|................|..........oooo..",
);

/** A bag at the hip, its strap across a jacket. */
const COURIER: Costume = {
  hair: 0,
  head: DELIVERY_CAP,
  clothes: views(
    "....mm..........|..........mm....|........mm......",
    ".....mm.........|.........mm.....|.......mm.......",
    "......mm........|........mm......|......mm........",
    ".......mmooooo..|..ooooomm.......|...ooooom.......",
    "........oMMMMMo.|.oMMMMMo........|..oMMMMMo.......",
    "........oMMgMMo.|.oMMMMMo........|..oMMgMMo.......",
    "........ommmmmo.|.ommmmmo........|..ommmmmo.......",
    ".........ooooo..|..ooooo.........|...ooooo........",
  ),
};

/** A striped shirt under a red cap. */
const PIZZA: Costume = {
  hair: 0,
  head: DELIVERY_CAP,
  clothes: views(
    "......wwww......|......wwww......|.......www......",
    "....wcwccwcw....|....wcwccwcw....|.....wcwcwcw....",
    "...wcwcwwcwcw...|...wcwcwwcwcw...|.....wcwcwcw....",
    ".....cwccwc.....|.....cwccwc.....|..........wc....",
    ".....cwccwc.....|.....cwccwc.....|..........wc....",
    ".....cwccwc.....|.....cwccwc.....|..........wc....",
  ),
};

/** A helmet, and the mark of git on the chest. */
const GIT: Costume = {
  hair: 0,
  head: views(
    "....oooooooo....|....oooooooo....|    ooooooo     ",
    "...orrllrrrro...|...orrllrrrro...|   orrllrrro    ",
    "..orrllrrrrrro..|..orrllrrrrrro..|  orrllrrrrro   ",
    "..orlrrrrrrrro..|..orrrrrrrrrro..|  orrrrrrrrrro  ",
    "..orrrrrrrrrro..|..orrrrrrrrrro..|  orrrrrrrrrro  ",
    "..orooooooooro..|..orrwwwwwwrro..|  orrrrroooooo  ",
    "..or........ro..|..orrrrrrrrrro..|..orrrrro.......",
    "..or........ro..|..orRrrrrrrRro..|..orrrrRo.......",
    "..oR........Ro..|..oRRRRRRRRRRo..|..oRRRRRo.......",
    "...oo......oo...|...oooooooooo...|...ooooo........",
  ),
  clothes: views(
    ".......gg.......|................|................",
    "......gggg......|................|..........g.....",
    ".....ggwwgg.....|................|.........ggg....",
    "......gggg......|................|..........g.....",
    ".......gg.......|................|................",
  ),
};

/** A peaked cap, brass buttons and a white belt. */
const GUARD: Costume = {
  hair: 0,
  head: views(
    "....oooooooo....|....oooooooo....|   oooooooo     ",
    "..oorrrrrrrroo..|..oorrrrrrrroo..|  orrrrrrrroo   ",
    ".orrrrrggrrrrro.|.orrrrrrrrrrrro.| orrrrrrrrgggo  ",
    ".oRrrrgwwgrrrRo.|.oRrrrrrrrrrrRo.|  oRrrrrrrrgo   ",
    "..ooggggggggoo..|..ooggggggggoo..|   oggggggggo   ",
    "...oRRRRRRRRo...|...oRRRRRRRRo...|   ohhhRRRRRRoo ",
    "...oooooooooo...|................|...ohhHoooooooo.",
  ),
  clothes: views(
    "......w..w......|................|.........w......",
    "...gg.cggc.gg...|...gg......gg...|......gg..g.....",
    ".....c....g.....|................|................",
    ".......gg.......|................|..........g.....",
    "................|................|................",
    ".....wwggww.....|.....wwwwww.....|.....w...www....",
  ),
};

/**
 * Looked up by the same names as STAFF_COLORS, and the two belong together: the rows hold letters,
 * and the colours of that name say what they look like. The courier and the pizza carrier share
 * one cap drawing, yet `r` makes it orange on one and red on the other. Each costume is checked
 * against Costume where it is declared, while this table has no annotation of its own, so it
 * doesn't by itself report a kind that is absent. `as const` makes the entries readonly.
 */
export const COSTUMES = {
  boy: BOY,
  supervisor: SUPERVISOR,
  librarian: LIBRARIAN,
  courier: COURIER,
  pizza: PIZZA,
  git: GIT,
  guard: GUARD,
} as const;
