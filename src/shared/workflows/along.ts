// What lies on a branch together leaves it together. Whoever lets work out, holds it back or asks about it goes by this:
// which tasks' work it is, and whether the person let each of them.
import { listed } from "../words";
import { isLanding, type LandingKind, type RunWorkflow, type StepKind } from "./definition";
import { commitsOf, latestRound, type Run } from "./run";
import { approvedFor, endsBy, type StepCtx, type StepView, stepStates } from "./steps";

type CtxFor = (run: Run) => StepCtx;

/** It has commits that are still to go out, wherever they lie. */
export const isUnsent = (run: Run): boolean => commitsOf(run).some(({ t }) => !run.landed || t > run.landed.t);

/** The same, and its agent's branch or base has them. */
export const isLeft = (run: Run): boolean => run.stands !== "away" && isUnsent(run);

/** Why its work may not leave with a later task's; empty when the person let it, or nobody has to be asked. */
export function whyNot(run: Run, ctx: StepCtx, by: LandingKind): string[] {
  if (run.auto || !run.workflow || endsBy(run) !== by) return [];
  const views = stepStates(run, ctx);
  const landing = views.find(({ kind }) => kind === by);
  if (!landing || landing.state === "passed" || approvedFor(latestRound(run), landing.id)) return [];
  if (landing.state === "failed") return [unapproved(landing)];
  const open = views.filter(needsWord);
  return (open.length > 0 ? open : openApprovals(run.workflow, views)).map(unapproved);
}

/** The agent's earlier tasks that leave with that one and that the person hasn't let, oldest first. */
export const unletBelow = (run: Run, runs: readonly Run[], ctxFor: CtxFor, by: LandingKind): Run[] =>
  runs
    .filter((other) => other.id !== run.id && other.startedAt <= run.startedAt && isLeft(other))
    .filter((other) => whyNot(other, ctxFor(other), by).length > 0)
    .sort((a, b) => a.startedAt - b.startedAt);

/** What the person reads of such a task: "Door", which you refused */
function named(run: Run, ctx: StepCtx): string {
  const landing = stepStates(run, ctx).find(({ kind }) => isLanding(kind))?.state;
  const said = run.status === "stopped" ? "ended" : landing === "failed" ? "refused" : landing;
  const word = said === "ended" || said === "refused" || said === "skipped" ? `you ${said}` : "waits for you";
  return `"${run.title}", which ${word}`;
}

/** What else the person lets go with that step, and what they said of it before. */
export function alongWith(run: Run, kind: StepKind, runs: readonly Run[], ctxFor: CtxFor) {
  const below = isLanding(kind) ? unletBelow(run, runs, ctxFor, kind) : [];
  return {
    /** A sentence, or empty. */
    said: below.length > 0 ? `This takes along ${listed(below.map((other) => named(other, ctxFor(other))))}.` : "",
    /** Names what they have read about: an answer is for nothing else. */
    read: [
      latestRound(run).commits.findLast(({ byPerson }) => !byPerson)?.sha ?? "",
      ...below.map(({ id }) => id),
    ].join(" "),
  };
}

/** The person's word is missing on it, reached or not. */
export const needsWord = ({ state, kind, awaiting, gated }: StepView): boolean =>
  gated || (state === "waiting" && (kind === "approve" || kind === "work" || !!awaiting));

export const unapproved = ({ name, state }: Pick<StepView, "name" | "state">): string =>
  `"${name}" ${state === "failed" ? "was refused" : "has not been approved"}.`;

/** The steps before the landing that the person has to approve, and hasn't. */
export function openApprovals(workflow: RunWorkflow | undefined, views: readonly StepView[]): StepView[] {
  const landing = views.findIndex(({ kind }) => isLanding(kind));
  return views.slice(0, landing < 0 ? undefined : landing).filter(({ id, kind, state }) => {
    const asks =
      kind === "approve" || (kind === "work" && workflow?.steps.find((one) => one.id === id)?.gate === "approve");
    return asks && state !== "passed" && state !== "skipped";
  });
}
