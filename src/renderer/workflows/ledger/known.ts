// What the window shows of each run, worked out once for each that changed.

import { stepLines } from "../../../shared/workflows/insights/tallies";
import { gateTiles } from "../../../shared/workflows/insights/tiles";
import { type LedgerRow, ledgerRow, runBar } from "../../../shared/workflows/insights/time";
import { latestRound, type Run } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { perRun } from "../../state/workflows";

export const tilesOf = perRun(gateTiles);
export const linesOf = perRun(stepLines);

const endedRow = perRun((run) => ledgerRow(run, runBar(run, 0)));

/** Only the time of a run that goes on grows. */
export const rowOf = (run: Run, ctx: StepCtx, now: number): LedgerRow =>
  latestRound(run).endedAt === undefined ? ledgerRow(run, runBar(run, now)) : endedRow(run, ctx);

/** "Standard · open · 2 rounds" */
export const metaOf = ({ workflow, status, startedAt, rounds }: Run): string =>
  [
    workflow?.name ?? "from a commit",
    status === "open" ? "open" : new Date(startedAt).toLocaleDateString(undefined, { month: "short", day: "numeric" }),
    ...(rounds.length > 1 ? [`${rounds.length} rounds`] : []),
  ].join(" · ");
