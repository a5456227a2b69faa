import { existsSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { unmerged } from "./conflicts";
import { GitError, git, gitBytes, gitNames, gitRun, lines } from "./git";
import { pathspecs, writeNames } from "./names";
import { inTheWay } from "./paths";

// What a merge would do to the files of a checkout, told beforehand.

/** A file that a merge writes or deletes. */
export interface Incoming {
  path: string;
  /** Git's letter: added, deleted, modified, or of another type. */
  change: "A" | "D" | "M" | "T";
  /** What it holds before and after, as far as there is a file. */
  blobs: string[];
  /** A submodule: its commit changes, and nothing in its folder. */
  repository?: true;
}

export interface Merged {
  tree: string;
  files: Incoming[];
}

/** Merges without touching a folder or an index. In conflict the tree has git's markers. */
export async function tryMerge(
  repo: string,
  branch: string,
  base: string,
): Promise<{ tree: string; conflicts: string[] }> {
  const merge = ["merge-tree", "--write-tree", "-z", "--name-only", "--no-messages", base, branch];
  const output = await gitNames(repo, merge, { okCodes: [0, 1] }).catch((error) => {
    // An older git doesn't know the option.
    if (error instanceof GitError && error.code === 129) return null;
    throw error;
  });
  if (!output) return mergeAside(repo, branch, base);
  const [tree = "", ...found] = output;
  // Where a file meets a folder, git would put it beside that, under a name with its side's behind it.
  const sides = [base, branch].map((name) => `~${name.replaceAll("/", "_")}`);
  const named = (path: string) => {
    const side = sides.find((end) => path.endsWith(end)) ?? "";
    return path.slice(0, path.length - side.length);
  };
  return { tree, conflicts: [...new Set(found.map(named))] };
}

/** The same in a folder and an index of its own, which gets only the files that the merge writes. */
async function mergeAside(repo: string, branch: string, base: string): Promise<{ tree: string; conflicts: string[] }> {
  const forks = lines(await git(repo, "merge-base", "--all", base, branch));
  const [gitDir, place] = [await git(repo, "rev-parse", "--absolute-git-dir"), await mkdtemp(join(tmpdir(), "merge-"))];
  // No git takes a file of that name for work.
  const env = { GIT_DIR: gitDir, GIT_WORK_TREE: place, GIT_INDEX_FILE: join(place, ".git") };
  // A sparse checkout leaves files out of the person's folder, not of this one.
  const all = ["-c", "core.sparseCheckout=false"];
  const aside = (args: string[], okCodes = [0]) => gitNames(place, [...all, ...args], { env, okCodes });
  try {
    await aside(["read-tree", base]);
    await aside(["merge-recursive", ...forks, "--", base, branch], [0, 1]);
    const conflicts = await unmerged(place, { env });
    if (conflicts.length) await aside(["add", "-A", "--", ...pathspecs(conflicts)]);
    const [tree = ""] = await aside(["write-tree"]);
    return { tree: tree.trim(), conflicts };
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** What lies between two commits or trees, file by file. */
export async function differences(top: string, from: string, to: string): Promise<Incoming[]> {
  // Told how to take submodules, git reads no settings of theirs: it may be unable to.
  const diff = ["diff-tree", "-r", "-z", "--no-renames", "--no-abbrev", "--ignore-submodules=none"];
  const parts = await gitNames(top, [...diff, from, to]);
  return parts.flatMap((path, i) => {
    if (i % 2 === 0) return [];
    const [old, now, before, after, change] = parts[i - 1]!.split(" ") as [string, string, string, string, string];
    const blobs = [before, after].filter((blob) => /[^0]/.test(blob));
    const repository = [old, now].some((mode) => mode.endsWith("160000"));
    return { path, blobs, change: change as Incoming["change"], ...(repository && { repository }) };
  });
}

/** What merging the branch into the checked-out commit would do. */
export async function incoming(top: string, branch: string): Promise<Merged & { conflicts: string[] }> {
  // Under this name, what is in conflict reads as the merge itself would write it.
  const { tree, conflicts } = await tryMerge(top, branch, "HEAD");
  return { tree, conflicts, files: await differences(top, "HEAD", tree) };
}

/** What git would replace without a word: the person's ignored files, edits that it was told to overlook, submodules. */
export async function wouldOverwrite(
  top: string,
  files: Incoming[],
): Promise<{ files: string[]; repositories: string[] }> {
  const places = new Set<string>();
  const repositories = new Set<string>();
  for (const { path, change } of files) {
    const place = change === "A" || change === "T" ? await inTheWay(top, path) : undefined;
    if (place && existsSync(writeNames(join(top, place, ".git")))) repositories.add(place);
    else if (place) places.add(place);
  }
  // What lies there and isn't tracked is ignored, or the checkout would count as changed.
  const ignored = await untrackedIn(top, places);
  const overlookedOnes = await overlooked(top, new Set(files.map(({ path }) => path)));
  return { files: [...ignored, ...overlookedOnes], repositories: [...repositories] };
}

/** What isn't tracked under these names, ignored or not. */
export async function untrackedIn(
  top: string,
  places: Iterable<string>,
  env?: Record<string, string>,
): Promise<string[]> {
  const among = pathspecs(places);
  return among.length ? gitNames(top, ["ls-files", "-z", "--others", "--", ...among], { env }) : [];
}

/**
 * Those of the files that git was told to take for unchanged. Edited or only touched, git would refuse to merge them,
 * and then reset the checkout with all the edits that it overlooks.
 */
async function overlooked(top: string, among: ReadonlySet<string>): Promise<string[]> {
  return (await marked(top, /^[a-zS] /)).filter((path) => among.has(path) && existsSync(writeNames(join(top, path))));
}

/** The tracked files with such a letter before them: a small one says that git overlooks edits, an S that none is there. */
export const marked = async (top: string, letters: RegExp): Promise<string[]> =>
  (await gitNames(top, ["ls-files", "-v", "-z"])).flatMap((entry) => (letters.test(entry) ? entry.slice(2) : []));

/**
 * Tries whether git can write such files as the merge replaces, where a filter makes them (git-lfs, say): git deletes
 * the old one first, and without the filter nobody could bring it back.
 */
export async function tryFilters(top: string, files: Incoming[]): Promise<void> {
  const replaced = files.filter(({ change }) => change !== "A").map(({ path }) => `${path}\0`);
  if (!replaced.length) return;
  const asked = await gitRun(top, ["check-attr", "-z", "--stdin", "filter"], { input: writeNames(replaced.join("")) });
  const told = asked.stdout.split("\0");
  const examples = new Map<string, string>();
  for (let i = 0; i + 2 < told.length; i += 3) examples.set(told[i + 2]!, told[i]!);
  for (const none of ["unspecified", "unset", "set"]) examples.delete(none);
  for (const path of examples.values()) {
    await gitBytes(top, ["cat-file", "--filters", `HEAD:${path}`]).catch((error) => {
      // It writes well, and much.
      if (!(error instanceof GitError && error.reason === "overflow")) throw error;
    });
  }
}
