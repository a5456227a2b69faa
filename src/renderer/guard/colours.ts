// Of a look's theme, what the person answers takes the colours that were read and can be told from each other.
import {
  contrast,
  mixed,
  THEME_DEFAULTS,
  type ThemeColour,
  themeColours,
  themeProblems,
} from "../../shared/looks/theme";

export type Colours = Record<ThemeColour, string>;

/** What is written in these stands on the panel; they are those of tokens.css. */
const WORDS = { ask: "#ff9d5c", think: "#6ad0e0", "ok-text": "#86d69b", "danger-text": "#f58a92", violet: "#b6a3ff" };

/** The letters of the office, as the product's name is written in. */
const GOLD = "#f2c230";

/** The theme of a stylesheet; the window's own where it can't be read. */
export const coloursOf = (css: string): Colours =>
  themeProblems(css).length ? THEME_DEFAULTS : { ...THEME_DEFAULTS, ...themeColours(css) };

const isOwn = (colours: Colours): boolean =>
  Object.entries(THEME_DEFAULTS).every(([name, colour]) => colours[name as ThemeColour] === colour);

/** The colours of words that say how things stand: each a shade that can be read, as near to its own as that allows. */
function wordsFor({ text, panel, bg }: Colours): [name: string, colour: string][] {
  const reads = (colour: string) => contrast(colour, panel) >= 4.5 && contrast(colour, bg) >= 3;
  const end = contrast(panel, "#000") > contrast(panel, "#fff") ? "#000" : "#fff";
  return Object.entries(WORDS).map(([name, colour]) => {
    const shades = Array.from({ length: 16 }, (_, i) => mixed(colour, end, i / 20));
    return [name, shades.find(reads) ?? text];
  });
}

const written = (all: readonly (readonly [name: string, value: string])[]): string =>
  all.map(([name, value]) => `--${name}: ${value};`).join(" ");

/** What goes with a theme unless the look sets it, too. */
export function besides(colours: Colours): string {
  if (isOwn(colours)) return "";
  const gold = contrast(GOLD, colours.panel) >= 3 ? "100%" : "55%";
  return `:root { ${written([...wordsFor(colours), ["fixed-light", gold]])} }`;
}

/** The rest of the window's colours to go with a theme, as declarations; none for the window's own. */
export function declare(colours: Colours): string {
  if (isOwn(colours)) return "";
  const { text, muted, panel, bg } = colours;
  // The theme's check reads no text on this ground.
  const raised = contrast(text, colours["panel-2"]) >= 4.5 ? colours["panel-2"] : panel;
  const towardsText = (share: number) => `color-mix(in srgb, ${raised}, ${text} ${share}%)`;
  const all = {
    ...colours,
    ...{ "panel-2": raised, "panel-3": bg, well: bg, quiet: muted },
    ...{ "panel-hover": towardsText(7), selected: towardsText(11), line: towardsText(14) },
    ...Object.fromEntries(wordsFor(colours)),
  };
  return written(Object.entries(all));
}
