// How an agent's branch stands before it lands, and what its task says to that.
import type { BranchCheck, FinishStatus } from "../../../shared/workflows/landing";
import { assertBranch } from "../../git/branches";
import { createLookup } from "../../git/lookup";
import { beyond, finishReadiness } from "../../git/merge";
import { branchHead } from "../../git/repository";
import type { Workflows } from "../engine";
import type { FollowUp } from "../followUp";
import type { Parts } from "../parts";

interface StatusDeps extends Pick<Parts, "byId" | "canAsk"> {
  workflows: Pick<Workflows, "landing">;
  followUp: Pick<FollowUp, "startAudit" | "kickChecks">;
}

export function createStatus({ workflows, byId, canAsk, followUp }: StatusDeps) {
  const { worktreeOf } = createLookup(byId);

  // Gives a null `merge` when the branch has no head. The two questions don't depend on each
  // other, so they are asked at the same time.
  async function mergeOf(agentId: string, cwd: string, branch: string) {
    const [head, auditable] = await Promise.all([branchHead(cwd, branch), canAsk()]);
    return { head, merge: head ? workflows.landing.mergeCheck(agentId, head, { auditable }) : null };
  }

  async function check(agentId: string): Promise<BranchCheck> {
    const { cwd, branch, base } = await worktreeOf(agentId);
    // Both names are asserted before `beyond` gets them, the agent's branch first; a failed
    // assertion rejects the whole check.
    const { unrelated } = await beyond(cwd, await assertBranch(cwd, branch), await assertBranch(cwd, base));
    return { branch, base, unrelated, merge: (await mergeOf(agentId, cwd, branch)).merge };
  }

  /** With `act`, the review and the checks that are due begin. */
  async function status(agentId: string, act: boolean): Promise<FinishStatus> {
    const agent = await worktreeOf(agentId);
    const { repoPath, cwd, branch, base } = agent;
    const readiness = await finishReadiness(repoPath, cwd, branch, base);
    const { head, merge } = await mergeOf(agentId, cwd, branch);
    // A branch with nothing ahead of its base has nothing to review or check, so even an acting
    // look begins nothing there.
    if (act && head && merge && readiness.ahead > 0) {
      if (merge.audit.state === "not-run") {
        // Not awaited: a review may take long, and the caller wants the status now. A failure is
        // only logged.
        followUp.startAudit(agent, head).catch((error) => console.error("the review of a branch:", error));
      }
      // With states "passed" and "pending" this is true; with "passed" and "failed" it is false,
      // so looking at a branch doesn't repeat a failed check.
      const isDue = merge.checks.some(({ state }) => state === "running" || state === "pending");
      // `fresh` keeps the agent from being told that a check waits for approval, as the person is
      // looking at the branch already. A check that sends the work back is still reported to it.
      if (isDue) void followUp.kickChecks(agentId, { fresh: true });
    }
    // `merge` was read before anything was begun above, so a review started by this very call
    // still shows as "not-run" here.
    return { branch, base, ...readiness, merge };
  }

  return { check, status };
}
