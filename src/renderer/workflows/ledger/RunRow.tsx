import { memo } from "react";
import { formatDuration } from "../../../shared/times";
import type { Run, RunSpend } from "../../../shared/workflows/run";
import { useNameNow } from "../../state/agents";
import { useNarrow } from "../../state/layout";
import { spendText } from "../../state/runs/runStats";
import { type StepLine, stepSummary } from "../../state/runs/tallies";
import type { GroupKey } from "../../state/runs/tiles";
import type { LedgerRow } from "../../state/runs/time";
import { todoChips } from "../../state/runs/week";
import { metaOf } from "./known";
import { StepStrip } from "./StepStrip";
import { TodoTag } from "./TodoTag";

interface RunRowProps {
  run: Run;
  row: LedgerRow;
  group: GroupKey;
  /**
   * The row is memoized and compares its props by identity, so a new array here draws it again
   * even when the steps are the same.
   */
  lines: readonly StepLine[];
  spend?: RunSpend;
  open: boolean;
  /**
   * Takes the id so that one callback can serve all rows; a new function for each row would defeat
   * the memo.
   */
  onToggle(id: string): void;
  /**
   * Opens the run and leaves it open if it already is, unlike onToggle.
   */
  onOpen(id: string): void;
}

/** From this share of a run's time on, the person's part in it is marked. */
const MUCH = 0.25;

/** One run of the table. The whole row opens it; for the keyboard its name does. */
export const RunRow = memo(function RunRow(props: RunRowProps) {
  const { run, row, group, lines, spend, open, onToggle, onOpen } = props;
  const agent = useNameNow(run.agent, run.name);
  const { wallMs, youMs, commits } = row;
  // A wall time of null or 0 gives a share of 0 and avoids a division by zero. Waiting 15 of 60
  // minutes gives 0.25, which just reaches MUCH and draws a bar 25% wide.
  const share = wallMs ? youMs / wallMs : 0;
  const { text, tone } = stepSummary(lines);
  const todos = todoChips(run.todos, useNarrow());
  // The name button has no handler of its own: its click, also the one from the keyboard, bubbles
  // up to this row. A handler on both would toggle twice and change nothing.
  return (
    <tr className={`run ${group}`} data-open={open || undefined} onClick={() => onToggle(run.id)}>
      <td>
        <i className="dot" />
      </td>
      <td>
        <button type="button" className="stack run-name" aria-expanded={open} aria-label={`${agent}: ${run.title}`}>
          <strong className="cut">
            {agent} · {run.title}
          </strong>
          <small className="cut">{metaOf(run)}</small>
        </button>
        {todos.shown.length > 0 && (
          <span className="wraps run-todos">
            {todos.shown.map((id) => (
              <TodoTag key={id} id={id} />
            ))}
            {todos.more > 0 && (
              <button
                type="button"
                className="tag"
                title={`Show the other ${todos.more} in the run`}
                onClick={(event) => {
                  // Without this the click would go on to the row, whose toggle would close the
                  // run that onOpen has just opened.
                  event.stopPropagation();
                  onOpen(run.id);
                }}
              >
                +{todos.more} more
              </button>
            )}
          </span>
        )}
      </td>
      <td className={`num ${run.status === "open" ? "faint" : ""}`}>
        {wallMs === null ? "—" : formatDuration(wallMs)}
      </td>
      <td className={`num ${share >= MUCH ? "much" : ""}`}>
        {youMs === 0 ? "0" : formatDuration(youMs)}
        {share >= MUCH && (
          <span className="waited">
            <i style={{ width: `${Math.round(100 * share)}%` }} />
          </span>
        )}
      </td>
      <td className={`steps ${tone}`}>
        {run.workflow && <StepStrip lines={lines} />}
        <span className="cut" title={text}>
          {text}
        </span>
      </td>
      <td className="num">{commits}</td>
      <td className="num">{spendText(spend)}</td>
    </tr>
  );
});
