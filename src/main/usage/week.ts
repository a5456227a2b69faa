// One week of the agents' work, for who looks back at it.
import { midnight, weekStartOf } from "../../shared/times";
import { addFigures, type Figures, noFigures, type Spender, type WeekReport } from "../../shared/usage/reports";
import type { Books, Stretch, Who } from "./books";
import { sumOf } from "./reports";

const hours = Array.from({ length: 24 }, (_, hour) => hour);
/**
 * Each day is asked for by its own midnight instead of adding 24 hours, since a day on which the
 * clocks change is shorter or longer.
 */
const daysOf = (start: number) => Array.from({ length: 7 }, (_, n) => midnight(start, n));

/**
 * Figures are added up per Spender object, not per name: pick has to give the same object for the
 * same spender on all days, or it gets several rows. Entries without a spender are left out.
 */
function spendersOf(books: Books, days: number[], pick: (who: Who) => Spender | undefined): (Spender & Figures)[] {
  const found = new Map<Spender, Figures>();
  for (const day of days) {
    for (const [who, figures] of books.day(day)?.by ?? []) {
      const spender = pick(who);
      if (spender) found.set(spender, addFigures(found.get(spender) ?? noFigures(), figures));
    }
  }
  return [...found].map(([spender, figures]) => ({ ...spender, ...figures }));
}

const byWork = (a: Figures, b: Figures) => b.workMs - a.workMs || b.usd - a.usd;
const byCost = (a: Figures, b: Figures) => b.usd - a.usd || b.requests - a.requests;

/** The week that holds that moment, or the nearest one that has something to tell. */
export function weekReport(books: Books, at: number, now: number): WeekReport {
  const running = weekStartOf(now);
  const first = Math.min(running, weekStartOf(books.since() ?? now));
  // A moment before the first record gives the first week, one in the future the running week.
  const start = Math.min(running, Math.max(first, weekStartOf(at)));
  const days = daysOf(start);
  const before = daysOf(midnight(start, -7));
  // It is -1 unless the running week is shown. With today = 2 at 15:20, the total to compare with
  // takes the first three days of the week before and hands sumOf the hour 15.
  const today = days.indexOf(midnight(now));
  // Of two equally long stretches the earlier day's stays, and one of 0 ms doesn't count.
  const longest = days.reduce<Stretch | undefined>((most, day) => {
    const own = books.day(day)?.longest;
    return own && own.ms > (most?.ms ?? 0) ? own : most;
  }, undefined);
  return {
    start,
    end: midnight(start, 7),
    earlier: start > first ? midnight(start, -7) : null,
    later: start < running ? midnight(start, 7) : null,
    total: sumOf(books, days),
    before: today < 0 ? sumOf(books, before) : sumOf(books, before.slice(0, today + 1), new Date(now).getHours()),
    days: days.map((day) => ({ day, ...(books.day(day)?.total ?? noFigures()) })),
    workByHour: days.map((day) => hours.map((hour) => books.day(day)?.hours[hour]?.workMs ?? 0)),
    agents: spendersOf(books, days, ({ agent }) => agent).sort(byWork),
    projects: spendersOf(books, days, ({ project }) => project).sort(byWork),
    models: spendersOf(books, days, ({ model }) => model).sort(byCost),
    longest: longest ? { ...longest.agent, at: longest.at, ms: longest.ms } : null,
  };
}
