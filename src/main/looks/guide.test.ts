/*
 * Compares the guide with the renderer's sources as plain text: nothing is rendered. The views are
 * joined into one string, so a name counts as present whichever view it stands in.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, it } from "vitest";
import { THEME_DEFAULTS } from "../../shared/looks/theme";
import { CHAT_MOD_GUIDE } from "./guide";
import { SWATCH_DEFAULT } from "./swatch";

const page = new URL("../../renderer/", import.meta.url);
const views = (readdirSync(page, { recursive: true }) as string[])
  .filter((file) => file.endsWith(".tsx") && !file.includes(".test."))
  .map((file) => readFileSync(new URL(file, page), "utf8"))
  .join("\n");

const tokens = readFileSync(new URL("ui/tokens.css", page), "utf8");

// Agents restyle the window by these names alone: with one that is gone they change nothing, and nobody is told.
it("names only elements, classes and variables that the page has", () => {
  // Takes the words up to the end of the line, so classes inside an expression count, too.
  const classes = new Set([...views.matchAll(/className=(.*)/g)].flatMap(([, value]) => value!.match(/[\w-]+/g) ?? []));
  const variables = new Set(tokens.match(/--[\w-]+(?=:)/g));
  const isThere = (name: string) => {
    if (name.startsWith("--")) return variables.has(name);
    // "nav.roster" gives nav and roster; ".msg" gives an empty element, which leaves its class to
    // decide.
    const [element, ...its] = name.split(".");
    return views.includes(`<${element}`) && its.every((one) => classes.has(one));
  };
  const named = [...CHAT_MOD_GUIDE.matchAll(/`([^`]+)`/g)].map(([, name]) => name!);
  // Without this, a pattern that found no names would pass the check below.
  expect(named.length).toBeGreaterThan(50);
  expect(named.filter((name) => !isThere(name))).toEqual([]);
});

it("judges a look by the colours that the window really has without it", () => {
  for (const [name, colour] of Object.entries({ ...THEME_DEFAULTS, ...SWATCH_DEFAULT })) {
    expect(tokens).toContain(`--${name}: ${colour};`);
  }
});
