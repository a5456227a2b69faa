// The merges and pushes that git held back, until the person decides. After a restart they are asked for anew.
import type { LandingKind } from "../../shared/workflows/definition";
import { type HeldMerge, heldBy } from "../../shared/workflows/landing";
import type { Landing, StepDecisions } from "./engine";

export type HeldMerges = ReturnType<typeof createHeldMerges>;

export function createHeldMerges() {
  const held = new Map<string, HeldMerge>();
  const mark = (agentId: string, declined: boolean) => {
    const entry = held.get(agentId);
    if (entry) held.set(agentId, { ...entry, declined });
  };
  return {
    /** Takes the place of what was held for the agent before. */
    hold: (agentId: string, head: string, reasons: string[], by: LandingKind = "pr") =>
      void held.set(agentId, {
        ...{ agentId, head, held: reasons, declined: false },
        ...(by === "merge" && { merges: true }),
      }),
    decline: (agentId: string) => mark(agentId, true),
    reopen: (agentId: string) => mark(agentId, false),
    of: (agentId: string) => held.get(agentId),
    clear: (agentId: string) => void held.delete(agentId),
    /** Looks again at what holds them; drops those that are free, or were sent back. Whether anything changed. */
    review(workflows: Pick<Landing & StepDecisions, "landingHold" | "landingSentBack">): boolean {
      let changed = false;
      for (const entry of [...held.values()]) {
        const { agentId, head } = entry;
        const isBack = workflows.landingSentBack(agentId);
        const reasons = isBack ? null : workflows.landingHold(agentId, head, { by: heldBy(entry) });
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
