// How allowances, their resets and large counts read.
import type { LimitReading } from "../../shared/events";

export interface LimitView {
  /** Share used, 0 to 100; null without a reading. */
  pct: number | null;
  level: "ok" | "warn" | "hot";
  /** Until when: "2h 5m", "now", "reset" once the time has passed, empty without a reading. */
  reset: string;
}

const MINUTE = 60_000;

export function untilReset(at: number, now: number): string {
  if (at <= now) return "now";
  const minutes = Math.floor((at - now) / MINUTE);
  if (minutes < 1) return "<1m";
  if (minutes < 60) return `${minutes}m`;
  const hours = Math.floor(minutes / 60);
  if (hours < 48) return `${hours}h ${minutes % 60}m`;
  return `${Math.floor(hours / 24)}d ${hours % 24}h`;
}

export function limitView(reading: LimitReading | null | undefined, now: number): LimitView {
  if (!reading) return { pct: null, level: "ok", reset: "" };
  if (reading.resetsAt <= now) return { pct: 0, level: "ok", reset: "reset" };
  const level = reading.pct >= 90 ? "hot" : reading.pct >= 70 ? "warn" : "ok";
  return { pct: reading.pct, level, reset: untilReset(reading.resetsAt, now) };
}

/** The share that is left, in whole percent: what every view of an allowance tells. */
export const shareLeft = (used: number): number => Math.round(100 - Math.min(100, Math.max(0, used)));

export function shortCount(count: number): string {
  const short = (value: number) => value.toFixed(1).replace(/\.0$/, "");
  if (count < 1000) return String(Math.round(count));
  if (count < 10_000) return `${short(count / 1000)}k`;
  if (count < 999_500) return `${Math.round(count / 1000)}k`;
  return `${short(count / 1_000_000)}M`;
}
