import { relative, sep } from "node:path";
import { isInside, realFolder } from "../base/folders";
import { gitRun, pieces } from "./git";
import { gitFolders, mayHoldOthers } from "./gitFiles";
import { NOT_WORK } from "./lists";
import { listed, standIns, worktreesBelow } from "./removeWorktree";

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
