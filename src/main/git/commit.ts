import { existsSync } from "node:fs";
import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import type { RunResult } from "../base/run";
import { conflicts, endsWithAll, isMerging, refuseOpen, refuseTorn } from "./conflicts";
import { GitError, gitNames, gitRun, pieces, raw } from "./git";
import { writeNames } from "./names";
import { withNewFiles } from "./newFiles";
import { notWork } from "./notWork";
import { emptyTree, folderPrefix, headCommit, shortStatus, topOf } from "./repository";

/** The commit's id, by which git tells it from the others here. */
type Made = string | undefined;

/** Git says so itself: by now another commit may be checked out. */
const madeBy = ({ stdout }: RunResult): Made => /^\[.*? ([0-9a-f]{4,})\] /m.exec(stdout)?.[1];

/**
 * Commits everything but the plan file; `env` says who commits, where that isn't git's own setting. Git stages it for
 * this commit alone: what a hook refuses is mended in the files, and staged it would be tried again as it was.
 */
export async function commitAll(cwd: string, message: string, env?: Record<string, string>): Promise<Made> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open.filter(({ state }) => state === "untouched"));
  const everything = [".", ...(await notWork(cwd))];
  const nothing = new Refusal("Nothing to commit.");
  const left = await shortStatus(cwd, everything, "--ignore-submodules=dirty");
  if (left.length === 0 && !(await isMerging(cwd))) throw nothing;
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged.
  const { all, here } = await staged(cwd);
  const isApart = all.length > here.length && !(await endsWithAll(cwd));
  // Else it would pass over what lies where a sparse checkout has no folder.
  const commit = ["-c", "core.sparseCheckout=false", "commit"];
  const how = [isApart ? "--only" : "--include", "--pathspec-from-file=-", "--pathspec-file-nul"];
  const made = await withNewFiles(cwd, everything, async () => {
    const paths = isApart ? await changedIn(cwd, everything, all) : everything;
    if (paths.length === 0) throw nothing;
    const input = writeNames(paths.join("\0"));
    const done = gitRun(cwd, [...commit, ...asWritten(text), ...how], { env, input, outlives: true });
    return done.then(madeBy, async (error) => {
      if (!(error instanceof GitError && error.code === 1)) throw error;
      // All that was staged may have been taken back in the files since. It stays staged: nothing else may hold it.
      const tried = gitRun(cwd, [...commit, "--dry-run", ...how], { input });
      throw (await tried.catch(({ code }) => code)) === 1 ? nothing : error;
    });
  });
  // What a hook has formatted git keeps staged as it was before.
  if (isApart) await gitRun(cwd, ["reset", "-q", "--", ...everything]).catch(() => {});
  return made;
}

/**
 * What differs from the last commit, one by one: where git commits only a part, it trips over each folder without a file to
 * commit as such, be it in a file's place or a submodule that nobody fetched.
 */
async function changedIn(cwd: string, among: readonly string[], staged: string[]): Promise<string[]> {
  const [top, head] = await Promise.all([topOf(cwd), headCommit(cwd)]);
  const diff = ["diff", "--name-only", "-z", "--no-renames", "--no-relative", "--ignore-submodules=dirty"];
  const paths = await gitNames(cwd, [...diff, head ?? (await emptyTree(cwd)), "--", ...among]);
  const isPlainFolder = (path: string) =>
    lstat(join(top, path)).then(
      (entry) => entry.isDirectory() && !existsSync(join(top, path, ".git")),
      () => false,
    );
  const are = await Promise.all(paths.map(isPlainFolder));
  const folders = new Set(paths.filter((_, at) => are[at]));
  // The files in it take its place. Where git ignores them all, nothing would.
  const isLost = (folder: string) => !paths.some((path) => path.startsWith(`${folder}/`));
  if ([...folders].some(isLost)) throw await outside(cwd, staged);
  return paths.filter((path) => !folders.has(path)).map((path) => `:(top,literal)${path}`);
}

/** The person sees only this folder's files, and git commits all that is staged. */
async function outside(cwd: string, staged: string[]): Promise<Refusal> {
  const prefix = await folderPrefix(cwd);
  const others = staged.filter((path) => !path.startsWith(prefix)).join(", ");
  return new Refusal(`Outside this folder more is staged: ${others}. Commit or unstage that first.`);
}

/** The staged files of the whole repository, and those in this folder. */
async function staged(cwd: string): Promise<{ all: string[]; here: string[] }> {
  const diff = ["diff", "--cached", "--name-only", "-z", "--no-renames", "--ignore-submodules=none"];
  const [all, here] = await Promise.all(["--no-relative", "--relative"].map((where) => raw(cwd, ...diff, where)));
  return { all: pieces(all!), here: pieces(here!) };
}

/** Commits what is staged and nothing else. */
export async function commitStaged(cwd: string, message: string, env?: Record<string, string>): Promise<Made> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open);
  const { all, here } = await staged(cwd);
  if (here.length === 0 && !(await isMerging(cwd))) {
    throw new Refusal("Nothing is staged. Stage some files first, or use Commit all.");
  }
  if (all.length > here.length && !(await endsWithAll(cwd))) throw await outside(cwd, all);
  return madeBy(await gitRun(cwd, ["commit", ...asWritten(text)], { env, outlives: true }));
}

/** The person's settings may have lines go that begin with "#", as for a message that is written in an editor. */
export const asWritten = (message: string): string[] => ["--cleanup=whitespace", "-m", message];

function messageText(message: string): string {
  const text = message.trim();
  if (!text) throw new Refusal("A commit message is required.");
  return text;
}
