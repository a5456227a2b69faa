// What a run of office calls did, a line for each area.

import { isCallOf, type OfficeToolName } from "../../shared/mcp/office";
import { clipped } from "../../shared/words";
import { humanize } from "../chat/cards/mcp/mcpNames";
import { unmade } from "../chat/cards/tools/verbs";
import type { ToolRow, ToolRun } from "../chat/row";
import { todoPath } from "../state/todos";
import { toolOf } from "./calls";
import { hasFailed, shortOf, whisperOf } from "./callWords";
import { type Area, areaOf, said, taskNumber } from "./tools";

export interface AreaRow {
  area: Area;
  text: string;
  calls: ToolRow[];
  /** How many of them failed. */
  bad: number;
  /**
   * True while the run is live and one of these calls has no result yet.
   */
  running: boolean;
}

/**
 * A Set keeps the order of insertion, so words stay where they first appeared.
 */
const distinct = (words: readonly string[]) => [...new Set(words)];

/**
 * Skips are counted by call, reads by item: reading "a" twice gives "read a". One skipped item or
 * up to two read ones are named, more are counted, as in "read 3". Calls that did neither, such as
 * a search, give "looked around".
 */
function library(runs: readonly ToolRun[]): string {
  const idsOf = (wanted: OfficeToolName) =>
    runs.filter(({ name }) => isCallOf(wanted, name)).map(({ input }) => said(input.id));
  const skipped = idsOf("library_skip");
  const read = distinct(idsOf("library_get"));
  const pieces = [
    skipped.length > 0 && `skipped ${skipped.length === 1 ? skipped[0] : skipped.length}`,
    read.length > 0 && `read ${read.length <= 2 ? read.join(", ") : read.length}`,
  ];
  return pieces.filter(Boolean).join(" · ") || "looked around";
}

function todos(runs: readonly ToolRun[]): string {
  // Keyed by the name that is shown, so the ids 12 and "#12" share an entry: claimed, then done,
  // reads "#12 claimed, done". Calls without an id share the empty name, and trim() drops the
  // space it would leave.
  const verbs = new Map<string, string[]>();
  for (const run of runs) {
    const { id, title } = run.input;
    const known = id === undefined ? "" : todoPath(taskNumber(id));
    const task = isCallOf("todo_add", run.name) ? `“${clipped(said(title), 28)}”` : known;
    verbs.set(task, [...(verbs.get(task) ?? []), shortOf(run)]);
  }
  return [...verbs].map(([task, done]) => `${task} ${distinct(done).join(", ")}`.trim()).join("; ");
}

function summaryOf(area: Area, runs: readonly ToolRun[]): string {
  // Has to return before shortOf is reached, which relies on the tool having words; a tool in
  // Other has none.
  if (area === "Other") return distinct(runs.map((run) => humanize(toolOf(run)))).join(" · ");
  const text =
    area === "Library" ? library(runs) : area === "Todos" ? todos(runs) : distinct(runs.map(shortOf)).join(" · ");
  // A lone call has room for one detail more: a note's text, or elsewhere the reason or title, as
  // in "#12 done · done · Shipped".
  if (runs.length > 1) return text;
  const { rest, why } = whisperOf(runs[0]!);
  const more = area === "Notes" ? rest : why;
  // An empty detail is included in any string, so it adds no stray separator.
  return text.includes(more) ? text : `${text} · ${more}`;
}

/** What was done, then what the agent wants to do, or wanted. */
function accountOf(area: Area, runs: readonly ToolRun[]): string {
  const isMade = (run: ToolRun) => !unmade(run) && !hasFailed(run);
  const made = runs.filter(isMade);
  const others = runs
    .filter((run) => !isMade(run))
    .map((run) => {
      const { bold, rest, why } = whisperOf(run);
      const tried = `${bold[0]!.toLowerCase()}${bold.slice(1)} ${rest}`.trim();
      return hasFailed(run) && runs.length === 1 ? `${tried} · ${why}` : tried;
    });
  // What was made comes first, even if a refused call preceded it. summaryOf needs at least one
  // run, hence the check of the length.
  return [...(made.length ? [summaryOf(area, made)] : []), ...distinct(others)].join(" · ");
}

/** In the order in which the areas first appear. */
export function areasOf(calls: readonly ToolRow[], working: boolean): AreaRow[] {
  const areas = new Map<Area, ToolRow[]>();
  for (const call of calls) {
    const area = areaOf(toolOf(call.run));
    areas.set(area, [...(areas.get(area) ?? []), call]);
  }
  return [...areas].map(([area, mine]) => ({
    area,
    calls: mine,
    text: accountOf(
      area,
      mine.map(({ run }) => run),
    ),
    bad: mine.filter(({ run }) => run.result?.isError && !unmade(run)).length,
    running: working && mine.some(({ run }) => !run.result),
  }));
}
