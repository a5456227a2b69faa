// Steps that the app does itself: it runs their command in the agent's folder, and what comes out holds the task or
// lets it go on.
import { Refusal } from "../../shared/refusal";
import type { RunStep, RunWorkflow } from "../../shared/workflows/definition";
import { latestRound, type Run } from "../../shared/workflows/run";
import { checkRuns, entriesFor, type StepView } from "../../shared/workflows/steps";
import { checkFailed, checkGaveUp } from "../../shared/workflows/texts";
import { type Core, runOf, stepOf } from "./core";

export interface ChecksRun {
  /** How many commands ran. */
  ran: number;
  passed: { name: string; run: string; ms: number }[];
  /** A check whose commands the person hasn't approved. */
  waitingApproval?: string;
  /** What the agent is told of a check that failed: it may try again, or not. */
  sendBack?: string;
  gaveUp?: string;
}

/** So often a failed check goes back to the agent when its step doesn't say. */
const RETRIES = 2;

export function createChecks(core: Core) {
  const { deps, append, byId, logStep, mine, states } = core;
  const running = new Set<string>();

  function checkStep(runId: string, id: string): { run: Run; step: RunStep } {
    const { run } = runOf(core, runId);
    const step = stepOf(run.workflow, id);
    if (step?.kind !== "check") throw new Refusal("That is not a check.");
    return { run, step };
  }

  const checksOf = ({ workflow }: Run) => workflow?.steps.filter(({ kind }) => kind === "check") ?? [];

  /** Runs the step's command once; gives which try it was, and how it ended. Undefined while another one runs it. */
  async function tryOnce(run: Run, { id: step, run: command = "" }: RunStep, head: string, folder: string) {
    const key = `${run.id} ${step}`;
    if (running.has(key)) return undefined;
    running.add(key);
    const round = latestRound(run);
    const attempt = checkRuns(round, step).results.length + 1;
    try {
      const result = await deps.run(command, folder);
      const ok = result.exit === 0;
      append({ k: "check", t: core.timeIn(run.id), run: run.id, round: round.n, step, head, attempt, ok, ...result });
      return { ok, attempt, result };
    } finally {
      running.delete(key);
    }
  }

  /** The person ended the task while the command ran, or passed the check over: nothing is to be mended. */
  const isOver = (run: Run, id: string) =>
    run.status === "stopped" || entriesFor(latestRound(run), id).at(-1)?.state === "skipped";

  return {
    /** Runs what is due at that head, one after another; `only` is the step that the person pressed Run on. */
    async runChecks(agentId: string, head: string, { only }: { only?: string } = {}) {
      const done: ChecksRun = { ran: 0, passed: [] };
      for (;;) {
        // What happened while a command ran counts for the next one.
        const run = mine(agentId)[0];
        const folder = deps.cwd(agentId);
        if (!run || !hasWorkflow(run) || run.status === "stopped" || !folder) return done;
        const view = states(run, head).find(isDue);
        const step = stepOf(run.workflow, view?.id ?? "");
        if (!view || !step || view.awaiting) return done;
        if (only !== undefined ? only !== step.id : view.toRun) return done;
        if (!deps.approved(run.workflow)) return { ...done, waitingApproval: step.name };
        if (checkRuns(latestRound(run), step.id).results.some((result) => result.head === head)) return done;

        const tried = await tryOnce(run, step, head, folder);
        if (!tried) return done;
        done.ran += 1;
        const { run: command = "", name, retries = RETRIES } = step;
        if (tried.ok) {
          done.passed.push({ name, run: command, ms: tried.result.ms });
          continue;
        }
        const now = byId(run.id);
        if (!now || isOver(now, step.id)) continue;
        core.reopenDone(now);
        const tries = retries + 1;
        if (tried.attempt >= tries) return { ...done, gaveUp: checkGaveUp({ name, tries }) };
        const failed = { name, run: command, try: tried.attempt, of: tries, result: tried.result };
        return { ...done, sendBack: checkFailed(failed) };
      }
    },

    /** The app ended before a check of the agent's that had begun, or was about to, told how it went. */
    cutOff(agentId: string) {
      const run = mine(agentId)[0];
      const due = run && states(run).find(({ state }) => state === "running");
      if (run?.status === "stopped" || due?.kind !== "check") return false;
      const round = latestRound(run!);
      const last = checkRuns(round, due.id).results.at(-1);
      // After one that failed the agent mends its work first, and reports that.
      return !last || round.steps.some(({ state, t }) => state === "done" && t > last.t);
    },

    skipCheck(runId: string, id: string) {
      const { run } = checkStep(runId, id);
      if (states(run).some((view) => view.id === id && view.state === "passed")) {
        throw new Refusal("That check already passed.");
      }
      logStep(run, id, "skipped");
    },

    /** All its tries are back. */
    rerunCheck(runId: string, id: string) {
      logStep(checkStep(runId, id).run, id, "rerun");
    },

    /** The checks whose commands were declined are asked for again. */
    commandsApproved(runId: string) {
      const { run, round } = runOf(core, runId);
      for (const { id } of checksOf(run)) {
        const last = entriesFor(round, id).findLast(({ state }) => state === "declined" || state === "rerun");
        if (last?.state === "declined") logStep(run, id, "rerun");
      }
    },

    declineCommands(runId: string) {
      const { run } = runOf(core, runId);
      for (const view of states(run)) {
        if (view.kind === "check" && view.state === "waiting" && !view.toRun && !view.awaiting) {
          logStep(run, view.id, "declined");
        }
      }
    },
  };
}

const hasWorkflow = (run: Run): run is Run & { workflow: RunWorkflow } => run.workflow !== undefined;
const isDue = ({ kind, state }: StepView) => kind === "check" && (state === "running" || state === "waiting");
