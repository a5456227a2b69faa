import { daysBetween } from "../../shared/times";

interface DayGroup<T> {
  label: string;
  items: T[];
}

const SHORT: Intl.DateTimeFormatOptions = { month: "short", day: "numeric" };

function dayLabel(at: number, now: number, date: Intl.DateTimeFormatOptions): string {
  const back = daysBetween(at, now);
  // What lies ahead was written before the clock was set back.
  if (back <= 0) return "Today";
  if (back === 1) return "Yesterday";
  return new Date(at).toLocaleDateString(undefined, date);
}

/** Things under the days they belong to, in the order in which they come. */
export function groupByDay<T>(
  items: readonly T[],
  timeOf: (item: T) => number,
  now = Date.now(),
  date = SHORT,
): DayGroup<T>[] {
  const groups: DayGroup<T>[] = [];
  for (const item of items) {
    const label = dayLabel(timeOf(item), now, date);
    const last = groups.at(-1);
    if (last?.label === label) last.items.push(item);
    else groups.push({ label, items: [item] });
  }
  return groups;
}

const CLOCK: Intl.DateTimeFormatOptions = { hour: "2-digit", minute: "2-digit" };

export const clockLabel = (at: number): string => new Date(at).toLocaleTimeString(undefined, CLOCK);

/** A day and a time; `date` may add the year. */
export const momentLabel = (at: number, date?: Intl.DateTimeFormatOptions): string =>
  new Date(at).toLocaleString(undefined, { ...SHORT, ...date, ...CLOCK });

export const fullMoment = (at: number): string => momentLabel(at, { year: "numeric" });
