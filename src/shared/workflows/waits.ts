// What of the agents' tasks waits for the person.
import { isLanding, type RunStep } from "./definition";
import type { HeldMerge } from "./landing";
import { pendingPlans, refusedAsk, toRunSteps } from "./questions";
import { commitsOf, latestRound, type Run } from "./run";
import { asksForWord, checkRuns, landingAhead, type StepCtx, type StepView, stepStates } from "./steps";
import { failedPush } from "./trouble";

/** A check that can't go on without the person. */
export interface CheckPanel {
  kind: "approval" | "declined" | "failed";
  run: Run;
  step: RunStep;
  /** How often it failed since it was last asked for. */
  tries: number;
  /** The end of what it printed last. */
  tail?: string;
}

/** What the person is told who looks at something else. What is asked first stands first. */
const OF_TASK = {
  plan: "Its plan waits for your approval.",
  check: "A check of its work waits for you.",
  skip: "It asks you to skip steps.",
  refused: "It waits to hear how its task goes on.",
  run: "Its next step waits for your Run.",
  approve: "It waits for your approval.",
};
/** About the whole branch: of these the latest task alone can say anything, and none while nothing holds a landing. */
const OF_BRANCH = {
  audit: "The review of its work waits for you.",
  land: "Its work is ready to land.",
  push: "Its push is held until you decide.",
  unpushed: "Its push failed.",
};
const SENTENCES = { ...OF_TASK, ...OF_BRANCH };

export type TaskWaitKind = keyof typeof SENTENCES;
/** Each has a card over the message box. */
export type TaskAskKind = keyof typeof OF_TASK;

export interface TaskWait {
  /** Absent only for a held merge of an agent without a task. */
  run?: string;
  kind: TaskWaitKind;
}

type CtxFor = (run: Run) => StepCtx;

export const waitSentence = (kind: TaskWaitKind): string => SENTENCES[kind];

/** The run's steps with where they stand; none for one that was stopped. */
const stepsOf = (run: Run, ctx: StepCtx): { step: RunStep; state: StepView }[] =>
  run.status === "stopped" || !run.workflow
    ? []
    : stepStates(run, ctx).map((state, at) => ({ step: run.workflow!.steps[at]!, state }));

/** The steps that wait for the person's approval. */
export const waitingSteps = (runs: readonly Run[], ctx: StepCtx): { run: Run; step: RunStep }[] =>
  runs.flatMap((run) =>
    stepsOf(run, ctx)
      .filter(({ state }) => asksForWord(state))
      .map(({ step }) => ({ run, step })),
  );

export const checkPanels = (runs: readonly Run[], ctxFor: CtxFor): CheckPanel[] =>
  runs.flatMap((run) => stepsOf(run, ctxFor(run)).flatMap(({ step, state }) => checkPanel(run, step, state) ?? []));

function checkPanel(run: Run, step: RunStep, { kind, state, toRun, awaiting, tries = 0 }: StepView) {
  if (kind !== "check") return undefined;
  const panel = (of: CheckPanel["kind"], tail?: string): CheckPanel => ({
    kind: of,
    run,
    step,
    tries,
    ...(tail && { tail }),
  });
  if (state === "waiting") return toRun || awaiting ? undefined : panel("approval");
  if (state !== "failed") return undefined;
  return tries > 0 ? panel("failed", checkRuns(latestRound(run), step.id).results.at(-1)?.tail) : panel("declined");
}

/** What waits at the steps. While the agent asks to skip some, nothing else is asked of them. */
function askedOf(run: Run, ctx: StepCtx): TaskWaitKind[] {
  if (run.skipAsk && run.status !== "stopped") return ["skip"];
  return [
    ...(refusedAsk(run, ctx) ? (["refused"] as const) : []),
    ...toRunSteps([run], () => ctx).flatMap(({ step }) => (step.kind === "audit" ? [] : ("run" as const))),
    ...waitingSteps([run], ctx).map(() => "approve" as const),
  ];
}

/** The branch has changed since its review: nobody is asked about those findings any more, and it may land. */
const isOutdated = (run: Run): boolean => commitsOf(run).some(({ t }) => run.audit && t > run.audit.t);

/** What waits in one task. A push that may go out waits for the agent, and for the person once it has failed. */
export function waitsOf(run: Run, ctx: StepCtx): TaskWaitKind[] {
  const late = stepsOf(run, ctx).flatMap(({ state: view }): TaskWaitKind[] => {
    const { kind, state, awaiting, toRun } = view;
    if (state !== "waiting" || awaiting) return [];
    if (failedPush(run, view)) return ["unpushed"];
    if (kind === "audit") return toRun || !isOutdated(run) ? ["audit"] : landingAhead(run) === "merge" ? ["land"] : [];
    return kind === "merge" && !toRun ? ["land"] : [];
  });
  return [
    ...pendingPlans([run]).map(() => "plan" as const),
    ...checkPanels([run], () => ctx).map(() => "check" as const),
    ...askedOf(run, ctx),
    ...late,
  ];
}

const ORDER = Object.keys(SENTENCES);
export const isOfBranch = (kind: TaskWaitKind): boolean => kind in OF_BRANCH;

/**
 * The latest task's landing waits for the person's word, or to hear what comes of it now that they refused it, which is
 * what git held that push for: one answer settles both.
 */
export function isAsked({ merges, also }: HeldMerge, latest: Run | undefined, ctxFor: CtxFor): boolean {
  if (merges || also || !latest) return false;
  const ctx = ctxFor(latest);
  const refused = refusedAsk(latest, ctx)?.id;
  return stepsOf(latest, ctx).some(
    ({ state: { id, kind, awaiting } }) => isLanding(kind) && (awaiting || id === refused),
  );
}

/** All that an agent's tasks, newest first, wait for: what is asked first comes first, and last what git holds. */
export function taskWaits(
  runs: readonly Run[],
  ctxFor: CtxFor,
  hold?: HeldMerge,
  of: typeof waitsOf = waitsOf,
): TaskWait[] {
  const [latest] = runs;
  const waits = runs
    .flatMap((run) =>
      of(run, ctxFor(run))
        .filter((kind) => run === latest || !isOfBranch(kind))
        .map((kind): TaskWait => ({ run: run.id, kind })),
    )
    .sort((a, b) => ORDER.indexOf(a.kind) - ORDER.indexOf(b.kind));
  if (!hold || hold.declined || waits.some(({ kind }) => kind === "land") || isAsked(hold, latest, ctxFor))
    return waits;
  return [...waits, { ...(latest && { run: latest.id }), kind: hold.merges ? "land" : "push" }];
}
