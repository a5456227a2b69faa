/*
 * Draws two bar charts side by side: runs by workflow, and runs by day split by how they went.
 * Both scale their bars against their own largest value, so lengths can't be compared between the
 * two. The figures reach a sighted person through the data-hint tips and, for the workflows, a
 * screen reader through the label.
 */
import type { KeyboardEvent } from "react";
import { DAY } from "../../../shared/times";
import { counted } from "../../../shared/words";
import type { DayOutcome, Invocations } from "../../state/runs/tallies";
import { moveFocus } from "../../ui/Popup";

/**
 * Each pair holds a key of DayOutcome, which is also the CSS class of its piece, and the word for
 * it in the legend. The order here is the order of the legend and of the pieces in a column.
 */
const PARTS = [
  ["ok", "clean"],
  ["needs", "needs you"],
  ["failed", "failed"],
  ["skipped", "skipped something"],
] as const;

/** A chart is one stop of the keyboard; in it the arrows go from figure to figure, whose tips show. */
const BY_KEY = { tabIndex: 0, onKeyDown: (event: KeyboardEvent) => moveFocus(event, "[data-hint]") };

interface InvokedChartProps {
  inv: Invocations;
  /** Oldest first. */
  outcomes: readonly DayOutcome[];
  days: number;
  now: number;
}

/** Which workflows were followed, and how the runs of each day went. */
export function InvokedChart({ inv, outcomes, days, now }: InvokedChartProps) {
  return (
    <div className="run-charts">
      <ByWorkflow {...inv} />
      <ByDay outcomes={outcomes} days={days} now={now} />
    </div>
  );
}

function ByWorkflow({ byWorkflow, total, fromCommit }: Invocations) {
  // The 1 keeps an empty list from giving minus infinity, and the widths from being divided by
  // zero. With 8 and 2 runs the bars are 100% and 25% wide.
  const most = Math.max(1, ...byWorkflow.map(({ runs }) => runs));
  // The chart has the role of an image, so its inner text may not be read out; this sentence
  // carries the figures instead.
  const told = byWorkflow.map(({ name, runs }) => `${name} ${runs}`).join(", ") || "none";
  return (
    <figure>
      <figcaption>
        <h3>Workflows invoked</h3>
        <span className="faint">
          {counted(total, "run")}
          {fromCommit > 0 && ` · ${fromCommit} from a commit`}
        </span>
      </figcaption>
      <div className="stack by-workflow" {...BY_KEY} role="img" aria-label={`Workflows invoked: ${told}`}>
        {byWorkflow.map(({ name, runs }) => (
          <div key={name} tabIndex={-1} data-hint={`${name}: ${counted(runs, "run")}`}>
            <span className="cut">{name}</span>
            <span className="track">
              <i style={{ width: `${(100 * runs) / most}%` }} />
            </span>
            <span className="num">{runs}</span>
          </div>
        ))}
      </div>
    </figure>
  );
}

function ByDay({ outcomes, days, now }: Omit<InvokedChartProps, "inv">) {
  // Adds up just the keys in PARTS, so an outcome that is missing there would count neither in a
  // column's height nor in its tip.
  const sum = (outcome: DayOutcome) => PARTS.reduce((all, [part]) => all + outcome[part], 0);
  const most = Math.max(1, ...outcomes.map(sum));
  // The last column is today and each one before it lies a DAY further back: of seven columns, the
  // one at 0 is six days ago. This holds only while outcomes has one entry per day without gaps.
  const dayOf = (at: number) =>
    new Date(now - (outcomes.length - 1 - at) * DAY).toLocaleDateString(undefined, { weekday: "short" });
  const tip = (outcome: DayOutcome, at: number) => {
    const { ok, needs, failed, skipped } = outcome;
    const runs = sum(outcome);
    const parts = `\n${ok} clean · ${needs} need you · ${failed} failed · ${skipped} skipped`;
    // A day without runs gets the count alone, without a second line of zeros.
    return `${dayOf(at)}: ${counted(runs, "run")}${runs > 0 ? parts : ""}`;
  };
  // A column's height is its share of the busiest day, and its pieces split that height. With 8
  // runs on the busiest day, one with 3 clean and 1 failed stands 50% high, split 3 to 1.
  return (
    <figure>
      <figcaption>
        <h3>Runs per day</h3>
        <span className="key">
          {PARTS.map(([part, word]) => (
            <span key={part}>
              <i className={part} />
              {word}
            </span>
          ))}
        </span>
      </figcaption>
      <div className="by-day" {...BY_KEY} role="img" aria-label="Runs per day">
        {outcomes.map((outcome, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is its day
          <div key={at} tabIndex={-1} data-hint={tip(outcome, at)}>
            <span className="column" style={{ height: `${(100 * sum(outcome)) / most}%` }}>
              {PARTS.map(
                ([part]) => outcome[part] > 0 && <i key={part} className={part} style={{ flexGrow: outcome[part] }} />,
              )}
            </span>
          </div>
        ))}
      </div>
      <div className="note day-labels" aria-hidden="true">
        {days <= 7 ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a label is its day's
          outcomes.map((_, at) => <span key={at}>{dayOf(at)}</span>)
        ) : (
          <>
            <span>{days} days ago</span>
            <span>today</span>
          </>
        )}
      </div>
    </figure>
  );
}
