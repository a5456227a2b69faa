// Who spent what, each with its hue for all charts of the window.
import { AMOUNTS, type DailyReport, type DailySpender, type Dimension, type Measure } from "../../shared/usage/reports";
import type { Series } from "./chart/ColumnChart";

export interface Row extends DailySpender {
  hue: string;
}

export const HUES = ["var(--data)", "var(--data-2)", "var(--data-3)", "var(--data-4)"] as const;
const [FIRST, , , LAST] = HUES;
export const ONE_HUE: string = FIRST;

/** By key: which hue somebody had in this window. */
export type Known = Map<string, string>;

/** The last hue stands for all others, unless there is just one. Whoever had a hue gets it again. */
function giveHues(keys: readonly string[], known: Known): string[] {
  const own = keys.slice(0, keys.length > HUES.length ? HUES.length - 1 : undefined);
  const free = new Set<string>(HUES.slice(0, Math.max(own.length, HUES.length - 1)));
  const again = own.map((key) => {
    const before = known.get(key);
    return before && free.delete(before) ? before : undefined;
  });
  return keys.map((key, place) => {
    if (place >= own.length) return LAST;
    const hue = again[place] ?? [...free][0]!;
    free.delete(hue);
    known.set(key, hue);
    return hue;
  });
}

/** The report's order gives the hues: money and tokens give everybody the same one. */
export function rowsOf(dimension: Dimension, { by }: Pick<DailyReport, "by">, known: Known = new Map()): Row[] {
  const hues = giveHues(
    by[dimension].map(({ key }) => `${dimension} ${key}`),
    known,
  );
  return by[dimension].map((one, place) => ({ ...one, hue: hues[place]! }));
}

export const mostFirst = <T extends DailySpender>(all: readonly T[], measure: Measure): T[] =>
  all.toSorted((a, b) => AMOUNTS[measure](b) - AMOUNTS[measure](a));

/** What a chart stacks: those with hues of their own, and the sum of all others. */
export function seriesOf(
  rows: readonly Row[],
  measure: Measure,
  nameOf: (row: Row) => string,
  gather: (daily: readonly number[]) => number[],
): Series[] {
  const own = rows.length > HUES.length ? rows.slice(0, HUES.length - 1) : rows;
  const others = rows.slice(own.length);
  const series = own.map((row) => ({
    key: row.key,
    name: nameOf(row),
    hue: row.hue,
    values: gather(row.daily[measure]),
  }));
  if (!others.length) return series.filter(({ values }) => values.some(Boolean));
  const sum = others
    .map((row) => gather(row.daily[measure]))
    .reduce((all, daily) => daily.map((value, n) => value + (all[n] ?? 0)), [] as number[]);
  return [...series, { key: "others", name: `${others.length} others`, hue: LAST, values: sum }].filter(({ values }) =>
    values.some(Boolean),
  );
}
