// Tells an agent that its branch may be pushed, once for each head, as soon as nothing holds it.
import type { AgentRecord } from "../../../shared/agents";
import { Refusal } from "../../../shared/refusal";
import { auditSettled } from "../../../shared/workflows/landing";
import { latestRound } from "../../../shared/workflows/run";
import { prEmpty, prGo } from "../../../shared/workflows/texts";
import { git, lines } from "../../git/git";
import { branchHead, checkedOutBranch } from "../../git/repository";
import type { Workflows } from "../engine";

interface GoAheadDeps {
  workflows: Workflows;
  byId(agentId: string): AgentRecord | undefined;
  /** Attaches the agent's new commits to its tasks. */
  attachCommits(agent: AgentRecord): Promise<void>;
  /** Says it as the person would: it is their turn to speak. The agent may sleep until it isn't true any more. */
  say(agentId: string, text: string, stands?: () => boolean): void;
}

export type GoAhead = ReturnType<typeof createGoAhead>;

export function createGoAhead({ workflows, byId, say, attachCommits }: GoAheadDeps) {
  /** The heads that each agent was told of. */
  const told = new Map<string, Set<string>>();

  /** The branch that is to be pushed: the agent's own, unless all of the task's work is on another one. */
  async function toPush({ id, cwd, branch }: AgentRecord): Promise<string> {
    const own = branch ?? (await checkedOutBranch(cwd));
    const task = workflows.core.taskOf(id, "pr", (await branchHead(cwd, own)) ?? undefined);
    const last = task?.stands === "away" && latestRound(task).commits.at(-1)?.sha;
    if (!last) return own;
    const having = ["for-each-ref", "--contains", last, "--sort=committerdate", "--format=%(refname:lstrip=2)"];
    return lines(await git(cwd, ...having, "refs/heads").catch(() => ""))[0] ?? own;
  }

  async function tell(agent: AgentRecord): Promise<void> {
    const { id, cwd, branch: own } = agent;
    const branch = await toPush(agent);
    const [head, auditable] = await Promise.all([branchHead(cwd, branch), workflows.core.deps.canAsk()]);
    if (!head) return;
    const heads = told.get(id) ?? new Set();
    const once = (about: string, text: string, isTrue: () => boolean) => {
      if (heads.has(about)) return;
      told.set(id, heads.add(about));
      const stands = () => {
        const now = told.get(id) ?? new Set();
        const still = [...now].at(-1) === about && isTrue();
        // It may be true again later.
        if (!still) now.delete(about);
        return still;
      };
      // After a start of the app only branches of agents' own are looked at without a reason.
      say(id, text, own ? stands : undefined);
    };
    const empty = workflows.landing.emptyPush(id, head);
    if (empty !== undefined) {
      // Told nothing, it would wait for ever.
      once(`nothing at ${head}`, prEmpty(branch, empty), () => workflows.landing.emptyPush(id, head) !== undefined);
      return;
    }
    const asked = { auditable, by: "pr" } as const;
    const isFree = () =>
      workflows.landing.mayAskPush(id, head) &&
      !workflows.landing.landedHead(id, head) &&
      !workflows.landing.landingHold(id, head, asked);
    const check = workflows.landing.mergeCheck(id, head, asked);
    if (!check?.commits || !auditSettled(check.audit) || !isFree()) return;
    const task = workflows.core.byId(check.run.id);
    const next = task && workflows.core.nextAdded(task);
    once(head, prGo(branch, head, check.audit.state === "done", workflows.landing.pushWord(id, head), next), isFree);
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
      const agentId = workflows.core.byId(runId)?.agent;
      if (!agentId || !byId(agentId)) throw new Refusal("No such run.");
      told.delete(agentId);
      await askForPr(agentId);
    },
    forget: (agentId: string) => void told.delete(agentId),
  };
}
