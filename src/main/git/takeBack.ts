import { createHash } from "node:crypto";
import type { Stats } from "node:fs";
import { copyFile, lstat, readFile, readlink, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { asWritten, unspelled } from "../base/folders";
import { git, gitBytes, gitNames, gitOk, gitRun } from "./git";
import { differences, type Incoming, type Merged, marked, untrackedIn } from "./incoming";
import { writeNames } from "./names";
import { MAX_FILE } from "./paths";
import { gitDirOf, headCommit } from "./repository";

// Puts a checkout back as it was before a merge that didn't go through.

/** The person's settings must not have a merge put edits aside, or reset what is inside submodules. */
export const NO_SIDEWAYS = ["-c", "merge.autoStash=false", "-c", "submodule.recurse=false"];

/** The files that git finds to differ; it doesn't write its index for that, which takes room on the disk. */
export const differing = (top: string, ...what: string[]): Promise<string[]> =>
  gitNames(top, ["-c", "diff.autoRefreshIndex=false", "diff", "--name-only", "-z", "--no-renames", ...what, "--"]);

/** What is staged beside the last commit, or beside a tree. As in `differences`, git reads no settings of submodules. */
export const stagedIn = (top: string, ...tree: string[]): Promise<string[]> =>
  differing(top, "--cached", "--ignore-submodules=none", ...tree);

/** Git forgets a merge that was under way. Left behind, the next commit would count as this one. */
export async function forgetMerge(top: string): Promise<void> {
  await git(top, "merge", "--quit");
  await rm(join(await gitDirOf(top), "SQUASH_MSG"), { force: true });
}

/**
 * Takes a merge back that has written the index: nothing stays staged, and its files are as the last commit has them.
 * Gives the stash that keeps what a hook or a person wrote into them, or staged, since.
 */
export async function unstageMerge(top: string, merge: Merged): Promise<string> {
  const staged = await stagedIn(top);
  if (!staged.length) return unwriteMerge(top, merge);
  const others = await besides(top, merge, staged);
  const edits = others ? await stash(top, others) : "";
  // Told of paths, git leaves the branch alone, which somebody may hold.
  await git(top, "reset", "-q", "--", ".");
  const had = new Set(await gitNames(top, ["ls-files", "-z"]));
  const kept = others ? await differences(top, "HEAD", others.there) : [];
  const paths = [...new Set([...staged, ...[...merge.files, ...kept].map(({ path }) => path)])];
  await rewrite(
    top,
    paths.map((path) => ({ path, change: had.has(path) ? "M" : "A" })),
  );
  return edits;
}

/** The same where a hook took all that the merge had staged out of the index again. */
async function unwriteMerge(top: string, merge: Merged): Promise<string> {
  const { edited } = await writtenBy(merge, top);
  const edits = edited.length
    ? await stash(top, { staged: await git(top, "write-tree"), there: await treeOf(top, edited) })
    : "";
  // What the stash keeps counts as written by the merge.
  await rewrite(top, (await writtenBy(merge, top)).byMerge);
  return edits;
}

interface Trees {
  staged: string;
  /** What lies in the folder. */
  there: string;
}

/** What somebody staged or wrote into the merge's files beside its own work; null when it is as the merge left it. */
export async function besides(top: string, { tree, files }: Merged, changed: string[]): Promise<Trees | null> {
  const staged = await git(top, "write-tree").catch(() => null);
  // With conflicts there is none to write, and nobody had the time to do more.
  if (staged === null) return null;
  const modules = new Set(files.flatMap(({ path, repository }) => (repository ? path : [])));
  const paths = new Set([...changed, ...files.map(({ path }) => path)].filter((path) => !modules.has(path)));
  const there = await treeOf(top, [...paths]);
  return staged === tree && there === tree ? null : { staged, there };
}

/** For git's standard input. */
const listed = (paths: string[]): Buffer => writeNames(paths.map((path) => `${path}\0`).join(""));

/** The files that a sparse checkout leaves out of the folder. */
const leftOut = async (top: string): Promise<ReadonlySet<string>> => new Set(await marked(top, /^S /i));

/** The index as a tree, but with these files as they lie in the folder. */
async function treeOf(top: string, among: string[]): Promise<string> {
  const absent = await leftOut(top);
  const paths = among.filter((path) => !absent.has(path));
  const gitDir = await gitDirOf(top);
  const copy = join(gitDir, "quillmoor-index");
  await copyFile(join(gitDir, "index"), copy);
  const env = { GIT_INDEX_FILE: copy };
  const update = async (how: string[], which: string[]) => {
    const input = listed(which);
    if (input.length) await gitRun(top, ["update-index", ...how, "-z", "--stdin"], { env, input });
  };
  try {
    const entries = await entriesAt(top, paths);
    const isThere = (_: string, at: number) => entries[at]?.isFile() || entries[at]?.isSymbolicLink();
    await update(
      ["--force-remove"],
      paths.filter((path, at) => !isThere(path, at)),
    );
    await update(["--add", "--replace"], paths.filter(isThere));
    const folders = paths.filter((_, at) => entries[at]?.isDirectory());
    await update(["--add"], await filesIn(top, folders, env));
    return (await gitRun(top, ["write-tree"], { env })).stdout.trim();
  } finally {
    await rm(copy, { force: true });
  }
}

/** Where a folder took a file's place, whatever lies in it goes when git writes the file again. */
async function filesIn(top: string, folders: string[], env?: Record<string, string>): Promise<string[]> {
  // Such a name is a repository's.
  return (await untrackedIn(top, folders, env)).filter((path) => !path.endsWith("/"));
}

const STASHED = "Edited during a merge that was refused";
/** Who keeps it doesn't matter, and git's own settings may name nobody. */
const ANYBODY = ["-c", "user.name=Quillmoor", "-c", "user.email=quillmoor@localhost"];

/** Keeps both as `git stash` does, which can't where a file took a folder's place. */
export async function stash(top: string, { staged, there }: Trees, about = STASHED): Promise<string> {
  const message = ["-m", about];
  const head = ["-p", "HEAD"];
  const index = await git(top, ...ANYBODY, "commit-tree", staged, ...head, ...message);
  const edits = await git(top, ...ANYBODY, "commit-tree", there, ...head, "-p", index, ...message);
  await git(top, "stash", "store", ...message, edits);
  return edits;
}

/** What such a stash of the checked-out commit keeps: taking the merge back may have come no further than that. */
async function stashed(top: string): Promise<{ stash: string; files: Incoming[] }> {
  const newest = await git(top, "log", "-1", "--format=%H %P %s", "refs/stash", "--").catch(() => "");
  const [stash = "", onto] = newest.split(" ");
  const isIts = newest.endsWith(STASHED) && onto === (await headCommit(top));
  return isIts ? { stash, files: await differences(top, "HEAD", stash) } : { stash: "", files: [] };
}

interface Written {
  /** As the merge wrote them, whole or not. */
  byMerge: Incoming[];
  /** Somebody has been at them since. */
  edited: string[];
  /** The stash that keeps what somebody wrote into the others. */
  stash: string;
}

/** The files that aren't as the last commit has them, among those that the merge writes. */
export async function writtenBy({ files }: Pick<Merged, "files">, top: string): Promise<Written> {
  const [differ, { stash, files: kept }] = await Promise.all([
    differing(top, "--ignore-submodules=all", "HEAD"),
    stashed(top),
  ]);
  const changed = new Set(differ);
  const all = new Map(kept.map((file) => [file.path, file]));
  for (const file of files) {
    all.set(file.path, { ...file, blobs: [...file.blobs, ...(all.get(file.path)?.blobs ?? [])] });
  }
  const written: Written = { byMerge: [], edited: [], stash };
  const entries = await entriesAt(top, [...all.keys()]);
  for (const [at, file] of [...all.values()].entries()) {
    const entry = entries[at] ?? null;
    if (file.change === "A" ? !entry : !changed.has(file.path)) continue;
    const inside = entry?.isDirectory() && !file.repository ? await filesIn(top, [file.path]) : [];
    const others = inside.filter((path) => !all.has(path));
    if (others.length) written.edited.push(...others);
    else if (await isByMerge(top, file, entry)) written.byMerge.push(file);
    else written.edited.push(file.path);
  }
  return written;
}

/** What lies at the path itself; what a link on the way there leads to is something else. */
async function entryAt(top: string, path: string): Promise<Stats | null> {
  const look = (at: string) => lstat(writeNames(join(top, at))).catch(() => null);
  for (let at = dirname(path); at !== "."; at = dirname(at)) if (!(await look(at))?.isDirectory()) return null;
  return look(path);
}

/** The same of many. Where the disk ignores case, a file that only got another spelling would else lie at both names. */
async function entriesAt(top: string, paths: readonly string[]): Promise<(Stats | null)[]> {
  const seen = new Set<string>();
  const twice = new Set(paths.map(unspelled).filter((path) => seen.size === seen.add(path).size));
  const isThere = async (path: string) =>
    !twice.has(unspelled(path)) || (await asWritten(join(top, path))).endsWith(`/${path}`);
  return Promise.all(paths.map(async (path) => ((await isThere(path)) ? entryAt(top, path) : null)));
}

/** Git deletes a file before it writes the new one, and may have come only so far with that, there or on its way back. */
async function isByMerge(top: string, { path, blobs }: Incoming, entry: Stats | null): Promise<boolean> {
  // What can't be compared was nobody's a moment ago.
  if (!entry || entry.isDirectory() || entry.size > MAX_FILE) return true;
  const full = writeNames(join(top, path));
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
export async function rewrite(top: string, files: Pick<Incoming, "path" | "change">[]): Promise<void> {
  const had = files.filter(({ change }) => change !== "A");
  // First, since the disk may be full.
  for (const { path, change } of files) if (change === "A") await removeFile(top, path);
  if (!had.length) return;
  const absent = await leftOut(top);
  const input = listed(had.flatMap(({ path }) => (absent.has(path) ? [] : path)));
  await gitRun(top, ["checkout-index", "--force", "-z", "--stdin"], { input });
  await gitOk(top, "update-index", "-q", "--refresh");
}

/** With the folders that only it needed, as git does. */
async function removeFile(top: string, path: string): Promise<void> {
  const entry = await entryAt(top, path);
  const full = writeNames(join(top, path));
  // A submodule's folder is empty as git makes it.
  if (entry) await (entry.isDirectory() ? rmdir(full) : rm(full)).catch(() => {});
  for (let at = dirname(path); at !== "."; at = dirname(at)) {
    const folder = await entryAt(top, at);
    const isGone =
      folder?.isDirectory() &&
      (await rmdir(writeNames(join(top, at))).then(
        () => true,
        () => false,
      ));
    if (folder && !isGone) return;
  }
}
