// The undressed figure, 16 wide: head rows 0 to 11, torso 12 to 18, legs 19 to 23. Letters: see paletteFor.
import { sheet } from "./sheet";

/** Head and torso from the front, which is what is seen from behind too, and from the side. */
export const BODY = sheet(
  "................|................",
  "................|................",
  ".....oooooo.....|.....oooooo.....",
  "....osssssso....|....osssssso....",
  "...osssssssso...|...ossssssso....",
  "...osssssssso...|...ossssssso....",
  "...osssssssso...|...ossssssso....",
  "...osesssseso...|...osssseiso....",
  "...osesssseso...|...osssseisso...",
  "...obssssssbo...|...osssssbso....",
  "....osssssSo....|....osssSSo.....",
  ".....oSSSSo.....|.....oSSSo......",
  "....oocccco.....|....occcccco....",
  "...occcccccco...|....occccccco...",
  "..occccccccCco..|....occccccCo...",
  "..ocoCccccCoco..|....oCoccoCCo...",
  "..ocoCccccCoCo..|....oCoccoCCo...",
  "..osoCccccCoso..|....oCossoCCo...",
  "...ooppppppoo...|....opooooppo...",
);

/**
 * Five rows for each pose; `undressed` puts them below the 19 torso rows, which makes the 24 rows
 * of a figure. A pose with a row more or less would change the figure's height. `back` holds `sit`
 * alone, because from behind the other poses take the legs of `front`, and just this one is looked
 * up here. Its four empty rows leave the lower legs transparent. In `front`, `walk2` is `walk1`
 * mirrored, so a change to one needs the same change in the other. From the side `walk2` equals
 * `stand`: the legs pass each other there, and the stride shows in `walk1`.
 */
export const LEGS = {
  front: {
    stand: ["....oppppppo....", "....oppooppo....", "....oppooppo....", "...okkkookkko...", "...oooo..oooo..."],
    walk1: ["....oppppppo....", "....oppooppo....", "...okkkooppo....", "...oooookkkko...", "........ooooo..."],
    walk2: ["....oppppppo....", "....oppooppo....", "....oppookkko...", "...okkkkooooo...", "...ooooo........"],
    sit: ["...oppppppppo...", "...oppPooPppo...", "...okkkookkko...", "...oooo..oooo...", "................"],
  },
  side: {
    stand: ["....opppppo.....", "....opppppo.....", "....opppppo.....", "....okkkkkko....", "....oooooooo...."],
    walk1: ["....opppppo.....", "...oppopppo.....", "..oppo.oppoo....", "..okkko.okkko...", "..oooo..ooooo..."],
    walk2: ["....opppppo.....", "....opppppo.....", "....opppppo.....", "....okkkkkko....", "....oooooooo...."],
    sit: ["....oppppppppo..", "....oooooopppo..", ".........oppo...", ".........okkko..", ".........ooooo.."],
  },
  back: {
    sit: ["....oppppppo....", "................", "................", "................", "................"],
  },
};

/** Five styles for each view: short, long, a knot, spiky, a fringe swept to one side. */
export const HAIR = {
  front: sheet(
    "................|................|......oooo......|....o..oo..o....|................",
    ".....oooooo.....|.....oooooo.....|.....ohjhHo.....|...ohoohhoohoo..|.....ooooooo....",
    "....ohhjjhho....|...oohhjjhhoo...|....oohhHHoo....|...ohhhjhhhhho..|....ohhhjjhho...",
    "...ohhjhhhhho...|..ohhhjhhhhhho..|...ohhjjhhhho...|..oohhjhhhhhhoo.|...ohhhjhhhhho..",
    "...ohhhhhhhho...|..ohhjhhhhhhho..|...ohjhhhhhho...|..ohhhhhhhhhho..|...ohhjhhhhhho..",
    "...ohhhHhhHho...|..ohhhhHHhhhho..|...ohhHHHHhho...|..oohhhhhhhhoo..|...ohhhhhhhhHo..",
    "...ohHssssHho...|..ohhHssssHhho..|...oHssssssHo...|...ohHhssHhHo...|...ohhhhHHssHo..",
    "................|..oh........ho..|................|................|...ohHH.........",
    "................|..oh........ho..|................|................|................",
    "................|..oh........ho..|................|................|................",
    "................|..ohh......hho..|................|................|................",
    "................|..ohho....ohho..|................|................|................",
    "................|..ohHho..ohHho..|................|................|................",
    "................|...ooo....ooo...|................|................|................",
  ),
  back: sheet(
    "................|................|......oooo......|....o..oo..o....|................",
    ".....oooooo.....|.....oooooo.....|.....ohjhHo.....|...ohoohhoohoo..|....ooooooo.....",
    "....ohhjjhho....|...oohhjjhhoo...|....oohhHHoo....|...ohhhjhhhhho..|...ohhjjhhho....",
    "...ohhjhhhhho...|..ohhhjhhhhhho..|...ohhHHHHhho...|..oohhjhhhhhhoo.|..ohhjhhhhhho...",
    "...ohhhhhhhho...|..ohhjhhhhhhho..|...ohjhhhhhho...|..ohhhhhhhhhho..|..ohhhhhhhhho...",
    "...ohhhhhhhho...|..ohhhhhhhhhho..|...ohhhhhhhho...|..oohhhhhhhhoo..|..ohhhhhhhhho...",
    "...ohhhhhhhho...|..ohhhhhhhhhho..|...ohhhhhhhho...|..ohhhhhhhhhho..|...ohhhhhhhho...",
    "...ohhhhhhhho...|..ohhhhhhhhhho..|...ohhhhhhhho...|..oohhhhhhhhoo..|...ohhhhhhhho...",
    "...ohHhhhhHho...|..ohhhhhhhhhho..|...ohhhhhhhho...|...ohHhhHhhHo...|...ohhHhhHhho...",
    "...oHHHHHHHHo...|..ohHhhhhhhHho..|....oHHHHHHo....|...oHoHHoHHoo...|...oHHHHHHHHo...",
    "....osSSSSso....|..ohHhhhhhhHho..|....osSSSSso....|....osSSSSso....|....osSSSSso....",
    "................|..ohHhhHHhhHho..|................|................|................",
    "................|..ohHHhHHhHHho..|................|................|................",
    "................|...oooooooooo...|................|................|................",
  ),
  side: sheet(
    "................|................|....oooo........|...o..o..o......|................",
    ".....oooooo.....|.....oooooo.....|...ohjhHo.......|...hoohoohoo....|.....oooooo.....",
    "....ohhjjhho....|...oohhjjhho....|...ohhHHoooo....|..oohhhjhhhho...|....ohhjjhhoo...",
    "...ohhjhhhhho...|..ohhhjhhhhho...|...oohhjjhhho...|..ohhhjhhhhhho..|...ohhjhhhhhho..",
    "...ohhhhhhhho...|..ohhjhhhhhho...|...ohhjhhhhho...|.oohhhhhhhhho...|...ohhhhhhhhho..",
    "...ohhhhhhHo....|..ohhhhhhhHo....|...ohhhhhhHo....|..ohhhhhhHHo....|...ohhhhhhhhHo..",
    "...ohhhHHsso....|..ohhhhHHsso....|...ohhHHsSso....|..oohhhHHsso....|...ohhhhHHHHo...",
    "...ohhH.........|..ohhhH.........|...ohhH.........|..ohhhH.........|...ohhH.........",
    "...ohH..........|..ohhhH.........|...oHH..........|...ohhH.........|...ohH..........",
    "...oHH..........|..ohhhHH........|................|...oHo..........|...oHH..........",
    "................|..ohhhHo........|................|................|................",
    "................|..ohhhHo........|................|................|................",
    "................|..ohHHo.........|................|................|................",
    "................|...ooo..........|................|................|................",
  ),
};
