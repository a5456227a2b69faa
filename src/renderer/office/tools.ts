// What the office's own tools are about, and how a call of each reads in the chat.
import type { OfficeToolName } from "../../shared/mcp/office";
import { bareNumber } from "../../shared/todos/line";
import { clipped, oneLine } from "../../shared/words";
import type { ToolRun } from "../chat/row";

export type Area = "Workflow" | "Todos" | "Library" | "Notes" | "Appearance" | "Other";

type Input = ToolRun["input"];
/** What was done, to what, and what is worth keeping of it: a reason or a title. */
type Telling = readonly [bold: string, rest?: string, why?: string];

interface ToolWords {
  area: Exclude<Area, "Other">;
  tells(input: Input, run: ToolRun): Telling;
  /** The same among other calls of its area. */
  short: string | ((input: Input) => string);
  /** It only moves a task along, which shows above the chat. */
  moves?: true;
}

/** An argument as plain text. */
export const said = (value: unknown): string => oneLine(String(value ?? ""));

export const taskNumber = (id: unknown): string => bareNumber(said(id));

function linesOf({ result }: ToolRun): string {
  const lines = result?.text.split("\n").length ?? 0;
  return lines > 1 ? `${lines} lines` : "";
}

function proposed(file: unknown): string {
  try {
    const { id } = JSON.parse(String(file)) as { id?: unknown };
    if (typeof id === "string" && id) return id;
  } catch {
    // No workflow that could be read.
  }
  return "a workflow";
}

const onTask = (id: unknown, ...done: string[]): Telling => [
  `todo#${taskNumber(id)}`,
  "",
  clipped(done.filter(Boolean).join(" · "), 120),
];

const TOOLS: Readonly<Record<OfficeToolName, ToolWords | "card">> = {
  // The agent's dealings with others have cards of their own.
  list_agents: "card",
  send_message: "card",
  broadcast_message: "card",
  spawn_subagent: "card",
  await_subagents: "card",
  stop_subagent: "card",

  remember: {
    area: "Notes",
    tells: ({ text, note }) => ["Noted", clipped(said(text) || said(note), 120)],
    short: "noted",
  },
  recall: { area: "Notes", tells: ({ query }) => ["Recalled", clipped(said(query), 80)], short: "recalled" },

  library_index: { area: "Library", tells: () => ["Looked at", "the library"], short: "looked around" },
  library_get: { area: "Library", tells: ({ id }, run) => ["Read", said(id), linesOf(run)], short: "read" },
  library_search: {
    area: "Library",
    tells: ({ query }) => ["Searched", "the library", clipped(said(query), 80)],
    short: "looked around",
  },
  library_skip: {
    area: "Library",
    tells: ({ id, reason }) => ["Skipped", said(id), clipped(said(reason), 140)],
    short: "skipped",
  },

  todo_list: { area: "Todos", tells: () => ["Looked through", "todos"], short: "looked through" },
  todo_search: {
    area: "Todos",
    tells: ({ query }) => ["Searched", "todos", clipped(said(query), 80)],
    short: "looked through",
  },
  todo_get: { area: "Todos", tells: ({ id }) => onTask(id, "looked at"), short: "looked at" },
  todo_add: {
    area: "Todos",
    tells: ({ title, list }) => ["Added", clipped(said(title), 90) || "a task without a title", said(list)],
    short: "added",
  },
  todo_claim: { area: "Todos", tells: ({ id }) => onTask(id, "claimed"), short: "claimed" },
  todo_done: { area: "Todos", tells: ({ id, note }) => onTask(id, "done", said(note)), short: "done" },
  todo_update: {
    area: "Todos",
    tells: ({ id, title, status }) => onTask(id, clipped(said(title) || said(status) || "updated", 90)),
    short: ({ status }) => (status === "blocked" ? "blocked" : "updated"),
  },

  task_begin: {
    area: "Workflow",
    tells: ({ title }) => ["Began run", clipped(said(title), 90)],
    short: "began run",
    moves: true,
  },
  plan_submit: { area: "Workflow", tells: () => ["Sent", "the plan"], short: "plan sent", moves: true },
  step_done: {
    area: "Workflow",
    tells: ({ step }) => ["Reported step", said(step)],
    short: "step reported",
    moves: true,
  },
  step_reopen: {
    area: "Workflow",
    tells: ({ step, why }) => ["Reopened step", said(step), clipped(said(why), 120)],
    short: "step reopened",
  },
  skip_steps: {
    area: "Workflow",
    tells: ({ steps, why }) => [
      "Asked to skip",
      Array.isArray(steps) ? steps.map(said).join(", ") : "",
      clipped(said(why), 120),
    ],
    short: "skip asked",
  },
  task_done: {
    area: "Workflow",
    tells: ({ summary }) => ["Finished run", "", clipped(said(summary), 120)],
    short: "run finished",
    moves: true,
  },
  task_end: {
    area: "Workflow",
    tells: ({ asked, why }) => ["Ended run", asked === true ? "as you asked" : "", clipped(said(why), 120)],
    short: "run ended",
  },
  workflow_list: { area: "Workflow", tells: () => ["Looked at", "workflows"], short: "looked" },
  workflow_get: { area: "Workflow", tells: ({ id }) => ["Read", `workflow ${said(id)}`], short: "read" },
  workflow_history: {
    area: "Workflow",
    tells: ({ id }) => ["Read", `the history of workflow ${said(id)}`],
    short: "read",
  },
  workflow_propose: { area: "Workflow", tells: ({ file }) => ["Proposed", proposed(file)], short: "proposed" },

  chat_mod_guide: {
    area: "Appearance",
    tells: () => ["Read", "how to change the look"],
    short: "read the look guide",
  },
  chat_mod_get: { area: "Appearance", tells: () => ["Checked", "what look is in force"], short: "checked the look" },
  chat_mod_write: {
    area: "Appearance",
    tells: ({ reset, why }) => [
      reset ? "Asked to restore" : "Changed",
      reset ? "the system look" : "the look (a draft, waiting for you)",
      clipped(said(why), 120),
    ],
    short: ({ reset }) => (reset ? "asked to restore the system look" : "changed the look"),
  },
  app_ui_outline: {
    area: "Appearance",
    tells: ({ selector }) => [
      "Looked at",
      said(selector) ? `the layout of ${clipped(said(selector), 40)}` : "the app's layout",
    ],
    short: "looked at the layout",
  },
  app_ui_readings: {
    area: "Appearance",
    tells: () => ["Looked at", "what readings exist"],
    short: "looked at what readings exist",
  },
  app_ui_screenshot: {
    area: "Appearance",
    tells: (_input, { result }) => [
      "Asked to see",
      "the window",
      result ? (result.isError ? "you said no" : "you allowed it") : "",
    ],
    short: "asked to see the window",
  },
};

const entryOf = (tool: string) => (Object.hasOwn(TOOLS, tool) ? TOOLS[tool as OfficeToolName] : undefined);

export const hasOwnCard = (tool: string): boolean => entryOf(tool) === "card";

/** Undefined for what the office doesn't have, or has no more. */
export function wordsFor(tool: string): ToolWords | undefined {
  const entry = entryOf(tool);
  return entry === "card" ? undefined : entry;
}

export const areaOf = (tool: string): Area => wordsFor(tool)?.area ?? "Other";
