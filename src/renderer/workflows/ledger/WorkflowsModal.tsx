/*
 * Draws the Workflows window: one room whose tabs show the runs, the insights or the workflows
 * themselves. The runs come from the shared store, are narrowed to the open folder, and go with
 * one clock reading and one span of days to whichever of the two run views is up. Those views wait
 * until useWorkedOut reports that the chosen span can be drawn. A run asked for elsewhere and one
 * picked in Insights both go through openRun, which points the ledger at it and switches tabs.
 */
import { useContext, useEffect, useMemo, useState } from "react";
import type { ListedAgent } from "../../../shared/agents";
import { grouped } from "../../../shared/amounts";
import { useFolder } from "../../state/projects";
import { useCtxFor, useSpend, useWorkflows } from "../../state/workflows";
import { Segments, Spinner, Tabs } from "../../ui/Controls";
import { Opening } from "../../ui/Modal";
import { Empty, Room } from "../../ui/Room";
import { returnTo, WorkflowsTab } from "../editor/WorkflowsTab";
import { RestartBanner } from "../RestartBanner";
import { Insights } from "./Insights";
import "./ledger.css";
import "./charts.css";
import "./run.css";
import "./insights.css";
import { useWorkedOut } from "./known";
import { RunsLedger } from "./RunsLedger";

interface WorkflowsModalProps {
  /** A run that was asked for elsewhere. */
  focusRun?: string;
  /** A builder that the person was led to. */
  builder?: ListedAgent;
  /** Workflows are off, and these many runs still go on. */
  windingDown: boolean;
  open: number;
  onClose(): void;
}

const TABS = [
  { value: "runs", label: "Runs" },
  { value: "insights", label: "Insights" },
  { value: "workflows", label: "Workflows" },
] as const;
type Tab = (typeof TABS)[number]["value"];

/**
 * Strings, since they serve as the values of the segments; Number(span) turns the picked one into
 * days.
 */
const SPANS = [
  { value: "7", label: "7 days" },
  { value: "30", label: "30 days" },
] as const;
type Span = (typeof SPANS)[number]["value"];
/**
 * In days, and no less than the largest of SPANS. useWorkedOut prepares runs in the background
 * only this far back, so a longer choice with many new runs could stay at the counting line.
 */
const LONGEST = 30;

/** How the tasks of the project's agents went. */
export function WorkflowsModal({ focusRun, builder, windingDown, open, onClose }: WorkflowsModalProps) {
  const folder = useFolder();
  const all = useWorkflows((known) => known.runs);
  const spend = useSpend();
  // Without a folder the runs of all projects show. The memo keeps the same array from one render
  // to the next until the store's runs or the folder change.
  const runs = useMemo(() => (folder ? all.filter(({ project }) => project === folder) : all), [all, folder]);
  const ctxFor = useCtxFor();
  const [tab, setTab] = useState<Tab>("runs");
  const [span, setSpan] = useState<Span>("7");
  // Another object each time somebody points at a run, be it the same.
  const [pointed, setPointed] = useState<{ run?: string }>({ run: focusRun });

  const show = (next: Tab) => {
    setTab(next);
    // Only a real change of tab puts the span back. Pressing Runs while on Runs keeps 30 days;
    // going from there to Insights starts at 7 again.
    if (next !== tab) setSpan("7");
  };
  const openRun = (run: string) => {
    setPointed({ run });
    show("runs");
  };
  const opening = useContext(Opening);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another opening leads there again
  useEffect(() => {
    if (focusRun) openRun(focusRun);
    if (!builder) return;
    // This runs after openRun, so if a run and a builder are both given, the Workflows tab is the
    // one that ends up shown.
    show("workflows");
    void returnTo(builder);
  }, [focusRun, builder, opening]);

  // One reading for the whole render, so that the readiness check and the view below cut the runs
  // at the same moment.
  const now = Date.now();
  const shared = { runs, ctxFor, now, days: Number(span) };
  // Called on every tab, as a hook must be, so the runs go on being worked out while the Workflows
  // tab is open.
  const ready = useWorkedOut(runs, ctxFor, now, Number(span), LONGEST);
  return (
    <Room
      title="Workflows"
      className="workflows"
      lead="What agents' pipelines did: runs, rounds, commits, cost and time."
      onClose={onClose}
      bar={
        <>
          <Tabs label="Workflows sections" value={tab} choices={TABS} onChange={show} />
          {runs.length > 0 && tab !== "workflows" && (
            <span className="end">
              <Segments<Span> label="How far back" className="small" value={span} choices={SPANS} onChange={setSpan} />
            </span>
          )}
        </>
      }
    >
      <div className="grow stack workflows-body">
        {windingDown && (
          <p className="winding-down" role="status">
            <strong>Winding down.</strong> Workflows are off. {open} {open === 1 ? "run is" : "runs are"} still open; no
            new ones start, and this button goes when they finish.
          </p>
        )}
        <RestartBanner folder={folder} />
        {tab === "workflows" ? (
          <WorkflowsTab runs={runs} />
        ) : runs.length === 0 ? (
          <Empty icon="workflow" title="No runs yet">
            A run appears here when an agent starts a task, or commits work it never announced. You can switch Workflows
            off in Settings, under Features.
          </Empty>
        ) : !ready ? (
          <p className="across counting">
            <Spinner label="Going through the runs" /> Going through {grouped(runs.length)} runs…
          </p>
        ) : tab === "runs" ? (
          <RunsLedger {...shared} spend={spend} initial={pointed} />
        ) : (
          <Insights {...shared} onOpenRun={openRun} />
        )}
      </div>
    </Room>
  );
}
