// The summary of all runs, for the windows: whole, or what changed since the one a page holds.
import { checkCommands } from "../../shared/workflows/commands";
import type { RunWorkflow } from "../../shared/workflows/definition";
import type { Run } from "../../shared/workflows/run";
import { runSpend, type Spending } from "../../shared/workflows/spend";
import type { WorkflowChanges, WorkflowSummary } from "../../shared/workflows/summary";
import type { Core } from "./core";

interface SummaryDeps {
  core: Core;
  /** What all agents spent. */
  spending(): Promise<Spending>;
}

export type Summary = ReturnType<typeof createSummary>;

export function createSummary({ core, spending }: SummaryDeps) {
  const { deps, byId } = core;
  /** The workflows that have check commands, by their run, as of that version. */
  const withChecks = new Map<string, RunWorkflow>();
  let looked = 0;

  function unapproved(): string[] {
    const look = (id: string, workflow: RunWorkflow | undefined) => {
      if (workflow && checkCommands(workflow).length > 0) withChecks.set(id, workflow);
      else withChecks.delete(id);
    };
    const changed = looked > 0 ? core.changedSince(looked) : undefined;
    if (changed) for (const id of changed) look(id, byId(id)?.workflow);
    else {
      withChecks.clear();
      for (const { id, workflow } of core.runs()) look(id, workflow);
    }
    looked = core.version();
    return [...withChecks].flatMap(([id, workflow]) => (deps.approved(workflow) ? [] : id));
  }

  /** Null when `since` is the version now. With `onlyChanges`, an older version is answered with what came after it. */
  return async (since?: string, onlyChanges = false): Promise<WorkflowSummary | WorkflowChanges | null> => {
    const [spent] = await Promise.all([spending(), core.ready]);
    const open = core.open();
    const waiting = unapproved();
    const version = [core.version(), open.size > 0 ? spent.entries() : 0, waiting.join(",")].join("|");
    if (since === version) return null;
    const summary = (runs: readonly Run[], counted: readonly Run[]): WorkflowSummary => ({
      version,
      runs: [...runs],
      open: open.size,
      spend: Object.fromEntries(counted.map((run) => [run.id, runSpend(run, spent, deps.now())])),
      unapproved: waiting,
    });
    const changed = since && onlyChanges ? core.changedSince(Number.parseInt(since, 10)) : undefined;
    if (!since || !changed) return summary(core.runs(), core.runs());
    const runs = changed.flatMap((id) => byId(id) ?? []);
    // An open run goes on spending while nothing else happens to it.
    const counted = [...new Set([...runs, ...[...open].map((id) => byId(id)!)])];
    return { ...summary(runs, counted), since, dropped: changed.filter((id) => !byId(id)) };
  };
}
