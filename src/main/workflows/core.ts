import { TOOL } from "../../shared/mcp/office";
import { Refusal } from "../../shared/refusal";
import { isLeft } from "../../shared/workflows/along";
import type { LandingKind, RunStep, RunWorkflow } from "../../shared/workflows/definition";
import type { CheckRecord, RunEvent, RunOwner, StepLogEntry } from "../../shared/workflows/events";
import type { LetLand } from "../../shared/workflows/landing";
import { lanesOf, openLane } from "../../shared/workflows/lanes";
import { perRun } from "../../shared/workflows/perRun";
import type { CareDial } from "../../shared/workflows/prefs";
import { commitsOf, latestRound, type Round, type Run } from "../../shared/workflows/run";
import {
  endsBy,
  type NextStep,
  type StepCtx,
  type StepView,
  saidNo,
  shape,
  stepStates,
  stepsLeft,
  waitsToBegin,
} from "../../shared/workflows/steps";
import { inPieces } from "../base/pieces";
import type { AskReply } from "../providers/askedModels";
import type { Kept } from "./inRecords";
import { createRunLog } from "./runLog";

export interface WorkflowsDeps {
  /** The workflow may run its check commands. */
  approved(workflow: RunWorkflow): boolean;
  cwd(agentId: string): string | undefined;
  /** The workflow that a new task follows: the one it asked for, else the project's. */
  pick(agentId: string, requested?: string): RunWorkflow | undefined;
  enabled(): boolean;
  /** The agent's project uses none. */
  noWorkflow(agentId: string): boolean;
  /** When workflows were switched on. */
  since(): number;
  dial(): CareDial;
  /** A program is ready to ask a model. */
  canAsk(): Promise<boolean>;
  /** Runs a check's command; it never fails. */
  run(command: string, folder: string): Promise<CommandResult>;
  /** One question to a model. */
  ask(agentId: string, prompt: string, model?: string): Promise<AskReply>;
  now(): number;
  newId(): string;
  /** The todo that the agent is on. */
  todoOf(agentId: string): string | undefined;
  /** A task of the agent's was called off, and with it its part in those todos. */
  letGo(agentId: string, todos: readonly string[]): void;
  who(agentId: string): RunOwner | undefined;
  /** What the person let land of each agent's although something held it. */
  letLand: Kept<LetLand>;
  /** The log has grown, or the person let something land. */
  changed(): void;
}

export type Core = ReturnType<typeof createCore>;

/** How one run of a check's command ended. */
export type CommandResult = Pick<CheckRecord, "exit" | "timedOut" | "tail" | "ms">;

const statesOf = perRun((run, ctx) => stepStates(run, ctx));

/** What every part of the engine stands on. */
export function createCore(file: string, deps: WorkflowsDeps) {
  const log = createRunLog(file);
  function append(...events: RunEvent[]): void {
    log.append(...events);
    deps.changed();
  }
  /** Whatever happens now comes after all that is known of the run's round, also when the clock was set back since. */
  function timeIn(runId: string): number {
    const { commits = [], steps = [] } = log.byId(runId)?.rounds.at(-1) ?? {};
    return Math.max(deps.now(), ...[...commits, ...steps].map(({ t }) => t + 1));
  }
  /**
   * Whether the person's word is good for that commit, too. Their own commits go along with what they let, unless the agent
   * has committed since: before theirs, maybe.
   */
  const hasLet = ({ heads }: LetLand, commit: string): boolean => {
    const commits = commitsOf(log.runWith(commit));
    const isOwn = commits.some(({ sha, byPerson }) => sha === commit && byPerson);
    const last = isOwn && commits.findLast(({ sha, byPerson }) => !byPerson || heads.includes(sha))?.sha;
    return heads.includes(last || commit);
  };
  /** Their last word holds, for all that the agent has committed by now. */
  function isLet(run: Run): boolean {
    const word = deps.letLand.get(run.agent);
    if (!word || word.by === "merge") return false;
    const last = commitsOf(run).at(-1);
    return last !== undefined && hasLet(word, last.sha) && !saidNo(run, "pr", word.at);
  }
  /** Under what its steps are judged. */
  const ctx = (run: Run, head?: string): StepCtx => ({
    auditOn: deps.dial() !== "economy",
    approved: !run.workflow || deps.approved(run.workflow),
    ...(head && { head }),
    letOut: isLet(run),
  });
  const states = (run: Run, head?: string): readonly StepView[] =>
    head ? stepStates(run, ctx(run, head)) : statesOf(run, ctx(run));
  /** Whoever looks through all tasks of an agent finds them worked out: years of them would take their time. */
  async function begin() {
    await log.ready;
    await inPieces(log.runs(), (run) => states(run));
  }
  /** What is to be done first for work that was added to the run. */
  const nextAdded = (run: Run): NextStep | undefined => {
    const lane = openLane(run, ctx(run));
    const step = lane && stepOf(run.workflow, lane.step.id);
    return step && { ...shape(step), item: lane.item };
  };
  return {
    ...log,
    ready: begin(),
    nextAdded,
    append,
    timeIn,
    logStep: ({ id: run, rounds }: Run, step: string, state: StepLogEntry["state"], more: Partial<StepLogEntry> = {}) =>
      append({ k: "step", t: timeIn(run), run, round: rounds.length, step, state, ...more }),
    /** The agent may have called a task done whose last steps wait for the person, or come back to it. */
    reopenDone({ id, status }: Run): void {
      if (status === "done") append({ k: "reopen", t: deps.now(), run: id });
    },
    deps,
    /** Switched off, workflows let open tasks come to their end, and what the person decides of those holds until then. */
    holds: (run?: Run) => deps.enabled() || run?.status === "open",
    /** The same of any task. */
    mayHold: () => deps.enabled() || log.open().size > 0,
    /** One that no run has: a second run of the same id would take the place of the first. */
    newRunId(): string {
      let id = deps.newId();
      while (log.byId(id)) id = deps.newId();
      return id;
    },
    ctx,
    hasLet,
    /** The ids of the runs whose push the person lets go although something holds it. */
    letOut(): string[] {
      const heads = [...deps.letLand.values()].flatMap((word) => word.heads);
      const runs = new Set(heads.map(log.runWith));
      return [...runs].flatMap((run) => (run && isLet(run) ? run.id : []));
    },
    states,
    lanes: (run: Run) => lanesOf(run, ctx(run)),
    /** The agent's open run. Nothing else tells it in the midst of its work that the person has ended that. */
    taskNow(agentId: string): Run {
      const run = log.openRun(agentId);
      if (run) return run;
      const [last] = log.mine(agentId);
      const ended =
        last?.status === "stopped" && `: "${last.title}" was ended, so stop work on it. For anything else call`;
      throw new Refusal(`No task is open${ended || ". Call"} ${TOOL.task_begin} first.`);
    },
    /** How many steps of the run's latest round are neither passed nor skipped, and the first of them. */
    left: (run: Run) => stepsLeft(states(run)).length,
    nextLeft(run: Run): NextStep | undefined {
      const next = stepsLeft(states(run))[0];
      const added = !next || next.early ? nextAdded(run) : undefined;
      if (added) return added;
      const step = next && stepOf(run.workflow, next.id);
      return step && { ...shape(step), start: waitsToBegin(next) };
    },
    /**
     * The task that answers for that head of the agent's branch when it is pushed or merged: the one that it was committed
     * for, else the newest whose work is still on its branch, of those that end that way. Nobody's gate stands before it
     * where there is none.
     */
    taskOf(agentId: string, by: LandingKind, head?: string): Run | undefined {
      const runs = log.mine(agentId);
      return [log.ownerOf(agentId, head), runs[0], ...runs.filter(isLeft)].find((run) => run && endsBy(run) === by);
    },
  };
}

/** The run with its latest round, or a refusal. */
export function runOf(core: Core, runId: string): { run: Run; round: Round } {
  const run = core.byId(runId);
  if (!run) throw new Refusal("No such run.");
  return { run, round: latestRound(run) };
}

export const stepOf = (workflow: RunWorkflow | undefined, id: string): RunStep | undefined =>
  workflow?.steps.find((step) => step.id === id);
