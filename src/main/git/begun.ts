import { lstat, rm, utimes } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isRecord } from "../../shared/clean";
import { allProcesses } from "../base/allProcesses";
import { readJson, writeJson } from "../base/files";
import type { Stop } from "../base/timers";
import { gitOk } from "./git";
import { differences, incoming } from "./incoming";
import { writeNames } from "./names";
import { dropOldLocks } from "./oldLocks";
import { gitDirOf, headCommit, mergedCommit } from "./repository";
import { besides, forgetMerge, stagedIn, unstageMerge, writtenBy } from "./takeBack";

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

const BEAT_MS = 1_000;
/** On a busy computer the note comes late. */
const LATE_MS = 5_000;

/** Until it is stopped, the note's time follows the clock: later that tells until when the merge was under way. */
export function noteBegun(note: string, begun: Begun): Stop {
  writeJson(note, begun);
  const timer = setInterval(() => void utimes(note, new Date(), new Date()).catch(() => {}), BEAT_MS);
  return () => clearInterval(timer);
}

export const forgetBegun = (note: string): Promise<void> => rm(note, { force: true });

/**
 * Cleans up after a merge that the app began and didn't end. Where somebody has worked on since, it is theirs. Gives the
 * stash that keeps what a hook or a person wrote into its files while it was under way; null when it still is.
 */
export async function settleBegun(top: string, note: string): Promise<string | null> {
  const begun = readJson(note, () => {}) as Begun | undefined;
  if (!isRecord(begun)) return "";
  if (await isUnderWay(begun)) return null;
  await dropOldLocks(top);
  const [head, merging] = await Promise.all([headCommit(top), mergedCommit(top)]);
  const isIts = !merging || merging === begun.from;
  let edits = "";
  if (isIts && head === begun.onto) edits = await takeBack(top, begun, note);
  // Git forgets the merge last, after the person's own hook.
  else if (merging && isIts && (await gitOk(top, "merge-base", "--is-ancestor", begun.from, "HEAD")))
    await forgetMerge(top);
  await forgetBegun(note);
  return edits;
}

/** Git may have outlived the app. */
async function isUnderWay({ command }: Begun): Promise<boolean> {
  return (await allProcesses("command")).includes(command);
}

async function takeBack(top: string, { from }: Begun, note: string): Promise<string> {
  const merge = await incoming(top, from);
  const staged = await stagedIn(top);
  let kept = "";
  let edited: string[];
  if (staged.length) {
    const others = await besides(top, merge, staged);
    edited = others ? (await differences(top, merge.tree, others.there)).map(({ path }) => path) : [];
  } else ({ edited, stash: kept } = await writtenBy(merge, top));
  if (await isEditedSince(top, edited, note)) return "";
  const edits = await unstageMerge(top, merge);
  await forgetMerge(top);
  return edits || kept;
}

/** Whether one of the files was written after the merge. When a hook refuses, git notes the merge anew. */
async function isEditedSince(top: string, edited: string[], note: string): Promise<boolean> {
  const timeOf = (file: string | Buffer, time: "mtimeMs" | "ctimeMs") =>
    lstat(file).then(
      (entry) => entry[time],
      () => 0,
    );
  const ends = await Promise.all([note, join(dirname(note), "MERGE_HEAD")].map((file) => timeOf(file, "mtimeMs")));
  const times = await Promise.all(edited.map((path) => timeOf(writeNames(join(top, path)), "ctimeMs")));
  return Math.max(...times) > Math.max(...ends) + LATE_MS;
}
