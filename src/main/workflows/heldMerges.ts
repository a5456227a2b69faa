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
    /** Drops those that nothing holds any more, or whose work the person sent back; whether there were any. */
    review({
      landingHold,
      landingSentBack,
    }: Pick<Landing & StepDecisions, "landingHold" | "landingSentBack">): boolean {
      const free = [...held.values()].filter(
        (entry) =>
          landingSentBack(entry.agentId) || landingHold(entry.agentId, entry.head, { by: heldBy(entry) }) === null,
      );
      for (const { agentId } of free) held.delete(agentId);
      return free.length > 0;
    },
    list: (): HeldMerge[] => [...held.values()],
  };
}
