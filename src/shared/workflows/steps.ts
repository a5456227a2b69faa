// Where a run's steps stand.
import { isLanding, type LandingKind, landingKind, laneSteps, type RunStep, type StepKind } from "./definition";
import type { CheckRecord, StepLogEntry } from "./events";
import { latestRound, type Round, type Run } from "./run";

export type StepState = "passed" | "skipped" | "failed" | "waiting" | "running" | "pending";

export interface StepCtx {
  /** Audits are asked for: the care dial isn't at economy. */
  auditOn: boolean;
  /** The workflow may run its check commands. */
  approved: boolean;
  /** A check's pass counts for this commit only. */
  head?: string;
  /** The person lets its push go although something holds it. */
  letOut?: boolean;
}

export interface StepView {
  id: string;
  kind: StepKind;
  name: string;
  state: StepState;
  /** The failed tries of a check since it was last asked for. */
  tries?: number;
  /** It waits for the person's Run. */
  toRun?: true;
  /** It waits for the person's approval. */
  awaiting?: true;
  /** A landing that the person approved as the branch is now, or lets go without that. */
  approved?: true;
  /** A landing that still needs the person's approval, reached or not. */
  gated?: true;
  /** A landing that only waits for work which was added to the task: the person may let it go before that. */
  early?: true;
}

/** Work added to an open run, with its own way through the first steps. */
export interface Lane {
  /** From 2: the run's first request is item 1. */
  item: number;
  title: string;
  at: number;
  /** The last step of the main line that had begun by then. */
  fork?: string;
  /** The first step that all the work shares. */
  join?: string;
  steps: StepView[];
}

/** The step that follows, as an agent is told of it. */
export interface NextStep {
  id: string;
  name: string;
  optional: boolean;
  /** It starts only on the person's Run. */
  start: boolean;
  by?: "person";
  brief?: string;
  /** The added work that it is to be done for. */
  item?: number;
}

export const shape = ({ id, name, optional, start, kind, gate, by, brief }: RunStep): NextStep => ({
  id,
  name,
  optional: !!optional,
  start: start === "run" || (kind === "pr" && gate === "approve"),
  ...(by === "person" && { by }),
  ...(brief && { brief }),
});

/** The note of a refusal whose step the person will ask for again later. */
export const LATER = "later";

/** The step's entries in that round, without those of added work. */
export const entriesFor = (round: Round, id: string): StepLogEntry[] =>
  round.steps.filter(({ step, item }) => step === id && item === undefined);

/** The agent has dealt with the step: it reported or skipped it, and nobody put it back since. */
export function reported(round: Round, id: string): boolean {
  const last = entriesFor(round, id).at(-1)?.state;
  return last !== undefined && last !== "changes" && last !== "reopen";
}

/** How a step stands by itself, whatever stands before it. */
interface Own {
  is: "passed" | "skipped" | "failed" | "waiting" | "open" | "later" | "torun";
  /** A check's failed tries. */
  tries?: number;
  /** It waits for the person's approval. */
  asks?: boolean;
}

export const needsApproval = ({ kind, gate, start }: RunStep): boolean =>
  ((kind === "check" || kind === "audit" || kind === "pr") && gate === "approve") || (kind === "pr" && start === "run");

/**
 * The last word on the step is the person's approval, given after `since` and after everything that was committed:
 * a commit takes it back, unless it is the person's, and so does whatever else is said of the step.
 */
export function approvedFor(round: Round, id: string, since = 0): boolean {
  const word = entriesFor(round, id).at(-1);
  return (
    word?.state === "approved" && word.t > since && round.commits.every(({ t, byPerson }) => byPerson || word.t > t)
  );
}

/** The person sent it back, and nothing was committed since: the agent is at it. */
function sentBack(round: Round, id: string): boolean {
  const word = entriesFor(round, id).at(-1);
  return word?.state === "changes" && round.commits.every(({ t }) => word.t > t);
}

/** What the person has said against its push or merge since then; a later yes stands beside it. */
export function saidNo(run: Run, by: LandingKind, since: number): "ended" | "refused" | undefined {
  if (run.status === "stopped" && run.endedAt! >= since) return "ended";
  const step = run.workflow?.steps.find(({ kind }) => kind === by);
  const words = step ? run.rounds.flatMap((round) => entriesFor(round, step.id)) : [];
  const isNo = ({ state }: StepLogEntry) => state === "declined" || state === "skipped" || state === "changes";
  return words.some((word) => word.t >= since && isNo(word)) ? "refused" : undefined;
}

/** The person pressed Run on the step in that round. */
export const started = ({ starts = {} }: Round, id: string): boolean => Object.hasOwn(starts, id);

/** The results of a check since it was last asked for. */
export function checkRuns(round: Round, id: string): { results: CheckRecord[]; failed: number } {
  const asked = entriesFor(round, id).findLast(isAsked);
  const results = round.checks.filter(({ step, t }) => step === id && (!asked || t > asked.t));
  return { results, failed: results.filter(({ ok }) => !ok).length };
}

const isAsked = ({ state }: StepLogEntry) => state === "rerun" || state === "changes";

function checkOwn(step: RunStep, round: Round, ctx: StepCtx): Own {
  const entries = entriesFor(round, step.id);
  const word = entries
    .slice(entries.findLastIndex(isAsked) + 1)
    .findLast(({ state }) => state === "skipped" || state === "declined");
  if (word) return { is: word.state === "skipped" ? "skipped" : "failed" };
  const { results, failed: tries } = checkRuns(round, step.id);
  const last = results.at(-1);
  if (!last) {
    if (!ctx.approved) return { is: "waiting" };
    return { is: step.start === "run" && !entries.some(isAsked) ? "torun" : "open" };
  }
  if (last.ok && (!ctx.head || last.head === ctx.head)) {
    const asks = step.gate === "approve" && !approvedFor(round, step.id, last.t);
    return { is: asks ? "waiting" : "passed", tries, asks };
  }
  return { is: !last.ok && results.length > (step.retries ?? 2) ? "failed" : "open", tries };
}

function auditOwn(step: RunStep, round: Round, { audit }: Run, ctx: StepCtx): Own["is"] {
  if (!ctx.auditOn || entriesFor(round, step.id).at(-1)?.state === "skipped") return "skipped";
  if (!audit || audit.t < round.startedAt) return "later";
  if (audit.state === "failed") return "skipped";
  if (audit.findings.some(({ seen }) => !seen)) return "waiting";
  if (!needsApproval(step) || approvedFor(round, step.id, audit.t)) return "passed";
  return sentBack(round, step.id) ? "open" : "waiting";
}

function planOwn(step: RunStep, round: Round, steps: readonly RunStep[]): Own["is"] {
  switch (round.plan?.state) {
    case "approved":
    case "released":
      return "passed";
    case "submitted":
      return "waiting";
    case "changes":
      return "open";
  }
  const isWork = (id: string) => steps.some((other) => other.id === id && other.kind === "work");
  const worked = round.steps.some(({ step: id, state }) => state === "done" && isWork(id));
  return step.gate === "auto" || round.n > 1 || round.endedAt !== undefined || worked ? "skipped" : "open";
}

/** It was pushed, and its workflow has it merged after that, unless that was skipped. */
export function isToMerge(run: Run): boolean {
  const { landed, workflow } = run;
  if (!landed || landed.merged || landingKind(workflow) !== "pr") return false;
  const isSkipped = (id: string) => entriesFor(latestRound(run), id).at(-1)?.state === "skipped";
  return workflow!.steps.some(({ kind, id }) => kind === "merge" && !isSkipped(id));
}

/** The round's work has landed that way, and none was finished since that has commits of its own. */
function isOut(run: Run, { startedAt, commits, steps }: Round, { id, kind }: RunStep): boolean {
  const { landed, workflow } = run;
  if (!landed || landed.t < startedAt || (kind === "merge" && isToMerge(run))) return false;
  const last = commits.at(-1);
  if (!last || last.sha === landed.head) return true;
  const ids = workflow?.steps.map((step) => step.id) ?? [];
  const before = ids.slice(0, ids.indexOf(id));
  return !steps.some(
    ({ step, state, t }) =>
      t > landed.t && (step === id ? state === "reopen" : state === "done" && before.includes(step)),
  );
}

/** What the round's log says of a step that is neither a check nor an audit. */
function loggedOwn(step: RunStep, round: Round, run: Run): Own["is"] {
  const entries = entriesFor(round, step.id);
  const word = entries.at(-1);
  const last = word?.state;
  const wentOut = isLanding(step.kind) && run.landed && run.landed.t > (word?.t ?? 0);
  if (last === "declined" && !wentOut) return "failed";
  if (last === "skipped") return "skipped";
  if (step.kind === "plan") return planOwn(step, round, run.workflow?.steps ?? []);
  if (isLanding(step.kind)) {
    if (isOut(run, round, step)) return "passed";
    return sentBack(round, step.id) ? "open" : "later";
  }
  if (step.kind === "approve") {
    if (last === "approved") return "passed";
    if (last !== "changes") return "later";
    // The work was sent back; once something was done for it, the person is asked again.
    const sentBack = round.steps.findLastIndex(({ step: id, item }) => id === step.id && item === undefined);
    return round.steps.slice(sentBack + 1).some(({ state }) => state === "done") ? "later" : "open";
  }
  if (step.gate === "approve") return last === "approved" ? "passed" : last === "done" ? "waiting" : "open";
  const reopened = entries.findLastIndex(({ state }) => state === "reopen");
  return entries.slice(reopened + 1).some(({ state }) => state === "done") ? "passed" : "open";
}

function own(step: RunStep, round: Round, run: Run, ctx: StepCtx): Own {
  if (step.kind === "check") return checkOwn(step, round, ctx);
  if (step.kind === "audit") return { is: auditOwn(step, round, run, ctx) };
  const is = loggedOwn(step, round, run);
  if (is !== "open") return { is };
  if (step.start === "run" && !isLanding(step.kind) && !started(round, step.id)) return { is: "torun" };
  // With the least care a task may go without a plan.
  return { is: step.kind === "plan" && !round.plan && !ctx.auditOn ? "skipped" : is };
}

const withoutItems = (round: Round): Round => ({
  ...round,
  steps: round.steps.filter(({ item }) => item === undefined),
});

/** How the run's work leaves its branch next: of two landings, the one that is still to come. */
export function landingAhead(run: Run): LandingKind | undefined {
  const round = withoutItems(latestRound(run));
  const landings = run.workflow?.steps.filter(({ kind }) => isLanding(kind)) ?? [];
  const isOpen = (step: RunStep) => !["passed", "skipped"].includes(loggedOwn(step, round, run));
  return landings.find(isOpen)?.kind as LandingKind | undefined;
}

/** The same for one that has landed, too. A task whose workflow says nothing of it ends in its agent's base. */
export const endsBy = (run: Run): LandingKind => landingAhead(run) ?? landingKind(run.workflow) ?? "merge";

/** Where each step of the run stands in that round, the latest when none is named. */
export function stepStates(run: Run, ctx: StepCtx, roundN?: number): StepView[] {
  const whole = roundN === undefined ? latestRound(run) : run.rounds.find(({ n }) => n === roundN);
  if (!run.workflow || !whole) return [];
  const round = withoutItems(whole);
  const isAdding = hasOpenItems(run, whole);
  /** A step that isn't through yet keeps all later ones back. */
  let held = false;
  return run.workflow.steps.map((step) => {
    const mine = own(step, round, run, ctx);
    const isLet = step.kind === "pr" && !!ctx.letOut;
    const view = viewOf(step, mine, { held, isAdding, isLet }, round, run);
    held ||= view.state !== "passed" && view.state !== "skipped";
    return view;
  });
}

/** Work that was added to an open task in that round is still to be done. */
function hasOpenItems({ workflow, status, items }: Run, { startedAt, steps }: Round): boolean {
  if (!workflow || status !== "open" || items.length === 0) return false;
  const own = laneSteps(workflow).filter(({ kind }) => kind === "work");
  const isMet = (id: string, item: number) => {
    const state = steps.findLast((entry) => entry.step === id && entry.item === item)?.state;
    return state === "done" || state === "skipped";
  };
  return items.some(({ t }, at) => t >= startedAt && own.some(({ id }) => !isMet(id, at + 2)));
}

interface Before {
  /** A step before it isn't through. */
  held: boolean;
  /** Added work isn't done. */
  isAdding: boolean;
  /** The person's word on what git held has answered it. */
  isLet: boolean;
}

function viewOf(step: RunStep, { is, tries, asks }: Own, before: Before, round: Round, run: Run): StepView {
  const { id, kind, name } = step;
  const landing = isLanding(kind);
  const settled = landing && approvedFor(round, id);
  // The landing belongs to all the work, unless the person lets it go before.
  const early = landing && is === "later" && !before.held && before.isAdding && !settled;
  const held = before.held || early;
  const auditToRun = kind === "audit" && step.start === "run" && is === "later";
  const state = ((): StepState => {
    if (is === "passed" || is === "skipped" || is === "failed") return is;
    if (held) return "pending";
    if (is === "open") return "running";
    return is !== "later" || landing || kind === "approve" || auditToRun ? "waiting" : "pending";
  })();
  const waits = state === "waiting";
  const read = run.audit?.state === "done" && run.audit.findings.every(({ seen }) => seen);
  const asking = waits && (kind === "check" ? !!asks : needsApproval(step) && (landing || (kind === "audit" && read)));
  return {
    id,
    kind,
    name,
    state,
    ...(tries && { tries }),
    ...(waits && (is === "torun" || auditToRun) && { toRun: true }),
    ...(asking && (settled || before.isLet ? { approved: true } : { awaiting: true })),
    ...(landing && needsApproval(step) && state !== "passed" && !settled && { gated: true }),
    ...(early && { early }),
  };
}

/** It waits for the person's word on it. */
export const asksForWord = ({ state, toRun, awaiting, kind }: StepView): boolean =>
  state === "waiting" && !toRun && (!!awaiting || kind === "approve" || kind === "work");

/** Nothing of it may begin before the person's word: a Run, or their yes to the push. */
export const waitsToBegin = ({ toRun, gated, approved }: StepView): boolean => !!toRun || (!!gated && !approved);

export const isThrough = ({ state }: StepView) => state === "passed" || state === "skipped";

/** The step that a run stands on: the first that is neither passed nor skipped. */
export const stepOn = (states: readonly StepView[]): StepView | undefined => states.find((step) => !isThrough(step));

export const stepsLeft = (states: readonly StepView[]): StepView[] => states.filter((step) => !isThrough(step));
