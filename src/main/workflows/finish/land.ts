// The person lands an agent's branch: by a merge in their checkout, or by a push and a pull request.
import type { AgentRecord, Removal } from "../../../shared/agents";
import { Refusal } from "../../../shared/refusal";
import type { FinishOptions } from "../../../shared/workflows/landing";
import { assertBranch, assertSeen } from "../../git/branches";
import { unrelatedMessage } from "../../git/changes";
import { createLookup } from "../../git/lookup";
import { finishReadiness, mergeInto, NothingToMerge } from "../../git/merge";
import { createPr, pushBranch } from "../../git/pullRequest";
import type { Environment } from "../../providers/provider";
import type { Workflows } from "../engine";
import type { Landed } from "../git/landed";
import type { Parts } from "../parts";

interface LandDeps extends Pick<Parts, "byId" | "canAsk" | "attachCommits" | "identityFor"> {
  workflows: Pick<Workflows, "landing">;
  landed: Landed;
  /** Removes an agent whose branch was merged at that commit. */
  remove(agentId: string, merged: string): Promise<Removal>;
  environment(): Promise<Environment>;
}

export function createLand(deps: LandDeps) {
  const { workflows, landed } = deps;
  const { worktreeOf } = createLookup(deps.byId);

  return {
    /** What holds the branch refuses first; only what was merged is recorded. */
    async run(agentId: string, options: FinishOptions): Promise<{ base: string; removed: boolean }> {
      const agent = await worktreeOf(agentId);
      const { name, repoPath, cwd, branch, base } = agent;
      const head = await assertBranch(cwd, branch);
      const { unrelated, uncommitted, ahead } = await finishReadiness(repoPath, cwd, branch, base);
      if (unrelated) throw new Refusal(unrelatedMessage(branch, base));
      if (uncommitted > 0) {
        throw new Refusal(`${name} has ${uncommitted} uncommitted file(s); commit them first (Code tab).`);
      }
      if (ahead === 0) throw new NothingToMerge(branch, base);
      await deps.attachCommits(agent);
      if (!options.anyway) workflows.landing.assertLandable(agentId, head, { auditable: await deps.canAsk() });

      const { squash, message } = options;
      await mergeInto(repoPath, branch, base, { squash, message, head, env: await deps.identityFor(repoPath) });
      await landed.record(agent, head, "merge");
      if (!options.cleanup) return { base, removed: false };
      const removed = await deps.remove(agentId, head).catch((error) => {
        console.error("removing an agent whose work has landed:", error);
        return { ok: false };
      });
      return { base, removed: removed.ok };
    },

    /** The Code tab merged that commit. A task that has only its landing left would wait for it for ever. */
    async merged(agent: AgentRecord, head: string): Promise<void> {
      await deps.attachCommits(agent);
      const lands =
        workflows.landing.landKind(agent.id, head) === "merge" || workflows.landing.atLanding(agent.id, head);
      if (lands) await landed.record(agent, head, "merge");
      else landed.settled(agent.id);
    },

    /** Gives the address of the pull request. */
    async openPr(agentId: string, seen?: string): Promise<string> {
      const agent = await worktreeOf(agentId);
      const { cwd, branch, base, repoPath } = agent;
      const head = await assertSeen(cwd, branch, seen);
      const identity = await deps.identityFor(repoPath);
      await pushBranch(cwd, branch, head, identity);
      landed.mayPush(agentId, head);
      await landed.record(agent, head, "pr");
      return createPr(cwd, branch, base, { ...(await deps.environment()), ...identity });
    },
  };
}
