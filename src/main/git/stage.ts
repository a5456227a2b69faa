import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { conflicts, refuseLeavingOut, refuseTorn } from "./conflicts";
import { GitError, gitRun } from "./git";
import { writeNames } from "./names";
import { inside } from "./paths";
import { emptyTree } from "./repository";

/** Stages these files, new and deleted ones included. */
export async function stage(cwd: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return;
  for (const path of paths) inside(cwd, path);
  // Staged, a conflict counts as settled and would be committed with its markers.
  refuseTorn(await conflicts(cwd, paths));
  await add(cwd, "-A", paths);
}

/** Takes these files out of what will be committed; their edits stay. */
export async function unstage(cwd: string, paths: string[]): Promise<void> {
  if (paths.length === 0) return;
  for (const path of paths) inside(cwd, path);
  await refuseLeavingOut(cwd, paths);
  await withPaths(cwd, ["reset", "-q"], paths);
}

/** Has git know of these new files, without what they hold. Agents go on working: one that is gone by then holds up none. */
export const nameToGit = (cwd: string, paths: string[]): Promise<void> =>
  add(cwd, "-N", paths).catch(async (error) => {
    const isThere = (path: string) => lstat(writeNames(join(cwd, path))).then(Boolean, () => false);
    const there = await Promise.all(paths.map(isThere));
    if (!there.includes(false)) throw error;
    return nameToGit(
      cwd,
      paths.filter((_, at) => there[at]),
    );
  });

/** The same for files that are gone, which it has staged. */
export async function nameGoneToGit(cwd: string, paths: string[]): Promise<void> {
  if (paths.length > 0) await withPaths(cwd, ["reset", "-q", "-N", await emptyTree(cwd)], paths);
}

/** Also what lies where a sparse checkout has no folder, which git would refuse. */
const add = (cwd: string, how: string, paths: string[]): Promise<void> =>
  withPaths(cwd, ["add", "--sparse", how], paths).catch((error) => {
    // An older git doesn't know the option, and refuses nothing.
    if (!(error instanceof GitError && error.code === 129)) throw error;
    return withPaths(cwd, ["add", how], paths);
  });

/** One command for all paths, handed over as plain text: a name is never an option or a pattern. */
export async function withPaths(cwd: string, command: string[], paths: string[]): Promise<void> {
  if (paths.length === 0) return;
  const options = { input: writeNames(paths.join("\0")), env: { GIT_LITERAL_PATHSPECS: "1" } };
  await gitRun(cwd, [...command, "--pathspec-from-file=-", "--pathspec-file-nul"], options);
}
