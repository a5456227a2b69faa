// What the person decides about a task's steps.
import { Refusal } from "../../shared/refusal";
import { unletBelow } from "../../shared/workflows/along";
import { isLanding, isSkippable } from "../../shared/workflows/definition";
import { refusedAsk } from "../../shared/workflows/questions";
import { commitsOf, latestRound, type Run } from "../../shared/workflows/run";
import { approvedFor, asksForWord, LATER, stepOn, stepsLeft } from "../../shared/workflows/steps";
import { type Core, runOf, stepOf } from "./core";
import type { StepReports } from "./reports";

export function createDecisions(core: Core, { reopen, nextAfter }: Pick<StepReports, "reopen" | "nextAfter">) {
  const { deps, append, logStep, mine, reopenDone, states } = core;

  function find(runId: string, id: string) {
    const { run, round } = runOf(core, runId);
    const step = stepOf(run.workflow, id);
    const view = states(run).find((view) => view.id === id);
    if (!step || !view) throw new Refusal("No such step.");
    return { run, round, step, view };
  }

  /** A step that the person refused. */
  function refused(runId: string, id: string) {
    if (!core.byId(runId)) throw new Refusal("No such step.");
    const found = find(runId, id);
    if (found.view.state !== "failed") throw new Refusal("That step was not refused.");
    return found;
  }

  /** Nothing but the person's word makes these the agent's to do. */
  const sentBack = (run: Run) =>
    run.status === "stopped"
      ? []
      : states(run).filter(({ kind, state }) => state === "running" && (isLanding(kind) || kind === "audit"));

  /** What each agent's branch ever had. It is looked at before each word of the person's. */
  const seen = new Map<string, Set<string>>();
  const isPersons = (sha: string) => commitsOf(core.runWith(sha)).some((c) => c.sha === sha && c.byPerson);

  const namesOf = ({ workflow }: Run, ids: readonly string[]) => ids.map((id) => stepOf(workflow, id)?.name ?? id);

  return {
    startStep(runId: string, id: string) {
      const { run, round, step, view } = find(runId, id);
      refuseStopped(run);
      if (step.start !== "run" || (step.kind !== "plan" && step.kind !== "work")) {
        throw new Refusal("That step does not wait for Run.");
      }
      if (!view.toRun) throw new Refusal("That step is not waiting for Run.");
      append({ k: "start", t: deps.now(), run: run.id, round: round.n, step: id });
      return step.name;
    },

    skipStep(runId: string, id: string) {
      const { run, step } = find(runId, id);
      const mayBe = step.kind === "work" || step.kind === "approve" || step.kind === "pr";
      if (!mayBe || (!step.optional && !isSkippable(step))) throw new Refusal("That step cannot be skipped.");
      logStep(run, id, "skipped");
      return step.name;
    },

    askAgain(runId: string, id: string) {
      const { run } = refused(runId, id);
      return reopen(run, id);
    },

    answerSkip(runId: string, approve: boolean) {
      const run = core.byId(runId);
      if (!run?.skipAsk) throw new Refusal("Nothing waits to be skipped.");
      const { steps, why } = run.skipAsk;
      const open = stepsLeft(states(run)).filter(({ id }) => approve && steps.includes(id));
      for (const { id } of open) logStep(run, id, "skipped", { note: why });
      const answer = { round: latestRound(run).n, state: approve ? "approved" : "declined" } as const;
      append({ k: "skipans", t: deps.now(), run: run.id, ...answer });
      return { names: namesOf(run, steps), why };
    },

    closeStep(runId: string, id: string) {
      const { run } = runOf(core, runId);
      if (run.status !== "open") throw new Refusal("This run has ended.");
      const { step, view } = find(runId, id);
      const { name } = step;
      if (step.kind !== "work" || step.by === "person") {
        throw new Refusal(`"${name}" is not a step of the agent's: the app or you do it.`);
      }
      const current = stepOn(states(run));
      if (current?.id !== id) throw new Refusal(`The run is on "${current?.name ?? "nothing"}", not "${name}".`);
      if (view.toRun) throw new Refusal(`"${name}" has not started: press Run on it first.`);
      logStep(run, id, "done", { byPerson: true, note: "Marked done by the person." });
      const next = nextAfter(run, id);
      return { name, ...(next && { next }) };
    },

    declineStep(runId: string, id: string) {
      const { run, step } = find(runId, id);
      if (step.optional) throw new Refusal("That step is optional: skip it instead.");
      refuseStopped(run);
      // How it goes on is asked of an open task only.
      reopenDone(run);
      logStep(run, id, "declined");
      return step.name;
    },

    approveStep(runId: string, id: string, decision: "approved" | "changes", { note }: { note?: string } = {}) {
      const { run } = runOf(core, runId);
      refuseStopped(run);
      const waits = states(run).some((view) => view.id === id && (asksForWord(view) || view.early));
      if (!waits) throw new Refusal("Nothing is waiting for approval there.");
      if (decision === "changes") reopenDone(run);
      const kind = stepOf(run.workflow, id)!.kind;
      // Their yes is to all that goes out by it: the earlier tasks' work lies below.
      const below = decision === "approved" && isLanding(kind) ? unletBelow(run, mine(run.agent), core.ctx, kind) : [];
      for (const other of below) {
        logStep(other, other.workflow!.steps.find((step) => step.kind === kind)!.id, "approved");
      }
      logStep(run, id, decision, note ? { note } : {});
    },

    /** The person sent the task's push or merge back, and the agent is at that now. */
    landingSentBack: (run: Run) => sentBack(run).some(({ kind }) => isLanding(kind)),

    /** The agent's turn is over: what was sent back to it is asked about again, unless it hasn't heard of that yet. */
    turnOver(agentId: string, hasHeard: (runId: string) => boolean) {
      for (const run of mine(agentId).filter(({ id }) => hasHeard(id))) {
        for (const { id } of sentBack(run)) logStep(run, id, "rerun");
      }
    },

    /**
     * The agent's branch has those commits over its base, the newest last. A push that the person let out before is asked about
     * again where others have come than the person's: one that was made earlier, elsewhere or by somebody else, doesn't tell by
     * its time that it came since.
     */
    branchAt(agentId: string, commits: readonly string[]) {
      const before = seen.get(agentId) ?? new Set(commits);
      const come = commits.filter((sha) => !before.has(sha));
      seen.set(agentId, before);
      for (const sha of come) before.add(sha);
      if (come.every(isPersons)) return;
      if (deps.letLand.get(agentId)) {
        deps.letLand.delete(agentId);
        deps.changed();
      }
      const run = core.taskOf(agentId, "pr", commits.at(-1));
      if (!run) return;
      // Also one that a new plan keeps back just now.
      for (const { id, kind, state } of states(run)) {
        if (isLanding(kind) && state !== "passed" && approvedFor(latestRound(run), id)) logStep(run, id, "rerun");
      }
    },

    skipRefused(runId: string, id: string) {
      const { run, step } = refused(runId, id);
      if (!isSkippable(step)) {
        throw new Refusal(`"${step.name}" cannot be skipped: ask again later, or stop here.`);
      }
      logStep(run, id, "skipped", { note: "Skipped by the person after refusing it." });
      return step.name;
    },

    deferRefused(runId: string, id: string) {
      const { run, step } = refused(runId, id);
      logStep(run, id, "declined", { note: LATER });
      return step.name;
    },

    /** Of the agent's latest run, or of that one. */
    waitingStep(agentId: string, run: Run | undefined = mine(agentId)[0]) {
      // One that was stopped may stand on a step for ever.
      if (!run || run.status === "stopped") return undefined;
      const step = states(run).find(
        (view) => asksForWord(view) || (view.toRun && (view.kind === "plan" || view.kind === "work")),
      );
      return step && { run: run.id, step: step.id, name: step.name, toRun: !!step.toRun };
    },

    skipAsked(agentId: string) {
      const run = mine(agentId)[0];
      return run?.skipAsk && { run: run.id, names: namesOf(run, run.skipAsk.steps), why: run.skipAsk.why };
    },

    refusedFor(agentId: string) {
      const run = mine(agentId)[0];
      // A question to skip comes first.
      const ask = run && !run.skipAsk ? refusedAsk(run, core.ctx(run)) : undefined;
      return ask && { run: run!.id, ...ask };
    },

    refusedSteps(agentId: string) {
      const run = mine(agentId)[0];
      const refused = run
        ? states(run).filter(({ state, kind }) => state === "failed" && kind !== "check" && kind !== "audit")
        : [];
      return refused.map(({ name }) => name);
    },
  };
}

/** Another window may have ended the run while this one still showed its steps. */
function refuseStopped({ status }: Run): void {
  if (status === "stopped") throw new Refusal("This run has ended.");
}
