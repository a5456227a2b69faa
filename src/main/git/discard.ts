import { existsSync } from "node:fs";
import { lstat, rm } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { Refusal } from "../../shared/refusal";
import { conflicts, refuseLeavingOut } from "./conflicts";
import { gitRun, pieces, raw } from "./git";
import { writeNames } from "./names";
import { containedEntry, inside, inTheWay, outside } from "./paths";
import { entryIn } from "./sides";
import { withPaths } from "./stage";

/** Takes a file back to the last commit, or deletes it when the last commit doesn't have it. */
export async function discardFile(cwd: string, path: string): Promise<void> {
  const name = relative(cwd, inside(cwd, path)).split(sep).join("/");
  // What git keeps about the repository is no file of it.
  if (name.split("/").includes(".git")) throw outside(path);
  const full = await containedEntry(cwd, name);
  const there = await inTheWay(cwd, name);
  // Git would delete a folder, or a file in place of a folder, with new files that nobody asked to discard.
  if (there && (there !== name || (await lstat(writeNames(full))).isDirectory())) {
    if (existsSync(writeNames(join(full, ".git")))) {
      throw new Refusal(`${path} is a repository of its own: its changes can only be discarded inside it.`);
    }
    throw new Refusal(`${there} is in the way of the file ${path}: move it away or discard it first.`);
  }
  // Of a file in conflict that keeps this side, which settles it.
  if (!(await conflicts(cwd, [name])).length) await refuseLeavingOut(cwd, [name]);
  // A failed checkout is a failure: only a file that git never had is deleted, and of a link only the link.
  if (!(await isCommitted(cwd, name))) return rm(writeNames(full), { force: true });
  await withPaths(cwd, ["checkout", "HEAD"], [name]).catch(async (error) => {
    // A post-checkout hook that fails gives git its own exit code, but the file is back.
    const left = pieces(await raw(cwd, "diff", "--name-only", "-z", "--no-renames", "--relative", "HEAD"));
    if (left.includes(name)) throw error;
  });
}

/** Whether the last commit has a file of this very name; a folder there is not the file that is asked about. */
async function isCommitted(cwd: string, name: string): Promise<boolean> {
  const head = await gitRun(cwd, ["rev-parse", "--verify", "--quiet", "HEAD"], { okCodes: [0, 1] });
  if (head.code === 1) return false;
  const { type = "tree" } = await entryIn(cwd, "HEAD", name);
  return type !== "tree";
}
