// How a task begins, takes more work, and ends.
import { Refusal } from "../../shared/refusal";
import { isLeft, whyNot } from "../../shared/workflows/along";
import { namedSkills, type RunStep } from "../../shared/workflows/definition";
import type { RunEvent, TroubleKind } from "../../shared/workflows/events";
import { isOpenWork, isOver, openLane } from "../../shared/workflows/lanes";
import { noWorkRecorded } from "../../shared/workflows/questions";
import { hasLanded, latestRound, type Run } from "../../shared/workflows/run";
import { endsBy, reported, started, stepOn, stepsLeft, waitsToBegin } from "../../shared/workflows/steps";
import type { StepNow } from "./brief";
import { type Core, runOf, stepOf } from "./core";

export type Tasks = ReturnType<typeof createTasks>;

const REASON_MAX = 200;
/** The same failure so soon again is the same one. */
const SAME_TROUBLE_MS = 5_000;

export function createTasks(core: Core) {
  const { deps, append, openRun, mine, states } = core;

  function link(runId: string, agentId: string, have: readonly string[] = []): void {
    const todo = deps.todoOf(agentId);
    if (todo && !have.includes(todo)) append({ k: "todo", t: deps.now(), run: runId, todo });
  }

  /** More work on the run's last task: it goes on in a round of its own. */
  function follow(run: Run): string {
    const { id, agent, workflow, todos } = run;
    if (run.status !== "open") {
      append({ k: "round", t: deps.now(), run: id });
      const now = workflow && deps.pick(agent, workflow.id);
      if (now && now.id === workflow.id && now.hash !== workflow.hash) {
        append({ k: "workflow", t: deps.now(), run: id, workflow: now });
      }
    }
    link(id, agent, todos);
    return id;
  }

  /** Refuses to finish a task whose steps the agent never reported. */
  function refuseUnreported(run: Run): void {
    for (const { item, steps } of core.lanes(run)) {
      const step = steps.filter(isOpenWork).find(({ id }) => !stepOf(run.workflow, id)?.optional);
      if (step) throw new Refusal(`Report "${step.name}" for item ${item} first: it was never done.`);
    }
    const refused = states(run).some(({ kind, state }) => state === "failed" && kind !== "check" && kind !== "audit");
    if (refused) return;
    const round = latestRound(run);
    const needed = unreported(run).filter(({ optional }) => !optional);
    const waits = (step: (typeof needed)[number]) => step.start === "run" && !started(round, step.id);
    const forgotten = needed.find((step) => !waits(step));
    if (forgotten) throw new Refusal(`Report "${forgotten.name}" first: it was never done.`);
    const waiting = needed[0];
    if (waiting) {
      const then = "nothing is finished until they do. Stop here and wait; their Run arrives as your next message.";
      throw new Refusal(`The person has not pressed Run on "${waiting.name}" yet: ${then}`);
    }
  }

  /** Ends a run; those steps are taken as done, or as left out where that was allowed. */
  function close(run: Run, steps: readonly RunStep[], summary?: string): void {
    const at = { t: deps.now(), run: run.id };
    const round = latestRound(run).n;
    const taken = steps.map(({ id, optional }): RunEvent => {
      return { k: "step", ...at, round, step: id, state: optional ? "skipped" : "done", implicit: true };
    });
    append(...taken, { k: "done", ...at, ...(summary && { summary }) });
  }

  function endRun(runId: string, why: string): string[] {
    const { run, round } = runOf(core, runId);
    if (run.status === "stopped") throw new Refusal("This run is already ended.");
    const note = why.trim().slice(0, REASON_MAX) || "The person ended this run.";
    const left = stepsLeft(states(run));
    const at = { t: deps.now(), run: runId, round: round.n };
    append(
      ...(run.skipAsk ? [{ k: "skipans", ...at, state: "declined" } as const] : []),
      ...left.map(({ id }): RunEvent => ({ k: "step", ...at, step: id, state: "skipped", note })),
      { k: "stop", t: at.t, run: runId },
    );
    // Its next task may go on with them.
    const next = openRun(run.agent)?.todos ?? [];
    deps.letGo(
      run.agent,
      run.todos.filter((todo) => !next.includes(todo)),
    );
    return left.map(({ name }) => name);
  }

  const drop = (runId: string) => append({ k: "drop", t: deps.now(), run: runId });
  const planRequired = ({ workflow }: Run) =>
    !workflow || workflow.steps.some(({ kind, gate }) => kind === "plan" && gate !== "auto");

  return {
    link,
    endRun,
    planRequired,

    applies: (agentId: string, requested?: string) =>
      !deps.noWorkflow(agentId) || (!!requested && deps.pick(agentId, requested)?.id === requested),

    /** Takes the request into the agent's open run; undefined when it is a task of its own. */
    addition(agentId: string, title: string, followUp = false) {
      const run = followUp ? undefined : openRun(agentId);
      if (!run || run.auto || isOver(run, core.ctx(run))) return undefined;
      // Where all is done, nothing could ever finish the steps that the new work brings.
      if (run.workflow && core.left(run) === 0 && !openLane(run, core.ctx(run))) return undefined;
      append({ k: "item", t: deps.now(), run: run.id, title });
      link(run.id, agentId, run.todos);
      return core.byId(run.id);
    },

    begin(
      agentId: string,
      title: string,
      { followUp = false, workflow: requested }: { followUp?: boolean; workflow?: string } = {},
    ) {
      if (!deps.enabled()) throw new Refusal("Workflows are off.");
      const who = deps.who(agentId);
      if (!who) throw new Refusal("Unknown agent.");
      const last = mine(agentId)[0];
      // One that the app began from a commit has no workflow and holds nothing: what follows it is a task of its own.
      if (followUp && last && !last.auto) return follow(last);
      if (last?.status === "open") append({ k: "done", t: deps.now(), run: last.id });
      const run = core.newRunId();
      const workflow = deps.pick(agentId, requested);
      append({ k: "begin", t: deps.now(), run, agent: agentId, ...who, title, ...(workflow && { workflow }) });
      link(run, agentId);
      return run;
    },

    done(agentId: string, summary?: string) {
      const last = mine(agentId)[0];
      // It was over with its landing already.
      if (last && !openRun(agentId) && hasLanded(last)) return;
      const run = core.taskNow(agentId);
      refuseUnreported(run);
      // Switched off, workflows hold only what is open.
      const ctx = core.ctx(run);
      const unsaid = deps.enabled() || ctx.letOut ? [] : whyNot(run, ctx, endsBy(run));
      if (unsaid.length > 0) {
        throw new Refusal(`${unsaid.join(" ")} Stop here and wait: the person's answer arrives as your next message.`);
      }
      close(
        run,
        unreported(run).filter(({ optional }) => optional),
        summary,
      );
    },

    /** The app ends that run, with whatever its agent didn't report. */
    finish(runId: string) {
      const run = core.byId(runId);
      if (run?.status === "open") close(run, unreported(run));
    },

    endByAgent(agentId: string, why: string, { changed, asked }: { changed: boolean; asked: boolean }) {
      const run = core.taskNow(agentId);
      const reason = why.trim().slice(0, REASON_MAX);
      if (!reason) throw new Refusal("Say why in a few words: the person is told.");
      const { title } = run;
      if (!changed) {
        drop(run.id);
        return { outcome: "dropped", title };
      }
      if (!asked) {
        throw new Refusal("This run has changed work: finish its steps, or ask the person whether to end it.");
      }
      endRun(run.id, `Ended by the agent: ${reason}`);
      return { outcome: "ended", title };
    },

    dropRun(runId: string) {
      const { run } = runOf(core, runId);
      const isEmpty = run.status === "open" && noWorkRecorded(run);
      if (!isEmpty) throw new Refusal("This run has work recorded: end it instead.");
      drop(runId);
      return run.title;
    },

    stopAll() {
      for (const { id, agent, todos } of core.runs().filter(({ status }) => status === "open")) {
        append({ k: "stop", t: deps.now(), run: id });
        deps.letGo(agent, todos);
      }
    },

    /** The agent was removed: nobody goes on with its tasks, or lands what they made. */
    agentGone(agentId: string) {
      for (const run of mine(agentId)) {
        if (isOver(run, core.ctx(run)) || run.auto) {
          if (run.status === "open") close(run, unreported(run));
        } else if (run.status === "open" || (run.status === "done" && core.left(run) > 0)) {
          endRun(run.id, "The agent was removed.");
        }
      }
    },

    /** The other agent goes on with what its tasks left: that one's own task answers for it there. */
    handOver(agentId: string, to: string) {
      for (const run of mine(agentId).filter(isLeft)) append({ k: "handed", t: deps.now(), run: run.id, to });
    },

    trouble(agentId: string, { label, command, error }: { label: TroubleKind; command: string; error: string }) {
      // A task that is done may still have its push ahead.
      const run = openRun(agentId) ?? mine(agentId).find((one) => one.status === "done" && core.left(one) > 0);
      if (!run) return;
      const t = deps.now();
      const last = run.troubles.at(-1);
      if (last && last.command === command && last.error === error && t - last.t < SAME_TROUBLE_MS) return;
      const step = states(run).find(({ state }) => state === "running" || state === "waiting")?.id;
      append({ k: "trouble", t, run: run.id, ...(step && { step }), label, command, error });
    },

    planWanted(agentId: string) {
      const run = openRun(agentId);
      return !!run && planRequired(run);
    },

    currentStep(agentId: string): StepNow | undefined {
      const run = deps.enabled() ? openRun(agentId) : undefined;
      if (!run) return undefined;
      const lane = openLane(run, core.ctx(run));
      const views = states(run);
      const on = stepOn(views);
      const now = lane?.step ?? on;
      if (!now) return undefined;
      const { brief, skills } = stepOf(run.workflow, now.id) ?? {};
      return {
        id: now.id,
        name: now.name,
        ...(lane ? { item: lane.item, title: lane.title } : on && waitsToBegin(on) && { waits: true }),
        ...(lane && views.some(({ approved }) => approved) && { pushes: true }),
        ...(brief && { brief }),
        ...(skills?.length && { skills }),
      };
    },

    /** The skills that the workflow of the agent's open run names. */
    skillsOf: (agentId: string) => namedSkills(openRun(agentId)?.workflow),
  };
}

const unreported = (run: Run) =>
  (run.workflow?.steps ?? []).filter(({ kind, id }) => kind === "work" && !reported(latestRound(run), id));
