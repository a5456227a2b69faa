import { createHash } from "node:crypto";
import { lstat, readFile, readlink, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { git, gitBytes, gitOk, gitRun, pieces, raw } from "./git";
import type { Incoming, Merged } from "./incoming";
import { MAX_FILE } from "./paths";

// Puts a checkout back as it was before a merge that didn't go through.

/** The person's settings must not have a merge put edits aside, or reset what is inside submodules. */
export const NO_SIDEWAYS = ["-c", "merge.autoStash=false", "-c", "submodule.recurse=false"];

/** The files that git finds to differ; it doesn't write its index for that, which takes room on the disk. */
export const differing = (top: string, ...what: string[]): Promise<string[]> =>
  raw(top, "-c", "diff.autoRefreshIndex=false", "diff", "--name-only", "-z", "--no-renames", ...what, "--").then(
    pieces,
  );

export const stagedIn = (top: string): Promise<string[]> => differing(top, "--cached");

/**
 * Takes a merge that began back. Git may do so and fail all the same, when somebody holds the branch: what is staged
 * tells. Gives the stash that keeps what a hook or a person wrote into merged files, or staged, since.
 */
export async function unstageMerge(top: string, merge: Merged): Promise<string> {
  if (!(await stagedIn(top)).length) return "";
  // With conflicts there is none to write, and nobody had the time to stage more.
  const index = await git(top, "write-tree").catch(() => merge.tree);
  if (!merge.tree || index === merge.tree) await gitOk(top, ...NO_SIDEWAYS, "reset", "--merge");
  const left = await stagedIn(top);
  if (!left.length) return "";
  const edits = await git(top, "stash", "create");
  if (edits) await git(top, "stash", "store", "-m", "Edited during a merge that was refused", edits);
  // Git only takes back what the index knows.
  const add = ["--literal-pathspecs", "add", "-u", "--pathspec-from-file=-", "--pathspec-file-nul"];
  await gitRun(top, add, { input: left.join("\0") });
  await git(top, ...NO_SIDEWAYS, "reset", "--merge");
  return edits;
}

export interface Written {
  /** As the merge wrote them, whole or not. */
  byMerge: Incoming[];
  /** Somebody has been at them since. */
  edited: string[];
}

/** The files that aren't as the last commit has them, among those that the merge writes. */
export async function writtenBy({ files }: Merged, top: string): Promise<Written> {
  const changed = new Set(await differing(top, "--ignore-submodules=all", "HEAD"));
  const written: Written = { byMerge: [], edited: [] };
  for (const file of files) {
    const isThere = (await lstat(join(top, file.path)).catch(() => null)) !== null;
    if (file.change === "A" ? !isThere : !changed.has(file.path)) continue;
    if (await isByMerge(top, file)) written.byMerge.push(file);
    else written.edited.push(file.path);
  }
  return written;
}

/** Git deletes a file before it writes the new one, and may have come only so far with that, there or on its way back. */
async function isByMerge(top: string, { path, blobs }: Incoming): Promise<boolean> {
  const full = join(top, path);
  const entry = await lstat(full).catch(() => null);
  // What can't be compared was nobody's a moment ago.
  if (!entry || entry.isDirectory() || !blobs || entry.size > MAX_FILE) return true;
  const there = entry.isSymbolicLink() ? Buffer.from(await readlink(full)) : await readFile(full);
  const hash = createHash(blobs[0]!.length === 40 ? "sha1" : "sha256").update(`blob ${there.length}\0`);
  if (blobs.includes(hash.update(there).digest("hex"))) return true;
  for (const blob of blobs) {
    const { stdout } = await gitBytes(top, ["cat-file", "--filters", `--path=${path}`, blob]);
    if (stdout.subarray(0, there.length).equals(there)) return true;
  }
  return false;
}

/** Deletes what a merge added and writes what it changed as the last commit has it; the index isn't touched. */
export async function rewrite(top: string, files: Incoming[]): Promise<void> {
  const had = files.filter(({ change }) => change !== "A");
  // First, since the disk may be full.
  for (const { path, change } of files) if (change === "A") await removeFile(top, path);
  if (!had.length) return;
  const input = had.map(({ path }) => `${path}\0`).join("");
  await gitRun(top, ["checkout-index", "--force", "-z", "--stdin"], { input });
  await gitOk(top, "update-index", "-q", "--refresh");
}

/** With the folders that only it needed, as git does. */
async function removeFile(top: string, path: string): Promise<void> {
  await rm(join(top, path), { force: true }).catch(() => {});
  for (let at = dirname(path); at !== "."; at = dirname(at)) {
    if (
      !(await rmdir(join(top, at)).then(
        () => true,
        () => false,
      ))
    )
      return;
  }
}
