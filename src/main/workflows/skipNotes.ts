// The person often skips several steps in a row; the agent hears of them in one note.
import { openLane } from "../../shared/workflows/lanes";
import { stepSkipped, stepsSkippedTogether } from "../../shared/workflows/texts";
import type { Workflows } from "./engine";

const MORE_SKIPS_MS = 2_000;

interface Skips {
  /** The names of the steps, in the order they were skipped. */
  names: string[];
  /** What the person wrote with them. */
  note: string;
}

interface SkipNotesDeps {
  workflows: Workflows;
  /** The agent has to go on. */
  call(runId: string, note: string): void;
  /** Nothing is left to do for it: its chat only shows the words. */
  show(agentId: string, note: string): void;
}

export function skipHold({ workflows, call, show }: SkipNotesDeps) {
  const held = new Map<string, Skips & { timer: NodeJS.Timeout }>();

  function tell(runId: string): void {
    const { timer, names, note } = held.get(runId)!;
    clearTimeout(timer);
    held.delete(runId);
    const run = workflows.core.byId(runId);
    if (!run) return;
    const next = workflows.core.nextLeft(run);
    const [name = ""] = names;
    const text = names.length === 1 ? stepSkipped(name, next, note) : stepsSkippedTogether(names, next, note);
    if (run.status === "open" && (next || openLane(run, workflows.core.ctx(run)))) call(runId, text);
    else {
      workflows.tasks.finish(runId);
      show(run.agent, text);
    }
  }

  return {
    skipped(runId: string, name: string, note = ""): void {
      const before = held.get(runId);
      clearTimeout(before?.timer);
      held.set(runId, {
        names: [...(before?.names ?? []), name],
        note: [before?.note, note].filter(Boolean).join(" · "),
        timer: setTimeout(() => tell(runId), MORE_SKIPS_MS),
      });
    },
    /** Whatever may follow: the app ends. */
    tellAll: () => [...held.keys()].forEach(tell),
  };
}
