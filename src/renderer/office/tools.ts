// What the office's own tools are about, and how a call of each reads in the chat.
import type { OfficeToolName } from "../../shared/mcp/office";
import { bareNumber } from "../../shared/todos/line";
import { clipped, oneLine } from "../../shared/words";
import type { ToolRun } from "../chat/row";

/**
 * "Other" is for what has no words in the table below, such as a tool that the office doesn't
 * know.
 */
export type Area = "Workflow" | "Todos" | "Library" | "Notes" | "Appearance" | "Other";

type Input = ToolRun["input"];
/** What was done, to what, and what is worth keeping of it: a reason or a title. */
type Telling = readonly [bold: string, rest?: string, why?: string];

interface ToolWords {
  /**
   * An entry has to choose a real area; "Other" is given out by areaOf alone, when there is no
   * entry.
   */
  area: Exclude<Area, "Other">;
  /**
   * Called for running and failed calls too, so it must cope with arguments that are missing or of
   * an odd type. The first word must not be empty, because the line of an area lowers its first
   * letter.
   */
  tells(input: Input, run: ToolRun): Telling;
  /** The same among other calls of its area. */
  short: string | ((input: Input) => string);
  /** It only moves a task along, which shows above the chat. */
  moves?: true;
}

/** An argument as plain text. */
export const said = (value: unknown): string => oneLine(String(value ?? ""));

/**
 * Makes the ways of writing an id alike: 12 and "#12" both give "12", which lets calls of one task
 * be put together.
 */
export const taskNumber = (id: unknown): string => bareNumber(said(id));

/**
 * Empty for a single line and for a call without a result, so the count appears from two lines on.
 * Blank lines count here, unlike in outcomeOf.
 */
function linesOf({ result }: ToolRun): string {
  const lines = result?.text.split("\n").length ?? 0;
  return lines > 1 ? `${lines} lines` : "";
}

function proposed(file: unknown): string {
  try {
    // The argument comes from the agent and may be anything. Taking the id out stays inside the
    // try as well: the text "null" is valid JSON, but reading a property of null throws.
    const { id } = JSON.parse(String(file)) as { id?: unknown };
    if (typeof id === "string" && id) return id;
  } catch {
    // No workflow that could be read.
  }
  // Also reached when the JSON is fine but its id is missing, empty or not a string.
  return "a workflow";
}

const onTask = (id: unknown, ...done: string[]): Telling => [
  `todo#${taskNumber(id)}`,
  "",
  clipped(done.filter(Boolean).join(" · "), 120),
];

const row = (area: ToolWords["area"], short: ToolWords["short"], tells: ToolWords["tells"]): ToolWords => ({
  area,
  short,
  tells,
});
/**
 * For the steps that groupOffice leaves out of the chat unless they failed. Workflow tools made
 * with row(), such as step_reopen and task_end, stay visible.
 */
const move = (short: string, tells: ToolWords["tells"]): ToolWords => ({
  ...row("Workflow", short, tells),
  moves: true,
});

/**
 * Typed over the tools' names, so a new tool doesn't compile until it has words or "card" here.
 * "card" keeps a tool out of the office's lines. Read it through entryOf, as the name in a call
 * can be any string.
 */
const TOOLS: Readonly<Record<OfficeToolName, ToolWords | "card">> = {
  // The agent's dealings with others have cards of their own.
  list_agents: "card",
  send_message: "card",
  broadcast_message: "card",
  spawn_subagent: "card",
  await_subagents: "card",
  stop_subagent: "card",

  remember: row("Notes", "noted", ({ text, note }) => ["Noted", clipped(said(text) || said(note), 120)]),
  recall: row("Notes", "recalled", ({ query }) => ["Recalled", clipped(said(query), 80)]),

  library_index: row("Library", "looked around", () => ["Looked at", "the library"]),
  library_get: row("Library", "read", ({ id }, run) => ["Read", said(id), linesOf(run)]),
  library_search: row("Library", "looked around", ({ query }) => ["Searched", "the library", clipped(said(query), 80)]),
  library_skip: row("Library", "skipped", ({ id, reason }) => ["Skipped", said(id), clipped(said(reason), 140)]),

  todo_list: row("Todos", "looked through", () => ["Looked through", "todos"]),
  todo_search: row("Todos", "looked through", ({ query }) => ["Searched", "todos", clipped(said(query), 80)]),
  todo_get: row("Todos", "looked at", ({ id }) => onTask(id, "looked at")),
  todo_add: row("Todos", "added", ({ title, list }) => [
    "Added",
    clipped(said(title), 90) || "a task without a title",
    said(list),
  ]),
  todo_claim: row("Todos", "claimed", ({ id }) => onTask(id, "claimed")),
  todo_done: row("Todos", "done", ({ id, note }) => onTask(id, "done", said(note))),
  todo_update: row(
    "Todos",
    ({ status }) => (status === "blocked" ? "blocked" : "updated"),
    ({ id, title, status }) => onTask(id, clipped(said(title) || said(status) || "updated", 90)),
  ),

  task_begin: move("began run", ({ title }) => ["Began run", clipped(said(title), 90)]),
  plan_submit: move("plan sent", () => ["Sent", "the plan"]),
  step_done: move("step reported", ({ step }) => ["Reported step", said(step)]),
  step_reopen: row("Workflow", "step reopened", ({ step, why }) => [
    "Reopened step",
    said(step),
    clipped(said(why), 120),
  ]),
  skip_steps: row("Workflow", "skip asked", ({ steps, why }) => [
    "Asked to skip",
    Array.isArray(steps) ? steps.map(said).join(", ") : "",
    clipped(said(why), 120),
  ]),
  task_done: move("run finished", ({ summary }) => ["Finished run", "", clipped(said(summary), 120)]),
  task_end: row("Workflow", "run ended", ({ asked, why }) => [
    "Ended run",
    asked === true ? "as you asked" : "",
    clipped(said(why), 120),
  ]),
  workflow_list: row("Workflow", "looked", () => ["Looked at", "workflows"]),
  workflow_get: row("Workflow", "read", ({ id }) => ["Read", `workflow ${said(id)}`]),
  workflow_history: row("Workflow", "read", ({ id }) => ["Read", `the history of workflow ${said(id)}`]),
  workflow_propose: row("Workflow", "proposed", ({ file }) => ["Proposed", proposed(file)]),

  chat_mod_guide: row("Appearance", "read the look guide", () => ["Read", "how to change the look"]),
  chat_mod_get: row("Appearance", "checked the look", () => ["Checked", "what look is in force"]),
  chat_mod_write: row(
    "Appearance",
    ({ reset }) => (reset ? "asked to restore the system look" : "changed the look"),
    ({ reset, why }) => [
      reset ? "Asked to restore" : "Changed",
      reset ? "the system look" : "the look (a draft, waiting for you)",
      clipped(said(why), 120),
    ],
  ),
  app_ui_outline: row("Appearance", "looked at the layout", ({ selector }) => [
    "Looked at",
    said(selector) ? `the layout of ${clipped(said(selector), 40)}` : "the app's layout",
  ]),
  app_ui_readings: row("Appearance", "looked at what readings exist", () => ["Looked at", "what readings exist"]),
  app_ui_screenshot: row("Appearance", "asked to see the window", (_input, { result }) => [
    "Asked to see",
    "the window",
    result ? (result.isError ? "you said no" : "you allowed it") : "",
  ]),
};

/**
 * Asks for own properties, since a plain look-up of "constructor" would find what objects inherit.
 * The cast holds because the check comes first.
 */
const entryOf = (tool: string) => (Object.hasOwn(TOOLS, tool) ? TOOLS[tool as OfficeToolName] : undefined);

/**
 * False for an unknown tool as well, so such a call of the office still gets a line, under
 * "Other".
 */
export const hasOwnCard = (tool: string): boolean => entryOf(tool) === "card";

/** Undefined for what the office doesn't have, or has no more. */
export function wordsFor(tool: string): ToolWords | undefined {
  // A tool with its own card has no words here and looks like an unknown one to the callers, which
  // have to provide for undefined.
  const entry = entryOf(tool);
  return entry === "card" ? undefined : entry;
}

export const areaOf = (tool: string): Area => wordsFor(tool)?.area ?? "Other";
