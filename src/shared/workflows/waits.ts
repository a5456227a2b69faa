// What of the agents' tasks waits for the person.
import { isLanding, landingKind, type RunStep, type StepKind } from "./definition";
import type { HeldMerge } from "./landing";
import { pendingPlans, refusedAsk, toRunSteps } from "./questions";
import { latestRound, type Run } from "./run";
import { asksForWord, checkRuns, type StepCtx, type StepView, stepStates } from "./steps";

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

export type WaitKind = "plan" | "check" | "skip" | "refused" | "run" | "approve" | "audit" | "land" | "push";

export interface PersonWait {
  agentId: string;
  /** Absent only for a held merge of an agent without a task. */
  run?: Run;
  kind: WaitKind;
}

type CtxFor = (run: Run) => StepCtx;

const WORDS: Record<WaitKind, string> = {
  plan: "plan",
  check: "check?",
  skip: "skip?",
  refused: "refused",
  run: "run?",
  approve: "approve",
  audit: "audit",
  land: "land",
  push: "push",
};

export const waitWord = (kind: WaitKind): string => WORDS[kind];

/** What the person is told who looks at something else; nothing of a push, which the agent makes. */
const SENTENCES: Partial<Record<WaitKind, string>> = {
  plan: "Its plan waits for your approval.",
  check: "A check of its work waits for you.",
  skip: "It asks you to skip steps.",
  refused: "It waits to hear how its task goes on.",
  run: "Its next step waits for your Run.",
  approve: "It waits for your approval.",
  audit: "The review of its work waits for you.",
  land: "Its work is ready to land.",
};

export const waitSentence = (run: Run, ctx: StepCtx): string =>
  waitsOf(run, ctx)
    .map(({ kind }) => SENTENCES[kind])
    .find(Boolean) ?? "";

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

/** How the task's work leaves its branch: by the landing that is still to come, of two. */
export function landWait(run: Run | undefined, ctx?: StepCtx): "push" | "land" {
  const next = run && ctx && stepsOf(run, ctx).find(({ state: { kind, state } }) => isOpenLanding(kind, state));
  return (next?.step.kind ?? landingKind(run?.workflow)) === "pr" ? "push" : "land";
}

const isOpenLanding = (kind: StepKind, state: string) => isLanding(kind) && state !== "passed" && state !== "skipped";

/** What waits at the steps. While the agent asks to skip some, nothing else is asked of them. */
function askedOf(run: Run, ctx: StepCtx): WaitKind[] {
  if (run.skipAsk && run.status !== "stopped") return ["skip"];
  return [
    ...(refusedAsk(run, ctx) ? (["refused"] as const) : []),
    ...toRunSteps([run], () => ctx).flatMap(({ step }) => (step.kind === "audit" ? [] : ("run" as const))),
    ...waitingSteps([run], ctx).map(() => "approve" as const),
  ];
}

/** What waits in one task: its plan, checks, approvals, and then its review and its landing. */
export function waitsOf(run: Run, ctx: StepCtx): PersonWait[] {
  const late = stepsOf(run, ctx).flatMap(({ state: { kind, state, awaiting } }): WaitKind[] => {
    if (state !== "waiting" || awaiting) return [];
    if (kind === "audit") return ["audit"];
    return kind === "pr" ? ["push"] : kind === "merge" ? ["land"] : [];
  });
  const kinds: WaitKind[] = [
    ...pendingPlans([run]).map(() => "plan" as const),
    ...checkPanels([run], () => ctx).map(() => "check" as const),
    ...askedOf(run, ctx),
    ...late,
  ];
  return kinds.map((kind) => ({ agentId: run.agent, run, kind }));
}

/** Each agent's latest task; of two that began at once, the later in the list. */
export function latestRuns(runs: readonly Run[]): Run[] {
  const latest = new Map<string, Run>();
  for (const run of runs) {
    const other = latest.get(run.agent);
    if (!other || run.startedAt >= other.startedAt) latest.set(run.agent, run);
  }
  return [...latest.values()];
}

const ORDER: readonly (readonly WaitKind[])[] = [
  ["plan"],
  ["check"],
  ["skip", "refused", "run", "approve"],
  ["audit", "land", "push"],
];

/** The run's landing waits for the person's word, which is what git held it for. */
const asksToLand = (run: Run | undefined, ctxFor: CtxFor): boolean =>
  !!run && stepsOf(run, ctxFor(run)).some(({ state: { kind, awaiting } }) => isLanding(kind) && awaiting);

/**
 * One entry for each thing that waits: plans first, then checks, approvals, reviews with landings, and what git holds.
 * Only an agent's latest task counts, and in a scope only the agents that are there to be answered.
 */
export function waitsForPerson(
  runs: readonly Run[],
  ctxFor: CtxFor,
  holds: readonly HeldMerge[] = [],
  scope?: { project: string; agents: ReadonlySet<string> },
  of: typeof waitsOf = waitsOf,
): PersonWait[] {
  const inScope = ({ project, agent }: Run) => !scope || (project === scope.project && scope.agents.has(agent));
  const latest = latestRuns(runs.filter(inScope));
  const all = latest.flatMap((run) => of(run, ctxFor(run)));
  const waits = ORDER.flatMap((kinds) => all.filter(({ kind }) => kinds.includes(kind)));
  const landing = new Set(
    waits.flatMap(({ kind, agentId, run }) =>
      kind === "land" || kind === "push" || asksToLand(run, ctxFor) ? agentId : [],
    ),
  );
  const held = holds.filter(
    ({ agentId, declined }) => !declined && !landing.has(agentId) && (!scope || scope.agents.has(agentId)),
  );
  return [
    ...waits,
    ...held.map(({ agentId }): PersonWait => {
      const run = latest.find(({ agent }) => agent === agentId);
      return { agentId, ...(run && { run }), kind: landWait(run, run && ctxFor(run)) };
    }),
  ];
}
