// What a role wears, laid over the figure: an intern's cap, a boss's crown, a senior's hood, and their tops.

export const CAP = {
  front: [
    "................",
    "................",
    "....oooooooo....",
    "...oAAalAAAAo...",
    "..oAAAllAAAAAo..",
    "..oooooooooooo..",
  ],
  back: [
    "................",
    "................",
    "....oooooooo....",
    "...oAAaaAAAAo...",
    "...oAAAAAAAAo...",
    "...oAAooooAAo...",
  ],
  side: [
    "................",
    "................",
    "....ooooooo.....",
    "...oAAaaAAAo....",
    "...oAAAAAAAooo..",
    "...oooooooAAAo..",
  ],
};

export const CROWN = [".....g.gg.g.....", "....oggggggo....", "....oooooooo...."];

export const CROWN_SIDE = [".....g.g.g......", "....ogggggo.....", "....oooooooo...."];

export const HOOD = {
  front: ["...oc......co...", "...occ....cco..."],
  back: ["...oCccccccCo...", "...occccccCco..."],
  side: ["...occ..........", "...occco........"],
};

export const SENIOR_OUTFIT = {
  front: ["......a..a......", "......a..a......", "", "", "......CCCC......"],
  back: [".....cCCCCc.....", ".....CccccC....."],
  side: [".........a......", ".........a......"],
};

export const BOSS_OUTFIT = {
  front: ["......waaw......", "......waaw......", ".......aa.......", ".......aa.......", ".......aa......."],
  back: [".....wwwwww.....", "", "", ".......CC.......", ".......CC......."],
  side: ["........wa......", ".........a......", "..........a....."],
};

export const INTERN_OUTFIT = {
  front: [".....aa..aa.....", "......aaaa......", "......llll......", "......llll......"],
  back: [".....a....a....."],
  side: ["........a.......", ".........a......", ".........ll.....", ".........ll....."],
};
