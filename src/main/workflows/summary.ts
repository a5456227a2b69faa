// The summary of all runs, for the windows: whole, or what changed since the one a page holds.
import { checkCommands } from "../../shared/workflows/commands";
import type { RunWorkflow } from "../../shared/workflows/definition";
import type { Run } from "../../shared/workflows/run";
import { runSpend, type Spending } from "../../shared/workflows/spend";
import type { WorkflowChanges, WorkflowSummary } from "../../shared/workflows/summary";
import type { Core } from "./core";

/** A page hears of so many events at a time: what years of tasks add up to would hold up everything else. */
const PART = 2_000;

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

  /**
   * Null when `since` is the version now. With `onlyChanges`, an older version is answered with what came after it, and
   * much comes in parts.
   */
  return async (since?: string, onlyChanges = false): Promise<WorkflowSummary | WorkflowChanges | null> => {
    const [spent] = await Promise.all([spending(), core.ready]);
    const open = core.open();
    const [waiting, letOut] = [unapproved(), core.letOut()];
    const all = core.version();
    const versionAt = (event: number) =>
      [event, open.size > 0 ? spent.entries() : 0, waiting.join(","), letOut.join(",")].join("|");
    if (since === versionAt(all)) return null;
    const summary = (until: number, runs: readonly Run[], counted: readonly Run[]): WorkflowSummary => ({
      version: versionAt(until),
      runs: [...runs],
      open: open.size,
      spend: Object.fromEntries(counted.map((run) => [run.id, runSpend(run, spent, deps.now())])),
      unapproved: waiting,
      letOut,
    });
    if (!onlyChanges) return summary(all, core.runs(), core.runs());

    const held = since ? Number.parseInt(since, 10) : 0;
    // A page may hold what never was: the log is another one.
    const from = held <= all ? held : 0;
    const until = Math.min(from + PART, all);
    const changed = core.changedSince(from, until) ?? [];
    const runs = changed.flatMap((id) => byId(id) ?? []);
    const more = until < all;
    // An open run goes on spending while nothing else happens to it.
    const counted = more ? runs : [...new Set([...runs, ...[...open].map((id) => byId(id)!)])];
    return {
      ...summary(until, runs, counted),
      ...(more && { more }),
      ...(since && from === held && { since, dropped: changed.filter((id) => !byId(id)) }),
    };
  };
}
