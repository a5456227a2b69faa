import { join } from "node:path";
import {
  type AgentPlace,
  type BranchChoice,
  type ChildRepo,
  COMMITTED_SINCE,
  type RepoBranches,
} from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { git, lines } from "./git";
import { byName } from "./lists";
import { notWork } from "./notWork";
import { repoFolders } from "./repoFolders";
import { branchHead, checkedOutBranch, commitOf, hasCommits, isGitRepo, shortStatus } from "./repository";

// Where a folder stands: its branches, and the repositories inside it.

export async function placeOf(cwd: string, own?: string | null): Promise<AgentPlace> {
  if (!(await isGitRepo(cwd))) return { git: false, branch: "" };
  const [branch, head] = await Promise.all([checkedOutBranch(cwd), own && branchHead(cwd, own)]);
  return { git: true, branch, ...(head && { head }) };
}

/** The branch's head, if that is what the person saw: the agent may commit while they are still asked about it. */
export async function assertSeen(cwd: string, branch: string, seen?: string): Promise<string> {
  const head = await assertBranch(cwd, branch);
  if (seen && head !== seen) throw new Refusal(COMMITTED_SINCE);
  return head;
}

/** The bases to pick from, without agents' branches. */
export async function branches(repo: string): Promise<BranchChoice[]> {
  const current = await checkedOutBranch(repo);
  const list = async (refs: string) =>
    lines(await git(repo, "for-each-ref", "--format=%(refname:lstrip=2)%00%(symref)", refs))
      .map((row) => row.split("\0") as [name: string, symref: string])
      .sort(([a], [b]) => byName(a, b));
  const [local, remote] = await Promise.all([list("refs/heads"), list("refs/remotes")]);
  const own = local.filter(([name]) => !name.startsWith("qm/"));
  // A remote's HEAD only points at another of its branches.
  const others = remote.filter(([name, symref]) => !symref && !/^[^/]+\/(HEAD$|qm\/)/.test(name));
  return [
    ...own.map(([name]): BranchChoice => ({ name, kind: "local", checkedOut: name === current })),
    ...others.map(([name]): BranchChoice => ({ name, kind: "remote", checkedOut: false })),
  ];
}

/** The branches of a folder that someone is about to be hired into. */
export async function repoInfo(folder: string): Promise<RepoBranches> {
  if (!(await isGitRepo(folder))) return { current: "", branches: [] };
  if (!(await hasCommits(folder))) return { current: "", branches: [], unborn: true };
  return { current: await checkedOutBranch(folder), branches: await branches(folder) };
}

/** The commit that the name stands for; refuses one that isn't a commit to git. */
export async function assertBranch(repo: string, name: string): Promise<string> {
  const commit = name.startsWith("-") ? null : await commitOf(repo, name);
  if (commit) return commit;
  // It may be the folder that is gone, or the repository.
  await git(repo, "rev-parse");
  throw new Refusal(`There is no branch called ${name}.`);
}

/** The commits at which the branch stands here and on the remotes: the person's own may be far behind. */
export const basesOf = async (repo: string, base: string): Promise<string[]> => [
  await assertBranch(repo, base),
  ...lines(await git(repo, "for-each-ref", "--format=%(objectname)", `refs/remotes/*/${base}`)),
];

/** The repositories directly inside a folder that isn't in one itself. */
export async function reposIn(folder: string): Promise<ChildRepo[]> {
  return Promise.all(
    (await repoNames(folder)).map(async (name) => {
      const path = join(folder, name);
      const work = async () => shortStatus(path, [".", ...(await notWork(path))]);
      const entries = work().catch(() => []);
      return { name, branch: await checkedOutBranch(path), dirty: (await entries).length };
    }),
  );
}

const repoNames = async (folder: string): Promise<string[]> => ((await isGitRepo(folder)) ? [] : repoFolders(folder));

/** The folder of one of them; any other name could reach outside. */
export async function repoFolder(folder: string, name: string): Promise<string> {
  if ((await repoNames(folder)).includes(name)) return join(folder, name);
  throw new Refusal(`${name || "That folder"} is not a repository in this folder.`);
}
