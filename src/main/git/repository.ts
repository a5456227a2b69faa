import { existsSync } from "node:fs";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { GitError, git, gitOk, gitProgram, lines, raw } from "./git";
import { branchIn, gitFolders, headIn, isCheckout } from "./gitFiles";

/** Whether the folder lies in a git work tree, and git works there. */
export const isGitRepo = (dir: string): Promise<boolean> => isWorkTree(dir).catch(() => false);

/** The same, but fails where a repository is that git refuses to use. */
export async function isWorkTree(dir: string): Promise<boolean> {
  // On a computer without git it is as good as none.
  const folders = gitProgram() && (await gitFolders(dir));
  if (folders && (await isCheckout(folders))) return true;
  const answer = await git(dir, "rev-parse", "--is-inside-work-tree").catch((error) => {
    if (error instanceof GitError && REFUSES.test(error.stderr)) throw error;
    return "";
  });
  return answer === "true";
}

/** A git that can't even begin, as on a Mac without its tools, says nothing of the folder. */
const REFUSES = /^fatal: (?!not a git repository)/m;

/** Whether HEAD is a commit. */
export const hasCommits = async (dir: string): Promise<boolean> => (await headCommit(dir)) !== null;

const headAt = async (repo: string) => {
  const folders = await gitFolders(repo);
  return folders && headIn(folders);
};

/** The commit that is checked out, or null. */
export const headCommit = async (repo: string): Promise<string | null> =>
  (await headAt(repo))?.commit ?? commitAt(repo, "HEAD");

/** The branch that is checked out: "HEAD" when it is none, empty before the first commit and outside a repository. */
export const checkedOutBranch = async (repo: string): Promise<string> =>
  (await headAt(repo))?.branch ??
  git(repo, "rev-parse", "--symbolic-full-name", "HEAD").then(
    (name) => name.replace(/^refs\/heads\//, ""),
    () => "",
  );

/** What new work starts from and lands on: the branch that is checked out, or the commit a detached checkout stands on. */
export async function currentBase(repo: string): Promise<string> {
  const branch = await checkedOutBranch(repo);
  return branch === "HEAD" ? git(repo, "rev-parse", "HEAD") : branch;
}

/**
 * Where an agent's work lands: where that branch is gone, renamed or deleted, on what is checked out instead. When the whole
 * project is gone nothing is, and whoever compares with its branch hears why.
 */
export async function standingBase(repo: string, base: string | null | undefined): Promise<string> {
  // Who was hired on no branch lands on the one that the person went on with from there.
  const isPassed =
    /^[0-9a-f]{40,64}$/.test(base ?? "") &&
    (await checkedOutBranch(repo)) !== "HEAD" &&
    (await gitOk(repo, "merge-base", "--is-ancestor", base!, "HEAD"));
  if (base && !isPassed && (await commitOf(repo, base))) return base;
  return (await currentBase(repo)) || base || "";
}

/** An agent's branch by its present name: git tells nobody of a new one, but the agent's folder stands on it. */
export async function standingBranch({ cwd, branch, base }: OnBranch): Promise<string> {
  if (await branchHead(cwd, branch)) return branch;
  const now = await checkedOutBranch(cwd);
  return now && now !== "HEAD" && now !== base ? now : branch;
}

interface OnBranch {
  cwd: string;
  branch: string;
  base: string | null;
}

/** The commit that a local branch points at, or null. */
export async function branchHead(repo: string, branch: string): Promise<string | null> {
  const folders = await gitFolders(repo);
  const commit = folders && (await branchIn(folders, branch));
  return commit === undefined ? commitAt(repo, `refs/heads/${branch}`) : commit;
}

/** The commit that git takes a name for, a branch before all else; null where there is none. */
export const commitOf = async (repo: string, name: string): Promise<string | null> =>
  (await branchHead(repo, name)) ?? commitAt(repo, `${name}^{commit}`);

const commitAt = (repo: string, name: string): Promise<string | null> =>
  git(repo, "rev-parse", "--verify", "--quiet", name).catch(() => null);

/** The commit that is being merged into the checked-out one, or null. Git keeps a file of that name while it is. */
export async function mergedCommit(repo: string): Promise<string | null> {
  const folders = await gitFolders(repo);
  return folders && !existsSync(join(folders.own, "MERGE_HEAD")) ? null : commitAt(repo, "MERGE_HEAD");
}

/** The folder in which git keeps what belongs to this checkout alone. */
export const gitDirOf = async (repo: string): Promise<string> =>
  (await gitFolders(repo))?.own ?? git(repo, "rev-parse", "--absolute-git-dir");

/** A tree without files, by the name that this repository has for it. */
export const emptyTree = (repo: string): Promise<string> => git(repo, "hash-object", "-t", "tree", "--stdin");

/** Whether two folders share their branches: a project may be a part of another one, or be reached by a link, too. */
export async function sharesBranches(one: string, other: string): Promise<boolean> {
  if (one === other) return true;
  const [here, there] = await Promise.all([gitFolders(one), gitFolders(other)]);
  return here !== undefined && here.common === there?.common;
}

/** What git is to take a name for: the branch, even where a tag is called the same. It must not read as an option. */
export async function revision(cwd: string, name: string): Promise<string> {
  if (!name || name.startsWith("-")) throw new Refusal(`There is no branch called ${name}.`);
  return (await branchHead(cwd, name)) ? `refs/heads/${name}` : name;
}

/**
 * Uncommitted entries as git's short status prints them, one a line. New files count
 * even where the person's own settings hide them.
 */
export async function shortStatus(
  cwd: string,
  pathspecs: readonly string[] = [],
  ...options: string[]
): Promise<string[]> {
  const status = ["-c", "core.quotePath=false", "status", "--porcelain", "--untracked-files=normal"];
  return lines(await raw(cwd, ...status, ...options, "--", ...pathspecs));
}

/** Where the checkout begins in which the folder lies. */
export const topOf = async (cwd: string): Promise<string> =>
  (await raw(cwd, "rev-parse", "--show-toplevel")).replace(/\n$/, "");

/** Where the folder lies in its repository, with a slash behind it; empty at the top. */
export const folderPrefix = async (cwd: string): Promise<string> =>
  (await raw(cwd, "rev-parse", "--show-prefix")).replace(/\n$/, "");
