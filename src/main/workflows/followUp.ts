// What the app does by itself after an agent has reported: it runs the checks that are due, tells the agent of them, and
// has a model review the branch.
import type { AgentRecord } from "../../shared/agents";
import { checkPassed } from "../../shared/workflows/texts";
import { assertBranch } from "../git/branches";
import { branchDiff } from "../git/changes";
import { createLookup } from "../git/lookup";
import { branchHead, headCommit } from "../git/repository";
import { isMerged } from "../git/unmerged";
import type { ChecksRun } from "./checks";
import type { Parts } from "./parts";

interface FollowUpDeps extends Pick<Parts, "workflows" | "byId" | "tell"> {
  /** Something changed that the log doesn't tell: a review has begun. */
  changed(): void;
  /** Tells the agent that it may push, if it may. */
  askForPr(agentId: string): unknown;
}

interface CheckReason {
  /** The person has just decided on the agent's checks. */
  answered?: boolean;
  /** They pressed Run on this one. */
  only?: string;
  /** They look at the branch: the agent isn't told that a check waits for them. */
  fresh?: boolean;
}

export type FollowUp = ReturnType<typeof createFollowUp>;

export function createFollowUp({ workflows, byId, tell, changed, askForPr }: FollowUpDeps) {
  const { worktreeOf } = createLookup(byId);
  /** The check that each agent was last told waits for the person. */
  const toldOf = new Map<string, string>();

  function noteOf(agentId: string, done: ChecksRun, { answered, fresh }: CheckReason): string | undefined {
    const { sendBack, gaveUp, passed, waitingApproval } = done;
    if (sendBack ?? gaveUp) return sendBack ?? gaveUp;
    if (!waitingApproval) return answered ? passed.map(checkPassed).join("\n") : undefined;
    const flow = workflows.core.mine(agentId).find(({ status }) => status !== "stopped")?.workflow;
    const key = `${waitingApproval}|${flow?.hash ?? ""}`;
    if (fresh || toldOf.get(agentId) === key) return undefined;
    toldOf.set(agentId, key);
    return `The check "${waitingApproval}" waits for the person to approve its commands; their answer arrives as your next message.`;
  }

  /** Has that head of the agent's branch reviewed; settles when the findings are there. */
  async function startAudit({ id, cwd, base, branch }: AgentRecord, head: string): Promise<void> {
    if (!branch || !base) return;
    const audit = workflows.audits.runAudit(id, head, await branchDiff(cwd, base, head));
    changed();
    await audit;
    changed();
    await askForPr(id);
  }

  /** The same when it is due; what fails is tried again after the next report. */
  async function autoAudit(agentId: string): Promise<void> {
    if (!byId(agentId)?.branch) return;
    try {
      const agent = await worktreeOf(agentId);
      const head = await branchHead(agent.cwd, agent.branch);
      if (!head || !workflows.audits.auditDue(agentId, head)) return;
      if (await isMerged(agent.cwd, head, await assertBranch(agent.cwd, agent.base))) return;
      const auditable = await workflows.core.deps.canAsk();
      if (workflows.landing.mergeCheck(agentId, head, { auditable })?.audit.state === "not-run")
        await startAudit(agent, head);
    } catch (error) {
      console.error("the review of a branch:", error);
    }
  }

  async function kickChecks(agentId: string, reason: CheckReason = {}): Promise<void> {
    const agent = byId(agentId);
    if (!agent) return;
    if (reason.answered) toldOf.delete(agentId);
    const head = await headCommit(agent.cwd);
    if (!head) return;
    try {
      const note = noteOf(agentId, await workflows.checks.runChecks(agentId, head, { only: reason.only }), reason);
      if (note) tell(agentId, note);
    } catch (error) {
      console.error("the checks of a task:", error);
    }
    void autoAudit(agentId);
  }

  return {
    startAudit,
    autoAudit,
    kickChecks,

    /** Begins anew what the app's end cut off: nobody else would, and the task would stand there for good. */
    async resume(agentId: string): Promise<void> {
      await workflows.core.ready;
      if (workflows.checks.cutOff(agentId)) await kickChecks(agentId);
      else if (workflows.core.openRun(agentId)) await autoAudit(agentId);
    },
  };
}
