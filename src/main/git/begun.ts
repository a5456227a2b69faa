import { rm, stat } from "node:fs/promises";
import { uptime } from "node:os";
import { join, resolve } from "node:path";
import { isRecord } from "../../shared/clean";
import { readJson, writeJson } from "../base/files";
import { run } from "../base/run";
import { git, gitOk } from "./git";
import { incoming } from "./incoming";
import { besides, forgetMerge, gitDirOf, rewrite, stagedIn, unstageMerge, writtenBy } from "./takeBack";

// A merge that the app begins is noted in the repository until it is over: when the app ends in its midst, git may die
// with it, and what it leaves is taken back later.

interface Begun {
  /** The commits that were to become one. */
  from: string;
  onto: string;
  /** Part of the git command that was under way, and of no other. */
  command: string;
}

export const NOTE = "quillmoor-merge.json";

/** The file that holds the note. */
export const noteIn = async (top: string): Promise<string> => join(await gitDirOf(top), NOTE);

export const noteBegun = (note: string, begun: Begun): void => writeJson(note, begun);

export const forgetBegun = (note: string): Promise<void> => rm(note, { force: true });

/** Cleans up after a merge that the app began and didn't end. Where somebody has worked on since, it is theirs. */
export async function settleBegun(top: string, note: string): Promise<void> {
  const begun = readJson(note, () => {}) as Begun | undefined;
  if (!isRecord(begun)) return;
  if (await isUnderWay(begun)) return;
  await dropLocks(top);
  const [head, merging] = await Promise.all(
    ["HEAD", "MERGE_HEAD"].map((name) => git(top, "rev-parse", "--verify", "--quiet", name).catch(() => "")),
  );
  const isIts = !merging || merging === begun.from;
  if (isIts && head === begun.onto) await takeBack(top, begun);
  // Git forgets the merge last, after the person's own hook.
  else if (merging && isIts && (await gitOk(top, "merge-base", "--is-ancestor", begun.from, "HEAD")))
    await forgetMerge(top);
  await forgetBegun(note);
}

/** The same for the repository that a folder lies in. */
export async function settleIn(folder: string): Promise<void> {
  const top = await git(folder, "rev-parse", "--show-toplevel");
  await settleBegun(top, await noteIn(top));
}

/** Git may have outlived the app. */
async function isUnderWay({ command }: Begun): Promise<boolean> {
  const list = await run("ps", ["-A", "-o", "command="]).catch(() => null);
  return list?.stdout.includes(command) ?? false;
}

/** Those from before the computer started: whoever held them is gone, and git would wait for ever. */
async function dropLocks(top: string): Promise<void> {
  const started = Date.now() - uptime() * 1_000;
  const branch = await git(top, "symbolic-ref", "--quiet", "HEAD").catch(() => "HEAD");
  for (const name of new Set(["index", "HEAD", "ORIG_HEAD", branch])) {
    const lock = resolve(top, await git(top, "rev-parse", "--git-path", `${name}.lock`));
    const entry = await stat(lock).catch(() => null);
    if (entry && entry.mtimeMs < started) await rm(lock, { force: true });
  }
}

async function takeBack(top: string, { from }: Begun): Promise<void> {
  const merge = await incoming(top, from);
  const staged = await stagedIn(top);
  if (staged.length) {
    if (await besides(top, merge, staged)) return;
    await unstageMerge(top, merge);
  } else {
    const { byMerge, edited } = await writtenBy(merge, top);
    if (edited.length) return;
    await rewrite(top, byMerge);
  }
  await forgetMerge(top);
}
