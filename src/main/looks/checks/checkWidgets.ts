/*
 * Turns an unknown value into widgets with all their fields filled in, or into sentences on what
 * is wrong. Each widget is checked alone first, then against those already accepted: its id must
 * be new, and the feeds of all together must stay within a limit. A refused widget doesn't stop
 * the others, so the result can hold both widgets and problems.
 */
import { isRecord } from "../../../shared/clean";
import { type FetchEntry, METERS, type Meter, SLOTS, type Slot, type Widget } from "../../../shared/looks/look";
import { checkSeries } from "../../providers/readings";
import { feedProblem } from "./feedAddress";

export const MAX_HTML = 100_000;
const MOST_WIDGETS = 6;
/**
 * Four for one widget, eight for all of them, so two full widgets use up the look's share.
 */
const MOST_FETCHES = { widget: 4, look: 8 };
const WIDGET_ID = /^[a-z0-9][a-z0-9-]{0,29}$/;
const FETCH_ID = /^[a-z][a-z0-9-]{0,19}$/;

/** The widgets that can be used; for each of the others, what is wrong with it. */
export function checkWidgets(raw: unknown): { widgets: Widget[]; problems: string[] } {
  if (raw === undefined || raw === null) return { widgets: [], problems: [] };
  if (!Array.isArray(raw)) return { widgets: [], problems: ["widgets must be a list."] };
  const widgets: Widget[] = [];
  const problems: string[] = [];
  for (const [at, item] of raw.entries()) {
    // What is no record is checked as an empty one and fails on its id. Only accepted ids count as
    // taken, so a widget may reuse the id of a refused one.
    const checked = checkWidget(
      isRecord(item) ? item : {},
      widgets.map(({ id }) => id),
    );
    // An array can only be the list of problems, as a widget is a plain object.
    if (Array.isArray(checked)) problems.push(...checked.map((problem) => `Widget ${at + 1}: ${problem}`));
    else if (widgets.length < MOST_WIDGETS) {
      // The sum includes the new widget: 4 + 4 passes, 4 + 4 + 4 is refused, and a later widget
      // without feeds still fits.
      const fetches = [...widgets, checked].reduce((sum, { fetch }) => sum + fetch.length, 0);
      if (fetches <= MOST_FETCHES.look) widgets.push(checked);
      else problems.push(`Widget ${at + 1}: at most ${MOST_FETCHES.look} fetches over all widgets.`);
    }
  }
  return { widgets, problems };
}

/** The widget, or what is wrong with it. */
function checkWidget(raw: Record<string, unknown>, taken: string[]): Widget | string[] {
  // The defaults stand in for undefined only; a null goes on to the checks and is refused there.
  const { id, slot, height = 40, html, meters = [], fetch = [] } = raw;
  if (typeof id !== "string" || !WIDGET_ID.test(id)) return ["id must be 1 to 30 characters of a-z, 0-9 and -."];
  if (taken.includes(id)) return [`id ${id} is used twice.`];
  if (!isSlot(slot)) return [`slot must be one of ${SLOTS.join(", ")}.`];
  if (!isWhole(height, 24, 240)) return ["height must be a whole number from 24 to 240."];
  if (typeof html !== "string" || !html.trim() || html.length > MAX_HTML) {
    return [`html must be text, 1 to ${MAX_HTML} characters.`];
  }
  if (!Array.isArray(meters) || !meters.every(isMeter)) return [`meters must be a list of ${METERS.join(", ")}.`];
  const fetches = checkFetches(fetch);
  if (typeof fetches === "string") return [fetches];
  const { series, problems } = checkSeries(raw.series);
  if (problems.length > 0) return problems;
  // Has to come after both lists were checked, and counts what came out of them, so empty lists
  // clash with nothing.
  if (fetches.length > 0 && (meters.length > 0 || series.length > 0)) {
    return ["a widget gets the app's numbers or loads data, never both (the numbers could leave in an address)."];
  }
  return { id, slot, height, html, meters: [...new Set(meters)], fetch: fetches, series };
}

/** The entries, or what is wrong with the first bad one. */
function checkFetches(raw: unknown): FetchEntry[] | string {
  if (!Array.isArray(raw) || raw.length > MOST_FETCHES.widget) {
    return `fetch must be a list of at most ${MOST_FETCHES.widget}.`;
  }
  const entries: FetchEntry[] = [];
  for (const [at, item] of raw.entries()) {
    // Without `every`, a feed is loaded every 60 seconds.
    const { id, url, every = 60 } = isRecord(item) ? item : {};
    if (typeof id !== "string" || !FETCH_ID.test(id)) {
      return `fetch ${at + 1}: id must be 1 to 20 characters of a-z, 0-9 and -, starting with a letter.`;
    }
    if (entries.some((entry) => entry.id === id)) return `fetch id ${id} is used twice.`;
    const problem = feedProblem(url);
    if (problem) return `fetch ${id}: ${problem}`;
    if (!isWhole(every, 15, 3600)) return `fetch ${id}: every must be a whole number of seconds from 15 to 3600.`;
    // The cast holds only as long as feedProblem names a problem for whatever isn't text.
    entries.push({ id, url: url as string, every });
  }
  return entries;
}

const isSlot = (value: unknown): value is Slot => SLOTS.some((slot) => slot === value);
const isMeter = (value: unknown): value is Meter => METERS.some((meter) => meter === value);
/**
 * Both ends are allowed. Number.isInteger also refuses texts, NaN and fractions, so "40" and 40.5
 * fail.
 */
const isWhole = (value: unknown, least: number, most: number): value is number =>
  Number.isInteger(value) && (value as number) >= least && (value as number) <= most;
