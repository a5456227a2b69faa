// The allowances of all logins as a flat list of windows, and what of them is shown together.
import type { AccountLimits, LimitReading } from "./events";

export interface LimitWindow {
  provider: string;
  /** What it counts for, as "Claude Code". */
  group: string;
  kind: "five_hour" | "weekly";
  /** In percent. */
  remainingPct: number;
  /** ISO 8601. */
  resetsAt: string;
  /** Empty or missing for the program's own login. */
  account?: string;
}

/** The tightest window of each kind. */
interface Tightest {
  five: LimitReading | null;
  week: LimitReading | null;
}

/** What is left for one agent program. */
interface Bank extends Tightest {
  provider: string;
  /** Each login by itself, if there are several. */
  logins: (Tightest & { id: string })[];
}

/** The share of it that is used up, in percent: nothing once its time is over. */
export const usedPct = ({ remainingPct, resetsAt }: LimitWindow, now: number): number =>
  Date.parse(resetsAt) <= now ? 0 : 100 - remainingPct;

/** Claude Code's reading of one login. */
export function claudeWindows({ fiveHour, sevenDay }: AccountLimits): LimitWindow[] {
  const window = (kind: LimitWindow["kind"], reading: LimitReading | null): LimitWindow[] => {
    if (!reading) return [];
    const resetsAt = new Date(reading.resetsAt).toISOString();
    return [{ provider: "claude", group: "Claude Code", kind, remainingPct: Math.max(0, 100 - reading.pct), resetsAt }];
  };
  return [...window("five_hour", fiveHour), ...window("weekly", sevenDay)];
}

function tightest(windows: readonly LimitWindow[], now: number): Tightest {
  const of = (kind: LimitWindow["kind"]): LimitReading | null => {
    const own = windows.filter((each) => each.kind === kind);
    const [most] = own.sort((a, b) => usedPct(b, now) - usedPct(a, now));
    return most ? { pct: usedPct(most, now), resetsAt: Date.parse(most.resetsAt) } : null;
  };
  return { five: of("five_hour"), week: of("weekly") };
}

/** What is left at the tightest place of all. */
export function pooled(windows: readonly LimitWindow[], now: number): AccountLimits {
  const { five, week } = tightest(windows, now);
  return { fiveHour: five, sevenDay: week };
}

export function banks(windows: readonly LimitWindow[], providers: readonly string[], now: number): Bank[] {
  return providers.map((provider) => {
    const own = windows.filter((window) => window.provider === provider);
    const ids = [...new Set(own.map(({ account = "" }) => account))];
    const login = (id: string) => ({
      id,
      ...tightest(
        own.filter(({ account = "" }) => account === id),
        now,
      ),
    });
    return { provider, ...tightest(own, now), logins: ids.length > 1 ? ids.map(login) : [] };
  });
}
