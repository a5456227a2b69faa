import type { Weather } from "./weather";

/** The light of the hour, inside and out. */
export type Phase = "dawn" | "day" | "dusk" | "night";

export interface Light {
  color: number;
  alpha: number;
}

export function phaseOf(hour: number): Phase {
  if (hour >= 5 && hour <= 7) return "dawn";
  if (hour >= 8 && hour <= 16) return "day";
  return hour >= 17 && hour <= 19 ? "dusk" : "night";
}

/** Laid over the office's floor. */
const TINTS: Record<Phase, Light> = {
  dawn: { color: 0xf0b070, alpha: 0.12 },
  day: { color: 0xffffff, alpha: 0 },
  dusk: { color: 0xff9a50, alpha: 0.16 },
  night: { color: 0x101840, alpha: 0.38 },
};

/** Added to the grounds, which are painted as a night scene. */
const ADDS: Record<Phase, Light | null> = {
  dawn: { color: 0x2a2030, alpha: 0.55 },
  day: { color: 0x243a2a, alpha: 0.9 },
  dusk: { color: 0x2c1a0e, alpha: 0.6 },
  night: null,
};

const LIGHTS: Record<Phase, number> = { dawn: 0.5, day: 0, dusk: 0.6, night: 1 };

export function tintFor(hour: number): Light {
  return TINTS[phaseOf(hour)];
}

export function lightStrength(hour: number): number {
  return LIGHTS[phaseOf(hour)];
}

/** Laid over the grounds. */
const GREY: Record<Weather, number> = { clear: 0, cloud: 0.12, rain: 0.26 };
const NIGHT: Light = { color: 0x10182e, alpha: 0.18 };

export function outsideLight(hour: number, weather: Weather) {
  const phase = phaseOf(hour);
  return {
    add: ADDS[phase],
    dim: phase === "night" ? NIGHT : { color: 0x6a7488, alpha: GREY[weather] },
    lamps: phase !== "day",
  };
}
