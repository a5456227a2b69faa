// How a page keeps the summary of all runs: whole at first, and then what changed laid over it.
import type { Run, RunSpend } from "./run";

export interface WorkflowSummary {
  version: string;
  /** Of all agents, oldest first. */
  runs: Run[];
  open: number;
  spend: Record<string, RunSpend>;
  /** The runs whose check commands the person hasn't approved. */
  unapproved: string[];
  /** The runs whose push the person lets go although something holds it. */
  letOut: string[];
  /** This is what a part of the log tells: the rest comes to who asks with this version. */
  more?: true;
}

/** The same for who holds an earlier version: only the runs that changed since. */
export interface WorkflowChanges extends WorkflowSummary {
  since: string;
  /** These are no more. */
  dropped: string[];
}

/**
 * The summary after an answer. Changes fit only over the version that they were asked for. What the runs cost is written
 * on in place: a copy for thousands of them takes longer than all else.
 */
export function summaryAfter(held: WorkflowSummary, answer: WorkflowSummary | WorkflowChanges): WorkflowSummary {
  if (!("since" in answer)) return answer;
  const { since: _, dropped, runs, spend, ...now } = answer;
  const changed = new Map(runs.map((run) => [run.id, run]));
  const gone = new Set(dropped);
  const kept = held.runs.filter(({ id }) => !gone.has(id)).map((run) => changed.get(run.id) ?? run);
  for (const { id } of kept) changed.delete(id);
  return { ...now, runs: [...kept, ...changed.values()], spend: Object.assign(held.spend, spend) };
}
