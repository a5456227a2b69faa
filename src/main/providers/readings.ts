// Figures that a widget has made from what an agent's program reports of each request and each tool call.
import { isRecord } from "../../shared/clean";
import type { Series } from "../../shared/looks/look";

/** One reading of a request to the model, or of a tool call. What wasn't reported is absent from `v`, never 0. */
export interface Reading {
  kind: Series["kind"];
  /**
   * In milliseconds, on the same clock as the `now` given to `computeSeries`.
   */
  at: number;
  /** The prompt that it belongs to. */
  turn?: string;
  tool?: string;
  v: Record<string, number>;
}

/** What each kind may report: its name, its unit, and a note for whoever writes a series. */
const FIELDS: Record<Series["kind"], [name: string, unit: string, note: string][]> = {
  request: [
    ["input", "tokens", "read fresh"],
    ["output", "tokens", "written back"],
    ["cacheRead", "tokens", "read from the cache"],
    ["cacheWrite", "tokens", "written to the cache"],
    ["costUsd", "dollars", "price of the request"],
    ["durationMs", "ms", "whole request"],
    ["firstTokenMs", "ms", "until the first word came back"],
  ],
  tool: [
    ["durationMs", "ms", "how long the call took"],
    ["failed", "0 or 1", "1 when the call failed"],
  ],
};
/**
 * Taken from the table, so a kind added there is accepted by the checks too.
 */
const KINDS = Object.keys(FIELDS) as Series["kind"][];
const OPS: Series["op"][] = ["sum", "avg", "max", "last", "count", "ratio"];
const MOST_SERIES = 8;
const MOST_FIELDS = 8;
const ID = /^[a-z][a-z0-9-]{0,19}$/;
/**
 * The count has no leading zero and at most four digits; `isOver` sets its upper limit for each
 * unit.
 */
const OVER = /^(?:turn|(last|mins):([1-9]\d{0,3}))$/;
const MOST_OVER = { last: 500, mins: 1440 };
const TOOL = /^[\w*.:-]{1,80}$/;

const namesOf = (kind: Series["kind"]) => FIELDS[kind].map(([name]) => name);

/**
 * All or nothing: the first series with a fault ends the check, and the valid ones before it are
 * dropped too.
 */
export function checkSeries(raw: unknown): { series: Series[]; problems: string[] } {
  const none = (...problems: string[]) => ({ series: [], problems });
  if (raw === undefined || raw === null) return none();
  if (!Array.isArray(raw)) return none("series must be a list.");
  if (raw.length > MOST_SERIES) return none(`series: at most ${MOST_SERIES} per widget.`);
  const series: Series[] = [];
  for (const [at, item] of raw.entries()) {
    // An item that is no record is checked as an empty one, so it fails on its id.
    const checked = checkOne(
      isRecord(item) ? item : {},
      series.map(({ id }) => id),
    );
    // A list means problems, a record the series itself. Series are counted from 1 for the reader.
    if (Array.isArray(checked)) return none(...checked.map((problem) => `Series ${at + 1}: ${problem}`));
    series.push(checked);
  }
  return { series, problems: [] };
}

/** The series, or what is wrong with it. */
function checkOne({ id, kind, of, op, per, over, tool }: Record<string, unknown>, taken: string[]): Series | string[] {
  if (typeof id !== "string" || !ID.test(id)) {
    return ["id must be 1 to 20 characters of a-z, 0-9 and -, starting with a letter."];
  }
  if (taken.includes(id)) return [`id ${id} is used twice.`];
  // Must come before the fields are checked: `namesOf` looks the kind up in the table and would
  // throw on an unknown one.
  if (!isOneOf(KINDS, kind)) return [`kind must be one of ${KINDS.join(", ")}.`];
  if (!isOneOf(OPS, op)) return [`op must be one of ${OPS.join(", ")}.`];
  if (!isOver(over)) return ["over must be turn, last:N (1 to 500) or mins:N (1 to 1440)."];
  // Looks at both lists before it returns, so one answer can name a fault in each.
  const wrong = Object.entries({ of, per }).flatMap(([what, names]) =>
    names === undefined || areFields(kind, names)
      ? []
      : `${what} must be a list of ${namesOf(kind).join(", ")} (kind ${kind}); ${JSON.stringify(names)} is not.`,
  );
  if (wrong.length) return wrong;
  // The cast holds because `areFields` has passed both lists. A name given twice would be added
  // twice by `totalOf`, so duplicates go here.
  const [added, divided] = [of, per].map((names) => [...new Set((names ?? []) as string[])]) as [string[], string[]];
  if (!added.length && op !== "count") return ["of must name at least one field (only count may leave it out)."];
  if (!divided.length && op === "ratio") return ["a ratio needs per: the fields it is divided by."];
  if (tool !== undefined && (kind !== "tool" || typeof tool !== "string" || !TOOL.test(tool))) {
    return ["tool must be a tool name, and only for kind tool."];
  }
  // Built anew from the known keys, so nothing else in the raw record gets through; `per` stays
  // only where a ratio uses it.
  return {
    id,
    kind,
    of: added,
    op,
    ...(op === "ratio" && { per: divided }),
    over,
    ...(tool !== undefined && { tool }),
  };
}

function isOneOf<Name extends string>(names: readonly Name[], value: unknown): value is Name {
  return names.includes(value as Name);
}

function isOver(value: unknown): value is string {
  // Without a match all three are undefined, and the comparison with NaN is false. "last:501"
  // matches the pattern but fails on 501 <= 500.
  const [whole, unit, count] = (typeof value === "string" && OVER.exec(value)) || [];
  return whole === "turn" || Number(count) <= MOST_OVER[unit as "last" | "mins"];
}

/**
 * The limit counts the names as given, before duplicates are removed.
 */
const areFields = (kind: Series["kind"], names: unknown): boolean =>
  Array.isArray(names) && names.length <= MOST_FIELDS && names.every((name) => namesOf(kind).includes(name));

/** Readings come with the oldest first. Null says that nothing reported the figure; only a count of nothing is 0. */
export function computeSeries(readings: readonly Reading[], series: Series, now: number): number | null {
  const rows = inWindow(readings, series, now);
  // Comes before the totals, since a count needs no fields and is 0 for an empty window.
  if (series.op === "count") return rows.length;
  if (series.op === "ratio") return ratio(rows, series);
  const totals = rows.map((row) => totalOf(row, series.of)).filter((total) => total !== null);
  // Without this an average would be 0 / 0 and a maximum -Infinity.
  if (!totals.length) return null;
  const sum = totals.reduce((all, total) => all + total, 0);
  switch (series.op) {
    case "sum":
      return sum;
    case "avg":
      return sum / totals.length;
    case "max":
      return Math.max(...totals);
    case "last":
      // The newest reading that reported all the fields, which may be older than the last row.
      return totals.at(-1) ?? null;
  }
}

function inWindow(readings: readonly Reading[], { kind, tool, over }: Series, now: number): Reading[] {
  // Filtered before the window is cut, so last:20 means twenty readings of this kind and tool, not
  // twenty of everything.
  const rows = readings.filter((row) => row.kind === kind && (tool === undefined || row.tool === tool));
  const [unit, count] = over.split(":");
  // The checks keep the count at 1 or more; `slice(-0)` would return every row. With fewer rows
  // than asked for, all are taken.
  if (unit === "last") return rows.slice(-Number(count));
  // The edge belongs to the window: at minute 10, mins:8 includes a reading from minute 2.
  if (unit === "mins") return rows.filter(({ at }) => at >= now - Number(count) * 60_000);
  // The newest prompt is that of the newest reading, of whatever kind.
  const turn = readings.at(-1)?.turn;
  return turn === undefined ? [] : rows.filter((row) => row.turn === turn);
}

/**
 * Divides the sums rather than averaging each row's ratio: 10 of 10 and 0 of 90 give 10 / 100 =
 * 0.1, not 0.5.
 */
function ratio(rows: Reading[], { of, per = [] }: Series): number | null {
  let above = 0;
  let below = 0;
  for (const row of rows) {
    const [part, whole] = [totalOf(row, of), totalOf(row, per)];
    // A row counts on both sides or on neither, else the two sums would cover different requests.
    if (part === null || whole === null) continue;
    above += part;
    below += whole;
  }
  return below > 0 ? above / below : null;
}

/** Null when the reading lacks one of the fields. */
function totalOf({ v }: Reading, names: string[]): number | null {
  let total = 0;
  for (const name of names) {
    const value = v[name];
    if (value === undefined) return null;
    total += value;
  }
  return total;
}

/** What agents read before they write a series. */
export function catalogText(): string {
  // Fields and ops come from the tables that the checks use. The ranges of `over` are written out
  // below and must change together with `MOST_OVER`.
  const fields = (kind: Series["kind"]) => FIELDS[kind].map(([name, unit, note]) => `  ${name} [${unit}] ${note}`);
  return [
    "kind request (one per request to the model):",
    ...fields("request"),
    "kind tool (one per tool call; optional tool: name):",
    ...fields("tool"),
    `op: ${OPS.join(" | ")}. A ratio is the sum of "of" over the sum of "per": cache hit rate is of [cacheRead], per [input, cacheRead, cacheWrite].`,
    "over: last:N (N readings, 1 to 500) | mins:N (1 to 1440) | turn (the latest prompt).",
    "A series is { id, kind, of, op, per?, over, tool? }. The widget receives data.series[id] as a number, or null when Claude has not reported it. Readings come from Claude agents only, start empty when the app starts, and hold numbers, never text.",
  ].join("\n");
}
