// An agent's commits, as git tells them to the run log.
import type { AgentRecord } from "../../../shared/agents";
import type { Commit } from "../../../shared/workflows/fold";
import { raw } from "../../git/git";
import { revision, standingBase } from "../../git/repository";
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
  if (!branch || !base || (!workflows.core.deps.enabled() && workflows.core.mine(id).length === 0)) return;
  const from = await standingBase(repoPath, base)
    .then((name) => revision(cwd, name))
    .catch(() => null);
  if (from) await attach(workflows, agent, [`${from}..refs/heads/${branch}`]);
}

/** The same for an agent in the project's own folder, where only a push tells which commits are new. */
export const syncOutgoing = (workflows: Workflows, agent: AgentRecord): Promise<void> =>
  attach(workflows, agent, ["HEAD", "--not", "--remotes"]);

/** The commits in that range, oldest first; null when git can't tell. */
export async function commitsIn(folder: string, range: readonly string[]): Promise<LoggedCommit[] | null> {
  const log = ["log", "--reverse", `--format=${LOG_FORMAT}`, "--no-show-signature"];
  const output = await raw(folder, ...log, ...range, "--").catch(() => null);
  return output === null ? null : parseCommitLog(output);
}

async function attach(workflows: Workflows, { id, cwd }: AgentRecord, range: string[]): Promise<void> {
  const commits = await commitsIn(cwd, range);
  if (!commits) return;
  const head = commits.at(-1)?.sha ?? "";
  const known = workflows.core.mine(id).flatMap(({ rounds }) => rounds.flatMap((round) => round.commits));
  for (const { sha, at, subject, made } of commits) workflows.commits.commit(id, sha, subject, at, made);
  workflows.commits.onBranch(id, commits);
  workflows.decisions.branchAt(id, head, !known.some(({ sha }) => sha === head));
}
