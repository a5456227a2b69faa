// An agent's commits, as git tells them to the run log.
import type { AgentRecord } from "../../../shared/agents";
import { git, lines, raw } from "../../git/git";
import { revision, standingBase } from "../../git/repository";
import type { Workflows } from "../engine";
import { pushedAt, REMOTES } from "./moves";

const LOG_FORMAT = "%H%x09%ct%x09%s";

interface LoggedCommit {
  sha: string;
  /** In milliseconds, though git counts whole seconds. */
  at: number;
  subject: string;
}

export function parseCommitLog(output: string): LoggedCommit[] {
  return output.split("\n").flatMap((line) => {
    const [sha = "", seconds = "", ...subject] = line.split("\t");
    const at = seconds ? Number(seconds) * 1_000 : Number.NaN;
    if (!/^[0-9a-f]+$/.test(sha) || !Number.isFinite(at) || subject.length === 0) return [];
    return { sha, at, subject: subject.join("\t") };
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

/**
 * Those among them that nobody else made: what a remote has the branch took up from there. What it has on the agent's own
 * branch, or on one that was pushed from here, is the agent's.
 */
async function ownAmong(
  { cwd, branch, base }: AgentRecord,
  range: string[],
  head: string,
): Promise<ReadonlySet<string>> {
  const own = async (...mine: string[]) => {
    const besides = mine.map((name) => `--exclude=${name}`);
    return new Set(lines(await git(cwd, "rev-list", ...range, "--not", ...besides, "--remotes", "--")));
  };
  const found = await own(`*/${branch}`);
  if (found.has(head)) return found;
  const there = lines(await git(cwd, "for-each-ref", "--points-at", head, "--format=%(refname)", REMOTES));
  // The base is everybody's, whoever pushed it last.
  const others = there.filter((ref) => !ref.endsWith(`/${base}`));
  const pushed = await Promise.all(others.map(async (ref) => ((await pushedAt(cwd, ref)) ? [ref] : [])));
  const names = pushed.flat().map((ref) => ref.slice(REMOTES.length));
  return names.length > 0 ? own(`*/${branch}`, ...names) : found;
}

async function attach(workflows: Workflows, agent: AgentRecord, range: string[]): Promise<void> {
  const { id, cwd, branch } = agent;
  const log = ["log", "--reverse", `--format=${LOG_FORMAT}`, "--no-show-signature"];
  const output = await raw(cwd, ...log, ...range, "--").catch(() => null);
  if (output === null) return;
  const commits = parseCommitLog(output);
  const head = commits.at(-1)?.sha ?? "";
  const own = branch && head ? await ownAmong(agent, range, head).catch(() => null) : null;
  const known = workflows.core.mine(id).flatMap(({ rounds }) => rounds.flatMap((round) => round.commits));
  for (const { sha, at, subject } of commits) if (!own || own.has(sha)) workflows.commits.commit(id, sha, subject, at);
  workflows.decisions.branchAt(id, head, !known.some(({ sha }) => sha === head));
}
