import { perRun } from "../../shared/workflows/perRun";
import { isOfBranch, type TaskWait, taskWaits, waitsOf } from "../../shared/workflows/waits";
import { inPieces } from "../base/pieces";
import type { Workflows } from "./engine";
import type { HeldMerges } from "./heldMerges";

const ofRun = perRun(waitsOf);

/** What the agents' tasks wait for from the person. It is asked for with every event, and looked up once a change. */
export function createTaskWaits({ core }: Workflows, held: HeldMerges, tell: () => void) {
  const known = new Map<string, readonly TaskWait[]>();
  let ready = false;
  const changed = () => {
    known.clear();
    if (ready) tell();
  };
  /** Where nothing holds a landing, nobody is asked about one. */
  const waitsNow: typeof waitsOf = (run, ctx) => ofRun(run, ctx).filter((kind) => core.holds(run) || !isOfBranch(kind));
  /** Each run is looked at once; years of them would take their time. */
  async function begin() {
    await core.ready;
    await inPieces(core.runs(), (run) => ofRun(run, core.ctx(run)));
    ready = true;
    changed();
  }
  void begin();
  return {
    changed,
    of(agentId: string): readonly TaskWait[] {
      const waits = known.get(agentId);
      if (waits || !ready) return waits ?? [];
      const now = taskWaits(core.mine(agentId), core.ctx, held.of(agentId), waitsNow);
      known.set(agentId, now);
      return now;
    },
  };
}
