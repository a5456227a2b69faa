/*
 * Puts together the ledger: figures, charts and tables of the runs of the last days, with one run
 * opened beside them. summed derives all numbers from one filtered list, and the component then
 * splits the groups into current and past. The only state of the ledger itself is the id of the
 * open run, which rows toggle and which initial can set from outside. Each Group limits how many
 * rows it draws.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from "react";
import { formatCost } from "../../../shared/amounts";
import { formatDuration } from "../../../shared/times";
import type { Run, RunSpend } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { dayOutcomes, invocations } from "../../state/runs/tallies";
import { groupRuns, type RunGroup, runsWithin, type Waiting } from "../../state/runs/tiles";
import { ledgerTotals } from "../../state/runs/time";
import { useWaitingRuns } from "../../state/waits";
import { QuietButton } from "../../ui/Controls";
import { InvokedChart } from "./InvokedChart";
import { linesOf, rowOf, tilesOf } from "./known";
import { RunRow } from "./RunRow";
import { RunSide } from "./RunSide";

export interface RunsProps {
  /** Oldest first. */
  runs: readonly Run[];
  /**
   * Should keep its identity between draws: it is among the memo's dependencies below, and a new
   * function each time would have all sums worked out again.
   */
  ctxFor(run: Run): StepCtx;
  /**
   * Each new value works out all sums again, as wall times and the cut at days depend on it.
   */
  now: number;
  /** How far back. */
  days: number;
}

interface RunsLedgerProps extends RunsProps {
  /**
   * By run id. A run without an entry adds nothing to the cost.
   */
  spend: Readonly<Record<string, RunSpend>>;
  /** A run that somebody pointed at: another object each time. */
  initial: { run?: string };
}

/** So many rows of a group are drawn before somebody asks for all: thousands would stall the window. */
const FIRST_ROWS = 50;

/**
 * Works out everything that depends on the runs but not on which one is open. It sets nothing
 * itself, so its result can be kept until an argument changes.
 */
function summed(
  runs: readonly Run[],
  spend: RunsLedgerProps["spend"],
  ctxFor: RunsProps["ctxFor"],
  waiting: Waiting,
  now: number,
  days: number,
) {
  // All that follows starts from this list, so that figures, charts and tables agree on which runs
  // count.
  const shown = runsWithin(runs, days, now, waiting);
  // Holds a row for every shown run. The groups are made from the same list, which is why the
  // table may look a row up without a check.
  const rows = new Map(shown.map((run) => [run.id, rowOf(run, ctxFor(run), now)]));
  // The median is null when there is none to tell; it becomes undefined below, and the heading
  // then says "no finished run".
  const { medianWallMs, youMs } = ledgerTotals([...rows.values()]);
  return {
    shown,
    rows,
    youMs,
    median: medianWallMs === null ? undefined : formatDuration(medianWallMs),
    usd: shown.reduce((sum, { id }) => sum + (spend[id]?.usd ?? 0), 0),
    groups: groupRuns(shown, ctxFor, waiting, tilesOf),
    inv: invocations(shown),
    outcomes: dayOutcomes(shown, days, now, ctxFor, waiting, linesOf),
  };
}

/** The runs of the last days in figures, charts and a table, and one of them opened beside it. */
export function RunsLedger({ runs, spend, ctxFor, now, days, initial }: RunsLedgerProps) {
  const [openId, setOpenId] = useState(initial.run);
  // Depends on the object and not on the id, so pointing at the same run again opens it even after
  // it was closed. An object without a run leaves the open one as it is.
  useEffect(() => {
    if (initial.run) setOpenId(initial.run);
  }, [initial]);
  // Works from the current state that React passes in and so needs no dependencies. The function
  // stays the same between draws, which the memoized RunRow needs.
  const toggle = useCallback((id: string) => setOpenId((open) => (open === id ? undefined : id)), []);
  // Sets the id instead of toggling it, so that a run already open stays open.
  const openRun = useCallback((id: string) => setOpenId(id), []);
  // One that was opened from elsewhere may lie further back.
  const opened = openId === undefined ? undefined : runs.find(({ id }) => id === openId);

  const waiting = useWaitingRuns();
  // Opening or closing a run changes only openId, so that draw takes the sums as they are and
  // doesn't go through all runs again.
  const sums = useMemo(
    () => summed(runs, spend, ctxFor, waiting, now, days),
    [runs, spend, ctxFor, waiting, now, days],
  );
  const { shown, rows, youMs, median, usd, groups, inv, outcomes } = sums;
  // What waits for the person and what goes on stand first; the figures and charts tell of the past.
  const current = groups.filter(({ key }) => key === "needs" || key === "open");
  // Whatever isn't current is past, so each group lands in exactly one of the two tables, also one
  // with a key not named here.
  const past = groups.filter((group) => !current.includes(group));
  // There may be no such group, which counts as 0.
  const needsYou = groups.find(({ key }) => key === "needs")?.runs.length ?? 0;
  // Includes the runs that wait for the person: 2 waiting and 3 going on give 5 still open, of
  // which "2 wait for you".
  const stillOpen = current.reduce((sum, { runs }) => sum + runs.length, 0);

  const heading = (name: string, second?: string, num = true) => (
    <th scope="col" className={num ? "num" : undefined}>
      {name}
      {second && <small>{second}</small>}
    </th>
  );

  // Serves both tables. The small print in its headings, such as median and cost, covers all shown
  // runs and not just the groups handed in.
  const table = (label: string, groups: readonly RunGroup[]) => (
    <table className="data runs" aria-label={label}>
      <thead>
        <tr>
          <th scope="col" aria-label="State" />
          {heading("Run", undefined, false)}
          {heading("Wall time", median ? `median ${median}` : "no finished run")}
          {heading("Waited for you", `${formatDuration(youMs)} in all`)}
          {heading("Steps", "met, skipped, failed", false)}
          {heading("Commits")}
          {heading("Cost", formatCost(usd))}
        </tr>
      </thead>
      {groups.map((group) => (
        <Group key={group.key} group={group}>
          {(run) => (
            <RunRow
              key={run.id}
              run={run}
              row={rows.get(run.id)!}
              group={group.key}
              lines={linesOf(run, ctxFor(run))}
              spend={spend[run.id]}
              open={run === opened}
              onToggle={toggle}
              onOpen={openRun}
            />
          )}
        </Group>
      ))}
    </table>
  );

  // The check for no runs also guards the cost per run, which divides by their number. RunSide
  // stands outside it, since an opened run is looked up in all runs and may be older than the days
  // shown here.
  return (
    <div className="tall holds runs-tab">
      {shown.length === 0 ? (
        <p className="room-main faint">No runs in the last {days} days.</p>
      ) : (
        <div className="room-main">
          {current.length > 0 && table("Open runs", current)}
          <div className="figures">
            <div>
              <span className="caption">Runs</span>
              <strong>{shown.length}</strong>
              <small>
                {shown.length === 1 ? "run" : "runs"} in {days} days
              </small>
            </div>
            <div className={needsYou > 0 ? "asks" : undefined}>
              <span className="caption">Open</span>
              <strong>{stillOpen}</strong>
              <small>
                still open
                {needsYou > 0 && (
                  <>
                    {" · "}
                    <b>
                      {needsYou} {needsYou === 1 ? "waits" : "wait"} for you
                    </b>
                  </>
                )}
              </small>
            </div>
            <div>
              <span className="caption">Waiting</span>
              <strong>{formatDuration(youMs)}</strong>
              <small>waited for you{median && `, median run ${median.replaceAll(" ", "\u00a0")}`}</small>
            </div>
            <div>
              <span className="caption">Cost</span>
              <strong>{formatCost(usd)}</strong>
              <small>{formatCost(usd / shown.length)} per run</small>
            </div>
          </div>
          <InvokedChart inv={inv} outcomes={outcomes} days={days} now={now} />
          {past.length > 0 && table("Runs", past)}
        </div>
      )}
      {opened && (
        <RunSide
          key={opened.id}
          run={opened}
          spend={spend[opened.id]}
          ctx={ctxFor(opened)}
          now={now}
          onClose={() => setOpenId(undefined)}
        />
      )}
    </div>
  );
}

interface GroupProps {
  /**
   * Must return an element with a key, as the results go straight into a list.
   */
  group: RunGroup;
  /** Draws one of its runs. */
  children(run: Run): ReactNode;
}

function Group({ group: { title, note, runs }, children }: GroupProps) {
  // Kept for each group on its own, and there is no way back to the short list while the group
  // stays on the screen.
  const [all, setAll] = useState(false);
  // Of 120 runs 50 are drawn, with a button "Show all 120" under them; with 50 or fewer the
  // lengths are equal and no button appears.
  const drawn = all ? runs : runs.slice(0, FIRST_ROWS);
  // The spans of the title row add up to the table's seven columns, 3 and 3 and 1; a new column in
  // the headings needs a change here too.
  return (
    <tbody>
      <tr className="group">
        <th scope="rowgroup" colSpan={3}>
          <strong>{title}</strong>{" "}
          <span className="faint">
            {runs.length}
            {note && ` · ${note}`}
          </span>
        </th>
        <td colSpan={3} />
        <td />
      </tr>
      {drawn.map(children)}
      {drawn.length < runs.length && (
        <tr>
          <td colSpan={3}>
            <QuietButton onClick={() => setAll(true)}>Show all {runs.length}</QuietButton>
          </td>
        </tr>
      )}
    </tbody>
  );
}
