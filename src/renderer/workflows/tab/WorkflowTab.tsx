/*
 * Shows one agent's work in its own tab: the latest run on one side, the week's runs as tiles by
 * day on the other. WorkflowTab reads the agent's runs once and hands them down; Week derives its
 * tiles, verdict and cost from them, while Latest follows a single run through useTrack. Nothing
 * is answered or changed here: the tiles and links lead to the Workflows window, with a run's id
 * when one was pressed.
 */
import { useState } from "react";
import { formatCost } from "../../../shared/amounts";
import { counted } from "../../../shared/words";
import type { Run } from "../../../shared/workflows/run";
import { open } from "../../state/open";
import { runsThisWeek } from "../../state/runs/runStats";
import type { TileKind } from "../../state/runs/tiles";
import { headline, needsLook, weekDays } from "../../state/runs/week";
import { useWaitingRuns } from "../../state/waits";
import { useCtxFor, useRunsOf, useSpend } from "../../state/workflows";
import { LinkButton } from "../../ui/Controls";
import { Empty } from "../../ui/Room";
import { RunFlow } from "../flow/RunFlow";
import { tilesOf } from "../ledger/known";
import { RestartBanner } from "../RestartBanner";
import { RunRail } from "../track/RunRail";
import { useTrack } from "../track/useTrack";
import "./tab.css";

/**
 * Words for a tile's colour, used in the tooltips of the week and of the runs that need a look.
 * The Record type makes a new TileKind fail to compile until it has its words here.
 */
const VERDICT: Record<TileKind, string> = {
  ok: "met every gate",
  trouble: "met its gates, with trouble on the way",
  bad: "a gate was missed or overridden",
  wait: "waiting",
  na: "no gates asked",
};

interface WorkflowTabProps {
  agentId: string;
  agentName: string;
  /**
   * Used for the restart banner only; the runs are picked by agent, not by folder.
   */
  folder: string | null;
}

/** An agent's latest task, and how its week went. The Workflows window tells the rest. */
export function WorkflowTab({ agentId, agentName, folder }: WorkflowTabProps) {
  const runs = useRunsOf(agentId);
  // Relies on the runs being in order with the newest last. An agent without runs gives undefined,
  // which leads to the empty note.
  const latest = runs.at(-1);
  return (
    <div className="stack workflow-tab">
      <RestartBanner folder={folder} />
      {latest ? (
        <div className={`columns ${latest.items.length > 0 ? "stacked" : ""}`}>
          <Week agentName={agentName} runs={runs} latest={latest} />
          <Latest agentId={agentId} agentName={agentName} run={latest} />
        </div>
      ) : (
        <Empty icon="workflow" title={`No runs for ${agentName} yet`}>
          A run appears when {agentName} starts a task, or commits work it did not announce.
        </Empty>
      )}
    </div>
  );
}

function verdictLine({ finished, metEvery }: ReturnType<typeof headline>): string {
  // Has to come first: with 0 finished and 0 met, the next test would hold as well and praise runs
  // that do not exist. Otherwise 4 of 4 gives the "Every" sentence, and 3 of 5 gives "3 of 5
  // finished runs met every gate."
  if (finished === 0) return "Nothing finished yet this week.";
  if (finished === metEvery) return "Every finished run met its gates.";
  return `${metEvery} of ${finished} finished runs met every gate.`;
}

function Week({ agentName, runs, latest }: { agentName: string; runs: readonly Run[]; latest: Run }) {
  const ctxFor = useCtxFor();
  const spend = useSpend();
  const waiting = useWaitingRuns();
  // Both the choice of the week's runs and their sorting into days use this one reading, so
  // midnight cannot fall between the two.
  const now = Date.now();
  const week = runsThisWeek(runs, now);
  // tilesOf is the same per-run function that the ledger window uses, so a run worked out for one
  // of them need not be worked out again for the other.
  const days = weekDays(week, ctxFor, waiting, now, tilesOf);
  // Splits into the runs listed here and a count of the rest. With 3 shown and 2 more, the heading
  // says 5 and a link below speaks of the 2.
  const look = needsLook(days);
  // A run without a spend entry counts as nothing: 1.20, no entry and 0.30 add up to 1.50.
  const usd = week.reduce((sum, { id }) => sum + (spend[id]?.usd ?? 0), 0);
  // Only the upper part is about the latest run; the verdict, cost and tiles are about the week,
  // which that run need not belong to.
  const { items, additions, title } = latest;
  return (
    <div className="week">
      <h4 className="caption">Latest run · {title}</h4>
      {items.length > 0 && (
        <ol className="items" aria-label="Items of this run">
          <li>{title}</li>
          {items.map((item) => (
            <li key={item.t}>
              {item.title} <small>added</small>
            </li>
          ))}
        </ol>
      )}
      {additions.length > 0 && (
        <>
          <small>Added to the plan</small>
          <ul>
            {additions.map(({ t, text }) => (
              <li key={`${t} ${text}`}>{text}</li>
            ))}
          </ul>
        </>
      )}
      {look.shown.length > 0 && (
        <>
          <h4 className="caption">Needs a look · {look.shown.length + look.more}</h4>
          {look.shown.map(({ id, title, kind, label }) => (
            <button
              key={id}
              type="button"
              className="look"
              title={`${title}: ${VERDICT[kind]}`}
              onClick={() => open("workflows", { run: id })}
            >
              <strong className="cut">{title}</strong>
              <small>
                {kind === "wait" ? "waiting" : "missed a gate"} · {label}
              </small>
            </button>
          ))}
          {look.more > 0 && (
            <LinkButton onClick={() => open("workflows")}>and {look.more} more in Workflows ↗</LinkButton>
          )}
        </>
      )}
      <p>
        {verdictLine(headline(week, ctxFor, tilesOf))} {formatCost(usd)}.{" "}
        <LinkButton onClick={() => open("workflows")}>All of {agentName}'s runs in Workflows ↗</LinkButton>
      </p>
      <h4 className="caption">This week · {counted(week.length, "run")}</h4>
      <ol className="days" aria-label="This week">
        {days.map(({ label, today, runs }) => (
          <li key={label} aria-label={label} aria-current={today ? "date" : undefined}>
            {runs.map(({ id, title, kind }) => (
              <button
                key={id}
                type="button"
                className={`tile ${kind}`}
                aria-label={`${title}: ${VERDICT[kind]}`}
                title={`${title}: ${VERDICT[kind]}`}
                onClick={() => open("workflows", { run: id })}
              />
            ))}
            <small>{label}</small>
          </li>
        ))}
      </ol>
    </div>
  );
}

function Latest({ agentId, agentName, run }: { agentId: string; agentName: string; run: Run }) {
  // The choice belongs to this component, not to the run, so it stays when a newer run takes the
  // place of the latest.
  const [view, setView] = useState<"flow" | "rail">("flow");
  const { ctx, track, landing } = useTrack(run);
  // A run without a workflow has no flow to draw, whatever view says, and gets no switch either.
  // It falls through to the rail, or to the note if there is no track. The landing pill stands
  // beside the flow only, because the rail is handed the landing itself.
  const asFlow = !!run.workflow && view === "flow";
  return (
    <div className="latest">
      {run.workflow && (
        <div className="across">
          <div className="seg small" role="group" aria-label="How the run is shown">
            <button type="button" aria-pressed={view === "flow"} onClick={() => setView("flow")}>
              Flow
            </button>
            <button type="button" aria-pressed={view === "rail"} onClick={() => setView("rail")}>
              Rail
            </button>
          </div>
          {asFlow && landing && <span className={`pill ${landing.kind === "held" ? "ask" : ""}`}>{landing.text}</span>}
        </div>
      )}
      {asFlow ? (
        <RunFlow run={run} ctx={ctx} />
      ) : track ? (
        <RunRail track={track} agentId={agentId} agentName={agentName} landing={landing} />
      ) : (
        <p className="note">
          Nothing is running for {agentName}. The last task was “{run.title}”.
        </p>
      )}
    </div>
  );
}
