import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { git, gitOk, gitRun, pieces, raw } from "./git";
import { NOT_WORK } from "./lists";
import { inside, readBytes } from "./paths";
import { folderPrefix } from "./repository";

/** Stages these files, new and deleted ones included. */
export const stage = (cwd: string, paths: string[]): Promise<void> => withPaths(cwd, paths, "add", "-A");

/** Takes these files out of what will be committed; their edits stay. */
export const unstage = (cwd: string, paths: string[]): Promise<void> => withPaths(cwd, paths, "reset", "-q");

/** One command for all paths, handed over as plain text: a name is never an option or a pattern. */
async function withPaths(cwd: string, paths: string[], ...command: string[]): Promise<void> {
  for (const path of paths) inside(cwd, path);
  if (paths.length === 0) return;
  const args = ["--literal-pathspecs", ...command, "--pathspec-from-file=-", "--pathspec-file-nul"];
  await gitRun(cwd, args, { input: paths.join("\0") });
}

/** Stages everything but the plan file and commits it. */
export async function commitAll(cwd: string, message: string): Promise<void> {
  const text = messageText(message);
  const torn = await unresolved(cwd);
  if (torn.length) {
    const [files, hold] = [torn.join(", "), torn.length === 1 ? "holds" : "hold"];
    throw new Refusal(`${files} still ${hold} conflict markers: settle the conflict before you commit everything.`);
  }
  const everything = ["--", ".", ...NOT_WORK];
  await git(cwd, "add", "-A", ...everything);
  const merging = await isMerging(cwd);
  const left = await git(cwd, "status", "--porcelain", "--ignore-submodules=dirty", ...everything);
  if (!left && !merging) throw new Refusal("Nothing to commit.");
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged.
  const only = !merging && (await folderPrefix(cwd)) ? everything : [];
  await git(cwd, "commit", "-m", text, ...only);
}

/** Commits what is staged and nothing else. */
export async function commitStaged(cwd: string, message: string): Promise<void> {
  const text = messageText(message);
  if (!(await raw(cwd, "diff", "--cached", "--name-only", "-z")) && !(await isMerging(cwd))) {
    throw new Refusal("Nothing is staged. Stage some files first, or use Commit all.");
  }
  await git(cwd, "commit", "-m", text);
}

function messageText(message: string): string {
  const text = message.trim();
  if (!text) throw new Refusal("A commit message is required.");
  return text;
}

/** A merge is under way, which is committed even when it changes nothing. */
export const isMerging = (cwd: string): Promise<boolean> =>
  gitOk(cwd, "rev-parse", "--verify", "--quiet", "MERGE_HEAD");

/** The conflicted files that still hold git's markers. */
async function unresolved(cwd: string): Promise<string[]> {
  const files = pieces(await raw(cwd, "diff", "--name-only", "-z", "--diff-filter=U", "--relative"));
  const torn = await Promise.all(
    files.map(async (path) => {
      const full = join(cwd, path);
      const isFile = await lstat(full).then(
        (entry) => entry.isFile(),
        () => false,
      );
      return isFile && /^(<{7}|\|{7}|>{7}) /m.test((await readBytes(full, path)).toString("latin1"));
    }),
  );
  return files.filter((_, i) => torn[i]);
}
