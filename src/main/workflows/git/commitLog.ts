// An agent's commits, as git tells them to the run log.
import type { AgentRecord } from "../../../shared/agents";
import { inTurnAt } from "../../../shared/inTurn";
import type { Commit } from "../../../shared/workflows/fold";
import { commitsOf, hasLanded } from "../../../shared/workflows/run";
import { raw } from "../../git/git";
import { gitFolders, isAlone } from "../../git/gitFiles";
import { ofCommits } from "../../git/ofCommits";
import { ownWork } from "../../git/ownCommits";
import { branchHead, commitOf, headCommit, standingBase, standingBranch } from "../../git/repository";
import type { Workflows } from "../engine";

const LOG = ["log", "--reverse", "--format=%H%x09%ct%x09%at%x09%s", "--no-show-signature"];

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

/** Of two looks at an agent's commits the one that began first must not have the last word. */
const looks = inTurnAt();

/** Attaches what is new on the agent's branch to its tasks; what git can't tell stays for the next time. */
export const syncRunCommits = (workflows: Workflows, agent: AgentRecord): Promise<void> =>
  looks(agent.id, () => attachOwn(workflows, agent));

/** The same for an agent in the project's own folder, where only a push tells which commits are new. */
export const syncOutgoing = (workflows: Workflows, agent: AgentRecord): Promise<void> =>
  looks(agent.id, () => attachOutgoing(workflows, agent));

async function attachOwn(workflows: Workflows, agent: AgentRecord): Promise<void> {
  const { id, cwd, branch, base, repoPath } = agent;
  const runs = workflows.core.mine(id);
  // In the project's own folder others commit, too: nothing is looked for there before a task could have made it.
  if (!branch && runs.some((run) => !run.auto && run.status !== "stopped" && !hasLanded(run))) {
    return attachOutgoing(workflows, agent);
  }
  if (!branch || !base || (!workflows.core.mayHold() && runs.length === 0)) return;
  const from = await standingBase(repoPath, base)
    .then((name) => commitOf(cwd, name))
    .catch(() => null);
  const head = await branchHead(cwd, branch);
  if (!from || !head) return;
  // What an agent took to the base may lie there as a copy.
  const isOnBase = runs.some(({ stands }) => stands === "base");
  const found = [between(cwd, from, head), isOnBase ? between(cwd, head, from) : []];
  const [commits, beside] = await Promise.all(found).catch(() => []);
  if (!commits) return;
  const own = await ownAmong(workflows, agent, commits, [head, "--not", from]);
  attach(workflows, id, commits, { own, beside, head });
}

async function attachOutgoing(workflows: Workflows, { id, cwd }: AgentRecord): Promise<void> {
  const head = await headCommit(cwd);
  const commits = head && (await unsent(cwd, head));
  if (commits) attach(workflows, id, commits, { head });
}

/** The same again, but first the record gets the name that the agent's branch has by now. */
export const createCommitLog =
  (workflows: Workflows, rename: (agentId: string, branch: string) => void) =>
  async (agent: AgentRecord): Promise<void> => {
    const { id, branch } = agent;
    const now = branch && (await standingBranch({ ...agent, branch }));
    if (now !== branch) rename(id, now!);
    await syncRunCommits(workflows, { ...agent, branch: now });
  };

/** The person made that commit in the agent's folder: they know of it. */
export async function noteOwnCommit(workflows: Workflows, { id, cwd }: AgentRecord, made: string): Promise<void> {
  if (workflows.core.mine(id).length === 0) return;
  const [commit] = (await commitsIn(cwd, ["-1", made])) ?? [];
  if (commit)
    workflows.commits.commit(id, commit.sha, commit.subject, commit.at, { made: commit.made, byPerson: true });
}

/** The commits in that range, oldest first; null when git can't tell. */
export async function commitsIn(folder: string, range: readonly string[]): Promise<LoggedCommit[] | null> {
  const output = await raw(folder, ...LOG, ...range, "--").catch(() => null);
  return output === null ? null : parseCommitLog(output);
}

/** What the one commit has that the other lacks, oldest first. */
const between = ofCommits(async (folder, from, to) =>
  parseCommitLog(await raw(folder, ...LOG, to, "--not", from, "--")),
);

interface History {
  head: string;
  commits: Promise<LoggedCommit[]>;
}

/** All that was committed in each folder without a remote, until somebody last asked. */
const histories = new Map<string, History>();

/** What no remote has. Where there is none that may be a long history, of which only what came since is read. */
async function unsent(folder: string, head: string): Promise<readonly LoggedCommit[] | null> {
  const folders = await gitFolders(folder);
  if (!folders || !(await isAlone(folders))) return commitsIn(folder, [head, "--not", "--remotes"]);
  const last = histories.get(folder);
  const commits = last?.head === head ? last.commits : readTo(folder, head, last);
  histories.set(folder, { head, commits });
  return commits.catch(() => {
    histories.delete(folder);
    return null;
  });
}

async function readTo(folder: string, head: string, last?: History): Promise<LoggedCommit[]> {
  const gone = last && (await between(folder, head, last.head).catch(() => undefined));
  // After a reset or a rebase all is read anew.
  if (gone?.length !== 0) return parseCommitLog(await raw(folder, ...LOG, head, "--"));
  return [...(await last!.commits), ...(await between(folder, last!.head, head))];
}

/** Whether each commit in an agent's folder is its work, by that folder: whose a commit is doesn't change. */
const owned = new Map<string, ReadonlyMap<string, boolean>>();

/** Without the work of others that the branch took over. */
async function ownAmong(
  workflows: Workflows,
  agent: AgentRecord,
  commits: readonly LoggedCommit[],
  range: readonly string[],
): Promise<readonly LoggedCommit[]> {
  const attached = workflows.core.mine(agent.id).flatMap(commitsOf);
  const known = new Set(attached.map(({ sha }) => sha));
  let isOwn = owned.get(agent.cwd) ?? new Map();
  if (!commits.every(({ sha }) => known.has(sha) || isOwn.has(sha))) {
    const own = await ownWork(agent, range).catch(() => undefined);
    if (own) isOwn = new Map(commits.map(({ sha }) => [sha, own.has(sha)]));
    owned.set(agent.cwd, isOwn);
  }
  return commits.filter(({ sha }) => isOwn.get(sha) !== false);
}

function attach(
  workflows: Workflows,
  agentId: string,
  commits: readonly LoggedCommit[],
  {
    own = commits,
    beside = [],
    head,
  }: { own?: readonly LoggedCommit[]; beside?: readonly Commit[]; head?: string } = {},
): void {
  for (const { sha, at, subject, made } of own) workflows.commits.commit(agentId, sha, subject, at, { made });
  workflows.commits.onBranch(agentId, commits, beside, head);
  workflows.decisions.branchAt(
    agentId,
    commits.map(({ sha }) => sha),
  );
}
