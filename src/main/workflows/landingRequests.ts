// The person's word on merges and pushes that git held back.
import type { Handlers, Push } from "../../bridge/table";
import { Refusal } from "../../shared/refusal";
import type { Workflows } from "./engine";
import type { HeldMerges } from "./heldMerges";
import type { PersonAnswers } from "./personAnswers";

interface LandingRequestsDeps {
  workflows: Workflows;
  answers: PersonAnswers;
  held: HeldMerges;
  push: Push;
  /** Types a note of the office into the agent, once it is free. */
  tell(agentId: string, note: string): void;
  wake(agentId: string): void;
  /** Tells the run's agent once more that it may push, if it may. */
  nudge(runId: string): Promise<void>;
}

export function landingRequests(deps: LandingRequestsDeps): Handlers {
  const { workflows, answers, held, push, tell, wake, nudge } = deps;

  /** The agent waits for this answer: it heard git's refusal. */
  function answer(agentId: string, allow: boolean): void {
    const told = answers.landing(agentId, allow);
    if (!told) return;
    tell(agentId, told);
    wake(agentId);
  }

  return {
    "landing:holds": () => held.list(),
    "landing:allow": (_, agentId, head) => {
      if (typeof head === "string" && head !== (held.of(agentId)?.head ?? head)) {
        throw new Refusal("The agent has committed more since. Look at that first.");
      }
      answer(agentId, true);
    },
    "landing:decline": (_, agentId) => answer(agentId, false),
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
