import { Refusal } from "../../shared/refusal";
import { type LandingKind, landingKind, type RunStep, type RunWorkflow } from "../../shared/workflows/definition";
import { lanesOf } from "../../shared/workflows/lanes";
import { latestRound, type Round, type Run } from "../../shared/workflows/run";
import { shape, stepStates, stepsLeft, waitsToBegin } from "../../shared/workflows/steps";
import type { Core, WorkflowsDeps } from "./engine";
import { createRunLog } from "./runLog";

export function createCore(file: string, deps: WorkflowsDeps): Core {
  const ctx: Core["ctx"] = ({ workflow }, head) => ({
    auditOn: deps.dial() !== "economy",
    approved: !workflow || deps.approved(workflow),
    ...(head && { head }),
  });
  const states: Core["states"] = (run, head) => stepStates(run, ctx(run, head));
  const log = createRunLog(file);
  return {
    ...log,
    append(...events) {
      log.append(...events);
      deps.changed();
    },
    deps,
    newRunId() {
      let id = deps.newId();
      while (log.byId(id)) id = deps.newId();
      return id;
    },
    ctx,
    states,
    lanes: (run) => lanesOf(run, ctx(run)),
    left: (run) => stepsLeft(states(run)).length,
    nextLeft(run) {
      const next = stepsLeft(states(run))[0];
      const step = next && run.workflow?.steps.find(({ id }) => id === next.id);
      return step && { ...shape(step), start: waitsToBegin(next) };
    },
    taskOf: (agentId, by, head) =>
      [log.ownerOf(agentId, head), log.mine(agentId)[0]].find((run) => run && endsBy(run) === by),
  };
}

/** A task whose workflow says nothing of it ends in its agent's base. */
export const endsBy = ({ workflow }: Run): LandingKind => landingKind(workflow) ?? "merge";

/** The run with its latest round, or a refusal. */
export function runOf(core: Core, runId: string): { run: Run; round: Round } {
  const run = core.byId(runId);
  if (!run) throw new Refusal("No such run.");
  return { run, round: latestRound(run) };
}

export const stepOf = (workflow: RunWorkflow | undefined, id: string): RunStep | undefined =>
  workflow?.steps.find((step) => step.id === id);
