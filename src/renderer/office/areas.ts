// What a run of office calls did, a line for each area.

import { clipped } from "../../shared/words";
import { humanize } from "../chat/cards/mcp/names";
import type { ToolRow, ToolRun } from "../chat/row";
import { todoPath } from "../state/todos";
import { type Area, areaOf, toolOf } from "./calls";
import { said, taskNumber, whisperOf } from "./words";

export interface AreaRow {
  area: Area;
  text: string;
  calls: ToolRow[];
  /** How many of them failed. */
  bad: number;
  running: boolean;
}

const distinct = (words: readonly string[]) => [...new Set(words)];

function library(runs: readonly ToolRun[]): string {
  const idsOf = (wanted: string) => runs.filter((run) => toolOf(run) === wanted).map(({ input }) => said(input.id));
  const skipped = idsOf("library_skip");
  const read = distinct(idsOf("library_get"));
  const pieces = [
    skipped.length > 0 && `skipped ${skipped.length === 1 ? skipped[0] : skipped.length}`,
    read.length > 0 && `read ${read.length <= 2 ? read.join(", ") : read.length}`,
  ];
  return pieces.filter(Boolean).join(" · ") || "looked around";
}

function todoVerb(tool: string, input: ToolRun["input"]): string {
  if (tool === "todo_update" && input.status === "blocked") return "blocked";
  const verbs: Readonly<Record<string, string>> = {
    todo_add: "added",
    todo_done: "done",
    todo_claim: "claimed",
    todo_get: "looked at",
    todo_list: "looked through",
    todo_search: "looked through",
  };
  return verbs[tool] ?? "updated";
}

function todos(runs: readonly ToolRun[]): string {
  const verbs = new Map<string, string[]>();
  for (const run of runs) {
    const tool = toolOf(run);
    const { id, title } = run.input;
    const looks = tool === "todo_search" || tool === "todo_list";
    const task = tool === "todo_add" ? `“${clipped(said(title), 28)}”` : looks ? "" : todoPath(taskNumber(id));
    verbs.set(task, [...(verbs.get(task) ?? []), todoVerb(tool, run.input)]);
  }
  return [...verbs].map(([task, done]) => `${task} ${distinct(done).join(", ")}`.trim()).join("; ");
}

/** By tool; what isn't named here only looked. */
const SHORT: Readonly<Record<string, string>> = {
  task_begin: "began run",
  plan_submit: "plan sent",
  step_done: "step reported",
  task_done: "run finished",
  step_reopen: "step reopened",
  skip_steps: "skip asked",
  task_end: "run ended",
  workflow_propose: "proposed",
  workflow_get: "read",
  workflow_history: "read",
  remember: "noted",
  recall: "recalled",
  chat_mod_guide: "read the look guide",
  chat_mod_get: "checked the look",
  chat_mod_write: "changed the look",
  app_ui_outline: "looked at the layout",
  app_ui_readings: "looked at what readings exist",
  app_ui_screenshot: "asked to see the window",
};

function short(run: ToolRun): string {
  const tool = toolOf(run);
  if (tool === "chat_mod_write" && run.input.reset) return "asked to restore the system look";
  return SHORT[tool] ?? "looked";
}

function summaryOf(area: Area, runs: readonly ToolRun[]): string {
  if (area === "Other") return distinct(runs.map((run) => humanize(toolOf(run)))).join(" · ");
  const text =
    area === "Library" ? library(runs) : area === "Todos" ? todos(runs) : distinct(runs.map(short)).join(" · ");
  if (runs.length > 1) return text;
  const { rest, why } = whisperOf(runs[0]!);
  const more = area === "Notes" ? rest : why;
  return text.includes(more) ? text : `${text} · ${more}`;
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
    text: summaryOf(
      area,
      mine.map(({ run }) => run),
    ),
    bad: mine.filter(({ run }) => run.result?.isError).length,
    running: working && mine.some(({ run }) => !run.result),
  }));
}
