// The colours that a look gives the window: whoever reads them must still be able to read the rest.

/** What the window's own stylesheet gives the colours that are checked. */
export const THEME_DEFAULTS = {
  bg: "#12101a",
  panel: "#1a1726",
  "panel-2": "#221e33",
  ink: "#08070c",
  text: "#e4e4ee",
  muted: "#a4a2b8",
  accent: "#f2c230",
};
export type ThemeColour = keyof typeof THEME_DEFAULTS;

const DECLARATION = new RegExp(
  `(?<![\\w-])--(${Object.keys(THEME_DEFAULTS).join("|")})\\s*:\\s*(#(?:[0-9a-f]{6}|[0-9a-f]{3}))\\s*(?=[;}])`,
  "gi",
);

/** Those of the checked colours that the stylesheet sets in a form that can be read; the last one counts. */
export function themeColours(css: string): Partial<Record<ThemeColour, string>> {
  const colours: Partial<Record<ThemeColour, string>> = {};
  for (const [, name, value] of css.matchAll(DECLARATION)) {
    // Names of variables are told apart by their case.
    if (name! in THEME_DEFAULTS) colours[name as ThemeColour] = value;
  }
  return colours;
}

/** What makes the window hard to read under these colours. */
export function themeProblems(css: string): string[] {
  const set = themeColours(css);
  if (Object.keys(set).length === 0) return [];
  const { bg, panel, "panel-2": raised, ink, text, muted, accent } = { ...THEME_DEFAULTS, ...set };
  const problems: string[] = [];

  const inkFits = luminance(ink) < Math.min(luminance(panel), luminance(raised));
  if (!inkFits) {
    problems.push(
      `--ink (${ink}) is the dark outline drawn around buttons and panels, so it must be darker than --panel and ` +
        "--panel-2: a light one turns every border white. Use a near-black for --ink; the main text colour is --text.",
    );
  }
  const grounds = { panel, bg };
  const readable = (name: string, role: string, colour: string, least: number) => {
    const [ground, value] = Object.entries(grounds).find(([, value]) => contrast(colour, value) < least) ?? [];
    if (!value) return;
    problems.push(
      `--${name} (${colour}), ${role}, cannot be read on --${ground} (${value}): contrast ` +
        `${contrast(colour, value).toFixed(1)}:1, at least ${least}:1 is needed.`,
    );
  };
  readable("text", "the main text", text, 4.5);
  readable("muted", "the quieter text", muted, 3);
  if (inkFits && contrast(accent, ink) < 3) {
    problems.push(
      `--accent (${accent}) is the colour of buttons whose text is --ink, and they cannot be read: contrast ` +
        `${contrast(accent, ink).toFixed(1)}:1, at least 3:1 is needed.`,
    );
  }
  return problems;
}

/** A colour's red, green and blue, 0 to 255. */
function partsOf(colour: string): number[] {
  const digits = colour.length === 4 ? colour.slice(1).replace(/./g, "$&$&") : colour.slice(1);
  return [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16));
}

/** A colour with a share of another, 0 to 1. */
export function mixed(one: string, other: string, share: number): string {
  const added = partsOf(other);
  const parts = partsOf(one).map((part, i) => Math.round(part + (added[i]! - part) * share));
  return `#${parts.map((part) => part.toString(16).padStart(2, "0")).join("")}`;
}

/** The relative luminance of WCAG 2. */
function luminance(colour: string): number {
  const [red, green, blue] = partsOf(colour).map((value) => {
    const part = value / 255;
    return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

export function contrast(one: string, other: string): number {
  const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (light! + 0.05) / (dark! + 0.05);
}
