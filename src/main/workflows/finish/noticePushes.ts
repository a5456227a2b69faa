// Finds the branches that were pushed or merged past the office's hooks: from a terminal of the person's, or by another
// program.
import type { AgentRecord } from "../../../shared/agents";
import { isUnsent } from "../../../shared/workflows/along";
import { type HeldMerge, heldBy } from "../../../shared/workflows/landing";
import { commitsOf, latestRound } from "../../../shared/workflows/run";
import { endsBy } from "../../../shared/workflows/steps";
import { type Shared, shared } from "../../base/once";
import { assertBranch } from "../../git/branches";
import { git, lines } from "../../git/git";
import { BACKUPS } from "../../git/move";
import { branchHead, standingBase } from "../../git/repository";
import { isMerged } from "../../git/unmerged";
import type { Workflows } from "../engine";
import type { Landed } from "../git/landed";
import { isWithin, pushedAt, sentBranches } from "../git/moves";
import type { Parts } from "../parts";

interface NoticePushesDeps extends Pick<Parts, "held" | "attachCommits" | "askForPr"> {
  workflows: Pick<Workflows, "core" | "landing">;
  agents(): readonly AgentRecord[];
  landed: Landed;
}

type Remotes = Shared<Awaited<ReturnType<typeof sentBranches>>>;

export function createNoticePushes({ workflows, agents, landed, held, attachCommits, askForPr }: NoticePushesDeps) {
  const { core, landing } = workflows;

  const headsIn = async (remotes: Remotes, repo: string): Promise<string[]> =>
    (await remotes.get(repo, () => sentBranches(repo))).map(({ commit }) => commit);

  async function look(agent: AgentRecord & { branch: string }, remotes: Remotes): Promise<void> {
    const { id, cwd, branch, repoPath } = agent;
    const head = await branchHead(cwd, branch);
    // It may have another name by now.
    if (!head) return attachCommits(agent);
    // Most agents are done, and cost no more than that.
    if (landing.landedHead(id, head)) return;
    const byPush = core.taskOf(id, "pr", head) !== undefined;
    if (!byPush && !landing.atLanding(id, head)) return;
    const base = await standingBase(repoPath, agent.base);
    const isThere = await isMerged(cwd, head, await assertBranch(cwd, base));
    const run = core.ownerOf(id, head);
    // The person took it to the base, from a terminal: nothing is left to push or to merge.
    const isReady = isThere && run?.stands !== "base" && landing.atLanding(id, head);
    if (run && isReady && latestRound(run).commits.some(({ sha }) => sha === head)) {
      return landed.record(agent, head, "merge");
    }
    if (!byPush) return;
    await askForPr(id);
    if (!run || isThere || landing.landKind(id, head) !== "pr") return;
    const isOther = (name: string) => !name.endsWith("/HEAD") && !`/${name}`.endsWith(`/${base}`);
    const all = await remotes.get(repoPath, () => sentBranches(repoPath));
    for (const { name } of all.filter(({ commit, name }) => commit === head && isOther(name))) {
      // A branch may begin at a commit that was pushed long ago: that is no work of this task.
      const pushed = await pushedAt(cwd, `refs/remotes/${name}`);
      if (pushed && pushed >= latestRound(run).startedAt) return landed.record(agent, head, "pr");
    }
  }

  /**
   * The person pushes what lies on a branch at any time, with theirs on top. A task that waits for its push is over once the
   * remotes have all of it; one that the agent is still at goes on.
   */
  async function lookOut(agent: AgentRecord, remotes: Remotes): Promise<void> {
    const { id, cwd, repoPath } = agent;
    const entry = held.of(id);
    const isAsked = entry && !entry.declined && !entry.merges && !entry.also?.includes(entry.head);
    const asked = isAsked ? core.ownerOf(id, entry.head)?.id : undefined;
    for (const { id: runId } of core.mine(id)) {
      const commits = () => commitsOf(core.byId(runId));
      const [run, head] = [core.byId(runId)!, commits().at(-1)?.sha];
      if (!head || !isUnsent(run) || endsBy(run) !== "pr" || core.ownerOf(id, head)?.id !== runId) continue;
      if (asked !== runId && !landing.atLanding(id, head)) continue;
      const heads = await headsIn(remotes, repoPath);
      // A commit that was taken back may be gone.
      if (!(await isWithin(cwd, head, ...heads).catch(() => false))) continue;
      await attachCommits(agent);
      const others = [`--exclude=${BACKUPS}*`, "--branches", "--not", ...heads, "--"];
      const left = new Set(lines(await git(cwd, "rev-list", ...others)));
      if (!commits().some(({ sha }) => left.has(sha))) await landed.record(agent, head, "pr");
    }
  }

  /** What git held is there by now, whoever took it: nobody has to be asked about it any more. */
  async function settle({ id, cwd, repoPath, base }: AgentRecord, entry: HeldMerge, remotes: Remotes): Promise<void> {
    const { head, merges, also = [] } = entry;
    // What is pushed of the agent's own, its task tells.
    if (!merges && !also.includes(head)) return;
    /** The work of each goes into its own agent's base. */
    const baseOf = async (commit: string) => {
      const maker = core.runWith(commit)?.agent;
      const owner = agents().find((agent) => agent.id === maker);
      return assertBranch(cwd, await standingBase(repoPath, owner ? owner.base : base));
    };
    const isThere = async (commit: string) =>
      merges
        ? isMerged(cwd, commit, await baseOf(commit))
        : isWithin(cwd, commit, ...(await headsIn(remotes, repoPath)));
    if ((await Promise.all([head, ...also].map(isThere))).every(Boolean)) landed.settled(id, heldBy(entry));
  }

  /** Of all agents, when none is named. */
  return async (only?: string): Promise<void> => {
    // Each repository is asked once, for all agents that work there.
    const remotes: Remotes = shared(Number.POSITIVE_INFINITY);
    for (const agent of agents()) {
      if (only !== undefined && agent.id !== only) continue;
      const runs = core.mine(agent.id);
      const lands = runs.some(core.holds) && (landing.atLanding(agent.id) || runs.some((run) => endsBy(run) === "pr"));
      const failed = (error: unknown) => console.error("looking for pushes:", error);
      if (lands) await lookOut(agent, remotes).catch(failed);
      if (lands && isOnBranch(agent)) await look(agent, remotes).catch(failed);
      // The app may have ended before the agent heard that it may push.
      else if (lands && landing.pushWord(agent.id) !== undefined) await askForPr(agent.id);
      const entry = held.of(agent.id);
      if (entry) await settle(agent, entry, remotes).catch(failed);
    }
  };
}

const isOnBranch = (agent: AgentRecord): agent is AgentRecord & { branch: string } => !!agent.branch;
