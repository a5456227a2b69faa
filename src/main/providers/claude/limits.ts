// How much is left of a login's allowances, as the program itself prints it.
import type { LimitWindow } from "../../../shared/limitWindows";
import { DAY } from "../../../shared/times";
import type { RunProgram } from "../provider";

const ARGS = [
  ...["-p", "/usage", "--no-session-persistence"],
  // No server is started for it.
  ...["--strict-mcp-config", "--mcp-config", '{"mcpServers":{}}'],
  // The person's hooks for a session are for their own.
  ...["--settings", '{"disableAllHooks":true}'],
];

const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
/** "Current week (Opus): 12% used · resets Oct 6 at 1:20am (Asia/Calcutta)" */
const LINE =
  /^Current (session|week)(?: \(([^)]*)\))?:\s*(\d+(?:\.\d+)?)% used(?:\s*·\s*resets\s+(.+?)(?:\s+\(([^)]+)\))?)?\s*$/;

export const readLimits = async (run: RunProgram): Promise<LimitWindow[]> => parseClaudeUsage(await run(ARGS));

export function parseClaudeUsage(output: string, now = Date.now()): LimitWindow[] {
  return output.split("\n").flatMap((line): LimitWindow[] => {
    const [found, period, name, used, reset = "", zone] = line.trim().match(LINE) ?? [];
    if (!found) return [];
    const forModel = period === "week" && name && name !== "all models";
    return [
      {
        provider: "claude",
        group: forModel ? `Claude Code (${name})` : "Claude Code",
        kind: period === "session" ? "five_hour" : "weekly",
        remainingPct: Math.max(0, 100 - Number(used)),
        resetsAt: new Date(parseReset(reset, zone, now) ?? now).toISOString(),
      },
    ];
  });
}

/**
 * "Oct 6 at 1:20am", "Dec 31, 9:22am" or "Jan 4, 2027, 1:22am" in a time zone, the system's without one. Where no year is
 * told, it is the next such moment.
 */
export function parseReset(text: string, zone: string | undefined, now: number): number | null {
  const parts = text
    .trim()
    .match(/^([a-z]{3})[a-z]*\s+(\d{1,2})(?:,?\s+(\d{4}))?(?:,|\s+at)\s+(\d{1,2})(?::(\d{2}))?\s*([ap])m$/i);
  if (!parts) return null;
  const [, name, day, givenYear, hour, minutes = 0, half] = parts;
  const month = MONTHS.indexOf(name!.toLowerCase());
  if (month < 0) return null;
  const hours = (Number(hour) % 12) + (half!.toLowerCase() === "p" ? 12 : 0);
  const inYear = (year: number) => {
    const wall = Date.UTC(year, month, Number(day), hours, Number(minutes));
    return wall - offsetMs(zone, wall - offsetMs(zone, wall));
  };
  if (givenYear) return inYear(Number(givenYear));
  // Where it is still New Year's Eve, tonight belongs to the year before that of UTC.
  const year = new Date(now).getUTCFullYear();
  const soon = (at: number) => at >= now - DAY;
  return [year - 1, year].map(inYear).find(soon) ?? inYear(year + 1);
}

/** How far the clocks of a time zone are ahead of UTC at that moment; 0 for one that isn't known. */
function offsetMs(zone: string | undefined, at: number): number {
  const names = ["year", "month", "day", "hour", "minute", "second"] as const;
  const shown = Object.fromEntries(names.map((name) => [name, "numeric"]));
  try {
    const parts = new Intl.DateTimeFormat("en", { ...shown, hourCycle: "h23", timeZone: zone }).formatToParts(at);
    const [year, month, ...rest] = names.map((name) => Number(parts.find(({ type }) => type === name)!.value));
    return Date.UTC(year!, month! - 1, ...rest) - Math.floor(at / 1000) * 1000;
  } catch {
    return 0;
  }
}
