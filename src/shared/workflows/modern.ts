// What the engine follows of a workflow file: plans, work and landings. Whatever else a file has is read as work that
// the agent does, with the person asked once, before it starts.
import { BRIEF_MAX, type StepKind, stepName, type WorkflowStep } from "./definition";

/** What a step was there for whose kind said it all. */
const PURPOSE: Partial<Record<StepKind, string>> = {
  audit: "Read your own branch against the plan, and mend what does not match it.",
  approve: "The person approves before anything goes on: their Run is that approval.",
};

function purposeOf({ kind, run, gate, brief }: WorkflowStep): string | undefined {
  if (!run) return brief ?? PURPOSE[kind];
  const must = gate === "pass" || gate === "approve";
  const then = must ? "Mend what fails, and report this step only once it passes." : "Report how it went.";
  return [`Run \`${run}\`. ${then}`, brief].filter(Boolean).join(" ").slice(0, BRIEF_MAX);
}

/** The same step as another kind, under the name and with the purpose that the file gave it. */
function asWork(step: WorkflowStep): WorkflowStep {
  const brief = purposeOf(step);
  return { ...step, kind: "work", name: stepName(step), ...(brief && { brief }) };
}

export function modernStep(written: WorkflowStep): WorkflowStep {
  const isOld = written.kind === "check" || written.kind === "audit" || written.kind === "approve";
  const step = isOld ? asWork(written) : written;
  const { run: _run, retries: _retries, model: _model, gate, start, ...kept } = step;
  if (step.kind === "plan") return { ...kept, ...(gate && { gate }), ...(start && { start }) };
  if (step.kind === "work" && step.by === "person") return { ...kept, gate: "approve" };
  const asked = written.kind === "approve" || gate === "approve" || start === "run";
  return asked && step.kind !== "merge" ? { ...kept, start: "run" } : kept;
}

/**
 * A push right behind a step that the person presses Run for is what that Run is about: the two exchange kinds.
 * Where a file says itself that the push has a Run of its own, it stays; saving a workflow must not move its push. In a
 * draft it always has one: a step that was told to ask first must not become the push.
 */
export function modernSteps(written: readonly WorkflowStep[], isDraft = false): WorkflowStep[] {
  const steps = written.map(modernStep);
  for (const [at, step] of steps.entries()) {
    const next = steps[at + 1];
    if (step.kind !== "work" || step.start !== "run" || next?.kind !== "pr") continue;
    if (written[at]?.kind === "work" && (isDraft || written[at + 1]?.start === "run")) {
      steps[at + 1] = { ...next, start: "run" };
      continue;
    }
    const { optional: _optional, by: _by, ...kept } = step;
    steps[at] = { ...kept, kind: "pr" };
    steps[at + 1] = asWork(next);
  }
  return steps;
}
