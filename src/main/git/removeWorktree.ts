import { existsSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join, relative } from "node:path";
import { isFile, isFolder, statOf } from "../base/files";
import { isBelow, realFolder } from "../base/folders";
import { GitError, git, gitRun, pieces, raw } from "./git";
import { shortStatus } from "./repository";

export class DirtyWorktreeError extends Error {
  override readonly name = "DirtyWorktreeError";
  constructor(
    readonly path: string,
    readonly status: string,
  ) {
    super(`Worktree ${path} has uncommitted changes`);
  }
}

/** The folders that git lists as the repository's worktrees. */
export async function listed(repoPath: string): Promise<string[]> {
  const list = ["worktree", "list", "--porcelain"];
  const output = await gitRun(repoPath, [...list, "-z"]).then(
    ({ stdout }) => stdout.split("\0"),
    async (error) => {
      // An older git doesn't know the option.
      if (!(error instanceof GitError && error.code === 129)) throw error;
      return (await gitRun(repoPath, list)).stdout.split("\n");
    },
  );
  return output.filter((row) => row.startsWith("worktree ")).map((row) => row.slice("worktree ".length));
}

/** Also one whose folder is gone. */
export const isListed = async (repoPath: string, path: string): Promise<boolean> =>
  (await listed(repoPath)).map(realFolder).includes(realFolder(path));

/** An agent may have deleted the file that ties its folder to the repository, or put one of its own in its place. */
const isTied = (path: string): boolean => isFile(join(path, ".git"));

/** Whether the folder is a worktree of the repository that git can work in. */
export const isWorktree = async (repoPath: string, path: string): Promise<boolean> =>
  isTied(path) && (await isListed(repoPath, path));

interface Place {
  repoPath: string;
  path: string;
  /** Where the app keeps its worktrees: nothing else is deleted without git. */
  rootDir: string;
}

/** The project may be away or cloned anew, or git was stopped while it forgot the worktree. */
const isKnown = async ({ repoPath, path }: Place): Promise<boolean> =>
  isFolder(repoPath) && (await isListed(repoPath, path).catch(() => false));

/** Those of a repository's worktrees that lie in another one, as an agent's program makes them for its own subagents. */
export const worktreesBelow = (top: string, all: readonly string[]): string[] =>
  all.map(realFolder).filter((one) => isBelow(top, one) && isTied(one));

/**
 * Empty files that nobody may write to: while an agent's program runs a command in its sandbox, they stand for settings
 * that the command may not make, and they stay where the program is killed.
 */
export async function standIns(folder: string): Promise<string[]> {
  const places = [folder, join(folder, ".claude")].map(async (at) =>
    (await readdir(at).catch(() => [])).map((name) => join(at, name)),
  );
  return (await Promise.all(places)).flat().filter((path) => {
    const entry = relative(folder, path).startsWith(".") ? statOf(path) : undefined;
    return entry?.isFile() && entry.size === 0 && (entry.mode & 0o222) === 0;
  });
}

const worktreesIn = async ({ repoPath, path }: Place): Promise<string[]> =>
  worktreesBelow(realFolder(path), await listed(repoPath));

/** Whether somebody has begun to delete the worktree: of what git keeps there something is gone. */
export const isHalfRemoved = async (path: string): Promise<boolean> =>
  !isTied(path) || (await raw(path, "ls-files", "--deleted")) !== "";

/** What would be lost with the worktree, in lines of git's short status. */
export async function unsavedIn(place: Place): Promise<string[]> {
  const { path, rootDir } = place;
  if (!(await isKnown(place))) return isBelow(rootDir, path) ? everythingIn(path) : [];
  if (!existsSync(path)) return [];
  const top = realFolder(path);
  const inside = await worktreesIn(place);
  // What is committed there stays in the repository. Git shows the rest as one new folder, or not at all.
  const found = [top, ...inside].map(async (folder) => {
    const others = [...inside.filter((other) => isBelow(folder, other)), ...(await standIns(folder))];
    const name = relative(top, folder);
    return (await unsaved(folder, others)).map((row) => (name ? `${row.slice(0, 3)}${name}/${row.slice(3)}` : row));
  });
  return (await Promise.all(found)).flat();
}

/** Removes one agent's worktree; without `force` one with work that would be lost is left alone. */
export async function removeWorktree({ force = false, ...place }: Place & { force?: boolean }): Promise<void> {
  const { repoPath, path, rootDir } = place;
  const left = force ? [] : await unsavedIn(place);
  if (left.length) throw new DirtyWorktreeError(path, left.join("\n"));
  if (!(await isKnown(place))) return isBelow(rootDir, path) ? deleteFolder(path) : undefined;
  // Git never removes a worktree with others, submodules or new files in it unless it is forced to.
  const inside = await worktreesIn(place);
  const forced = force || [...inside, ...(await submodules(path)), ...(await standIns(path))].length > 0;
  await removeRegistered(repoPath, path, forced);
  // Else git would hold their branches for checked out ever after.
  for (const gone of inside) await removeRegistered(repoPath, gone, true);
}

/** The same of one worktree, without what is none of its work. */
async function unsaved(path: string, others: readonly string[]): Promise<string[]> {
  if (!isTied(path)) return everythingIn(path);
  const work = others.map((other) => `:(exclude,literal)${relative(path, other)}`);
  const status = await shortStatus(path, work, "--ignore-submodules=none");
  if (status.length) return status;
  // With the folder goes the only trace of commits that were made beside every branch.
  const beside = ["--not", "--branches", "--remotes", "--tags"];
  const loose = await git(path, "rev-list", "-n1", "HEAD", ...beside).catch(() => "");
  if (loose) return [" M HEAD (holds commits that are on no branch)"];
  // Their commits lie in the worktree's own copy of the submodule.
  const modules = await submodules(path);
  const only = await Promise.all(
    modules.map((name) => git(join(path, name), "rev-list", "-n1", "HEAD", "--branches", "--not", "--remotes")),
  );
  return modules.filter((_, i) => only[i]).map((name) => ` M ${name} (holds commits that were never pushed)`);
}

/** Where git can't tell what is committed, all of it may be the only copy. */
async function everythingIn(path: string): Promise<string[]> {
  const names = (await readdir(path).catch(() => [])).filter((name) => name !== ".git");
  if (names.length === 0) return [];
  return ["Git can't tell what of this is committed:", ...names.map((name) => `?? ${name}`)];
}

/** The repositories inside a worktree that its commits refer to and that are checked out there. */
async function submodules(path: string): Promise<string[]> {
  if (!isTied(path)) return [];
  return pieces(await raw(path, "ls-files", "-z", "--stage"))
    .filter((entry) => entry.startsWith("160000 "))
    .map((entry) => entry.slice(entry.indexOf("\t") + 1))
    .filter((name) => existsSync(join(path, name, ".git")));
}

export async function removeRegistered(repoPath: string, path: string, force: boolean): Promise<void> {
  const known = await isListed(repoPath, path);
  // Git refuses to touch such a folder, but forgets it once it is gone.
  if (known && existsSync(path) && !isTied(path)) await deleteFolder(path);
  try {
    // Said twice, it also counts for one that is locked, as an agent's program that was stopped leaves those it made.
    await git(repoPath, "worktree", "remove", ...(force ? ["--force", "--force"] : []), path);
  } catch (error) {
    // A program that still writes there keeps git from deleting the folder, but git forgets the worktree all the same.
    if (!known || !existsSync(path) || (await isListed(repoPath, path))) throw error;
    await deleteFolder(path);
  }
}

const deleteFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
