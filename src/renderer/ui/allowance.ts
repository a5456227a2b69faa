// How allowances read.
import type { LimitReading } from "../../shared/events";
import { untilReset } from "../../shared/times";

export interface LimitView {
  /** Share used, 0 to 100; null without a reading. */
  pct: number | null;
  level: "ok" | "warn" | "hot";
  /** Until when: "2h 5m", "now", "reset" once the time has passed, empty without a reading. */
  reset: string;
}

export function limitView(reading: LimitReading | null | undefined, now: number): LimitView {
  if (!reading) return { pct: null, level: "ok", reset: "" };
  if (reading.resetsAt <= now) return { pct: 0, level: "ok", reset: "reset" };
  const level = reading.pct >= 90 ? "hot" : reading.pct >= 70 ? "warn" : "ok";
  return { pct: reading.pct, level, reset: untilReset(reading.resetsAt, now) };
}

/** The share that is left, in whole percent: what every view of an allowance tells. */
export const shareLeft = (used: number): number => Math.round(100 - Math.min(100, Math.max(0, used)));
