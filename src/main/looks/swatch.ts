import type { Swatch } from "../../shared/looks/state";

/** The system look's colours, and those of a look that sets none. */
export const SWATCH_DEFAULT: Swatch = { bg: "#12101a", panel: "#1a1726", accent: "#f2c230", paper: "#f6f6fa" };

const SET = /--(bg|panel|accent|paper)\s*:\s*([^;}]*)/g;
const COLOUR = /^(?:#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})|(?:rgb|hsl)a?\([\da-z .,%/+-]*\))$/i;

/** Four sample colours of a look, as its small picture shows them. */
export function swatchOf(css: string): Swatch {
  const swatch = { ...SWATCH_DEFAULT };
  for (const [, name, value] of css.matchAll(SET)) {
    const colour = value!.trim();
    if (COLOUR.test(colour)) swatch[name as keyof Swatch] = colour;
  }
  return swatch;
}
