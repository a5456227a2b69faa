// Tells an agent that its branch may be pushed, once for each head, as soon as nothing holds it.
import type { AgentRecord } from "../../../shared/agents";
import type { ChatItem } from "../../../shared/chat";
import { Refusal } from "../../../shared/refusal";
import { auditSettled } from "../../../shared/workflows/landing";
import { latestRound } from "../../../shared/workflows/run";
import { prEmpty, prGo } from "../../../shared/workflows/texts";
import { conversationHas } from "../../agents/talk/inConversation";
import { git, lines } from "../../git/git";
import { branchHead, checkedOutBranch } from "../../git/repository";
import type { Parts } from "../parts";

interface GoAheadDeps extends Pick<Parts, "workflows" | "byId" | "attachCommits"> {
  /** Says it as the person would: it is their turn to speak. The agent may sleep until it isn't true any more. */
  say(agentId: string, text: string, stands: () => boolean): void;
  /** What is kept of the agent's conversation. */
  itemsOf(agentId: string): readonly ChatItem[];
}

export type GoAhead = ReturnType<typeof createGoAhead>;

export function createGoAhead({ workflows, byId, say, itemsOf, attachCommits }: GoAheadDeps) {
  /** The heads that each agent was told of. */
  const told = new Map<string, Set<string>>();

  /** Before the app's last start it was told, and has answered. */
  function knows(agentId: string, text: string): boolean {
    const items = itemsOf(agentId);
    return conversationHas(items.slice(0, items.findLastIndex(({ kind }) => kind === "assistant") + 1), text, 0);
  }

  /** The branches on which there may be something to push: the agent's own, and where its latest task has all its work. */
  async function toPush({ id, cwd, branch }: AgentRecord): Promise<string[]> {
    const { mine, taskOf } = workflows.core;
    const own = branch ?? (await checkedOutBranch(cwd));
    const [latest] = mine(id);
    const last = latest?.stands === "away" && !latest.landed && latestRound(latest).commits.at(-1)?.sha;
    if (!last) return [own];
    const having = ["for-each-ref", "--contains", last, "--sort=committerdate", "--format=%(refname:lstrip=2)"];
    const [there] = lines(await git(cwd, ...having, "refs/heads").catch(() => ""));
    if (!there) return [own];
    const isNothing = taskOf(id, "pr", (await branchHead(cwd, own)) ?? undefined)?.id === latest.id;
    return isNothing ? [there] : [own, there];
  }

  async function tell({ id, cwd }: AgentRecord, branch: string, again: boolean): Promise<void> {
    const [head, auditable] = await Promise.all([branchHead(cwd, branch), workflows.core.deps.canAsk()]);
    const heads = told.get(id) ?? new Set();
    const once = (about: string, text: string, isTrue: () => boolean) => {
      if (again) heads.delete(about);
      if (heads.has(about)) return;
      told.set(id, heads.add(about));
      say(id, text, () => {
        const now = told.get(id) ?? new Set();
        const still = [...now].at(-1) === about && isTrue();
        // It may be true again later.
        if (!still) now.delete(about);
        return still && (again || !knows(id, text));
      });
    };
    const emptyPush = () => workflows.landing.emptyPush(id, head);
    const empty = emptyPush();
    // Told nothing, it would wait for ever, also in a folder without git.
    if (empty !== undefined) once(`nothing at ${head}`, prEmpty(branch, empty), () => emptyPush() !== undefined);
    if (empty !== undefined || !head) return;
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

  /**
   * Tries it; whatever fails is tried again by the next one who asks. With `again` the person has just said so: the agent hears
   * it also for a head that it was told of.
   */
  async function askForPr(agentId: string, again = false): Promise<void> {
    const agent = byId(agentId);
    if (!agent) return;
    await attachCommits(agent);
    try {
      for (const branch of await toPush(agent)) await tell(agent, branch, again);
    } catch (error) {
      console.error("the go-ahead to push:", error);
    }
  }

  return {
    askForPr,
    async nudge(runId: string): Promise<void> {
      const agentId = workflows.core.byId(runId)?.agent;
      if (!agentId || !byId(agentId)) throw new Refusal("No such run.");
      await askForPr(agentId, true);
    },
    forget: (agentId: string) => void told.delete(agentId),
  };
}
