// An agent's commits, as git tells them to the run log.
import type { AgentRecord } from "../../../shared/agents";
import type { Commit } from "../../../shared/workflows/fold";
import { hasLanded } from "../../../shared/workflows/run";
import { raw } from "../../git/git";
import { ownCommits } from "../../git/ownCommits";
import { branchHead, revision, standingBase, standingBranch } from "../../git/repository";
import type { Workflows } from "../engine";

const LOG_FORMAT = "%H%x09%ct%x09%at%x09%s";

/** Its times are in milliseconds, though git counts whole seconds. */
interface LoggedCommit extends Commit {
  at: number;
}

export function parseCommitLog(output: string): LoggedCommit[] {
  return output.split("\n").flatMap((line) => {
    const [sha = "", committed = "", authored = "", ...subject] = line.split("\t");
    const [at, made] = [committed, authored].map((seconds) => (seconds ? Number(seconds) * 1_000 : Number.NaN));
    if (!/^[0-9a-f]+$/.test(sha) || !Number.isFinite(at) || !Number.isFinite(made) || subject.length === 0) return [];
    return { sha, at: at!, made: made!, subject: subject.join("\t") };
  });
}

/** Attaches what is new on the agent's branch to its tasks; what git can't tell stays for the next time. */
export async function syncRunCommits(workflows: Workflows, agent: AgentRecord): Promise<void> {
  const { id, cwd, branch, base, repoPath } = agent;
  const runs = workflows.core.mine(id);
  // In the project's own folder others commit, too: nothing is looked for there before a task could have made it.
  if (!branch && runs.some((run) => !run.auto && run.status !== "stopped" && !hasLanded(run))) {
    return syncOutgoing(workflows, agent);
  }
  if (!branch || !base || (!workflows.core.deps.enabled() && runs.length === 0)) return;
  const from = await standingBase(repoPath, base)
    .then((name) => revision(cwd, name))
    .catch(() => null);
  if (!from) return;
  const own = `refs/heads/${branch}`;
  // What an agent took to the base may lie there as a copy.
  const beside = runs.some(({ stands }) => stands === "base") ? await commitsIn(cwd, [`${own}..${from}`]) : [];
  await attach(workflows, agent, [`${from}..${own}`], beside ?? []);
}

/** The same for an agent in the project's own folder, where only a push tells which commits are new. */
export const syncOutgoing = (workflows: Workflows, agent: AgentRecord): Promise<void> =>
  attach(workflows, agent, ["HEAD", "--not", "--remotes"]);

/** The same again, but first the record gets the name that the agent's branch has by now. */
export const createCommitLog =
  (workflows: Workflows, rename: (agentId: string, branch: string) => void) =>
  async (agent: AgentRecord): Promise<void> => {
    const { id, branch } = agent;
    const now = branch && (await standingBranch({ ...agent, branch }));
    if (now !== branch) rename(id, now!);
    await syncRunCommits(workflows, { ...agent, branch: now });
  };

/** The person committed what lies in the agent's folder: they know of it. */
export async function noteOwnCommit(workflows: Workflows, { id, cwd }: AgentRecord): Promise<void> {
  if (workflows.core.mine(id).length === 0) return;
  const [commit] = (await commitsIn(cwd, ["-1", "HEAD"])) ?? [];
  if (commit)
    workflows.commits.commit(id, commit.sha, commit.subject, commit.at, { made: commit.made, byPerson: true });
}

/** The commits in that range, oldest first; null when git can't tell. */
export async function commitsIn(folder: string, range: readonly string[]): Promise<LoggedCommit[] | null> {
  const log = ["log", "--reverse", `--format=${LOG_FORMAT}`, "--no-show-signature"];
  const output = await raw(folder, ...log, ...range, "--").catch(() => null);
  return output === null ? null : parseCommitLog(output);
}

async function attach(
  workflows: Workflows,
  agent: AgentRecord,
  range: string[],
  beside: readonly Commit[] = [],
): Promise<void> {
  const { id, cwd, branch } = agent;
  const commits = await commitsIn(cwd, range);
  if (!commits) return;
  const before = workflows.core.mine(id).flatMap(({ rounds }) => rounds.flatMap((round) => round.commits));
  const known = new Set(before.map(({ sha }) => sha));
  const isNew = !commits.every(({ sha }) => known.has(sha));
  const own =
    branch && isNew
      ? await ownCommits(agent, range).then(
          (all) => new Set(all),
          () => null,
        )
      : null;
  for (const { sha, at, subject, made } of commits)
    if (!own || own.has(sha)) workflows.commits.commit(id, sha, subject, at, { made });
  workflows.commits.onBranch(id, commits, beside, branch && (await branchHead(cwd, branch)));
  workflows.decisions.branchAt(
    id,
    commits.map(({ sha }) => sha),
  );
}
