// The person's word on merges and pushes that git held back.
import type { Handlers, Push } from "../../bridge/table";
import { Refusal } from "../../shared/refusal";
import { heldBy } from "../../shared/workflows/landing";
import { heldAnswer } from "../../shared/workflows/texts";
import type { Workflows } from "./engine";
import type { HeldMerges } from "./heldMerges";

export interface LandingRequestsDeps {
  workflows: Workflows;
  held: HeldMerges;
  push: Push;
  /** Types a note of the office into the agent, once it is awake and free. */
  tell(agentId: string, note: string): void;
  wake(agentId: string): void;
  /** Tells the run's agent once more that it may push, if it may. */
  nudge(runId: string): Promise<void>;
}

export function landingRequests({ workflows, held, push, tell, wake, nudge }: LandingRequestsDeps): Handlers {
  return {
    "landing:holds": () => held.list(),
    "landing:allow": (_, agentId, head) => {
      const entry = held.of(agentId);
      if (!entry) return;
      if (typeof head === "string" && head !== entry.head) {
        throw new Refusal("The agent has committed more since. Look at that first.");
      }
      held.clear(agentId);
      workflows.landing.allow(agentId, entry.head, heldBy(entry));
      push("landing");
      tell(agentId, heldAnswer(true, heldBy(entry)));
    },
    "landing:decline": (_, agentId) => {
      const entry = held.of(agentId);
      if (!entry) return;
      held.decline(agentId);
      push("landing");
      tell(agentId, heldAnswer(false, heldBy(entry)));
    },
    "landing:reopen": (_, agentId) => {
      held.reopen(agentId);
      push("landing");
    },
    "workflows:nudge-push": async (_, runId) => {
      await nudge(runId);
      const agent = workflows.core.byId(runId)?.agent;
      if (agent) wake(agent);
    },
  };
}
