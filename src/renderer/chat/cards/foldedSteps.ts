/*
 * Folds neighbouring rows of thinking and of common tool calls into group rows, and tells what
 * such a group holds. `groupSteps` makes the groups, `groupSummary` gives their numbers and
 * `groupLabel` their words. The last two sort calls by what `unmade` says of them, so that a
 * refused or unfinished call isn't told as done. Nothing is kept from one call to the next.
 */
import { counted } from "../../../shared/words";
import type { ChatRow, GroupRow, ToolRun } from "../row";
import { textOf } from "./tools/readCall";
import { type TestResult, testResult } from "./tools/testResult";
import { toldAs, type Unmade, unmade } from "./tools/verbs";

/**
 * A tool that isn't listed here ends a run of steps and keeps its own row. One that is added needs
 * a count in `account` as well, or its calls fold away without a word.
 */
const STEP_TOOLS = new Set(["Bash", "Read", "Grep", "Glob", "WebFetch", "WebSearch", "ToolSearch"]);

const isStep = (row: ChatRow): row is GroupRow["steps"][number] =>
  row.kind === "thinking" || (row.kind === "tool" && STEP_TOOLS.has(row.run.name));

/** Folds each run of two or more steps, one of them a call, into one row. */
export function groupSteps(rows: readonly ChatRow[]): ChatRow[] {
  const out: ChatRow[] = [];
  let steps: GroupRow["steps"] = [];
  // Ends the current run. It starts a new array instead of emptying the old one, because the group
  // just pushed holds on to that one.
  const close = () => {
    const whole = steps.length > 1 && steps.some((step) => step.kind === "tool");
    // A run that grows at its end keeps its first step, and with it the group's id.
    out.push(...(whole ? [{ kind: "group" as const, id: steps[0]!.id, steps }] : steps));
    steps = [];
  };
  for (const row of rows) {
    if (isStep(row)) steps.push(row);
    else {
      // The steps gathered so far come before this row, so they have to go out first.
      close();
      out.push(row);
    }
  }
  // The rows may end in the middle of a run, whose steps would otherwise be lost.
  close();
  return out;
}

type Step = GroupRow["steps"][number];

export function groupSummary(steps: readonly Step[]) {
  const runs = steps.flatMap((step) => (step.kind === "tool" ? [step.run] : []));
  // In the order of `runs`, so that one index fits both.
  const hows = runs.map(unmade);
  // A call counts as failed only if `unmade` has nothing to say of it, so none is both failed and
  // denied. One that still asks is in `commands` but in none of the three counts after it.
  return {
    commands: runs.length,
    failed: runs.filter(({ result }, at) => result?.isError && !hows[at]).length,
    denied: hows.filter((how) => how === "denied").length,
    unfinished: hows.filter((how) => how === "unfinished").length,
    sec: steps.reduce((sum, step) => sum + ((step.kind === "tool" ? step.run.sec : step.took) ?? 0), 0),
  };
}

/** Of calls that were made, or of those that weren't, in one way. */
function account(runs: readonly ToolRun[], how: Unmade | undefined): string[] {
  const count = (...names: string[]) => runs.filter(({ name }) => names.includes(name)).length;
  const read = new Set(runs.filter(({ name }) => name === "Read").map(({ input }) => textOf(input, "file_path"))).size;
  const searched = count("Grep", "Glob");
  const lookedUp = count("WebFetch", "WebSearch");
  const ran = count("Bash");
  // A count of 0 takes the place of its phrase and is dropped at the end.
  return [
    read && `Read ${counted(read, "file")}`,
    searched && `Searched ${searched}`,
    lookedUp && `Looked up ${lookedUp} on the web`,
    ran && `Ran ${counted(ran, "command")}`,
  ].flatMap((done) => (done ? toldAs(done, how) : []));
}

/** What a group did in words, empty when there is no word for it, and how its last test run went. */
export function groupLabel(steps: readonly Step[]): { text: string; tests?: TestResult } {
  const runs = steps.flatMap((step) => (step.kind === "tool" ? [step.run] : []));
  // Done, wanted and still asking, told in this order. Denied and unfinished calls are counted
  // together and worded by the first of the two, `hows[0]`.
  const alike: (Unmade | undefined)[][] = [[undefined], ["denied", "unfinished"], ["asks"]];
  const text = alike
    .flatMap((hows) =>
      account(
        runs.filter((run) => hows.includes(unmade(run))),
        hows[0],
      ),
    )
    .map((done, at) => (at ? done[0]!.toLowerCase() + done.slice(1) : done))
    .join(" · ");
  // Calls without a result or with other commands leave gaps here, and `findLast` skips them to
  // reach the latest test run.
  const tests = runs
    .map(({ name, input, result }) =>
      name === "Bash" && result ? testResult(textOf(input, "command"), result.text) : undefined,
    )
    .findLast(Boolean);
  return { text, ...(tests && { tests }) };
}
