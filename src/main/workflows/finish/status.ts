// How an agent's branch stands before it lands, and what its task says to that.
import type { FinishStatus } from "../../../shared/workflows/landing";
import { createLookup } from "../../git/lookup";
import { finishReadiness } from "../../git/merge";
import { branchHead } from "../../git/repository";
import type { Workflows } from "../engine";
import type { FollowUp } from "../followUp";
import type { Parts } from "../parts";

interface StatusDeps extends Pick<Parts, "byId" | "canAsk"> {
  workflows: Pick<Workflows, "landing">;
  followUp: Pick<FollowUp, "startAudit" | "kickChecks">;
}

/** With `act`, the review and the checks that are due begin. */
type FinishLook = (agentId: string, act: boolean) => Promise<FinishStatus>;

export function createStatus({ workflows, byId, canAsk, followUp }: StatusDeps): FinishLook {
  const { worktreeOf } = createLookup(byId);

  return async (agentId, act) => {
    const agent = await worktreeOf(agentId);
    const { repoPath, cwd, branch, base } = agent;
    const readiness = await finishReadiness(repoPath, cwd, branch, base);
    const [head, auditable] = await Promise.all([branchHead(cwd, branch), canAsk()]);
    const merge = head ? workflows.landing.mergeCheck(agentId, head, { auditable }) : null;
    if (act && head && merge && readiness.ahead > 0) {
      if (merge.audit.state === "not-run") {
        followUp.startAudit(agent, head).catch((error) => console.error("the review of a branch:", error));
      }
      const isDue = merge.checks.some(({ state }) => state === "running" || state === "pending");
      if (isDue) void followUp.kickChecks(agentId, { fresh: true });
    }
    return { branch, base, ...readiness, merge };
  };
}
