// The merges and pushes that git held back, until the person decides.
import type { LandingKind } from "../../shared/workflows/definition";
import { type HeldMerge, heldBy } from "../../shared/workflows/landing";
import { saidNo } from "../../shared/workflows/steps";
import type { Workflows } from "./engine";
import type { Kept } from "./inRecords";

export type HeldMerges = ReturnType<typeof createHeldMerges>;

/** One an agent at most. */
export function createHeldMerges(held: Kept<HeldMerge> = new Map(), now = Date.now) {
  const change = (agentId: string, to: Partial<HeldMerge>) => {
    const entry = held.get(agentId);
    if (entry) held.set(agentId, { ...entry, ...to });
  };
  return {
    /** Takes the place of what was held for the agent before. */
    hold(agentId: string, head: string, reasons: string[], by: LandingKind = "pr", also: string[] = []): void {
      held.set(agentId, {
        ...{ agentId, head, held: reasons, declined: false, since: now() },
        ...(by === "merge" && { merges: true }),
        ...(also.length > 0 && { also }),
      });
    },
    decline: (agentId: string) => change(agentId, { declined: true }),
    reopen: (agentId: string) => change(agentId, { declined: false, since: now() }),
    of: (agentId: string) => held.get(agentId),
    clear: (agentId: string) => void held.delete(agentId),
    /**
     * Looks again at what holds them, and at what the person said of their tasks since: who refused a push or a merge has
     * answered that, too. Tells whether anything changed.
     */
    review(workflows: Workflows): boolean {
      let changed = false;
      for (const entry of [...held.values()]) {
        const { agentId, head, also, since } = entry;
        const by = heldBy(entry);
        const task = workflows.core.taskOf(agentId, by, head);
        const no = task && saidNo(task, by, since);
        const isOver = no === "ended" || (no && !also) || (task && workflows.decisions.landingSentBack(task));
        const reasons = isOver ? null : workflows.landing.landingHold(agentId, head, { by, also });
        if (reasons?.join("\n") === entry.held.join("\n")) continue;
        changed = true;
        if (reasons) held.set(agentId, { ...entry, held: reasons });
        else held.delete(agentId);
      }
      return changed;
    },
    list: (): HeldMerge[] => [...held.values()],
  };
}
