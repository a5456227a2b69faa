// What the run engine offers. Each part of it is a file of its own beside this one; `createWorkflows` makes them.

import type { LandingKind, RunWorkflow } from "../../shared/workflows/definition";
import type { CheckRecord, ModelCost, PlanAnswer, PlanQuestion, TroubleKind } from "../../shared/workflows/events";
import type { AuditState, MergeCheck } from "../../shared/workflows/landing";
import type { CareDial } from "../../shared/workflows/prefs";
import type { Run, RunPlan } from "../../shared/workflows/run";
import type { Lane, NextStep, StepCtx, StepView } from "../../shared/workflows/steps";
import type { AskReply } from "../providers/askedModels";
import type { StepNow } from "./brief";
import type { RunLog } from "./runLog";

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
  who(agentId: string): { name: string; project: string } | undefined;
  /** The log has grown. */
  changed(): void;
}

/** What every part of the engine stands on. */
export interface Core extends RunLog {
  deps: WorkflowsDeps;
  /** One that no run has: a second run of the same id would take the place of the first. */
  newRunId(): string;
  /** Under what its steps are judged. */
  ctx(run: Run, head?: string): StepCtx;
  states(run: Run, head?: string): StepView[];
  lanes(run: Run): Lane[];
  /** How many steps of the run's latest round are neither passed nor skipped, and the first of them. */
  left(run: Run): number;
  nextLeft(run: Run): NextStep | undefined;
  /**
   * The task that answers for that head of the agent's branch when it is pushed or merged: the one that it was committed
   * for, else the newest, if it ends that way. Nobody's gate stands before it where there is none.
   */
  taskOf(agentId: string, by: LandingKind, head?: string): Run | undefined;
}

export interface Tasks {
  applies(agentId: string, requested?: string): boolean;
  /** Takes the request into the agent's open run; undefined when it is a task of its own. */
  addition(agentId: string, title: string, followUp?: boolean): Run | undefined;
  begin(agentId: string, title: string, opts?: { followUp?: boolean; workflow?: string }): string;
  link(runId: string, agentId: string, have?: readonly string[]): void;
  done(agentId: string, summary?: string): void;
  /** The app ends that run, with whatever its agent didn't report. */
  finish(runId: string): void;
  end(runId: string, why: string): string[];
  endByAgent(
    agentId: string,
    why: string,
    o: { changed: boolean; asked: boolean },
  ): { outcome: "dropped" | "ended"; title: string };
  noWorkflowNeeded(runId: string): boolean;
  drop(runId: string): string;
  stopAll(): void;
  /** The agent was removed: nobody goes on with its tasks, or lands what they made. */
  agentGone(agentId: string): void;
  trouble(agentId: string, trouble: { label: TroubleKind; command: string; error: string }): void;
  planRequired(run: Run): boolean;
  planWanted(agentId: string): boolean;
  currentStep(agentId: string): StepNow | undefined;
  /** The skills that the workflow of the agent's open run names. */
  skillsOf(agentId: string): string[];
  /** The workflow of the agent's open run. */
  openFlow(agentId: string): RunWorkflow | undefined;
}

export interface StepDoneResult {
  done: string;
  skipped?: true;
  next?: NextStep;
  /** A step that waits for the person now. */
  waiting?: string;
  /** Checks are due. */
  checking?: true;
}

export interface StepReports {
  stepDone(agentId: string, step?: string, o?: { skipped?: boolean; why?: string; item?: number }): StepDoneResult;
  reopenStep(agentId: string, step: string, why: string): string;
  askSkip(agentId: string, steps: readonly string[], why: string): string[];
}

export interface StepDecisions {
  startStep(runId: string, step: string): string;
  skipStep(runId: string, step: string): string;
  askAgain(runId: string, step: string): string;
  answerSkip(runId: string, approve: boolean): { names: string[]; why: string; approved: boolean };
  closeStep(runId: string, step: string): { name: string; next?: NextStep };
  declineStep(runId: string, step: string): string;
  approveStep(runId: string, step: string, decision: "approved" | "changes", o?: { note?: string }): void;
  /** The person sent the task's push or merge back, and the agent is at that now. */
  landingSentBack(run: Run): boolean;
  /** The agent's turn is over: what was sent back to it is asked about again, unless it hasn't heard of that yet. */
  turnOver(agentId: string, hasHeard: (runId: string) => boolean): void;
  /**
   * The agent's branch stands at that commit, which is new to its tasks or not; "" when it has none of its own. A push that
   * the person let out before is asked about again: a commit that was made earlier, or by somebody else, doesn't tell by
   * its time that it came since.
   */
  branchAt(agentId: string, head: string, isNew: boolean): void;
  skipRefused(runId: string, step: string): string;
  deferRefused(runId: string, step: string): string;
  /** Of the agent's latest run, or of that one. */
  waitingStep(agentId: string, run?: Run): { run: string; step: string; name: string; toRun: boolean } | undefined;
  skipAsked(agentId: string): { run: string; names: string[]; why: string } | undefined;
  refusedFor(
    agentId: string,
  ): { run: string; id: string; name: string; skippable: boolean; rest: string[] } | undefined;
  refusedSteps(agentId: string): string[];
}

export type IntentOutcome = ({ questions: PlanQuestion[] } & ModelCost) | { failed: string };

export interface PlanDecision {
  note?: string;
  answers?: PlanAnswer[];
  /** When the plan that the person read was handed in: another one is not decided with it. */
  submittedAt?: number;
}

export interface Plans {
  submit(agentId: string, path: string, markdown: string, check?: IntentOutcome): { questions: number };
  /** A model's look at the plan; undefined when none is due. */
  intentCheck(agentId: string, markdown: string, request: string): Promise<IntentOutcome | undefined>;
  decide(runId: string, state: Exclude<RunPlan["state"], "submitted">, o?: PlanDecision): void;
}

/** A block is a sentence that says why the agent has to wait, or null. */
export interface Gates {
  /** `folder` is where the file's path starts when it is a relative one. */
  editBlock(agentId: string, file: string, folder: string): string | null;
  /** It is the plan that the agent was told to write, and no link that leads elsewhere. */
  isOwnPlan(agentId: string, file: string, folder: string): boolean;
  /** With no files it answers for any work. */
  commitBlock(agentId: string, folder: string, files: readonly string[]): string | null;
}

export interface Commits {
  add(agentId: string, sha: string, subject: string, at?: number): void;
}

/** `head` is always that of the agent's branch, and the run the one that it belongs to. */
export interface Audits {
  /** Where the review of that head stands; `auditable` says that a model is there to ask. */
  stateOf(run: Run, head: string, auditable: boolean): AuditState;
  /** The app has that head reviewed by itself: once in each round, when all before the review is done. */
  isDue(agentId: string, head: string): boolean;
  /** Has a model read the diff; settles when its findings, or why there are none, are logged. */
  run(agentId: string, head: string, diff: string): Promise<void>;
  /** The person has seen these findings. */
  seen(agentId: string, head: string, which: readonly number[]): void;
  /** They take what these findings call out of scope into the plan. */
  addToPlan(agentId: string, head: string, which: readonly number[]): void;
  /** They don't go by the review, or do so again. */
  setAside(agentId: string, head: string): void;
  undoSetAside(agentId: string, head: string): void;
}

/** How one run of a check's command ended. */
export type CommandResult = Pick<CheckRecord, "exit" | "timedOut" | "tail" | "ms">;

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

export interface Checks {
  /** Runs what is due at that head, one after another; `only` is the step that the person pressed Run on. */
  run(agentId: string, head: string, o?: { only?: string }): Promise<ChecksRun>;
  skip(runId: string, step: string): void;
  /** All its tries are back. */
  rerun(runId: string, step: string): void;
  /** The checks whose commands were declined are asked for again. */
  commandsApproved(runId: string): void;
  declineCommands(runId: string): void;
}

export interface LandingOptions {
  /** A model is there to review the branch; true when absent. */
  auditable?: boolean;
  /** How it leaves its branch. When absent, the task is asked that it was committed for. */
  by?: LandingKind;
}

/** `head` is the commit that the agent's branch points at. */
export interface Landing {
  /** Null when nothing could hold it. */
  mergeCheck(agentId: string, head: string, o?: LandingOptions): MergeCheck | null;
  /** What holds it, or null when it may land. */
  holds(agentId: string, head: string, o?: LandingOptions): string[] | null;
  /** The person lets this head land as it is, and no other; in that way only, when one is named. */
  allow(agentId: string, head: string, by?: LandingKind): void;
  /** Refuses what still holds it. */
  assertLandable(agentId: string, head: string, o?: LandingOptions): void;
  /**
   * Records that it lands; refuses what is held, unless it lands `anyway`. `unchecked`: nobody was asked before. A push of
   * what is to be merged is no landing.
   */
  record(agentId: string, head: string, o?: LandingOptions & { anyway?: boolean; unchecked?: boolean }): void;
  hasLanded(agentId: string, head: string): boolean;
  // Each speaks of the task that this head was committed for, and of the latest without one.
  /** How it lands; undefined when its workflow says nothing of that. */
  kind(agentId: string, head?: string): LandingKind | undefined;
  /** Nothing of it is left but to land. */
  isDue(agentId: string, head?: string): boolean;
  /** Of the task that answers for the push of that head. */
  mayAskPush(agentId: string, head?: string): boolean;
  /** What the person wrote when they let that task's push go; undefined while they haven't. */
  pushWord(agentId: string, head?: string): string | undefined;
  /** The same when the latest task has nothing to push but what is out already, or another's. */
  emptyPush(agentId: string, head: string): string | undefined;
}

/** A part's name is that of its file. */
export interface Workflows {
  core: Core;
  tasks: Tasks;
  reports: StepReports;
  decisions: StepDecisions;
  plans: Plans;
  gates: Gates;
  commits: Commits;
  checks: Checks;
  audits: Audits;
  landing: Landing;
}
