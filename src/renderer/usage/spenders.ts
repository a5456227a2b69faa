// Who spent what, money and tokens together, each with its hue for all charts of the window.
import type { DailyReport, Dimension, Spender } from "../../shared/usage/reports";
import type { Series } from "./chart/ColumnChart";

export type Measure = "money" | "tokens";

interface Amount {
  total: number;
  daily: readonly number[];
}

export interface Row extends Spender, Record<Measure, Amount> {
  estimated: number;
  hue: string;
}

export const HUES = ["var(--data)", "var(--data-2)", "var(--data-3)", "var(--data-4)"] as const;
const [FIRST, , , LAST] = HUES;
export const ONE_HUE: string = FIRST;

/** The last hue stands for all others, unless there is just one. */
const hueOf = (place: number, count: number) =>
  place < HUES.length - 1 || count === HUES.length ? HUES[place]! : LAST;

/** Whoever cost most first: money and tokens give everybody the same hue. */
export function rowsOf(dimension: Dimension, reports: Record<Measure, DailyReport>): Row[] {
  const money = new Map(reports.money.by[dimension].map((one) => [one.key, one]));
  const none: Amount = { total: 0, daily: reports.money.days.map(() => 0) };
  const tokens = new Map(reports.tokens.by[dimension].map((one) => [one.key, one]));
  return [...new Map([...tokens, ...money]).values()]
    .map(({ key, name, provider, project }) => ({
      ...{ key, name, provider, project },
      money: money.get(key) ?? none,
      tokens: tokens.get(key) ?? none,
      estimated: money.get(key)?.estimated ?? 0,
    }))
    .sort((a, b) => b.money.total - a.money.total || b.tokens.total - a.tokens.total)
    .map((row, place, all) => ({ ...row, hue: hueOf(place, all.length) }));
}

/** What a chart stacks: those with hues of their own, and the sum of all others. */
export function seriesOf(
  rows: readonly Row[],
  measure: Measure,
  nameOf: (row: Row) => string,
  gather: (daily: readonly number[]) => number[],
): Series[] {
  const own = rows.length > HUES.length ? rows.slice(0, HUES.length - 1) : rows;
  const others = rows.slice(own.length);
  const series = own.map((row) => ({ name: nameOf(row), hue: row.hue, values: gather(row[measure].daily) }));
  if (!others.length) return series.filter(({ values }) => values.some(Boolean));
  const sum = others
    .map((row) => gather(row[measure].daily))
    .reduce((all, daily) => daily.map((value, n) => value + (all[n] ?? 0)), [] as number[]);
  return [...series, { name: `${others.length} others`, hue: LAST, values: sum }].filter(({ values }) =>
    values.some(Boolean),
  );
}
