/*
 * Folds neighbouring thinking and calls of certain tools into group rows, then counts and words
 * what such a group did. groupSteps collects steps until a row of another kind ends the run, and
 * keeps the order of the rows. groupSummary and groupLabel read a group's steps without changing
 * them.
 */
import { counted } from "../../../shared/words";
import type { ChatRow, GroupRow } from "../row";
import { textOf } from "./tools/read";
import { type TestResult, testResult } from "./tools/testResult";

const STEP_TOOLS = new Set(["Bash", "Read", "Grep", "Glob", "WebFetch", "WebSearch", "ToolSearch"]);

const isStep = (row: ChatRow): row is GroupRow["steps"][number] =>
  row.kind === "thinking" || (row.kind === "tool" && STEP_TOOLS.has(row.run.name));

/** Folds each run of two or more steps, one of them a call, into one row. */
export function groupSteps(rows: readonly ChatRow[]): ChatRow[] {
  const out: ChatRow[] = [];
  let steps: GroupRow["steps"] = [];
  const close = () => {
    // A lone step, or a run of thinking alone, goes out as it was.
    const whole = steps.length > 1 && steps.some((step) => step.kind === "tool");
    out.push(...(whole ? [{ kind: "group" as const, id: steps[0]!.id, steps }] : steps));
    // Needs a new array, as the group just pushed holds the old one.
    steps = [];
  };
  for (const row of rows) {
    if (isStep(row)) steps.push(row);
    else {
      close();
      out.push(row);
    }
  }
  // Without this, steps after the last row of another kind would be lost.
  close();
  return out;
}

type Step = GroupRow["steps"][number];

export interface GroupSummary {
  /**
   * Counts the calls of every tool in the group, not just Bash.
   */
  commands: number;
  failed: number;
  sec: number;
}

export function groupSummary(steps: readonly Step[]): GroupSummary {
  const runs = steps.flatMap((step) => (step.kind === "tool" ? [step.run] : []));
  return {
    commands: runs.length,
    failed: runs.filter(({ result }) => result?.isError).length,
    sec: steps.reduce((sum, step) => sum + ((step.kind === "tool" ? step.run.sec : step.took) ?? 0), 0),
  };
}

/** What a group did in words, empty when there is no word for it, and how its last test run went. */
export function groupLabel(steps: readonly Step[]): { text: string; tests?: TestResult } {
  const runs = steps.flatMap((step) => (step.kind === "tool" ? [step.run] : []));
  const count = (...names: string[]) => runs.filter(({ name }) => names.includes(name)).length;
  // Counts files and not calls: reading a.ts twice gives 1.
  const read = new Set(runs.filter(({ name }) => name === "Read").map(({ input }) => textOf(input, "file_path"))).size;
  const searched = count("Grep", "Glob");
  const lookedUp = count("WebFetch", "WebSearch");
  const ran = count("Bash");
  // Zero counts drop out, so two files read and three searches give "read 2 files · searched 3".
  // ToolSearch has no word here, so a group with no other calls gets an empty text.
  const text = [
    read && `read ${counted(read, "file")}`,
    searched && `searched ${searched}`,
    lookedUp && `looked up ${lookedUp} on the web`,
    ran && `ran ${counted(ran, "command")}`,
  ]
    .filter(Boolean)
    .join(" · ");
  const tests = runs
    .map(({ name, input, result }) =>
      name === "Bash" && result ? testResult(textOf(input, "command"), result.text) : undefined,
    )
    .findLast(Boolean);
  return { text: text && text[0]!.toUpperCase() + text.slice(1), ...(tests && { tests }) };
}
