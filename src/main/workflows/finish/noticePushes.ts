// Finds the branches that were pushed or merged past the office's hooks: from a terminal of the person's, or by another
// program.
import type { AgentRecord } from "../../../shared/agents";
import { isUnsent } from "../../../shared/workflows/along";
import { type HeldMerge, heldBy } from "../../../shared/workflows/landing";
import { latestRound } from "../../../shared/workflows/run";
import { endsBy } from "../../../shared/workflows/steps";
import { type Shared, shared } from "../../base/once";
import { assertBranch } from "../../git/branches";
import { git, lines } from "../../git/git";
import { gitFolders, isAlone } from "../../git/gitFiles";
import { beyond } from "../../git/merge";
import { branchHead, standingBase } from "../../git/repository";
import type { Workflows } from "../engine";
import type { Landed } from "../git/landed";
import { isWithin, pushedAt, sentHeads } from "../git/moves";
import type { Parts } from "../parts";

interface NoticePushesDeps extends Pick<Parts, "held" | "attachCommits" | "askForPr"> {
  workflows: Pick<Workflows, "core" | "landing">;
  agents(): readonly AgentRecord[];
  landed: Landed;
}

export function createNoticePushes({ workflows, agents, landed, held, attachCommits, askForPr }: NoticePushesDeps) {
  async function look(
    agent: AgentRecord & { branch: string },
    remotes: Shared<RemoteBranch[]>,
    sent: Shared<string[]>,
  ): Promise<void> {
    const { id, cwd, branch, repoPath } = agent;
    const head = await branchHead(cwd, branch);
    // It may have another name by now.
    if (!head) return attachCommits(agent);
    // Most agents are done, and cost no more than that.
    if (workflows.landing.landedHead(id, head)) return;
    const byPush = workflows.core.taskOf(id, "pr", head) !== undefined;
    if (!byPush && !workflows.landing.atLanding(id, head)) return;
    const base = await standingBase(repoPath, agent.base);
    const isMerged = (await beyond(cwd, head, await assertBranch(cwd, base))).ahead === 0;
    const run = workflows.core.ownerOf(id, head);
    // The person took it to the base, from a terminal: nothing is left to push or to merge.
    const isReady = isMerged && run?.stands !== "base" && workflows.landing.atLanding(id, head);
    if (run && isReady && latestRound(run).commits.some(({ sha }) => sha === head)) {
      return landed.record(agent, head, "merge");
    }
    if (!byPush) return;
    if (run?.stands === "base") await lookOut(agent, sent);
    await askForPr(id);
    if (!run || isMerged || workflows.landing.landKind(id, head) !== "pr") return;
    const isOther = (name: string) => !name.endsWith("/HEAD") && !`/${name}`.endsWith(`/${base}`);
    const all = await remotes.get(repoPath, () => remoteBranches(repoPath));
    for (const { name } of all.filter(({ commit, name }) => commit === head && isOther(name))) {
      // A branch may begin at a commit that was pushed long ago: that is no work of this task.
      const pushed = await pushedAt(cwd, `refs/remotes/${name}`);
      if (pushed && pushed >= latestRound(run).startedAt) return landed.record(agent, head, "pr");
    }
  }

  /**
   * What lies on a branch of the person's they push at any time, with theirs on top. A task that waits for its push is over
   * once a remote has all of it; one that the agent is still at goes on.
   */
  async function lookOut(agent: AgentRecord, sent: Shared<string[]>): Promise<void> {
    const { id, cwd, repoPath } = agent;
    const { core, landing } = workflows;
    for (const { id: runId } of core.mine(id)) {
      const run = core.byId(runId)!;
      const head = run.rounds.flatMap(({ commits }) => commits).at(-1)?.sha;
      if (!head || !isUnsent(run) || endsBy(run) !== "pr" || core.ownerOf(id, head)?.id !== runId) continue;
      const entry = held.of(id);
      const isHeld = entry && heldBy(entry) === "pr" && core.ownerOf(id, entry.head)?.id === runId;
      if (!isHeld && !landing.atLanding(id, head)) continue;
      const heads = await sent.get(repoPath, () => sentHeads(repoPath));
      // A commit that was taken back may be gone.
      if (await isWithin(cwd, head, ...heads).catch(() => false)) await landed.record(agent, head, "pr");
    }
  }

  /** What git held is there by now, whoever took it: nobody has to be asked about it any more. */
  async function settle({ id, cwd, repoPath, base }: AgentRecord, entry: HeldMerge, sent: Shared<string[]>) {
    const { head, merges, also = [] } = entry;
    // What is pushed of the agent's own, its task tells.
    if (!merges && !also.includes(head)) return;
    const there = merges
      ? [await assertBranch(cwd, await standingBase(repoPath, base))]
      : await sent.get(repoPath, () => sentHeads(repoPath));
    const isThere = await Promise.all([head, ...also].map((commit) => isWithin(cwd, commit, ...there)));
    if (isThere.every(Boolean)) landed.settled(id, heldBy(entry));
  }

  /** Of all agents, when none is named. */
  return async (only?: string): Promise<void> => {
    const { core, landing } = workflows;
    // Each repository is asked once, for all agents that work there.
    const remotes = shared<RemoteBranch[]>(Number.POSITIVE_INFINITY);
    const sent = shared<string[]>(Number.POSITIVE_INFINITY);
    for (const agent of agents()) {
      if (only !== undefined && agent.id !== only) continue;
      const runs = core.mine(agent.id);
      // Switched off, workflows still let open tasks come to their end.
      if (!core.deps.enabled() && !runs.some(({ status }) => status === "open")) continue;
      const lands = landing.atLanding(agent.id) || runs.some((run) => endsBy(run) === "pr");
      const failed = (error: unknown) => console.error("looking for pushes:", error);
      if (lands) await (isOnBranch(agent) ? look(agent, remotes, sent) : lookOut(agent, sent)).catch(failed);
      const entry = held.of(agent.id);
      if (entry) await settle(agent, entry, sent).catch(failed);
    }
  };
}

interface RemoteBranch {
  commit: string;
  name: string;
}

async function remoteBranches(repo: string): Promise<RemoteBranch[]> {
  const folders = await gitFolders(repo);
  if (folders && (await isAlone(folders))) return [];
  const list = ["for-each-ref", "--format=%(objectname) %(refname:lstrip=2)", "refs/remotes"];
  return lines(await git(repo, ...list)).map((line) => {
    const end = line.indexOf(" ");
    return { commit: line.slice(0, end), name: line.slice(end + 1) };
  });
}

const isOnBranch = (agent: AgentRecord): agent is AgentRecord & { branch: string } => !!agent.branch;
