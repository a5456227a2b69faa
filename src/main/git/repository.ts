import { Refusal } from "../../shared/refusal";
import { git, gitOk, lines, raw } from "./git";

/** Whether the folder lies in a git work tree. */
export async function isGitRepo(dir: string): Promise<boolean> {
  return (await git(dir, "rev-parse", "--is-inside-work-tree").catch(() => "")) === "true";
}

/** Whether HEAD is a commit. */
export const hasCommits = (dir: string): Promise<boolean> => gitOk(dir, "rev-parse", "--verify", "-q", "HEAD");

/** The branch that is checked out: "HEAD" when it is none, empty before the first commit and outside a repository. */
export const checkedOutBranch = (repo: string): Promise<string> =>
  git(repo, "rev-parse", "--symbolic-full-name", "HEAD").then(
    (name) => name.replace(/^refs\/heads\//, ""),
    () => "",
  );

/** What new work starts from and lands on: the branch that is checked out, or the commit a detached checkout stands on. */
export async function currentBase(repo: string): Promise<string> {
  const branch = await checkedOutBranch(repo);
  return branch === "HEAD" ? git(repo, "rev-parse", "HEAD") : branch;
}

/** The commit that a local branch points at, or null. */
export const branchHead = (repo: string, branch: string): Promise<string | null> =>
  git(repo, "rev-parse", "--verify", "--quiet", `refs/heads/${branch}`).catch(() => null);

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

/** Where the folder lies in its repository, with a slash behind it; empty at the top. */
export const folderPrefix = async (cwd: string): Promise<string> =>
  (await raw(cwd, "rev-parse", "--show-prefix")).replace(/\n$/, "");
