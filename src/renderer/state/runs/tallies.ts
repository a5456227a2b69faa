// How the steps of many tasks went, by step, by workflow and by day.
import { latestRound, type Run } from "../../../shared/workflows/run";
import { type StepCtx, type StepState, stepStates } from "../../../shared/workflows/steps";
import { failedPush } from "../../../shared/workflows/trouble";
import type { CtxFor, StatesOf, Waiting } from "./tiles";

export interface StepLine {
  id: string;
  name: string;
  state: StepState;
  /** Why it was skipped or failed, where somebody said so; or what went wrong at it. */
  note?: string;
}

interface StepCount {
  name: string;
  met: number;
  skipped: number;
  failed: number;
}

/** How a step stood in one run; without a state when the run didn't have it or hadn't got that far. */
interface StepCell {
  run: string;
  state?: "passed" | "skipped" | "failed" | "open";
  note?: string;
}

export interface TroubleCard {
  step: string;
  skipped: number;
  failed: number;
  /** The newest runs, oldest first. */
  ticks: StepCell[];
  reason: string;
  /** The newest run that it happened in. */
  runId: string;
}

export interface WorkflowTrouble {
  name: string;
  runs: number;
  met: number;
  of: number;
  cards: TroubleCard[];
  /** The steps that were met every time. */
  clean: string[];
}

export interface DayOutcome {
  ok: number;
  needs: number;
  failed: number;
  skipped: number;
}

export interface Invocations {
  byWorkflow: { name: string; runs: number }[];
  total: number;
  fromCommit: number;
}

type LinesOf = (run: Run, ctx: StepCtx) => StepLine[];

const TICKS = 16;

/** The steps of the run's latest round; none without a workflow. */
export function stepLines(run: Run, ctx: StepCtx, statesOf: StatesOf = stepStates): StepLine[] {
  return statesOf(run, ctx).map((view) => {
    const { id, name, kind, state: stands, awaiting, toRun } = view;
    const failed = failedPush(run, view);
    if (failed) return { id, name, state: stands, note: failed };
    // A push that may go out waits for the agent.
    const state = stands === "waiting" && kind === "pr" && !awaiting && !toRun ? "running" : stands;
    const missed = state === "skipped" || state === "failed";
    const note = missed && latestRound(run).steps.findLast((entry) => entry.step === id && entry.note)?.note;
    return { id, name, state, ...(note && { note }) };
  });
}

type Tone = "dim" | "bad" | "you" | "warn" | "plain";

export function stepSummary(lines: readonly StepLine[]): { text: string; tone: Tone } {
  if (lines.length === 0) return { text: "—", tone: "dim" };
  const count = (state: StepState) => lines.filter((line) => line.state === state).length;
  const skipped = count("skipped");
  const base = `${count("passed")} of ${lines.length} met${skipped > 0 ? `, ${skipped} skipped` : ""}`;
  const failed = lines.find(({ state }) => state === "failed");
  if (failed) return { text: `${base} · ${failed.name} failed`, tone: "bad" };
  const waiting = lines.find(({ state }) => state === "waiting");
  if (waiting) return { text: `${base} · ${waiting.note ?? `${waiting.name} waits for you`}`, tone: "you" };
  return { text: base, tone: skipped > 0 ? "warn" : "plain" };
}

/** Only steps that came to an end count, each under its name. */
export function stepCounts(runs: readonly Run[], ctxFor: CtxFor, linesOf: LinesOf = stepLines): StepCount[] {
  const counts = new Map<string, StepCount>();
  for (const run of runs) {
    for (const { name, state } of linesOf(run, ctxFor(run))) {
      if (state !== "passed" && state !== "skipped" && state !== "failed") continue;
      const count = counts.get(name) ?? { name, met: 0, skipped: 0, failed: 0 };
      counts.set(name, count);
      count[state === "passed" ? "met" : state] += 1;
    }
  }
  return [...counts.values()];
}

function cellOf(run: Run, line: StepLine | undefined): StepCell {
  if (!line || line.state === "pending") return { run: run.id };
  const state = line.state === "waiting" || line.state === "running" ? "open" : line.state;
  return { run: run.id, state, ...(line.note && { note: line.note }) };
}

/** Every step name, the newest run's first, and the newest runs with a cell for each. */
function stepMatrix(
  runs: readonly Run[],
  ctxFor: CtxFor,
  max = TICKS,
  linesOf: LinesOf = stepLines,
): { names: string[]; rows: { run: string; cells: StepCell[] }[] } {
  const sorted = runs.toSorted((a, b) => a.startedAt - b.startedAt);
  const linesIn = (run: Run) => linesOf(run, ctxFor(run));
  const names = [...new Set(sorted.toReversed().flatMap((run) => linesIn(run).map(({ name }) => name)))];
  const rows = sorted.slice(Math.max(0, sorted.length - max)).map((run) => {
    const lines = linesIn(run);
    return {
      run: run.id,
      cells: names.map((name) =>
        cellOf(
          run,
          lines.find((line) => line.name === name),
        ),
      ),
    };
  });
  return { names, rows };
}

/** What most of them say; of several the first. */
function mostSaid(texts: readonly string[]): string {
  const times = new Map<string, number>();
  for (const text of texts) times.set(text, (times.get(text) ?? 0) + 1);
  const most = Math.max(0, ...times.values());
  return [...times].find(([, count]) => count === most)?.[0] ?? "";
}

const missed = ({ state }: StepCell) => state === "skipped" || state === "failed";

/** Workflow by workflow: the steps that were skipped or failed, the worst first. */
export function troubleByWorkflow(
  runs: readonly Run[],
  ctxFor: CtxFor,
  max = TICKS,
  linesOf: LinesOf = stepLines,
): WorkflowTrouble[] {
  const groups = new Map<string, Run[]>();
  for (const run of runs) {
    if (!run.workflow) continue;
    const own = groups.get(run.workflow.name);
    if (own) own.push(run);
    else groups.set(run.workflow.name, [run]);
  }
  return [...groups].map(([name, own]) => {
    const counts = stepCounts(own, ctxFor, linesOf);
    const { names, rows } = stepMatrix(own, ctxFor, max, linesOf);
    const cards = counts
      .filter(({ skipped, failed }) => skipped + failed > 0)
      .map(({ name: step, skipped, failed }): TroubleCard => {
        const at = names.indexOf(step);
        const ticks = rows.map(({ cells }) => cells[at]!);
        const reason = mostSaid(ticks.flatMap(({ note }) => note ?? []));
        return { step, skipped, failed, ticks, reason, runId: ticks.findLast(missed)?.run ?? own[0]!.id };
      })
      .sort((a, b) => Number(b.failed > 0) - Number(a.failed > 0) || b.skipped + b.failed - a.skipped - a.failed);
    const met = counts.reduce((sum, count) => sum + count.met, 0);
    return {
      name,
      runs: own.length,
      met,
      of: counts.reduce((sum, { skipped, failed }) => sum + skipped + failed, met),
      cards,
      clean: counts.filter(({ skipped, failed }) => skipped + failed === 0).map((count) => count.name),
    };
  });
}

/** The runs of each day, today last; an older one that is still open counts on the first. */
export function dayOutcomes(
  runs: readonly Run[],
  days: number,
  now: number,
  ctxFor: CtxFor,
  waiting: Waiting,
  linesOf: LinesOf = stepLines,
): DayOutcome[] {
  const outcomes = Array.from({ length: days }, (): DayOutcome => ({ ok: 0, needs: 0, failed: 0, skipped: 0 }));
  const today = new Date(now);
  const midnights = outcomes.map((_, at) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() - (days - 1 - at)).getTime(),
  );
  for (const run of runs) {
    if (!run.workflow) continue;
    const states = new Set(linesOf(run, ctxFor(run)).map(({ state }) => state));
    const is = states.has("failed")
      ? "failed"
      : waiting.has(run.id)
        ? "needs"
        : states.has("skipped")
          ? "skipped"
          : "ok";
    const day = midnights.findLastIndex((midnight) => midnight <= run.startedAt);
    outcomes[Math.max(0, day)]![is] += 1;
  }
  return outcomes;
}

/** How often each workflow was followed, the most followed first. */
export function invocations(runs: readonly Run[]): Invocations {
  const times = new Map<string, number>();
  for (const { workflow } of runs) if (workflow) times.set(workflow.name, (times.get(workflow.name) ?? 0) + 1);
  const byWorkflow = [...times].map(([name, count]) => ({ name, runs: count })).sort((a, b) => b.runs - a.runs);
  return {
    byWorkflow,
    total: byWorkflow.reduce((sum, { runs: count }) => sum + count, 0),
    fromCommit: runs.filter(({ workflow, auto }) => !workflow && auto).length,
  };
}
