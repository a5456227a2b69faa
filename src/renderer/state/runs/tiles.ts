// How a task went: what became of each of its gates, and where it stands among the others.
import { DAY } from "../../../shared/times";
import { isLanding } from "../../../shared/workflows/definition";
import { pendingPlans } from "../../../shared/workflows/questions";
import { hasLanded, latestRound, type Run } from "../../../shared/workflows/run";
import { isToMerge, type StepCtx, type StepView, stepStates } from "../../../shared/workflows/steps";

/** From worst to best: missed or overridden, waiting, met after trouble, met, not asked of this run. */
export type TileKind = "bad" | "wait" | "trouble" | "ok" | "na";

interface GateTile {
  gate: "plan" | "check" | "review" | "land" | "told";
  kind: TileKind;
}

export type GroupKey = "needs" | "open" | "trouble" | "clean" | "stopped" | "unannounced";

export interface RunGroup {
  key: GroupKey;
  title: string;
  note: string;
  runs: Run[];
}

export type CtxFor = (run: Run) => StepCtx;

const GROUP_TITLES: Record<GroupKey, string> = {
  needs: "Needs you",
  open: "Still open",
  trouble: "Landed with trouble",
  clean: "Landed clean",
  stopped: "Ended by you",
  unannounced: "Not announced",
};

/** The same, said of one run. */
export const GROUP_STANDS: Record<GroupKey, string> = {
  needs: "needs you",
  open: "still open",
  trouble: "landed with trouble",
  clean: "landed clean",
  stopped: "ended by you",
  unannounced: "not announced",
};

/** The steps of a run's latest round. */
export type StatesOf = (run: Run, ctx: StepCtx) => StepView[];

/** Those that are open or ended within the last days, and what waits for the person longer than that. */
export const runsWithin = (runs: readonly Run[], days: number, now: number, waiting?: Waiting): Run[] =>
  runs.filter(({ id, endedAt = now }) => endedAt >= now - days * DAY || waiting?.has(id));

function planTile(run: Run, states: readonly StepView[]): TileKind {
  const step = states.find(({ kind }) => kind === "plan");
  if (!step || step.state === "skipped") return "na";
  if (pendingPlans([run]).length > 0) return "wait";
  const [first] = run.rounds;
  switch (first?.plan?.state) {
    case "approved":
      return first.plan.sentBack ? "trouble" : "ok";
    case "released":
      return "bad";
    case undefined:
      return run.status === "open" ? "wait" : "na";
  }
  // Nobody answers the plan of an earlier round or of a stopped run any more.
  return first === latestRound(run) && run.status !== "stopped" ? "wait" : "na";
}

function checkTile(states: readonly StepView[]): TileKind {
  const checks = states.filter(({ kind }) => kind === "check");
  if (checks.length === 0) return "na";
  if (checks.some(({ state }) => state === "failed" || state === "skipped")) return "bad";
  if (checks.some(({ state, tries }) => state === "waiting" || (state === "running" && tries))) return "wait";
  if (checks.some(({ state }) => state !== "passed")) return "na";
  return checks.some(({ tries }) => tries) ? "trouble" : "ok";
}

function reviewTile({ audit, workflow }: Run): TileKind {
  if (!workflow?.steps.some(({ kind }) => kind === "audit") || audit?.state !== "done") return "na";
  if (audit.findings.length === 0) return "ok";
  return audit.findings.every(({ seen }) => seen) ? "trouble" : "bad";
}

function landTile(run: Run, states: readonly StepView[]): TileKind {
  const landings = states.filter(({ kind }) => isLanding(kind));
  if (landings.length === 0 || run.status === "stopped") return "na";
  if (hasLanded(run) && !isToMerge(run)) return run.landed!.how === "checked" ? "ok" : "bad";
  // Nothing is to come of a landing that was skipped.
  return run.status === "done" && landings.some(({ state }) => state !== "skipped") ? "wait" : "na";
}

/** Always in the same order. */
export function gateTiles(run: Run, ctx: StepCtx, statesOf: StatesOf = stepStates): GateTile[] {
  const told = run.rounds.findLast(({ steps, checks, plan }) => steps.length > 0 || checks.length > 0 || plan);
  const latest = statesOf(run, ctx);
  const states = told && told !== latestRound(run) ? stepStates(run, ctx, told.n) : latest;
  return [
    { gate: "plan", kind: planTile(run, states) },
    { gate: "check", kind: checkTile(states) },
    { gate: "review", kind: reviewTile(run) },
    { gate: "land", kind: landTile(run, latest) },
    { gate: "told", kind: run.auto ? "bad" : "ok" },
  ];
}

const WORST_FIRST: readonly TileKind[] = ["bad", "wait", "trouble", "ok"];

export const runVerdict = (tiles: readonly GateTile[]): TileKind =>
  WORST_FIRST.find((kind) => tiles.some((tile) => tile.kind === kind)) ?? "na";

/** The runs that wait for the person, by their ids. */
export type Waiting = ReadonlySet<string | undefined>;

export function groupKeyOf(run: Run, tiles: readonly GateTile[], waiting: Waiting): GroupKey {
  if (run.status === "stopped") return "stopped";
  if (waiting.has(run.id)) return "needs";
  // What may go out waits for the agent.
  if (run.status === "open" || tiles.some(({ gate, kind }) => gate === "land" && kind === "wait")) return "open";
  if (tiles.some(({ gate, kind }) => gate !== "told" && kind === "bad")) return "trouble";
  return run.auto ? "unannounced" : "clean";
}

const NOTES: Partial<Record<GroupKey, string>> = {
  trouble: "went ahead past a gate",
  unannounced: "no task was started, so no plan, checks or review",
};

/** The groups that have runs, each with its newest first. */
export function groupRuns(
  runs: readonly Run[],
  ctxFor: CtxFor,
  waiting: Waiting,
  tilesOf: typeof gateTiles = gateTiles,
): RunGroup[] {
  const groups = new Map<GroupKey, Run[]>();
  let again = 0;
  for (const run of runs.toSorted((a, b) => b.startedAt - a.startedAt)) {
    const tiles = tilesOf(run, ctxFor(run));
    const key = groupKeyOf(run, tiles, waiting);
    const own = groups.get(key);
    if (own) own.push(run);
    else groups.set(key, [run]);
    if (key === "clean" && tiles.some(({ kind }) => kind === "trouble")) again += 1;
  }
  const cleanNote = again > 0 ? `${again} needed a second try` : "";
  return (Object.keys(GROUP_TITLES) as GroupKey[]).flatMap((key) => {
    const note = key === "clean" ? cleanNote : (NOTES[key] ?? "");
    const own = groups.get(key);
    return own ? [{ key, title: GROUP_TITLES[key], note, runs: own }] : [];
  });
}
