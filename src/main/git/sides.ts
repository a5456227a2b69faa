import { lstat, readlink } from "node:fs/promises";
import type { SentPair, SentText } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { startOf } from "./changes";
import { GitError, git, gitBytes, pieces, raw } from "./git";
import { isOdd, writeNames } from "./names";
import { containedEntry, inside, isText, MAX_FILE, readBytes, toSend } from "./paths";

// The two sides of a file's diff. What isn't there or can't be read is an empty side.

interface Side {
  text: SentText;
  /** Why this side can't be compared, told of the file. */
  trouble?: "is not text" | "is too large";
}

const NOTHING: Side = { text: "" };
const LARGE: Side = { text: "", trouble: "is too large" };

/** One file against the point where the agent's branch left its base. */
export async function branchFileDiff(cwd: string, base: string, path: string): Promise<SentPair> {
  inside(cwd, path);
  const point = await startOf(cwd, base);
  return pair(path, committed(cwd, point, path, true), present(cwd, path));
}

/** One file against the last commit. */
export async function dirtyDiff(cwd: string, path: string): Promise<SentPair> {
  inside(cwd, path);
  return pair(path, committed(cwd, "HEAD", path, true), present(cwd, path));
}

/** What one commit did to a file. */
export async function commitDiff(cwd: string, hash: string, path: string): Promise<SentPair> {
  const commit = commitOnly(hash);
  inside(cwd, path);
  return pair(path, committed(cwd, `${commit}^`, path), committed(cwd, commit, path));
}

/** A commit id from a window, before git sees it. */
export function commitOnly(hash: string): string {
  if (!/^[0-9a-f]{7,64}$/i.test(hash)) throw new Refusal("That is not a commit.");
  return hash;
}

async function pair(path: string, left: Promise<Side>, right: Promise<Side>): Promise<SentPair> {
  const [original, current] = await Promise.all([left, right]);
  const trouble = original.trouble ?? current.trouble;
  if (trouble) return { original: "", current: "", note: `${path} ${trouble}, so there is nothing to compare here.` };
  return { original: original.text, current: current.text };
}

/** With `inFolder` as git would write it there, since a filter may keep something else in the commit (git-lfs, say). */
async function committed(cwd: string, commit: string, path: string, inFolder = false): Promise<Side> {
  let failure: unknown;
  try {
    return asText((await gitBytes(cwd, ["cat-file", inFolder ? "--filters" : "blob", `${commit}:./${path}`])).stdout);
  } catch (error) {
    if (error instanceof GitError && error.reason === "overflow") return LARGE;
    if (error instanceof GitError && /smudge filter .* failed/.test(error.stderr)) return committed(cwd, commit, path);
    failure = error;
  }
  const { type, object } = await entryIn(cwd, commit, path).catch(() => ({}) as Awaited<ReturnType<typeof entryIn>>);
  if (type === "blob" && isOdd(path)) return asText((await gitBytes(cwd, ["cat-file", type, object!])).stdout);
  // A partial clone may have to fetch it first: as an empty side, the whole file would look new.
  if (type === "blob") throw failure;
  return type === "commit" ? asCommit(object!) : NOTHING;
}

/** What the commit has of this very name. */
export async function entryIn(cwd: string, commit: string, path: string): Promise<{ type?: string; object?: string }> {
  const where = isOdd(path) ? ["-r", commit] : [commit, "--", path];
  const entries = pieces(await raw(cwd, "--literal-pathspecs", "ls-tree", "-z", ...where));
  const entry = entries.find((one) => one.slice(one.indexOf("\t") + 1) === path);
  const [, type, object] = entry?.split(/[ \t]/) ?? [];
  return { type, object };
}

async function present(cwd: string, path: string): Promise<Side> {
  try {
    const full = await containedEntry(cwd, path);
    const entry = await lstat(writeNames(full));
    if (entry.isSymbolicLink()) return { text: await readlink(writeNames(full)) };
    if (entry.isDirectory()) return await repositoryAt(cwd, path, full);
    return entry.size > MAX_FILE ? LARGE : asText(await readBytes(full, path));
  } catch {
    return NOTHING;
  }
}

/** A folder that git lists like a file is a repository of its own, or the place of one that isn't checked out. */
async function repositoryAt(cwd: string, path: string, folder: string): Promise<Side> {
  const isTop = (await raw(folder, "rev-parse", "--show-prefix")) === "\n";
  if (isTop) return asCommit(await git(folder, "rev-parse", "HEAD"));
  const [entry = ""] = pieces(await raw(cwd, "--literal-pathspecs", "ls-files", "-z", "--stage", "--", path));
  const [mode, commit = ""] = entry.split(" ");
  return mode === "160000" ? asCommit(commit) : NOTHING;
}

const asCommit = (commit: string): Side => ({ text: `Subproject commit ${commit}\n` });

const asText = (content: Buffer): Side =>
  isText(content) ? { text: toSend(content) } : { text: "", trouble: "is not text" };
