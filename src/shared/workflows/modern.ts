// What the engine follows of a workflow file: plans, work and landings. Whatever else a file has is read as work that
// the agent does, with the person asked once, before it starts.
import type { WorkflowStep } from "./definition";

export function modernStep(step: WorkflowStep): WorkflowStep {
  const { run: _run, retries: _retries, model: _model, gate, start, ...kept } = step;
  if (step.kind === "plan") return { ...kept, ...(gate && { gate }), ...(start && { start }) };
  const work = step.kind !== "pr" && step.kind !== "merge";
  const modern: WorkflowStep = { ...kept, kind: work ? "work" : step.kind };
  if (work && step.by === "person") return { ...modern, gate: "approve" };
  const asked = step.kind === "approve" || gate === "approve" || start === "run";
  return asked && step.kind !== "merge" ? { ...modern, start: "run" } : modern;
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
    steps[at + 1] = { ...next, kind: "work" };
  }
  return steps;
}
