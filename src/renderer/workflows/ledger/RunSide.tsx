/*
 * Shows one run in full beside the table: its figures, steps, story, flow and commits. Steps and
 * story are worked out anew from the run on each draw, while the filters are local state. A step
 * picked in the strip and the trouble switch both narrow RunStory, and they work together. The
 * flow chart is loaded apart and scrolls into view when it has a size.
 */
import { useEffect, useRef, useState } from "react";
import { formatDuration } from "../../../shared/times";
import { counted } from "../../../shared/words";
import type { Run, RunCommit, RunSpend } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { useNameNow } from "../../state/agents";
import { useNarrow } from "../../state/layout";
import { spendText } from "../../state/runs/runStats";
import { timelineOf } from "../../state/runs/story";
import { type StepLine, stepLines } from "../../state/runs/tallies";
import { todoChips } from "../../state/runs/week";
import { late } from "../../ui/late";
import { Detail } from "../../ui/Room";
import { TaskNotices } from "../TaskNotices";
import { EndRun } from "./EndRun";
import { metaOf } from "./known";
import { isTrouble, RunStory } from "./RunStory";
import { StepStrip } from "./StepStrip";
import { TodoTag } from "./TodoTag";

/**
 * The dynamic import keeps the chart's code apart from this panel's, so it may arrive after Flow
 * is already on the screen.
 */
const RunFlow = late(() => import("../flow/RunFlow").then((flow) => flow.RunFlow));

interface RunSideProps {
  run: Run;
  spend?: RunSpend;
  ctx: StepCtx;
  now: number;
  onClose(): void;
}

/** How one run went, beside the table. */
export function RunSide({ run, spend, ctx, now, onClose }: RunSideProps) {
  const agent = useNameNow(run.agent, run.name);
  const narrow = useNarrow();
  // RunsLedger gives this panel the run's id as its key, so these choices start afresh when
  // another run is opened.
  const [onlyTrouble, setOnlyTrouble] = useState(false);
  // The name of the picked step, as the strip reports it and RunStory compares it; undefined shows
  // the events of all steps.
  const [step, setStep] = useState<string>();
  const [withFlow, setWithFlow] = useState(false);
  const lines = stepLines(run, ctx);
  const commits = run.rounds.flatMap((round) => round.commits);
  const story = timelineOf(run, now);
  // Counted over the whole story and not just the picked step, so the number on the button stays
  // put while steps are picked.
  const troubles = story.filter(isTrouble).length;
  // Only the first waiting step is named in the line under the title, even if several wait.
  const waiting = lines.find(({ state }) => state === "waiting");
  // A run that hasn't ended is measured up to now, so its wall time grows with each new now. The
  // words serve as keys below and must differ from each other.
  const figures = [
    [run.rounds.length, run.rounds.length === 1 ? "round" : "rounds"],
    [commits.length, commits.length === 1 ? "commit" : "commits"],
    [formatDuration((run.endedAt ?? now) - run.startedAt), "wall"],
    [spendText(spend), "cost"],
  ];

  return (
    <Detail
      label={`How ${run.title} went`}
      line={
        <>
          {metaOf(run)}
          {waiting && (
            <>
              {" · "}
              <b className="asks">{waiting.name} waits for you</b>
            </>
          )}
        </>
      }
      title={`${agent} · ${run.title}`}
      closeLabel="Hide this run"
      onClose={onClose}
    >
      <div className="figures">
        {figures.map(([figure, word]) => (
          <div key={word}>
            <strong>{figure}</strong>
            <small>{word}</small>
          </div>
        ))}
      </div>
      {todoChips(run.todos, narrow).more > 0 && (
        <div className="wraps run-todos" role="group" aria-label="Todos">
          {run.todos.map((id) => (
            <TodoTag key={id} id={id} />
          ))}
        </div>
      )}
      <TaskNotices run={run} />
      <EndRun run={run} />
      {lines.length > 0 && <Steps lines={lines} pick={step} onPick={setStep} />}
      <div className="story-bar">
        <div className="seg small" role="group" aria-label="Events">
          <button type="button" aria-pressed={!onlyTrouble} onClick={() => setOnlyTrouble(false)}>
            All events
          </button>
          <button
            type="button"
            aria-pressed={onlyTrouble}
            disabled={troubles === 0}
            onClick={() => setOnlyTrouble(true)}
          >
            Only trouble{troubles > 0 && ` · ${troubles}`}
          </button>
        </div>
        {run.workflow && (
          <button
            type="button"
            className="btn small quiet flow-switch"
            aria-expanded={withFlow}
            onClick={() => setWithFlow(!withFlow)}
          >
            {withFlow ? "Hide the flow" : "Show the flow"}
          </button>
        )}
      </div>
      <RunStory story={story} onlyTrouble={onlyTrouble} step={step} />
      {run.workflow && withFlow && <Flow run={run} ctx={ctx} />}
      {!run.workflow && <p className="faint">This run followed no workflow: it was started from a commit.</p>}
      {commits.length > 0 && <Commits commits={commits} />}
    </Detail>
  );
}

function Flow({ run, ctx }: Pick<RunSideProps, "run" | "ctx">) {
  const box = useRef<HTMLDivElement>(null);
  // The first time the chart comes later than its place.
  useEffect(() => {
    // The observer also reports once when it starts, with height 0 while the chart is still on its
    // way; that report is passed over. At the first real height it stops watching, so later
    // changes in size don't scroll the person back here.
    const watch = new ResizeObserver(([entry]) => {
      if (entry!.contentRect.height === 0) return;
      watch.disconnect();
      box.current?.scrollIntoView({ behavior: "smooth" });
    });
    // Effects run after the div is in the page, so the ref is set by now.
    watch.observe(box.current!);
    // Needed when the flow is hidden or the panel closed before the chart got a size.
    return () => watch.disconnect();
  }, []);
  return (
    <div ref={box} className="run-chart">
      <RunFlow run={run} ctx={ctx} />
    </div>
  );
}

interface StepsProps {
  lines: readonly StepLine[];
  pick?: string;
  /**
   * Gets undefined when no step is to be picked any more.
   */
  onPick(step: string | undefined): void;
}

/**
 * Needs at least one line, since the first and last names are read without a check; RunSide leaves
 * Steps out when there are none.
 */
const Steps = ({ lines, pick, onPick }: StepsProps) => (
  <div>
    <StepStrip lines={lines} pick={pick} onPick={onPick} />
    <div className="note strip-words">
      <span className="cut">{lines[0]!.name}</span>
      <span>{pick ? `Showing ${pick}` : "Click a step to see only its events"}</span>
      <span className="cut">{lines.at(-1)!.name}</span>
    </div>
  </div>
);

/**
 * Takes "feat(ui)!: add tabs" apart into the type "feat", the scope "ui" and the rest "add tabs".
 * Scope and exclamation mark may be absent, and the mark isn't kept.
 */
const CONVENTIONAL = /^(\w+)(?:\(([^)]*)\))?!?:\s*(.*)$/;

function Commits({ commits }: { commits: readonly RunCommit[] }) {
  const flagged = commits.filter((commit) => commit.flagged).length;
  return (
    <details className="run-commits">
      <summary>
        {counted(commits.length, "commit")}
        {flagged > 0 && ` · ${flagged} with no open task`}
      </summary>
      <ul aria-label="Commits">
        {commits.map(({ sha, subject, flagged: outside }) => {
          // A subject of another form, such as "Tidy up", makes exec return null; the empty array
          // then leaves type undefined, and the subject is shown whole.
          const [, type, scope, rest] = CONVENTIONAL.exec(subject) ?? [];
          return (
            <li key={sha}>
              <code>{sha.slice(0, 7)}</code>
              <span className="grow">
                {type && <span className={`tag type-${type.toLowerCase()}`}>{type}</span>} {type ? rest : subject}{" "}
                {scope && <small className="faint">{scope}</small>}
              </span>
              <span title={outside ? "Made with no open task" : "Made under an open task"}>{outside ? "–" : "✓"}</span>
            </li>
          );
        })}
      </ul>
    </details>
  );
}
