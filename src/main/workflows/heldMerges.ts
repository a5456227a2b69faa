// The merges and pushes that git held back, until the person decides. After a restart they are asked for anew.
import type { LandingKind } from "../../shared/workflows/definition";
import { type HeldMerge, heldBy } from "../../shared/workflows/landing";
import type { Workflows } from "./engine";

export type HeldMerges = ReturnType<typeof createHeldMerges>;

export function createHeldMerges() {
  const held = new Map<string, HeldMerge>();
  const since = new Map<string, number>();
  const mark = (agentId: string, declined: boolean) => {
    const entry = held.get(agentId);
    if (entry) held.set(agentId, { ...entry, declined });
  };
  return {
    /** Takes the place of what was held for the agent before. */
    hold(agentId: string, head: string, reasons: string[], by: LandingKind = "pr", also: string[] = []): void {
      since.set(agentId, Date.now());
      held.set(agentId, {
        ...{ agentId, head, held: reasons, declined: false },
        ...(by === "merge" && { merges: true }),
        ...(also.length > 0 && { also }),
      });
    },
    decline: (agentId: string) => mark(agentId, true),
    reopen: (agentId: string) => mark(agentId, false),
    of: (agentId: string) => held.get(agentId),
    clear: (agentId: string) => void held.delete(agentId),
    /**
     * Looks again at what holds them, and drops those that are free, were sent back, or whose task was ended since. Tells
     * whether anything changed.
     */
    review(workflows: Workflows): boolean {
      let changed = false;
      for (const entry of [...held.values()]) {
        const { agentId, head, also } = entry;
        const by = heldBy(entry);
        const task = workflows.core.taskOf(agentId, by, head);
        const isEnded = task?.status === "stopped" && task.endedAt! >= since.get(agentId)!;
        const isOver = isEnded || (task && workflows.decisions.landingSentBack(task));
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
