import { readdir } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { statOf } from "../base/files";
import { isInside, realFolder } from "../base/folders";
import { gitRun, pieces } from "./git";
import { gitFolders, mayHoldOthers } from "./gitFiles";
import { NOT_WORK } from "./lists";
import { listed, worktreesBelow } from "./removeWorktree";

/**
 * Empty files that nobody may write to: while an agent's program runs a command in its sandbox, they stand for settings
 * that the command may not make, and they stay where the program is killed.
 */
async function standIns(folder: string): Promise<string[]> {
  const places = [folder, join(folder, ".claude")].map(async (at) =>
    (await readdir(at).catch(() => [])).map((name) => join(at, name)),
  );
  return (await Promise.all(places)).flat().filter((path) => {
    const entry = relative(folder, path).startsWith(".") ? statOf(path) : undefined;
    return entry?.isFile() && entry.size === 0 && (entry.mode & 0o222) === 0;
  });
}

/**
 * Leaves out the repository's own worktrees that lie inside this one, as agent programs make them for their subagents:
 * what they hold is on a branch of its own, and git would commit them as repositories. So it does with what their programs
 * put there for a moment.
 */
export async function notOwn(cwd: string): Promise<string[]> {
  const folders = await gitFolders(cwd);
  const folder = realFolder(cwd);
  const all = folders && !(await mayHoldOthers(folders)) ? [] : await listed(cwd);
  const around = all.map(realFolder).filter((path) => isInside(path, folder));
  const top = folders?.top ?? around.sort((a, b) => b.length - a.length)[0];
  const inner = top ? [...worktreesBelow(top, all), ...(await standIns(folder))] : [];
  if (!top || inner.length === 0) return [];
  const paths = inner.map((path) => relative(top, path).replaceAll(sep, "/"));
  // What git ignores it doesn't list, and it adds nothing where such a name is given.
  const ignored = await gitRun(top, ["check-ignore", "-z", "--stdin"], { input: paths.join("\0"), okCodes: [0, 1] });
  const hidden = new Set(pieces(ignored.stdout));
  return paths.filter((path) => !hidden.has(path)).map((path) => `:(top,exclude,literal)${path}`);
}

/** Leaves out all that lies in an agent's folder, or in the person's, and is no work there. */
export const notWork = async (cwd: string): Promise<string[]> => [...NOT_WORK, ...(await notOwn(cwd))];
