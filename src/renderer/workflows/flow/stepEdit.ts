// What the person can change in the steps of a draft. Each edit gives a new workflow, or the same object where it can't
// be made. Whether the result is a valid workflow is for the checker to say.
import {
  endedId,
  GATES,
  isLanding,
  OPTIONAL_KINDS,
  SKILL_KINDS,
  SKIPPABLE_KINDS,
  START_KINDS,
  STEP_ID_MAX,
  STEPS_MAX,
  type StepKind,
  type WorkflowDef,
  type WorkflowStep,
} from "../../../shared/workflows/definition";
import { modernStep } from "../../../shared/workflows/modern";

/** Who does a step. */
export const DOERS = ["agent", "command", "reviewer", "you"] as const;
export type Doer = (typeof DOERS)[number];
/** The part that a step plays in a task. */
export const ROLES = ["none", "plan", "pr", "land"] as const;
export type StepRole = (typeof ROLES)[number];

const PARTS: Record<StepKind, [Doer, StepRole]> = {
  plan: ["agent", "plan"],
  work: ["agent", "none"],
  check: ["command", "none"],
  audit: ["reviewer", "none"],
  approve: ["you", "none"],
  pr: ["agent", "pr"],
  merge: ["you", "land"],
};

export const whoOf = (kind: StepKind): Doer => PARTS[kind][0];
export const roleOf = (kind: StepKind): StepRole => PARTS[kind][1];

/** The kind of step that this doer does in that part; undefined for what they can't do. */
const kindFor = (doer: Doer, role: StepRole): StepKind | undefined =>
  (Object.keys(PARTS) as StepKind[]).find((kind) => whoOf(kind) === doer && roleOf(kind) === role);

/** Whether that choice stays one: some kinds are read back as work. */
export function whoCan(doer: Doer, role: StepRole): boolean {
  const kind = kindFor(doer, role);
  return kind !== undefined && modernStep({ id: "step", kind }).kind === kind;
}

/** At the end, but before a landing that ends the workflow. */
export function addStep(workflow: WorkflowDef, kind: StepKind): WorkflowDef {
  const { steps } = workflow;
  const last = steps.at(-1);
  const isBefore = last && isLanding(last.kind) && !isLanding(kind);
  return insertStepAt(workflow, steps.length - (isBefore ? 1 : 0), kind);
}

export function insertStepAt(workflow: WorkflowDef, place: number, kind: StepKind): WorkflowDef {
  return put(workflow, place, { id: freeId(workflow, kind), kind, ...(kind === "check" && { run: "" }) });
}

export function duplicateStep(workflow: WorkflowDef, place: number): WorkflowDef {
  const step = workflow.steps[place];
  if (!step) return workflow;
  const name = step.name && `${step.name} copy`.slice(0, 40);
  return put(workflow, place + 1, { ...step, id: freeId(workflow, step.id), ...(name && { name }) });
}

/** The step and its neighbour above or below change places. */
export function moveStep(workflow: WorkflowDef, place: number, by: -1 | 1): WorkflowDef {
  return workflow.steps[place + by] ? moveStepTo(workflow, place, place + by) : workflow;
}

/** The step ends up at that place. */
export function moveStepTo(workflow: WorkflowDef, place: number, target: number): WorkflowDef {
  const { steps } = workflow;
  const step = steps[place];
  const to = Math.min(Math.max(target, 0), steps.length - 1);
  if (!step || to === place) return workflow;
  return { ...workflow, steps: steps.toSpliced(place, 1).toSpliced(to, 0, step) };
}

/** Puts the second step right after the first. */
export function moveAfter(workflow: WorkflowDef, before: string, moved: string): WorkflowDef {
  const placeOf = (id: string) => workflow.steps.findIndex((step) => step.id === id);
  const [first, from] = [placeOf(before), placeOf(moved)];
  if (first < 0 || from < 0 || first === from) return workflow;
  return moveStepTo(workflow, from, from < first ? first : first + 1);
}

export function removeStep(workflow: WorkflowDef, place: number): WorkflowDef {
  const { steps } = workflow;
  return steps[place] && steps.length > 1 ? { ...workflow, steps: steps.toSpliced(place, 1) } : workflow;
}

/** Sets these fields; one that is given without a value, or with an empty one, goes. */
export function setStep(workflow: WorkflowDef, place: number, patch: Partial<WorkflowStep>): WorkflowDef {
  const step = workflow.steps[place];
  if (!step) return workflow;
  const isEmpty = (value: unknown) => value === undefined || value === "" || (Array.isArray(value) && !value.length);
  const fields = Object.entries({ ...step, ...patch }).filter(([name, value]) => !(name in patch && isEmpty(value)));
  return replace(workflow, place, Object.fromEntries(fields) as unknown as WorkflowStep);
}

/** Who finishes a work step. The person is asked about theirs once, at its end, so it never waits for Run. */
export function withBy(workflow: WorkflowDef, place: number, by: "agent" | "person"): WorkflowDef {
  if (workflow.steps[place]?.kind !== "work") return workflow;
  const patch: Partial<WorkflowStep> =
    by === "person" ? { by, start: undefined } : { by: undefined, confirm: undefined, reject: undefined };
  return setStep(workflow, place, patch);
}

/** Gives the step to another doer: in its part, or where they can't play that, in none. */
export function withWho(workflow: WorkflowDef, place: number, doer: Doer): WorkflowDef {
  const step = workflow.steps[place];
  if (!step || whoOf(step.kind) === doer) return workflow;
  const kind = kindFor(doer, roleOf(step.kind)) ?? kindFor(doer, "none");
  return kind ? replace(workflow, place, asKind(step, kind)) : workflow;
}

export function withRole(workflow: WorkflowDef, place: number, role: StepRole): WorkflowDef {
  const step = workflow.steps[place];
  const kind = step && kindFor(whoOf(step.kind), role);
  return kind && kind !== step.kind ? replace(workflow, place, asKind(step, kind)) : workflow;
}

/** The step as another kind: only what that kind can have stays. */
export function asKind(step: WorkflowStep, kind: StepKind): WorkflowStep {
  const { id, name, brief, gate, start, optional, skippable, skills, by, confirm, reject, run, retries, model } = step;
  const kept: Partial<WorkflowStep> = {
    ...{ name, brief },
    ...(gate && GATES[kind].includes(gate) && { gate }),
    ...(START_KINDS.includes(kind) && { start }),
    ...(OPTIONAL_KINDS.includes(kind) && { optional }),
    ...(SKIPPABLE_KINDS.includes(kind) && { skippable }),
    ...(SKILL_KINDS.includes(kind) && { skills }),
    ...(kind === "work" && { by, confirm, reject }),
    ...(kind === "check" && { run: run ?? "", retries }),
    ...(kind === "audit" && { model }),
  };
  const fields = Object.entries(kept).filter(([, value]) => value !== undefined);
  return { id, kind, ...Object.fromEntries(fields) };
}

function put(workflow: WorkflowDef, place: number, step: WorkflowStep): WorkflowDef {
  const { steps } = workflow;
  return steps.length < STEPS_MAX ? { ...workflow, steps: steps.toSpliced(Math.max(place, 0), 0, step) } : workflow;
}

const replace = (workflow: WorkflowDef, place: number, step: WorkflowStep): WorkflowDef => ({
  ...workflow,
  steps: workflow.steps.with(place, step),
});

function freeId({ steps }: WorkflowDef, base: string): string {
  const isFree = (id: string) => !steps.some((step) => step.id === id);
  let id = base;
  for (let n = 2; !isFree(id); n += 1) id = endedId(base, `-${n}`, STEP_ID_MAX);
  return id;
}
