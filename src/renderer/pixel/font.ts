import type { PixelRows } from "./sprites";

// Five rows a glyph, three columns; m, n and w take five. Capitals are folded to lower case before the look-up.
const ROWS: Record<string, string> = {
  a: ".#. #.# ### #.# #.#",
  b: "##. #.# ##. #.# ##.",
  c: ".## #.. #.. #.. .##",
  d: "##. #.# #.# #.# ##.",
  e: "### #.. ##. #.. ###",
  f: "### #.. ##. #.. #..",
  g: ".## #.. #.# #.# .##",
  h: "#.# #.# ### #.# #.#",
  i: "### .#. .#. .#. ###",
  j: "..# ..# ..# #.# .#.",
  k: "#.# #.# ##. #.# #.#",
  l: "#.. #.. #.. #.. ###",
  m: "#...# ##.## #.#.# #...# #...#",
  n: "#...# ##..# #.#.# #..## #...#",
  o: "### #.# #.# #.# ###",
  p: "### #.# ### #.. #..",
  q: "### #.# #.# ### ..#",
  r: "##. #.# ##. #.# #.#",
  s: ".## #.. .#. ..# ##.",
  t: "### .#. .#. .#. .#.",
  u: "#.# #.# #.# #.# ###",
  v: "#.# #.# #.# #.# .#.",
  w: "#...# #...# #.#.# ##.## #...#",
  x: "#.# #.# .#. #.# #.#",
  y: "#.# #.# .#. .#. .#.",
  z: "### ..# .#. #.. ###",
  "0": ".#. #.# #.# #.# .#.",
  "1": ".#. ##. .#. .#. ###",
  "2": "##. ..# .#. #.. ###",
  "3": "##. ..# .#. ..# ##.",
  "4": "#.# #.# ### ..# ..#",
  "5": "### #.. ##. ..# ##.",
  "6": ".## #.. ### #.# ###",
  "7": "### ..# .#. .#. .#.",
  "8": "### #.# ### #.# ###",
  "9": "### #.# ### ..# ##.",
  "-": "... ... ### ... ...",
  "+": "... .#. ### .#. ...",
  "%": "#.# ..# .#. #.. #.#",
  "?": "##. ..# .#. ... .#.",
  "!": ".#. .#. .#. ... .#.",
  _: "... ... ... ... ###",
  ".": "... ... ... ... .#.",
  ":": "... .#. ... .#. ...",
  ",": "... ... ... .#. #..",
  "·": "... ... .#. ... ...",
  "/": "..# ..# .#. #.. #..",
  " ": "... ... ... ... ...",
};

export const GLYPHS: ReadonlyMap<string, PixelRows> = new Map(
  Object.entries(ROWS).map(([char, rows]) => [char, rows.split(" ")]),
);

/** A text as a picture five rows high: letters lose their accents, and what the font doesn't have is left blank. */
export function textPixels(text: string): string[] {
  const plain = text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();
  const glyphs = [...plain].map((char) => GLYPHS.get(char) ?? GLYPHS.get(" ")!);
  return [0, 1, 2, 3, 4].map((row) => glyphs.map((glyph) => glyph[row]).join("."));
}

export function textWidth(text: string): number {
  return textPixels(text)[0]!.length;
}
