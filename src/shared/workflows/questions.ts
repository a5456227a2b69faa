// What the office and the window ask of a run besides its steps.
import { isSkippable, type RunStep } from "./definition";
import { latestRound, type Round, type Run } from "./run";
import { entriesFor, LATER, type StepCtx, stepOn, stepStates, stepsLeft } from "./steps";

/** The plans that wait for the person. One of an ended run, or of a round that is over, waits for nobody. */
export const pendingPlans = (runs: readonly Run[]): { run: Run; round: Round }[] =>
  runs
    .filter(({ status }) => status !== "stopped")
    .map((run) => ({ run, round: latestRound(run) }))
    .filter(({ round }) => round.plan?.state === "submitted");

export interface RefusedAsk {
  id: string;
  name: string;
  skippable: boolean;
  /** The names of the steps that are still to come after it. */
  rest: string[];
}

/** The step that the person refused without saying yet how the task goes on. */
export function refusedAsk(run: Run, ctx: StepCtx): RefusedAsk | undefined {
  if (run.status !== "open" || !run.workflow) return undefined;
  const states = stepStates(run, ctx);
  const at = states.findIndex(({ state, kind }) => state === "failed" && kind !== "check" && kind !== "audit");
  const step = states[at];
  if (!step || entriesFor(latestRound(run), step.id).at(-1)?.note === LATER) return undefined;
  return {
    id: step.id,
    name: step.name,
    skippable: isSkippable(run.workflow.steps[at]!),
    rest: stepsLeft(states.slice(at + 1)).map(({ name }) => name),
  };
}

/** Nothing stands before the run's audit any more. */
export function readyForAudit(run: Run, ctx: StepCtx): boolean {
  const states = stepStates(run, ctx);
  const at = states.findIndex(({ kind }) => kind === "audit");
  return ctx.auditOn && at >= 0 && !stepOn(states.slice(0, at));
}

/** The step whose entries say that the review is set aside; a run without a workflow has one, too. */
export const auditStepId = ({ workflow }: Run): string | undefined =>
  workflow ? workflow.steps.find(({ kind }) => kind === "audit")?.id : "audit";

export function auditSetAside(run: Run, roundN?: number): boolean {
  const round = roundN === undefined ? latestRound(run) : run.rounds.find(({ n }) => n === roundN);
  const id = auditStepId(run);
  return !!round && id !== undefined && entriesFor(round, id).at(-1)?.state === "skipped";
}

/** Nothing was done in it: dropping it loses nothing. */
export const noWorkRecorded = ({ items, rounds }: Run): boolean =>
  items.length === 0 &&
  rounds.every(
    ({ commits, steps }) =>
      commits.length === 0 && !steps.some(({ state }) => state === "done" || state === "approved"),
  );

/** The steps that wait for the person's Run. */
export const toRunSteps = (runs: readonly Run[], ctxFor: (run: Run) => StepCtx): { run: Run; step: RunStep }[] =>
  runs
    .filter(({ status, workflow }) => status !== "stopped" && workflow)
    .flatMap((run) => {
      const states = stepStates(run, ctxFor(run));
      return run.workflow!.steps.filter((_, at) => states[at]?.toRun).map((step) => ({ run, step }));
    });

/** The agent asks to skip all that the task is about, and did nothing for it: it needed no workflow. */
export function skipsEverything(run: Run): boolean {
  const needed = run.workflow?.steps.filter(({ kind, optional }) => kind !== "plan" && !optional) ?? [];
  const asked = run.skipAsk?.steps ?? [];
  return needed.length > 0 && needed.every(({ id }) => asked.includes(id)) && noWorkRecorded(run);
}
