// Tells an agent that its branch may be pushed, once for each head, as soon as nothing holds it.
import type { AgentRecord } from "../../../shared/agents";
import { Refusal } from "../../../shared/refusal";
import { auditSettled } from "../../../shared/workflows/landing";
import { prGo } from "../../../shared/workflows/texts";
import { branchHead } from "../../git/repository";
import type { Workflows } from "../engine";

export interface GoAheadDeps {
  workflows: Workflows;
  byId(agentId: string): AgentRecord | undefined;
  attachCommits(agent: AgentRecord): Promise<void>;
  /** Says it as the person would: it is their turn to speak. */
  say(agentId: string, text: string): void;
}

export type GoAhead = ReturnType<typeof createGoAhead>;

export function createGoAhead({ workflows, byId, attachCommits, say }: GoAheadDeps) {
  /** The heads that each agent was told of. */
  const told = new Map<string, Set<string>>();

  async function tell({ id, cwd, branch }: AgentRecord): Promise<void> {
    if (!branch || workflows.landKind(id) !== "pr" || !workflows.mayAskPush(id)) return;
    const [head, auditable] = await Promise.all([branchHead(cwd, branch), workflows.deps.canAsk()]);
    const check = head && workflows.mergeCheck(id, head, { auditable });
    if (!check || check.commits === 0 || !auditSettled(check.audit)) return;
    if (workflows.landedHead(id, head) || workflows.landingHold(id, head, { auditable })) return;
    const heads = told.get(id) ?? new Set();
    if (heads.has(head)) return;
    told.set(id, heads.add(head));
    say(id, prGo(branch, head, check.audit.state === "done"));
  }

  /** Tries it; whatever fails is tried again by the next one who asks. */
  async function askForPr(agentId: string): Promise<void> {
    const agent = byId(agentId);
    if (!agent) return;
    await attachCommits(agent);
    await tell(agent).catch((error) => console.error("the go-ahead to push:", error));
  }

  return {
    askForPr,
    /** Says it once more, also for a head that the agent was told of. */
    async nudge(runId: string): Promise<void> {
      const agentId = workflows.byId(runId)?.agent;
      if (!agentId || !byId(agentId)) throw new Refusal("No such run.");
      told.delete(agentId);
      await askForPr(agentId);
    },
    forget: (agentId: string) => void told.delete(agentId),
  };
}
