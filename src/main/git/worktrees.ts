import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Leftover } from "../../shared/agents";
import { Refusal } from "../../shared/refusal";
import { writeWhole } from "../base/files";
import { GitError, git, gitRun } from "./git";
import { PVD_DIR } from "./lists";
import { isListed, isWorktree, removeRegistered, unsavedIn } from "./removeWorktree";
import { branchHead, currentBase, hasCommits, isGitRepo, isWorkTree, revision } from "./repository";
import { plainWords } from "./sentences";
import { unmerged } from "./unmerged";

// Every agent that works on a git project gets a folder and a branch of its own.

export interface Worktree {
  path: string;
  branch: string;
  base: string;
  /** An earlier agent's, with its work. */
  reused?: true;
}

/** Names one agent's place: the project folder, the agent, and the folder that holds all worktrees. */
export interface AgentPlace {
  repoPath: string;
  name: string;
  rootDir: string;
}

/** The project's key: its folder's name and the start of a hash of the path as given. */
export function slug(repoPath: string): string {
  return `${basename(repoPath)}-${createHash("sha1").update(repoPath).digest("hex").slice(0, 8)}`;
}

function placeOf({ repoPath, name, rootDir }: AgentPlace): { path: string; branch: string } {
  // Whole folders are deleted by this path: an empty name would mean every agent of the project.
  if (!/^[a-z0-9-]+$/.test(name)) throw new Refusal("Give the agent a name (letters, digits and dashes).");
  return { path: join(rootDir, slug(repoPath), name), branch: `qm/${name}` };
}

/** Beside a worktree that is being made: names its project, until an agent has it. No agent's name has a dot. */
const NOTE = ".new";

/** The app may end before anybody has it. Where nothing can be written, git will say so. */
function noteNew(path: string, repoPath: string): void {
  try {
    writeWhole(path + NOTE, repoPath);
  } catch (error) {
    console.error("hire:", error);
  }
}

/** Somebody works there now. The next start deletes a note that can't be deleted. */
export const keepPlace = (at: AgentPlace): Promise<void> =>
  rm(placeOf(at).path + NOTE, { force: true }).catch(() => {});

/** The places that nobody got before the app ended. */
export async function halfMade(rootDir: string): Promise<AgentPlace[]> {
  const folders = (await readdir(rootDir).catch(() => [])).map((name) => join(rootDir, name));
  const notes = folders.map(async (folder) => {
    const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(NOTE));
    return names.map((name) => ({
      repoPath: readFileSync(join(folder, name), "utf8"),
      name: name.slice(0, -NOTE.length),
      rootDir,
    }));
  });
  return (await Promise.all(notes)).flat();
}

/**
 * Whether a hire here gets a branch and worktree of its own. Where git refuses to work nobody is hired into the folder
 * itself, unless the person asks for that.
 */
export async function makesBranch({ repoPath, inPlace }: { repoPath: string; inPlace?: boolean }): Promise<boolean> {
  return !inPlace && (await isWorkTree(repoPath).catch(inPlainWords)) && (await hasCommits(repoPath));
}

/** A new branch and worktree, started at `from`, else at `base`, else at HEAD. */
export async function createWorktree(options: AgentPlace & { base?: string; from?: string }): Promise<Worktree> {
  const { repoPath } = options;
  if (!(await hasCommits(repoPath))) {
    throw new Refusal("This repository has no commits yet, so there is nothing to start a branch from.");
  }
  const { path, branch } = placeOf(options);
  const start = options.from || options.base;
  const [base, from, wasBranch] = await Promise.all([
    options.base || currentBase(repoPath),
    start && revision(repoPath, start),
    branchHead(repoPath, branch),
  ]);
  // Tracking a remote branch would aim the agent's plain `git push` at it.
  const add = ["worktree", "add", "--no-track", "-b", branch, path];
  const wasFolder = existsSync(path);
  if (!wasFolder && !wasBranch) noteNew(path, repoPath);
  // Git makes the branch first and leaves it behind. It deletes none that another worktree stands on.
  const undo = async () => wasBranch || git(repoPath, "branch", "-D", branch).catch(() => {});
  await gitRun(repoPath, [...add, ...(from ? [from] : [])], { undo }).catch(async (error) => {
    // A post-checkout hook that fails gives git its own exit code, but the worktree stands.
    const fromHook = error instanceof GitError && error.code !== null && error.code < 128;
    if (!wasFolder && fromHook && (await isWorktree(repoPath, path))) return;
    await undo();
    await keepPlace(options);
    throw error;
  });
  return { path, branch, base };
}

/** The worktree of a new agent; null when it works in the project folder itself. */
export async function worktreeFor(
  options: AgentPlace & { inPlace?: boolean; base?: string; from?: string },
): Promise<Worktree | null> {
  if (!(await makesBranch(options))) return null;
  return createWorktree(options).catch(inPlainWords);
}

function inPlainWords(error: unknown): never {
  throw error instanceof GitError ? new Refusal(plainWords(error)) : error;
}

/** Whether an earlier agent of this name left its branch or its folder. */
export async function nameTaken(options: AgentPlace): Promise<boolean> {
  if (!(await isGitRepo(options.repoPath))) return false;
  const { path, branch } = placeOf(options);
  return existsSync(path) || (await branchHead(options.repoPath, branch)) !== null;
}

export async function leftoverOf(options: AgentPlace): Promise<Leftover | null> {
  if (!(await nameTaken(options))) return null;
  const { repoPath } = options;
  const { path, branch } = placeOf(options);
  const hasFolder = existsSync(path);
  const hasBranch = (await branchHead(repoPath, branch)) !== null;
  const registered = hasFolder && (await isWorktree(repoPath, path));
  const ahead = await unmerged(repoPath, branch, null).catch(() => ({ subjects: [] }));
  const entries = registered ? unsavedIn({ ...options, path }) : hasFolder ? readdir(path) : [];
  const dirty = (await entries).length;
  return { branch, path, hasBranch, hasFolder, registered, unmerged: ahead.subjects.length, dirty };
}

/** Whether the branch holds commits that are on no other one. */
async function holdsWork(repoPath: string, branch: string): Promise<boolean> {
  const others = [`--exclude=${branch}`, "--branches", "--remotes", "--tags"];
  return (await git(repoPath, "rev-list", "-n1", `refs/heads/${branch}`, "--not", ...others)) !== "";
}

/**
 * Deletes whatever is left under the name, whatever work is in it. With `spares` a branch stays that somebody has worked on:
 * another home's agent may have got the name.
 */
export async function removeLeftover(options: AgentPlace, spares = false): Promise<void> {
  const left = await leftoverOf(options);
  if (!left) return keepPlace(options);
  const { repoPath } = options;
  if (await isListed(repoPath, left.path)) await removeRegistered(repoPath, left.path, true);
  await rm(left.path, { recursive: true, force: true });
  await git(repoPath, "worktree", "prune");
  if (left.hasBranch && !(spares && (await holdsWork(repoPath, left.branch))))
    await git(repoPath, "branch", "-D", left.branch);
  await keepPlace(options);
}

/** A worktree on the branch that an earlier agent left, so that a new one carries on from its work. */
export async function attachLeftover(options: AgentPlace): Promise<Worktree> {
  const { repoPath } = options;
  const left = await leftoverOf(options);
  const { path, branch } = placeOf(options);
  if (!left?.hasBranch) throw new Refusal(`There is no branch ${branch} to carry on from.`);
  if (left.hasFolder && !left.registered) {
    throw new Refusal(`The folder for ${branch} is not one git knows, so it cannot be used. Remove it first.`);
  }
  const base = await currentBase(repoPath);
  await keepPlace(options);
  if (!left.hasFolder) {
    await git(repoPath, "worktree", "prune");
    await git(repoPath, "worktree", "add", path, branch).catch(inPlainWords);
  }
  return { path, branch, base, reused: true };
}

/**
 * Makes an agent's folder anew that somebody deleted. Until git forgets it, git knows where it stood, which may be on no
 * branch, and what was staged there.
 */
export async function restoreWorktree(repoPath: string, path: string, branch: string): Promise<void> {
  if (!(await isGitRepo(repoPath)) || !(await branchHead(repoPath, branch))) return;
  if (!(await isListed(repoPath, path))) {
    await git(repoPath, "worktree", "add", path, branch).catch(inPlainWords);
    return;
  }
  await mkdir(path, { recursive: true });
  try {
    await git(repoPath, "worktree", "repair");
    await git(path, "checkout-index", "--all");
  } catch (error) {
    // What is missing there would count as deleted by the agent.
    await rm(path, { recursive: true });
    inPlainWords(error);
  }
  // For the person's hook behind it.
  await git(path, "checkout").catch(() => {});
}

/** The one line that an agent is given about the product specification, or nothing. */
export function pvdHint(cwd: string): string {
  if (!existsSync(join(cwd, PVD_DIR))) return "";
  return (
    `${PVD_DIR}/spec.md holds this project's product specification. Do not read it up front: open it only when the user asks ` +
    "about the product (what it does, who it is for, how it should behave) and use it to answer."
  );
}
