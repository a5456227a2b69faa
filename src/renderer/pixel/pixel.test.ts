/*
 * Pins down what the pixel pictures promise to the code that draws them: the hash behind an
 * agent's look, sizes, a colour for each letter used, and how layers and glyphs are put together.
 * Figures are built with `characterPixels` and checked against `paletteFor` of the same key and
 * role, since the two have to agree on their letters.
 */
import { describe, expect, test } from "vitest";
import { ICONS } from "./activityIcons";
import { GLYPHS, textPixels, textWidth } from "./font";
import { paletteFor } from "./palette";
import { characterPixels, hash, type Pose, type Role, stamp, type View } from "./sprites";

const VIEWS: View[] = ["front", "back", "side"];
const POSES: Pose[] = ["stand", "walk1", "walk2", "sit"];
const ROLES: Role[] = ["senior", "boss", "intern"];

describe("figures", () => {
  test("a key's look never changes between versions", () => {
    expect(hash("abc")).toBe(0x1a47e90b);
    // No character, no round of the loop: the start value comes back as it is.
    expect(hash("")).toBe(2166136261);
    expect(hash("abc") % 5).toBe(1);
  });

  test("every figure is 16 by 24 and every pixel of it has a colour", () => {
    const keys = ["", "abc", "a", "b", "c", "d", "e", "f", "g", "h"];
    // The hash modulo 5 picks the hair style, so these ten keys have to reach all five, or a
    // broken style could go unnoticed.
    expect(new Set(keys.map((key) => hash(key) % 5)).size).toBe(5);
    for (const key of keys)
      for (const role of ROLES)
        for (const view of VIEWS)
          for (const pose of POSES) {
            const rows = characterPixels(key, role, view, pose);
            const colors = paletteFor(key, role);
            expect(rows.map((row) => row.length)).toEqual(Array(24).fill(16));
            const unknown = [...new Set(rows.join(""))].filter((char) => char !== "." && colors[char] === undefined);
            expect(unknown, `${role} ${view} ${pose}`).toEqual([]);
          }
  });

  test("nobody has eyes in the back of the head", () => {
    const head = characterPixels("abc", "senior", "back", "stand").slice(0, 12).join("");
    expect(head).not.toContain("e");
  });

  test("a layer keeps the picture's size and what it leaves open", () => {
    // Row 0 lies above the layer and row 1 meets an empty layer row, so both stay. In row 2 the
    // dot lets `c` through, and `zz` is cut off at the width of the picture. `q` would land on row
    // 3, which isn't there.
    expect(stamp(["aaa", "bbb", "ccc"], ["", "x.yzz", "q"], 1)).toEqual(["aaa", "bbb", "xcy"]);
  });
});

describe("the pixel font", () => {
  test.each([
    ["ab", 7],
    ["mw", 11],
    ["now hiring", 45],
    ["choose a floor", 55],
    ["a:b", 11],
    ["", 0],
  ])("%j is %i wide", (text, width) => {
    // Glyph widths plus one column between neighbours: "mw" is 5 + 1 + 5 = 11.
    expect(textWidth(text)).toBe(width);
  });

  test("every glyph has five rows of one width, capitals look like small letters", () => {
    for (const [char, rows] of GLYPHS)
      expect([char, rows.map((row) => row.length)]).toEqual([char, Array(5).fill("mnw".includes(char) ? 5 : 3)]);
    expect(textPixels("Cat")).toEqual(textPixels("cat"));
    expect(textPixels("Ünïcode")).toEqual(textPixels("unicode"));
  });
});

test("every activity has an icon of 7 by 5, and only idle an empty one", () => {
  for (const [word, rows] of Object.entries(ICONS)) {
    expect([word, rows.map((row) => row.length)]).toEqual([word, Array(5).fill(7)]);
    expect([word, rows.join("").includes("#")]).toEqual([word, word !== "idle"]);
  }
});
