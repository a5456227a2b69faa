/*
 * Holds the birds as rows of letters, each letter a colour in `BIRD_COLORS`. The flight frames
 * stand side by side, split at the bars, and the pigeon picks them by index 0 or 1.
 */
import type { Colors } from "../../pixel/palette";
import { sheet } from "../../pixel/sheet";
import type { PixelRows } from "../../pixel/sprites";

export const BIRD_COLORS: Colors = {
  o: 0x1a1522,
  g: 0x9aa0b4,
  G: 0x6a7088,
  w: 0xe4e6f0,
  b: 0xe8a838,
  e: 0xe8602a,
  v: 0x5aa88a,
  p: 0xe88a8a,
};

/** Both beats of its wings, flying to the right. */
export const FLYING: readonly PixelRows[] = sheet(
  "...ooo.......|.............",
  "...ogGoo.....|.............",
  "....ogGGo.oo.|..........oo.",
  "....oggGooggo|....oooooggo.",
  ".ooo.oggggveb|.oooggggggveb",
  "oGGgoogggvvoo|oGGggGGGgvvoo",
  ".ooggggggwwo.|.oogGGGGgwwo.",
  "...ooggwwoo..|...oGGGGwoo..",
  ".....ooooo...|....oGGGo....",
  ".............|.....ooo.....",
);

/**
 * Drawn from row 10 of a pane, its seven rows end at 16, right above the sill.
 */
export const LEDGE_BIRD: PixelRows = [
  "....oo..",
  "...ogeo.",
  "...ovvbb",
  ".ooggggo",
  "oGGgggwo",
  ".ooGgwo.",
  "...p.p..",
];
