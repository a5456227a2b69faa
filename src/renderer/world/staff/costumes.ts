// What each of the staff wears over the common figure: a head from row 0, clothes from row 12. A blank takes away what
// is under it.
import type { PixelRows, View } from "../../pixel/sprites";

type Layers = Readonly<Record<View, PixelRows>>;

export interface Costume {
  hair: number;
  head: Layers;
  clothes: Layers;
  /** Their own legs, by step. */
  legs?: Readonly<Record<"front" | "side", Readonly<Record<"stand" | "walk1" | "walk2", PixelRows>>>>;
  /** How much further out the arms hang. */
  stout?: number;
}

const NONE: PixelRows = [];

/** Tousled, in a neckerchief and a long white apron. */
const BOY: Costume = {
  hair: 3,
  head: { front: NONE, back: NONE, side: NONE },
  clothes: {
    front: [
      "......rrrr......",
      ".....w.rR.w.....",
      ".....w.rR.w.....",
      ".....wwwwww.....",
      ".....wwwwww.....",
      ".....WwwwwW.....",
      "....wwwwwwww....",
      "....owwwwwwo....",
      "....owwwwwwo....",
      "....oWWWWWWo....",
    ],
    back: [
      ".....rrrrrr.....",
      ".....wrrrrw.....",
      "......w..w......",
      ".......ww.......",
      "................",
      ".....wwWWww.....",
      "......w..w......",
      "......w..w......",
    ],
    side: [
      ".......rrrr.....",
      ".........rr.....",
      "..........ww....",
      "..........ww....",
      "..........ww....",
      "..........ww....",
      ".....wwwwwwwo...",
      "........wwwwo...",
      "........wwwwo...",
      "........WWWWo...",
    ],
  },
};

/** Bald on top, with a moustache, a tie and a belly. */
const SUPERVISOR: Costume = {
  hair: 0,
  stout: 1,
  head: {
    front: [
      "................",
      ".....oooooo.....",
      "....oswwssso....",
      "...osswsssSso...",
      "...osssssssso...",
      "..oohssssssho...",
      "..ohhhhsshhhho..",
      "..ohsesssseSho..",
      "...osesssseSo...",
      "...oshhhhhhso...",
    ],
    back: [
      "................",
      ".....oooooo.....",
      "....oswwssso....",
      "...osswsssSso...",
      "...osssssssSo...",
      "..ohhssssSShho..",
      "..ohhhhhhhhhho..",
      "..ohhhhhhhhhho..",
      "...oHhhhhhhHo...",
      "...oHHHHHHHHo...",
      "....osSSSSso....",
    ],
    side: [
      "                ",
      "     oooooo     ",
      "    osswwsso    ",
      "   ossssssso    ",
      "   ossssssso    ",
      "  oohhssssso    ",
      "..ohhhhshhho....",
      "..ohhhs.........",
      "...ohhs.........",
      "...ohss.hhhh....",
    ],
  },
  clothes: {
    front: [
      "...occlyylcco...",
      "..occclyylccco..",
      ".occcccyycccCco.",
      ".ocoCccyyccCoco.",
      ".osocccYycccoso.",
      ".osobbbggbbboso.",
      "..ooppppppppoo..",
    ],
    back: [
      "...occllllcco...",
      "..occccccccCco..",
      ".occcccccccCcco.",
      ".ocoCccccccCoco.",
      ".osoccccccccoso.",
      ".osobbbbbbbboso.",
      "..ooppppppppoo..",
    ],
    side: [
      "....occccclo....",
      "...occccccyyo...",
      "...occccccyyyo..",
      "...ocoCCocccyo..",
      "...ocossocccco..",
      "...obossobbbgo..",
      "....oppooppppo..",
    ],
  },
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
  head: {
    front: ["", "", "", "", "", "", "....fff..fff....", "...ofewffewfo...", "...ofewffewfo...", "....fff..fff...."],
    back: NONE,
    side: ["", "", "", "", "", "", ".......ffff.....", ".....fffwef.....", ".......fwef.....", ".......ffff....."],
  },
  clothes: {
    front: [
      ".....wwwwww.....",
      "......wggw......",
      ".......ww.......",
      "................",
      "................",
      "................",
      "...ooccccccoo...",
    ],
    back: [".....wwwwww.....", "......wwww......", "", "", "", "", "...ooccccccoo..."],
    side: [".......wwww.....", "........wwg.....", "", "", "", "", "....occccccco..."],
  },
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
const DELIVERY_CAP: Layers = {
  front: [
    "................",
    ".....oooooo.....",
    "....orllrrro....",
    "...orlrrrrrro...",
    "...orrrwwrrro...",
    "...oRRRwwRRRo...",
    "...oooooooooo...",
  ],
  back: [
    "................",
    ".....oooooo.....",
    "....orrrrrro....",
    "...orrrrrrrro...",
    "...orrrrrrrro...",
    "...oRRooooRRo...",
  ],
  side: [
    "                ",
    "    oooooo      ",
    "   orllrrro     ",
    "   orlrrrrwo    ",
    "   orrrrrrwo    ",
    "   orrrrrrRoooo ",
    "...oHHHHooRRRRo.",
    "..........oooo..",
  ],
};

/** A bag at the hip, its strap across a jacket. */
const COURIER: Costume = {
  hair: 0,
  head: DELIVERY_CAP,
  clothes: {
    front: [
      "....mm..........",
      ".....mm.........",
      "......mm........",
      ".......mmooooo..",
      "........oMMMMMo.",
      "........oMMgMMo.",
      "........ommmmmo.",
      ".........ooooo..",
    ],
    back: [
      "..........mm....",
      ".........mm.....",
      "........mm......",
      "..ooooomm.......",
      ".oMMMMMo........",
      ".oMMMMMo........",
      ".ommmmmo........",
      "..ooooo.........",
    ],
    side: [
      "........mm......",
      ".......mm.......",
      "......mm........",
      "...ooooom.......",
      "..oMMMMMo.......",
      "..oMMgMMo.......",
      "..ommmmmo.......",
      "...ooooo........",
    ],
  },
};

/** A striped shirt under a red cap. */
const PIZZA: Costume = {
  hair: 0,
  head: DELIVERY_CAP,
  clothes: {
    front: [
      "......wwww......",
      "....wcwccwcw....",
      "...wcwcwwcwcw...",
      ".....cwccwc.....",
      ".....cwccwc.....",
      ".....cwccwc.....",
    ],
    back: [
      "......wwww......",
      "....wcwccwcw....",
      "...wcwcwwcwcw...",
      ".....cwccwc.....",
      ".....cwccwc.....",
      ".....cwccwc.....",
    ],
    side: [
      ".......www......",
      ".....wcwcwcw....",
      ".....wcwcwcw....",
      "..........wc....",
      "..........wc....",
      "..........wc....",
    ],
  },
};

/** A helmet, and the mark of git on the chest. */
const GIT: Costume = {
  hair: 0,
  head: {
    front: [
      "....oooooooo....",
      "...orrllrrrro...",
      "..orrllrrrrrro..",
      "..orlrrrrrrrro..",
      "..orrrrrrrrrro..",
      "..orooooooooro..",
      "..or........ro..",
      "..or........ro..",
      "..oR........Ro..",
      "...oo......oo...",
    ],
    back: [
      "....oooooooo....",
      "...orrllrrrro...",
      "..orrllrrrrrro..",
      "..orrrrrrrrrro..",
      "..orrrrrrrrrro..",
      "..orrwwwwwwrro..",
      "..orrrrrrrrrro..",
      "..orRrrrrrrRro..",
      "..oRRRRRRRRRRo..",
      "...oooooooooo...",
    ],
    side: [
      "    ooooooo     ",
      "   orrllrrro    ",
      "  orrllrrrrro   ",
      "  orrrrrrrrrro  ",
      "  orrrrrrrrrro  ",
      "  orrrrroooooo  ",
      "..orrrrro.......",
      "..orrrrRo.......",
      "..oRRRRRo.......",
      "...ooooo........",
    ],
  },
  clothes: {
    front: [".......gg.......", "......gggg......", ".....ggwwgg.....", "......gggg......", ".......gg......."],
    back: NONE,
    side: ["", "..........g.....", ".........ggg....", "..........g....."],
  },
};

/** A peaked cap, brass buttons and a white belt. */
const GUARD: Costume = {
  hair: 0,
  head: {
    front: [
      "....oooooooo....",
      "..oorrrrrrrroo..",
      ".orrrrrggrrrrro.",
      ".oRrrrgwwgrrrRo.",
      "..ooggggggggoo..",
      "...oRRRRRRRRo...",
      "...oooooooooo...",
    ],
    back: [
      "....oooooooo....",
      "..oorrrrrrrroo..",
      ".orrrrrrrrrrrro.",
      ".oRrrrrrrrrrrRo.",
      "..ooggggggggoo..",
      "...oRRRRRRRRo...",
    ],
    side: [
      "   oooooooo     ",
      "  orrrrrrrroo   ",
      " orrrrrrrrgggo  ",
      "  oRrrrrrrrgo   ",
      "   oggggggggo   ",
      "   ohhhRRRRRRoo ",
      "...ohhHoooooooo.",
    ],
  },
  clothes: {
    front: [
      "......w..w......",
      "...gg.cggc.gg...",
      ".....c....g.....",
      ".......gg.......",
      "................",
      ".....wwggww.....",
    ],
    back: ["................", "...gg......gg...", "", "", "", ".....wwwwww....."],
    side: [".........w......", "......gg..g.....", "", "..........g.....", "", ".....w...www...."],
  },
};

export const COSTUMES = {
  boy: BOY,
  supervisor: SUPERVISOR,
  librarian: LIBRARIAN,
  courier: COURIER,
  pizza: PIZZA,
  git: GIT,
  guard: GUARD,
} as const;
