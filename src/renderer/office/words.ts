// What one call of an office tool did, in words.

import { clipped, oneLine } from "../../shared/words";
import { humanize } from "../chat/cards/mcp/names";
import type { ToolRun } from "../chat/row";
import { toolOf } from "./calls";

/**
 * bold, rest and why are empty strings instead of undefined when there is nothing to say, because
 * whisperOf fills the gaps left by a shorter Telling.
 */
export interface CallWords {
  /** What was done. */
  bold: string;
  /** To what; may be empty. */
  rest: string;
  /** What is worth keeping of it: a reason, a title, or why it failed; may be empty. */
  why: string;
}

/** An argument as plain text. */
export const said = (value: unknown): string => oneLine(String(value ?? ""));

/** A task's number, which agents also write as "#12". */
export const taskNumber = (id: unknown): string => said(id).replace(/^(?:todo)?#/, "");

/**
 * Says how much was read, but only from two lines up: "a\nb\nc" gives "3 lines", while a one-line
 * result or a call without a result yet gives an empty string.
 */
function linesOf({ result }: ToolRun): string {
  const lines = result?.text.split("\n").length ?? 0;
  return lines > 1 ? `${lines} lines` : "";
}

/**
 * Takes the id out of the JSON text of a workflow. A missing argument becomes the text
 * "undefined", which does not parse, and JSON null cannot be destructured; both land in the catch
 * and end as "a workflow", as does an id that is empty or no string.
 */
function proposed(file: unknown): string {
  try {
    const { id } = JSON.parse(String(file)) as { id?: unknown };
    if (typeof id === "string" && id) return id;
  } catch {
    // No workflow that could be read.
  }
  return "a workflow";
}

/**
 * Empty parts are dropped before joining, so no separator is left hanging: "done" with an empty
 * note stays "done", with the note "tests pass" it becomes "done · tests pass".
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(" · ");

type Telling = readonly [bold: string, rest?: string, why?: string];

/**
 * Keyed by the name that toolOf gives. The arguments were written by an agent and may be missing
 * or of another type, so entries pass them through said or test them before use. An entry may
 * leave out rest and why.
 */
const WORDS: Readonly<Record<string, (input: ToolRun["input"], run: ToolRun) => Telling>> = {
  library_skip: ({ id, reason }) => ["Skipped", said(id), clipped(said(reason), 140)],
  library_get: ({ id }, run) => ["Read", said(id), linesOf(run)],
  library_index: () => ["Looked at", "the library"],
  library_search: ({ query }) => ["Searched", "the library", clipped(said(query), 80)],

  todo_add: ({ title, list }) => ["Added", clipped(said(title), 90), said(list)],
  todo_update: ({ id, title, status }) => [
    `todo#${taskNumber(id)}`,
    "",
    clipped(said(title) || said(status) || "updated", 90),
  ],
  todo_done: ({ id, note }) => [`todo#${taskNumber(id)}`, "", clipped(joined("done", said(note)), 120)],
  todo_claim: ({ id }) => [`todo#${taskNumber(id)}`, "", "claimed"],
  todo_get: ({ id }) => [`todo#${taskNumber(id)}`, "", "looked at"],
  todo_search: ({ query }) => ["Searched", "todos", clipped(said(query), 80)],
  todo_list: () => ["Looked through", "todos"],

  remember: ({ text, note }) => ["Noted", clipped(said(text) || said(note), 120)],
  recall: ({ query }) => ["Recalled", clipped(said(query), 80)],

  task_begin: ({ title }) => ["Began run", clipped(said(title), 90)],
  plan_submit: () => ["Sent", "the plan"],
  step_done: ({ step }) => ["Reported step", said(step)],
  step_reopen: ({ step, why }) => ["Reopened step", said(step), clipped(said(why), 120)],
  // Only a real array is mapped; anything else leaves the rest empty instead of throwing while the
  // row is drawn.
  skip_steps: ({ steps, why }) => [
    "Asked to skip",
    Array.isArray(steps) ? steps.map(said).join(", ") : "",
    clipped(said(why), 120),
  ],
  task_done: ({ summary }) => ["Finished run", "", clipped(said(summary), 120)],
  task_end: ({ asked, why }) => ["Ended run", asked === true ? "as you asked" : "", clipped(said(why), 120)],
  workflow_list: () => ["Looked at", "workflows"],
  workflow_get: ({ id }) => ["Read", `workflow ${said(id)}`],
  workflow_history: ({ id }) => ["Read", `the history of workflow ${said(id)}`],
  workflow_propose: ({ file }) => ["Proposed", proposed(file)],

  chat_mod_guide: () => ["Read", "how to change the look"],
  chat_mod_get: () => ["Checked", "what look is in force"],
  chat_mod_write: ({ reset, why }) => [
    reset ? "Asked to restore" : "Changed",
    reset ? "the system look" : "the look (a draft, waiting for you)",
    clipped(said(why), 120),
  ],
  app_ui_outline: ({ selector }) => [
    "Looked at",
    said(selector) ? `the layout of ${clipped(said(selector), 40)}` : "the app's layout",
  ],
  app_ui_readings: () => ["Looked at", "what readings exist"],
  // Without a result the question is still open, so nothing is said about the answer. An error
  // result is worded as the person's no, which is why whisperOf leaves this tool out of its
  // failure wording.
  app_ui_screenshot: (_input, { result }) => [
    "Asked to see",
    "the window",
    result ? (result.isError ? "you said no" : "you allowed it") : "",
  ],
};

/**
 * Looks the tool up in WORDS and, for a failed call, puts the failure in place of the entry's why;
 * bold and rest stay, so it is still clear what was tried.
 */
export function whisperOf(run: ToolRun): CallWords {
  const tool = toolOf(run);
  const { input, result } = run;
  // Object.hasOwn keeps a tool called "constructor", say, from finding a member that every object
  // inherits. A tool without an entry gets its humanized name and nothing else.
  const [bold, rest = "", why = ""] = Object.hasOwn(WORDS, tool) ? WORDS[tool]!(input, run) : [humanize(tool)];
  // A refused picture is the person's answer, not a failure.
  if (!result?.isError || tool === "app_ui_screenshot") return { bold, rest, why };
  // The trim comes before the split, so leading blank lines do not hide the message: "\nNo such
  // task\nmore" becomes "failed: No such task". The split yields at least one piece even for empty
  // text.
  return { bold, rest, why: clipped(`failed: ${result.text.trim().split("\n", 1)[0]!.trim()}`, 140) };
}

/** The task that a todo call touched. */
export function todoOf(run: ToolRun): string | undefined {
  const { input, result } = run;
  // A failed call touched no task.
  if (result?.isError) return undefined;
  const tool = toolOf(run);
  if (tool === "todo_add") return /todo#(\d+)/.exec(result?.text ?? "")?.[1];
  if (!["todo_update", "todo_done", "todo_claim", "todo_get"].includes(tool)) return undefined;
  return /\d+/.exec(said(input.id))?.[0];
}

const OUTCOME_LINES = 4;
const OUTCOME_WIDTH = 240;

/** The beginning of what a call brought back, and how many lines follow. */
export function outcomeOf({ result }: ToolRun): { text: string; more: number } | undefined {
  if (!result || result.isError) return undefined;
  // The empty array makes flatMap drop a blank line, so blank lines neither take up one of the
  // shown places nor count as more. Indentation at the start of a line is kept.
  const lines = result.text.split("\n").flatMap((line) => line.trimEnd() || []);
  if (!lines.length) return undefined;
  const shown = lines.slice(0, OUTCOME_LINES).map((line) => clipped(line, OUTCOME_WIDTH));
  // With seven lines that are not blank, four are shown and more is 3. Cutting a long line to its
  // width does not add to more.
  return { text: shown.join("\n"), more: lines.length - shown.length };
}
