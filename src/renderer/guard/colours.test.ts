/*
 * Takes stylesheets through `coloursOf` and `declare`, as a look's theme would go, and measures
 * the contrast of what comes out. Themes that can be used must leave each word legible on each
 * ground; the others must fall back to the window's own colours, for which nothing is declared.
 */
import { expect, test } from "vitest";
import { contrast } from "../../shared/looks/theme";
import { coloursOf, declare } from "./colours";

const WORDS = ["text", "quiet", "ask", "think", "ok-text", "danger-text", "violet"];
const GROUNDS = ["panel", "panel-2", "panel-3", "well", "bg"];

/** The pairs of words and grounds that can't be told from each other. */
function illegible(css: string): string[] {
  // Only plain hex values are picked up; the `color-mix` shades for hover, selection and lines
  // don't match.
  const all = Object.fromEntries(
    [...declare(coloursOf(css)).matchAll(/--([\w-]+): (#\w+);/g)].map(([, a, b]) => [a, b]),
  );
  // A word that wasn't declared is skipped. The floor here is 3, below the 4.5 that `wordsFor`
  // asks for on the panel, because it also has to hold for grounds made from `bg`, where 3 is
  // enough.
  return WORDS.flatMap((word) =>
    GROUNDS.filter((ground) => all[word] && contrast(all[word], all[ground]!) < 3).map((ground) => `${word}/${ground}`),
  );
}

// The second theme sets nothing but `panel-2`, so the rest comes from the defaults, and `declare`
// puts the panel in its place if the text has less than 4.5 on it.
test.each([
  ":root{--panel:#f4f0e6;--panel-2:#ffffff;--bg:#e9e4d8;--text:#2a2620;--muted:#5d564a;--accent:#b8651b;--ink:#0b0705}",
  ":root{--panel-2:#e4e4ee}",
  ":root{--bg:#000;--panel:#111;--text:#fff}",
])("what an agent asks can be read under %s", (css) => expect(illegible(css)).toEqual([]));

test("colours that nobody could read are the window's own", () => {
  // `declare` writes nothing only when each colour equals its default, so an empty result shows
  // that the theme was dropped as a whole.
  expect(declare(coloursOf(":root{--text:#1a1726}"))).toBe("");
  expect(declare(coloursOf(":root{--text:transparent}"))).toBe("");
});
