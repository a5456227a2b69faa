// What the window shows of each run, worked out once for each that changed.
import { useEffect, useReducer, useRef } from "react";
import { perRun } from "../../../shared/workflows/perRun";
import { latestRound, type Run } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { stepLines } from "../../state/runs/tallies";
import { gateTiles, runsWithin } from "../../state/runs/tiles";
import { type LedgerRow, ledgerRow, runBar } from "../../state/runs/time";
import { statesOf } from "../../state/workflows";

export const tilesOf = perRun((run, ctx) => gateTiles(run, ctx, statesOf));
export const linesOf = perRun((run, ctx) => stepLines(run, ctx, statesOf));

const endedRow = perRun((run) => ledgerRow(run, runBar(run, 0)));

/** Only the time of a run that goes on grows. */
export const rowOf = (run: Run, ctx: StepCtx, now: number): LedgerRow =>
  latestRound(run).endedAt === undefined ? ledgerRow(run, runBar(run, now)) : endedRow(run, ctx);

/** The runs that were worked out once. */
const seen = new WeakSet<Run>();
/** So many more are worked out as they are drawn. */
const AT_ONCE = 200;
const PIECE_MS = 10;

/**
 * Whether the runs of the last days can be drawn. Thousands that nobody looked at yet are worked out piece by piece before,
 * so that the window stays quick meanwhile; what is drawn already stays. Those of the longest span follow by themselves.
 */
export function useWorkedOut(
  runs: readonly Run[],
  ctxFor: (run: Run) => StepCtx,
  now: number,
  days: number,
  longest: number,
): boolean {
  const isNew = (run: Run) => !seen.has(run);
  const shown = runsWithin(runs, days, now).filter(isNew);
  const [, done] = useReducer((times: number) => times + 1, 0);
  const drawn = useRef(0);
  if (shown.length <= AT_ONCE) drawn.current = Math.max(drawn.current, days);
  const ready = drawn.current >= days;
  useEffect(() => {
    // The newest first.
    const left = runsWithin(runs, longest, now).filter(isNew);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const next = () => {
      const until = performance.now() + PIECE_MS;
      while (left.length > 0 && performance.now() < until) {
        const run = left.pop()!;
        for (const work of [tilesOf, linesOf, endedRow]) work(run, ctxFor(run));
        seen.add(run);
      }
      if (!ready && !shown.some(isNew)) done();
      else if (left.length > 0) timer = setTimeout(next);
    };
    next();
    return () => clearTimeout(timer);
  });
  return ready;
}

/** "Standard · open · 2 rounds" */
export const metaOf = ({ workflow, status, startedAt, rounds }: Run): string =>
  [
    workflow?.name ?? "from a commit",
    status === "open" ? "open" : new Date(startedAt).toLocaleDateString(undefined, { month: "short", day: "numeric" }),
    ...(rounds.length > 1 ? [`${rounds.length} rounds`] : []),
  ].join(" · ");
