import { weekStartOf } from "../../../shared/times";

// How a chart's axis is divided, and what stands under its columns.

const STEPS = [1, 2, 2.5, 5, 10];
const MOST_LINES = 5;

/** Round values from 0 to one at or above `most`, all of them multiples of `finest`: the axis can't tell others apart. */
export function linesFor(most: number, finest = 0): number[] {
  if (!(most > 0)) return [0];
  const power = 10 ** Math.floor(Math.log10(most / MOST_LINES));
  const round = power * STEPS.find((one) => most / (one * power) <= MOST_LINES)!;
  const step = finest ? Math.ceil(round / finest - 1e-9) * finest : round;
  const count = Math.ceil(most / step - 1e-9);
  return Array.from({ length: count + 1 }, (_, n) => Number((n * step).toPrecision(12)));
}

export interface Column {
  /** The midnight that it begins with. */
  at: number;
  /** Heads its exact figures. */
  title: string;
  /** Stands under it. */
  label?: string;
}

const words = (at: number, options: Intl.DateTimeFormatOptions) => new Date(at).toLocaleDateString(undefined, options);
export const dayTitle = (at: number) => words(at, { weekday: "short", day: "numeric", month: "short" });
const dayAndMonth = (at: number) => words(at, { day: "numeric", month: "short" });

const WEEK = 7;
/** More days than that are drawn by week. */
const MOST_DAYS = 62;

function dayLabel(days: readonly number[], n: number): string | undefined {
  const at = days[n]!;
  if (days.length <= WEEK) return words(at, { weekday: "short" });
  if (n === days.length - 1) return "today";
  if (n % WEEK !== 0 || n > days.length - 4) return undefined;
  // The month is told where it begins to count.
  const isNew = n === 0 || new Date(at).getMonth() !== new Date(days[n - WEEK]!).getMonth();
  return isNew ? dayAndMonth(at) : String(new Date(at).getDate());
}

interface Columns {
  columns: Column[];
  /** Adds the days' figures up to the columns'. */
  gather(daily: readonly number[]): number[];
}

/** One column for each of the days, or for each week of very many. Days before `since` had nothing to count. */
export function columnsOf(days: readonly number[], since: number | null): Columns {
  if (days.length <= MOST_DAYS)
    return {
      columns: days.map((at, n) => ({ at, title: dayTitle(at), label: dayLabel(days, n) })),
      gather: (daily) => [...daily],
    };
  const first = weekStartOf(Math.max(days[0]!, since ?? days[0]!));
  const weeks = [...new Set(days.map(weekStartOf))].filter((week) => week >= first);
  const place = new Map(weeks.map((week, n) => [week, n]));
  const month = (at: number) => new Date(at).getMonth();
  return {
    columns: weeks.map((at, n) => ({
      at,
      title: `Week of ${dayAndMonth(at)}`,
      label: n > 0 && month(at) !== month(weeks[n - 1]!) ? words(at, { month: "short" }) : undefined,
    })),
    gather(daily) {
      const sums = weeks.map(() => 0);
      daily.forEach((value, n) => {
        const week = place.get(weekStartOf(days[n]!));
        if (week !== undefined) sums[week]! += value;
      });
      return sums;
    },
  };
}

/** The days of one month. */
export const monthColumns = (days: readonly number[]): Column[] =>
  days.map((at, n) => ({
    at,
    title: dayTitle(at),
    label: n % WEEK === 0 ? (n === 0 ? dayAndMonth(at) : String(n + 1)) : undefined,
  }));
