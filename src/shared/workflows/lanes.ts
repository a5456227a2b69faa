// Work that was added to an open run goes through the first steps by itself, and joins the rest before anything that
// asks the person.
import { isLanding, laneSteps, type RunWorkflow } from "./definition";
import { hasLanded, latestRound, type Run } from "./run";
import { isThrough, type Lane, type StepCtx, type StepView, stepStates } from "./steps";

/** The steps that added work has of its own. */
export const laneStepIds = (workflow: Pick<RunWorkflow, "steps">): string[] => laneSteps(workflow).map(({ id }) => id);

/** The work added in the run's latest round; what was added before went with its own round. */
export function lanesOf(run: Run, ctx: StepCtx): Lane[] {
  const { workflow } = run;
  const steps = workflow ? laneSteps(workflow) : [];
  if (!workflow || steps.length === 0) return [];
  const round = latestRound(run);
  const join = workflow.steps[steps.length]?.id;
  // Checks and reviews are of the whole branch: the person's word on one counts for all work.
  const shared = new Set(steps.flatMap(({ id, kind }) => (kind === "check" || kind === "audit" ? id : [])));
  return run.items.flatMap(({ title, t }, at) => {
    if (t < round.startedAt) return [];
    const item = at + 2;
    const begun = (id: string) => round.steps.some((e) => e.step === id && e.item === undefined && e.t <= t);
    const fork = workflow.steps.findLast(({ id }) => begun(id))?.id;
    const own = {
      ...round,
      plan: round.plan && round.plan.submittedAt >= t ? round.plan : undefined,
      starts: undefined,
      steps: round.steps
        .filter((entry) => entry.item === item || (entry.item === undefined && shared.has(entry.step)))
        .map(({ item: _, ...entry }) => entry),
    };
    const states = stepStates({ ...run, workflow: { ...workflow, steps }, rounds: [own] }, ctx);
    return { item, title, at: t, ...(fork && { fork }), ...(join && { join }), steps: states };
  });
}

export const isOpenWork = (step: StepView): boolean => step.kind === "work" && !isThrough(step);

/** All its work has landed: what is asked for now is a task of its own. */
export const isOver = (run: Run, ctx: StepCtx): boolean =>
  hasLanded(run) &&
  !openLane(run, ctx) &&
  stepStates(run, ctx).every((step) => !isLanding(step.kind) || isThrough(step));

/** The added work that is under way, and its step; undefined once only the shared steps are left. */
export function openLane(
  run: Run,
  ctx: StepCtx,
): { item: number; title: string; step: Pick<StepView, "id" | "name"> } | undefined {
  for (const { item, title, steps } of lanesOf(run, ctx).reverse()) {
    const step = steps.find(isOpenWork);
    if (step) return { item, title, step: { id: step.id, name: step.name } };
  }
  return undefined;
}
