import type { ChatRow, GroupRow } from "../row";

const STEP_TOOLS = new Set(["Bash", "Read", "Grep", "Glob", "WebFetch", "WebSearch", "ToolSearch"]);

const isStep = (row: ChatRow): row is GroupRow["steps"][number] =>
  row.kind === "thinking" || (row.kind === "tool" && STEP_TOOLS.has(row.run.name));

/** Folds each run of two or more steps, one of them a call, into one row. */
export function groupSteps(rows: readonly ChatRow[]): ChatRow[] {
  const out: ChatRow[] = [];
  let steps: GroupRow["steps"] = [];
  const close = () => {
    const whole = steps.length > 1 && steps.some((step) => step.kind === "tool");
    out.push(...(whole ? [{ kind: "group" as const, id: steps[0]!.id, steps }] : steps));
    steps = [];
  };
  for (const row of rows) {
    if (isStep(row)) steps.push(row);
    else {
      close();
      out.push(row);
    }
  }
  close();
  return out;
}
