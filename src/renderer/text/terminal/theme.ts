// The terminal's colours and type, from the window's tokens.
import type { ITheme } from "@xterm/xterm";
import "@fontsource-variable/noto-sans-symbols";
import "@fontsource/noto-sans-symbols-2";

const NAMES = ["black", "red", "green", "yellow", "blue", "magenta", "cyan", "white"] as const;
const bright = (name: string) => `bright${name[0]!.toUpperCase()}${name.slice(1)}`;

// The symbols that agent programs draw with are in no common font.
const FAMILIES = ["JetBrains Mono Variable", "Noto Sans Symbols Variable", "Noto Sans Symbols 2"];
const SYMBOLS = "a⎿⏵";

export const FONT = `"${FAMILIES[0]}", Menlo, Consolas, "DejaVu Sans Mono", "${FAMILIES[1]}", "${FAMILIES[2]}", monospace`;
export const FONT_SIZE = 13;

/** The widget measures its cells once and draws each character once: by then the fonts have to be there. */
export const fontReady = () =>
  Promise.all(FAMILIES.map((name) => document.fonts.load(`${FONT_SIZE}px "${name}"`, SYMBOLS))).catch(() => []);

export function token(name: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}

export function terminalTheme(): ITheme {
  const colours = token("--ansi").split(/\s+/);
  return {
    background: token("--well"),
    foreground: token("--text"),
    cursor: token("--accent"),
    cursorAccent: token("--ink"),
    selectionBackground: "#f2c2305c",
    scrollbarSliderBackground: "#5d587455",
    scrollbarSliderHoverBackground: "#5d587499",
    scrollbarSliderActiveBackground: "#5d5874cc",
    overviewRulerBorder: "#00000000",
    ...Object.fromEntries([...NAMES, ...NAMES.map(bright)].map((name, i) => [name, colours[i]])),
  };
}
