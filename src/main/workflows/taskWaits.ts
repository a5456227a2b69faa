import { perRun } from "../../shared/workflows/perRun";
import { isOfBranch, type TaskWait, taskWaits, waitsOf } from "../../shared/workflows/waits";
import type { Workflows } from "./engine";
import type { HeldMerges } from "./heldMerges";

const ofRun = perRun(waitsOf);

/** What the agents' tasks wait for from the person. It is asked for with every event, and looked up once a change. */
export function createTaskWaits(workflows: Workflows, held: HeldMerges, tell: () => void) {
  const known = new Map<string, readonly TaskWait[]>();
  let ready = false;
  const changed = () => {
    known.clear();
    if (ready) tell();
  };
  void workflows.core.ready.then(() => {
    ready = true;
    changed();
  });
  return {
    changed,
    of(agentId: string): readonly TaskWait[] {
      const waits = known.get(agentId);
      if (waits || !ready) return waits ?? [];
      const all = taskWaits(workflows.core.mine(agentId), workflows.core.ctx, held.of(agentId), ofRun);
      const now = workflows.core.deps.enabled() ? all : all.filter(({ kind }) => !isOfBranch(kind));
      known.set(agentId, now);
      return now;
    },
  };
}
