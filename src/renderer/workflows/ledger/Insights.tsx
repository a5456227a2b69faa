/*
 * Draws one section for each workflow that ran in the last days, with a card for each step that
 * was skipped or failed. The tallies come ready made from troubleByWorkflow; the components here
 * only lay them out and cut long lists short. A click on a card hands its run's id up through
 * onOpenRun, so whoever draws Insights decides what opening means.
 */
import { useState } from "react";
import { counted } from "../../../shared/words";
import { type TroubleCard, troubleByWorkflow, type WorkflowTrouble } from "../../state/runs/tallies";
import { runsWithin } from "../../state/runs/tiles";
import { QuietButton } from "../../ui/Controls";
import { linesOf } from "./known";
import type { RunsProps } from "./RunsLedger";

/** So many cards of a workflow show before somebody asks for all. */
const FIRST_CARDS = 3;

interface InsightsProps extends RunsProps {
  onOpenRun(id: string): void;
}

/** Which steps keep being skipped or failing, workflow by workflow. */
export function Insights({ runs, ctxFor, now, days, onOpenRun }: InsightsProps) {
  // The runs are cut to the last days first, so the counts, cards and clean steps of a workflow
  // all speak of the same stretch of time.
  const workflows = troubleByWorkflow(runsWithin(runs, days, now), ctxFor, undefined, linesOf);
  return (
    <div className="stack room-main insights">
      {workflows.length === 0 && <p className="faint">No runs of a workflow in the last {days} days.</p>}
      {workflows.map((workflow) => (
        <Workflow key={workflow.name} {...workflow} onOpenRun={onOpenRun} />
      ))}
    </div>
  );
}

type OnOpenRun = Pick<InsightsProps, "onOpenRun">;

function Workflow({ name, runs, met, of, cards, clean, onOpenRun }: WorkflowTrouble & OnOpenRun) {
  // Each workflow keeps its own switch, so unfolding the cards of one leaves the others folded.
  const [all, setAll] = useState(false);
  // Counts the clean steps that the line below doesn't name: five give 2, told as "and 2 more".
  // With fewer than three it goes below zero, hence the test for more than 0 where it is drawn.
  const more = clean.length - FIRST_CARDS;
  // The meter's two pieces share its width by flexGrow: 7 of 10 steps met gives 7 to 3. With every
  // step met the second piece is left out.
  return (
    <section aria-label={`${name} workflow`}>
      <header>
        <h3>{name}</h3>
        <span className="faint">{counted(runs, "run")}</span>
        <span className="faint met">
          <b>{met}</b> of <b>{of}</b> steps met
        </span>
      </header>
      <div className="meter">
        <i style={{ flexGrow: met }} />
        {met < of && <i className="missed" style={{ flexGrow: of - met }} />}
      </div>
      {cards.length === 0 ? (
        <p className="faint">Nothing was skipped or failed.</p>
      ) : (
        <div className="cards">
          {(all ? cards : cards.slice(0, FIRST_CARDS)).map((card) => (
            <Card key={card.step} {...card} onOpenRun={onOpenRun} />
          ))}
        </div>
      )}
      <div className="fold">
        <span className="faint">
          {clean.length === 0
            ? "No step was met every time"
            : `${counted(clean.length, "step")} met every time: ${clean.slice(0, FIRST_CARDS).join(", ")}`}
          {more > 0 && `, and ${more} more`}
        </span>
        {cards.length > FIRST_CARDS && (
          <QuietButton aria-expanded={all} onClick={() => setAll(!all)}>
            {all ? "Show fewer" : `Show all ${cards.length}`}
          </QuietButton>
        )}
      </div>
    </section>
  );
}

function Card({ step, failed, skipped, ticks, reason, runId, onOpenRun }: TroubleCard & OnOpenRun) {
  // Failures come before skips: 2 failed and 3 skipped reads "failed 2× · skipped 3×", while a
  // step that never failed tells of its skips alone and isn't marked bad.
  const what = failed > 0 ? `failed ${failed}` : `skipped ${skipped}`;
  return (
    <button
      type="button"
      className={`box lifts stack trouble-card ${failed > 0 ? "bad" : ""}`}
      aria-label={`${step}: ${what} times. Open the newest run`}
      onClick={() => onOpenRun(runId)}
    >
      <span className="line">
        <strong className="cut">{step}</strong>
        <span className="what">
          {what}×{failed > 0 && skipped > 0 && ` · skipped ${skipped}×`}
        </span>
      </span>
      <span className="ticks">
        {ticks.map(({ run, state = "none" }) => (
          <i key={run} className={state} />
        ))}
      </span>
      {reason && <small>{reason}</small>}
      <span className="note go">Open the newest run →</span>
    </button>
  );
}
