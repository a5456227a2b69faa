// An agent's tasks on the days of this week.
import { weekStartOf } from "../../../shared/times";
import type { Run } from "../../../shared/workflows/run";
import { type CtxFor, gateTiles, runVerdict, type TileKind, type Waiting } from "./tiles";

interface WeekDay {
  label: string;
  today: boolean;
  runs: { id: string; title: string; kind: TileKind }[];
}

const DAY_LABELS = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"] as const;

const dayOf = (t: number) => (new Date(t).getDay() + 6) % 7;

/** How a run stands. What waits for its agent is no question to the person. */
function kindOf(tiles: ReturnType<typeof gateTiles>, waits: boolean): TileKind {
  const kind = runVerdict(tiles.filter(({ kind }) => kind !== "wait"));
  return waits && kind !== "bad" ? "wait" : kind;
}

/** Monday first; a run that began before this week stands on Monday. */
export function weekDays(
  runs: readonly Run[],
  ctxFor: CtxFor,
  waiting: Waiting,
  now: number,
  tilesOf = gateTiles,
): WeekDay[] {
  const since = weekStartOf(now);
  const days: WeekDay[] = DAY_LABELS.map((label, at) => ({ label, today: at === dayOf(now), runs: [] }));
  for (const run of runs) {
    if ((run.endedAt ?? now) < since) continue;
    const kind = kindOf(tilesOf(run, ctxFor(run)), waiting.has(run.id));
    days[run.startedAt < since ? 0 : dayOf(run.startedAt)]!.runs.push({ id: run.id, title: run.title, kind });
  }
  return days;
}

/** The runs of the week that missed a gate or wait, the newest first. */
export function needsLook(days: readonly WeekDay[], max = 3) {
  const all = days
    .flatMap(({ label, runs }) => runs.map((run) => ({ ...run, label })))
    .filter(({ kind }) => kind === "bad" || kind === "wait")
    .reverse();
  return { shown: all.slice(0, max), more: Math.max(0, all.length - max) };
}

/** Of the runs that follow a workflow: how many are done, and how many of those missed no gate. */
export function headline(runs: readonly Run[], ctxFor: CtxFor, tilesOf = gateTiles) {
  const finished = runs.filter(({ workflow, status }) => workflow && status === "done");
  const metEvery = finished.filter((run) => tilesOf(run, ctxFor(run)).every(({ kind }) => kind !== "bad"));
  return { finished: finished.length, metEvery: metEvery.length };
}

/** The first numbers of a run's todos, and how many follow: they stand in one line. */
export function todoChips(ids: readonly string[] = [], narrow = false) {
  const room = !narrow ? 5 : ids.length > 2 ? 1 : 2;
  return { shown: ids.slice(0, room), more: Math.max(0, ids.length - room) };
}
