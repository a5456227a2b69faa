import { existsSync } from "node:fs";
import { join } from "node:path";
import { GitError, git, gitBytes, gitRun, pieces, raw } from "./git";
import { inTheWay } from "./paths";

// What a merge would do to the files of a checkout, told beforehand.

/** A file that a merge writes or deletes. */
export interface Incoming {
  path: string;
  /** Git's letter: added, deleted, modified, or of another type. */
  change: "A" | "D" | "M" | "T";
  /** What it holds before and after, as far as there is a file; an older git can't tell where both sides changed it. */
  blobs?: string[];
}

export interface Merged {
  /** Unknown to an older git. */
  tree?: string;
  files: Incoming[];
}

/** Merges without touching a folder or an index. An older git can't, and finds neither tree nor conflicts. */
export async function tryMerge(
  repo: string,
  branch: string,
  base: string,
): Promise<{ tree?: string; conflicts: string[] }> {
  const merge = ["merge-tree", "--write-tree", "-z", "--name-only", "--no-messages", base, branch];
  const output = await gitRun(repo, merge, { okCodes: [0, 1] }).catch(() => null);
  const [tree, ...conflicts] = pieces(output?.stdout ?? "");
  return { tree, conflicts };
}

/** What lies between two commits or trees, file by file. */
export async function differences(top: string, from: string, to: string): Promise<Incoming[]> {
  const diff = ["diff-tree", "-r", "-z", "--no-renames", "--no-abbrev"];
  const parts = pieces(await raw(top, ...diff, from, to));
  return parts.flatMap((path, i) => {
    if (i % 2 === 0) return [];
    const [, , before, after, change] = parts[i - 1]!.split(" ") as [string, string, string, string, string];
    const blobs = [before, after].filter((blob) => /[^0]/.test(blob));
    return { path, blobs, change: change as Incoming["change"] };
  });
}

/** What merging the branch into the checked-out commit would do. */
export async function incoming(top: string, branch: string): Promise<Merged> {
  // Under this name, what is in conflict reads as the merge itself would write it.
  const { tree } = await tryMerge(top, branch, "HEAD");
  if (tree) return { tree, files: await differences(top, "HEAD", tree) };
  const fork = await git(top, "merge-base", "HEAD", branch);
  const ours = new Set((await differences(top, fork, "HEAD")).map(({ path }) => path));
  const theirs = new Set((await differences(top, fork, branch)).map(({ path }) => path));
  const files = (await differences(top, "HEAD", branch)).filter(({ path }) => theirs.has(path));
  return { files: files.map((file) => (ours.has(file.path) ? { ...file, blobs: undefined } : file)) };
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
    if (place && existsSync(join(top, place, ".git"))) repositories.add(place);
    else if (place) places.add(place);
  }
  // What lies there and isn't tracked is ignored, or the checkout would count as changed.
  const others = ["--literal-pathspecs", "ls-files", "-z", "--others", "--"];
  const ignored = places.size ? pieces(await raw(top, ...others, ...places)) : [];
  const overlookedOnes = await overlooked(top, new Set(files.map(({ path }) => path)));
  return { files: [...ignored, ...overlookedOnes], repositories: [...repositories] };
}

/**
 * Those of the files that git was told to take for unchanged. Edited or only touched, git would refuse to merge them,
 * and then reset the checkout with all the edits that it overlooks.
 */
async function overlooked(top: string, among: ReadonlySet<string>): Promise<string[]> {
  const flagged = pieces(await raw(top, "ls-files", "-v", "-z")).filter((entry) => /^[a-zS] /.test(entry));
  return flagged.map((entry) => entry.slice(2)).filter((path) => among.has(path) && existsSync(join(top, path)));
}

/**
 * Tries whether git can write such files as the merge replaces, where a filter makes them (git-lfs, say): git deletes
 * the old one first, and without the filter nobody could bring it back.
 */
export async function tryFilters(top: string, files: Incoming[]): Promise<void> {
  const replaced = files.filter(({ change }) => change !== "A").map(({ path }) => `${path}\0`);
  if (!replaced.length) return;
  const asked = await gitRun(top, ["check-attr", "-z", "--stdin", "filter"], { input: replaced.join("") });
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
