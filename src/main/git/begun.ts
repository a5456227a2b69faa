import { rm } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../shared/clean";
import { readJson, writeJson } from "../base/files";
import { run } from "../base/run";
import { git, gitOk } from "./git";
import { incoming } from "./incoming";
import { NO_SIDEWAYS, rewrite, stagedIn, writtenBy } from "./takeBack";

// A merge that the app begins is noted in the repository until it is over: when the app ends in its midst, git may die
// with it, and what it leaves is taken back later.

interface Begun {
  /** The commits that were to become one. */
  from: string;
  onto: string;
  /** The git command that was under way. */
  command: string;
}

export const NOTE = "quillmoor-merge.json";

/** The file that holds the note. */
export const noteIn = async (top: string): Promise<string> =>
  join(await git(top, "rev-parse", "--absolute-git-dir"), NOTE);

export const noteBegun = (note: string, begun: Begun): void => writeJson(note, begun);

export const forgetBegun = (note: string): Promise<void> => rm(note, { force: true });

/** Cleans up after a merge that the app began and didn't end. Where somebody has worked on since, it is theirs. */
export async function settleBegun(top: string, note: string): Promise<void> {
  const begun = readJson(note, () => {}) as Begun | undefined;
  if (!isRecord(begun)) return;
  if (await isUnderWay(begun)) return;
  const [head, merging] = await Promise.all(
    ["HEAD", "MERGE_HEAD"].map((name) => git(top, "rev-parse", "--verify", "--quiet", name).catch(() => "")),
  );
  const isIts = !merging || merging === begun.from;
  if (isIts && head === begun.onto) await takeBack(top, begun);
  // Git forgets the merge last, after the person's own hook.
  else if (merging && isIts && (await gitOk(top, "merge-base", "--is-ancestor", begun.from, "HEAD")))
    await git(top, "merge", "--quit");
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

async function takeBack(top: string, { from }: Begun): Promise<void> {
  const merge = await incoming(top, from);
  const { byMerge, edited } = await writtenBy(merge, top);
  const staged = await stagedIn(top);
  // With conflicts there is no tree to write.
  const index = staged.length ? await git(top, "write-tree").catch(() => merge.tree) : merge.tree;
  if (edited.length || index !== merge.tree) return;
  if (staged.length) await git(top, ...NO_SIDEWAYS, "reset", "--merge");
  await rewrite(top, byMerge);
  await git(top, "merge", "--quit");
}
