// Of a look's theme, what the person answers takes the colours that were read and can be told from each other.
import { contrast, THEME_DEFAULTS, type ThemeColour, themeColours, themeProblems } from "../../shared/looks/theme";

export type Colours = Record<ThemeColour, string>;

/** What is written in these stands on the panel; they are those of tokens.css. */
const WORDS = { ask: "#ff9d5c", think: "#6ad0e0", "ok-text": "#86d69b", "danger-text": "#f58a92", violet: "#b6a3ff" };

/** The theme of a stylesheet; the window's own where it can't be read. */
export const coloursOf = (css: string): Colours =>
  themeProblems(css).length ? THEME_DEFAULTS : { ...THEME_DEFAULTS, ...themeColours(css) };

/** The rest of the window's colours to go with a theme, as declarations; none for the window's own. */
export function declare(colours: Colours): string {
  if (Object.entries(THEME_DEFAULTS).every(([name, colour]) => colours[name as ThemeColour] === colour)) return "";
  const { text, muted, panel, bg } = colours;
  // The theme's check reads no text on this ground.
  const raised = contrast(text, colours["panel-2"]) >= 4.5 ? colours["panel-2"] : panel;
  const towardsText = (share: number) => `color-mix(in srgb, ${raised}, ${text} ${share}%)`;
  const words = Object.entries(WORDS).map(([name, colour]) => [name, contrast(colour, panel) >= 4.5 ? colour : text]);
  const all = {
    ...colours,
    ...{ "panel-2": raised, "panel-3": bg, well: bg, quiet: muted },
    ...{ "panel-hover": towardsText(7), selected: towardsText(11), line: towardsText(14) },
    ...Object.fromEntries(words),
  };
  return Object.entries(all)
    .map(([name, colour]) => `--${name}: ${colour};`)
    .join(" ");
}
