// The person's word on merges and pushes that git held back.
import type { Handlers } from "../../bridge/table";
import { COMMITTED_SINCE } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import type { Parts } from "./parts";
import type { PersonAnswers } from "./personAnswers";

interface LandingRequestsDeps extends Pick<Parts, "workflows" | "held" | "push" | "tell" | "wake"> {
  answers: PersonAnswers;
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
        throw new Refusal(COMMITTED_SINCE);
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
