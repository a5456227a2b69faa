// What a workflow will ask of the person, told from its steps alone, and what there is to look at before it is saved.
import { type StepKind, stepName, type WorkflowDef, type WorkflowStep } from "../../../shared/workflows/definition";
import { changeCount } from "../../../shared/workflows/diff";
import type { DraftView } from "../../../shared/workflows/drafts";

export interface PreviewRow {
  id: string;
  kind: StepKind;
  label: string;
  /** The person is asked there. */
  stops: boolean;
  /** What happens there, in a line addressed to the person. */
  says: string;
}

/**
 * Ends a sentence begun with "the push" or "the merge", so both promise the same condition.
 */
const HELD = "is held until the plan is approved and the findings are seen";

/**
 * Gives one row per step, in step order. The kind of step supplies the basic sentence; waiting for
 * Run and being optional are added around it here.
 */
export function previewOf({ steps }: WorkflowDef): PreviewRow[] {
  return steps.map((step) => {
    const [stops, says] = rowOf(step);
    // A step done by the person is left out, as its own sentence already says what the person
    // does.
    const onRun = step.start === "run" && step.by !== "person";
    const line = `${onRun ? "you press Run, then " : ""}${says}${step.optional ? " (optional: you can skip it)" : ""}`;
    // Waiting for Run is a stop by itself: a check that only reports still stops the person when
    // it starts on Run.
    return { id: step.id, kind: step.kind, label: stepName(step), stops: stops || onRun, says: line };
  });
}

/**
 * Tells whether a step stops the person and in what words. Each kind returns from its own case
 * with no default, so a new kind needs a case here.
 */
function rowOf({ kind, gate, by, start, run, retries = 2 }: WorkflowStep): [stops: boolean, says: string] {
  switch (kind) {
    case "plan":
      // Only "auto" lets a plan through; a missing gate means approval. For work it is the other
      // way round, and a missing gate means no stop.
      return gate === "auto"
        ? [false, "the agent writes a plan; nothing waits for you"]
        : [true, "you approve the plan before any edit"];
    case "work":
      if (by === "person") return [true, "the agent does what it says and reports it, then you say how it went"];
      return gate === "approve" ? [true, "you approve it when the agent says it is done"] : [false, "no stop"];
    case "check": {
      // Retries come on top of the first try, so 2 retries read "up to 3 tries".
      const tries = `the app runs \`${run ?? ""}\` (you approve the command once), up to ${retries + 1} tries`;
      if (gate === "approve") return [true, `${tries}, it must pass, and then you approve it`];
      return gate === "pass" ? [true, `${tries}, and it must pass`] : [false, `${tries}, and it only reports`];
    }
    case "audit":
      return [true, "you look at the findings"];
    case "approve":
      return [true, "you approve it or send it back"];
    case "pr":
      // Looked at before the gate, so a step started by Run gets this sentence whatever its gate;
      // the caller puts "you press Run, then" in front.
      if (start === "run") return [true, "the agent pushes the branch and opens the pull request"];
      if (gate === "approve") return [true, `the push ${HELD}`];
      return [false, "nothing is held: the run ends when the branch is pushed"];
    case "merge":
      return [true, `the merge into the base branch ${HELD}`];
  }
}

export const askRows = (rows: readonly PreviewRow[]): Pick<PreviewRow, "id" | "label" | "says">[] =>
  rows.filter(({ stops }) => stops).map(({ id, label, says }) => ({ id, label, says }));

/**
 * The order of the tests matters: none comes before "all", so an empty workflow doesn't read "all
 * 0 steps", and one comes before it to keep the singular. Then 2 stops in 4 rows give "2 of 4",
 * and 4 in 4 give "all 4".
 */
export function stopsLine(rows: readonly PreviewRow[]): string {
  const stops = askRows(rows).length;
  if (stops === 0) return "Nothing waits for you.";
  if (stops === 1) return "You stop at 1 step.";
  return stops === rows.length ? `You stop at all ${stops} steps.` : `You stop at ${stops} of ${rows.length} steps.`;
}

export interface ReviewCounts {
  changes: number;
  stops: number;
  notes: number;
  /** For the cards of steps that differ from the saved workflow. */
  marks: Record<string, "new" | "changed">;
}

/**
 * Counts what there is to look at before saving. The rows are passed in, so the stops agree with
 * the preview made from them.
 */
export function reviewSummary({ diff, stale, skills, commands }: DraftView, rows: readonly PreviewRow[]): ReviewCounts {
  // Each entry is one note at most: three granted skills count once, so the total lies between 0
  // and 3.
  const notes = [stale, Object.values(skills).includes("granted"), commands.length > 0];
  const counts = { stops: askRows(rows).length, notes: notes.filter(Boolean).length };
  // A new workflow has no saved one to differ from, so its steps are not all marked as new. Stops
  // and notes still count.
  if (diff.isNew || diff.same) return { ...counts, changes: 0, marks: {} };
  const marks = [
    ...diff.added.map(({ id }) => [id, "new"] as const),
    ...diff.changed.map(({ id }) => [id, "changed"] as const),
  ];
  // Marks cover added and changed steps only; a removed step has no card to carry one.
  return { ...counts, changes: changeCount(diff), marks: Object.fromEntries(marks) };
}
