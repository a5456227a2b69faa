// What one call of an office tool did, in words.

import { isCallOf } from "../../shared/mcp/office";
import { addedIn } from "../../shared/todos/line";
import { clipped } from "../../shared/words";
import { humanize } from "../chat/cards/mcp/mcpNames";
import { toldAs, unmade } from "../chat/cards/tools/verbs";
import type { ToolRun } from "../chat/row";
import { toolOf } from "./calls";
import { areaOf, said, wordsFor } from "./tools";

interface CallWords {
  /** What was done. */
  bold: string;
  /** To what; may be empty. */
  rest: string;
  /** What is worth keeping of it: a reason, a title, or why it failed; may be empty. */
  why: string;
}

/** The call in a word or two, for a tool that the office has. */
export function shortOf(run: ToolRun): string {
  const words = wordsFor(toolOf(run))!.short;
  return typeof words === "string" ? words : words(run.input);
}

/** A refused picture is the person's answer, not a failure. */
export const hasFailed = (run: ToolRun): boolean =>
  run.result?.isError === true && !unmade(run) && !isCallOf("app_ui_screenshot", run.name);

export function whisperOf(run: ToolRun): CallWords {
  const tool = toolOf(run);
  const [bold, rest = "", why = ""] = wordsFor(tool)?.tells(run.input, run) ?? [humanize(tool)];
  const failed = hasFailed(run) && clipped(`failed: ${run.result!.text.trim().split("\n", 1)[0]!.trim()}`, 140);
  const how = failed ? "unfinished" : unmade(run);
  // What is done to a task stands behind its number.
  if (how && bold.startsWith("todo#"))
    return { bold: toldAs(humanize(shortOf(run)), how), rest: bold, why: failed || "" };
  return { bold: toldAs(bold, how), rest, why: failed || why };
}

/** The task that a todo call touched. */
export function todoOf(run: ToolRun): string | undefined {
  const { input, result } = run;
  if (result?.isError) return undefined;
  if (isCallOf("todo_add", run.name)) return addedIn(result?.text ?? "");
  if (areaOf(toolOf(run)) !== "Todos") return undefined;
  return /\d+/.exec(said(input.id))?.[0];
}

const OUTCOME_LINES = 4;
const OUTCOME_WIDTH = 240;

/** The beginning of what a call brought back, and how many lines follow. */
export function outcomeOf({ result }: ToolRun): { text: string; more: number } | undefined {
  if (!result || result.isError) return undefined;
  const lines = result.text.split("\n").flatMap((line) => line.trimEnd() || []);
  if (!lines.length) return undefined;
  const shown = lines.slice(0, OUTCOME_LINES).map((line) => clipped(line, OUTCOME_WIDTH));
  return { text: shown.join("\n"), more: lines.length - shown.length };
}
