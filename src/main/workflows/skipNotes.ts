// The person often skips several steps in a row; the agent hears of them in one note.
import type { AgentRecord } from "../../shared/agents";
import { openLane } from "../../shared/workflows/lanes";
import { stepSkipped, stepsSkippedTogether } from "../../shared/workflows/texts";
import type { Workflows } from "./engine";
import type { Kept } from "./inRecords";

const MORE_SKIPS_MS = 2_000;

export interface SkipNotesDeps {
  workflows: Workflows;
  /** The names of the steps in the order they were skipped, and what the person wrote with them. */
  skips: Kept<NonNullable<AgentRecord["skipped"]>>;
  tell(runId: string, note: string): void;
  /** The same, and the agent wakes for it: it has to go on. */
  call(runId: string, note: string): void;
  /** Nothing is left to do for it: its chat only shows the words. */
  show(agentId: string, note: string): void;
}

export function skipHold({ workflows, skips, tell, call, show }: SkipNotesDeps) {
  const { core } = workflows;
  let timer: NodeJS.Timeout | undefined;

  function tellAll(toGoOn = call): void {
    clearTimeout(timer);
    for (const { run: runId, names, note } of [...skips.values()]) {
      const run = core.byId(runId);
      if (!run) continue;
      const next = core.nextLeft(run);
      const [name = ""] = names;
      const text = names.length === 1 ? stepSkipped(name, next, note) : stepsSkippedTogether(names, next, note);
      if (run.status === "open" && (next || openLane(run, core.ctx(run)))) toGoOn(runId, text);
      else {
        workflows.tasks.finish(runId);
        show(run.agent, text);
      }
      skips.delete(run.agent);
    }
  }
  // The app ended before they heard of it. Those that ran then are started again without this.
  void core.ready.then(() => tellAll(tell));

  return (runId: string, name: string, note = ""): void => {
    const { agent } = core.byId(runId)!;
    const last = skips.get(agent);
    const before = last?.run === runId ? last : undefined;
    if (last && !before) tellAll();
    const words = [before?.note, note].filter(Boolean).join(" · ");
    skips.set(agent, { run: runId, names: [...(before?.names ?? []), name], note: words });
    clearTimeout(timer);
    timer = setTimeout(tellAll, MORE_SKIPS_MS);
  };
}
