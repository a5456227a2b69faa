import { existsSync } from "node:fs";
import { readdir, realpath, rm } from "node:fs/promises";
import { join } from "node:path";
import { isFile, isFolder } from "../base/files";
import { isBelow } from "../base/folders";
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

async function isListed(repoPath: string, path: string): Promise<boolean> {
  const real = (place: string) => realpath(place).catch(() => place);
  const [wanted, ...known] = await Promise.all([path, ...(await listed(repoPath))].map(real));
  return known.includes(wanted as string);
}

/** An agent may have deleted the file that ties its folder to the repository, or put one of its own in its place. */
const isTied = (path: string): boolean => isFile(join(path, ".git"));

/** Whether the folder is a worktree of the repository that git can work in. */
export const isWorktree = async (repoPath: string, path: string): Promise<boolean> =>
  isTied(path) && (await isListed(repoPath, path));

export interface Removed {
  repoPath: string;
  path: string;
  /** Where the app keeps its worktrees: nothing else is deleted without git. */
  rootDir: string;
  force?: boolean;
}

/** Removes one agent's worktree; without `force` one with work that would be lost is left alone. */
export async function removeWorktree({ repoPath, path, rootDir, force = false }: Removed): Promise<void> {
  // The project may be away or cloned anew, or git was stopped while it forgot the worktree.
  const known = isFolder(repoPath) && (await isListed(repoPath, path).catch(() => false));
  if (!known) {
    if (!isBelow(rootDir, path)) return;
    const left = force ? [] : await everythingIn(path);
    if (left.length) throw new DirtyWorktreeError(path, left.join("\n"));
    return deleteFolder(path);
  }
  const hasFolder = existsSync(path);
  const modules = hasFolder && !force ? await submodules(path) : [];
  if (hasFolder && !force) {
    const status = await unsaved(path, modules);
    if (status.length) throw new DirtyWorktreeError(path, status.join("\n"));
  }
  // Git never removes a worktree with submodules unless it is forced to.
  await removeRegistered(repoPath, path, force || modules.length > 0);
}

/** What would go with the folder, in lines of git's short status. */
async function unsaved(path: string, modules: string[]): Promise<string[]> {
  if (!isTied(path)) return everythingIn(path);
  const status = await shortStatus(path, [], "--ignore-submodules=none");
  if (status.length) return status;
  // With the folder goes the only trace of commits that were made beside every branch.
  const beside = ["--not", "--branches", "--remotes", "--tags"];
  const loose = await git(path, "rev-list", "-n1", "HEAD", ...beside).catch(() => "");
  if (loose) return [" M HEAD (holds commits that are on no branch)"];
  // Their commits lie in the worktree's own copy of the submodule.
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
  if (known && existsSync(path) && !isTied(path)) {
    // Git refuses to touch such a folder, but forgets it once it is gone.
    await deleteFolder(path);
    await git(repoPath, "worktree", "prune");
    return;
  }
  try {
    await git(repoPath, "worktree", "remove", ...(force ? ["--force"] : []), path);
  } catch (error) {
    // A program that still writes there keeps git from deleting the folder, but git forgets the worktree all the same.
    if (!known || !existsSync(path) || (await isListed(repoPath, path))) throw error;
    await deleteFolder(path);
  }
}

const deleteFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
