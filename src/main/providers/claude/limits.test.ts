/*
 * Pins how printed usage lines become limit windows and how a reset text in some time zone becomes
 * a UTC moment; the current time is handed in, so no result depends on the day of the run.
 */
import { expect, test } from "vitest";
import { parseClaudeUsage, parseReset } from "./limits";

/**
 * Months count from 0 here, so 9 is October.
 */
const now = Date.UTC(2026, 9, 5, 18, 0);

test("the windows that the program prints", () => {
  const output = [
    "You are currently using your subscription to power your Claude Code usage",
    "Current session: 29% used · resets Oct 6, 1:20am (Asia/Calcutta)",
    "  Current week (all models): 50% used  ",
    "Current week (Opus): 120.5% used · resets soon (Mars/North)",
    "Current mood: 3% used",
  ].join("\n");
  const own = { provider: "claude", group: "Claude Code" };
  // Stands in for the reset where none is printed or, like "soon", it can't be parsed.
  const read = new Date(now).toISOString();
  // 1:20am in Calcutta, 5:30 ahead, is 19:50 UTC the day before; 120.5% used leaves 0, not -20.5.
  expect(parseClaudeUsage(output, now)).toEqual([
    { ...own, kind: "five_hour", remainingPct: 71, resetsAt: "2026-10-05T19:50:00.000Z" },
    { ...own, kind: "weekly", remainingPct: 50, resetsAt: read },
    { ...own, group: "Claude Code (Opus)", kind: "weekly", remainingPct: 0, resetsAt: read },
  ]);
  expect(parseClaudeUsage("Estimated cost: $0.0000", now)).toEqual([]);
});

// Without a year, the first candidate no more than a day before the reading wins: on Dec 31, 2026,
// "Jan 2" skips 2026 for 2027.
test.each([
  ["Jan 2 at 9am", "UTC", "2026-12-31T12:00Z", "2027-01-02T09:00Z"],
  // It passed a few hours ago.
  ["October 5 at 3PM", "UTC", "2026-10-05T18:00Z", "2026-10-05T15:00Z"],
  // In New York it is still New Year's Eve.
  ["Dec 31 at 11pm", "America/New_York", "2027-01-01T01:00Z", "2027-01-01T04:00Z"],
  // In Auckland the new year has begun.
  ["Jan 1 at 4am", "Pacific/Auckland", "2026-12-31T12:00Z", "2026-12-31T15:00Z"],
  // The clocks change between the reading and the reset.
  ["Mar 29 at 3:30am", "Europe/Berlin", "2026-03-28T23:00Z", "2026-03-29T01:30Z"],
  ["Oct 6 at 12:05am", "Not/AZone", "2026-10-05T18:00Z", "2026-10-06T00:05Z"],
  ["Dec 31, 9:22am", "UTC", "2026-12-31T05:00Z", "2026-12-31T09:22Z"],
  ["Jan 4, 2027, 1:22am", "UTC", "2026-12-31T05:00Z", "2027-01-04T01:22Z"],
  ["Oct 6 at 12pm", "UTC", "2026-10-05T18:00Z", "2026-10-06T12:00Z"],
])("%s in %s, read at %s", (text, zone, at, expected) => {
  expect(parseReset(text, zone, Date.parse(at))).toBe(Date.parse(expected));
});
