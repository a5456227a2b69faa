import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { conflicts, isMerging, refuseLeavingOut, refuseOpen, refuseTorn } from "./conflicts";
import { GitError, gitNames, gitRun, pieces, raw } from "./git";
import { NOT_WORK, withoutSlash } from "./lists";
import { writeNames } from "./names";
import { NEW_FILES } from "./newFiles";
import { notWorktrees } from "./notWork";
import { inside } from "./paths";
import { folderPrefix, gitDirOf, shortStatus } from "./repository";

type Options = Parameters<typeof gitRun>[2];

/** Also what lies where a sparse checkout has no folder, which git would refuse. */
const add = (cwd: string, what: string[], options?: Options): Promise<unknown> =>
  gitRun(cwd, ["add", "--sparse", ...what], options).catch((error) => {
    // An older git doesn't know the option, and refuses nothing.
    if (!(error instanceof GitError && error.code === 129)) throw error;
    return gitRun(cwd, ["add", ...what], options);
  });

const FROM_INPUT = ["--pathspec-from-file=-", "--pathspec-file-nul"];

/** Stages these files, new and deleted ones included. */
export const stage = (cwd: string, paths: string[]): Promise<void> =>
  withPaths(cwd, paths, async (where, options) => {
    // Staged, a conflict counts as settled and would be committed with its markers.
    refuseTorn(await conflicts(cwd, paths));
    await add(cwd, ["-A", ...where], options);
  });

/** Takes these files out of what will be committed; their edits stay. */
export const unstage = (cwd: string, paths: string[]): Promise<void> =>
  withPaths(cwd, paths, async (where, options) => {
    await refuseLeavingOut(cwd, paths);
    await gitRun(cwd, ["reset", "-q", ...where], options);
  });

/** One command for all paths, handed over as plain text: a name is never an option or a pattern. */
async function withPaths(
  cwd: string,
  paths: string[],
  command: (where: string[], options: Options) => Promise<void>,
): Promise<void> {
  for (const path of paths) inside(cwd, path);
  if (paths.length === 0) return;
  const options = { input: writeNames(paths.join("\0")), env: { GIT_LITERAL_PATHSPECS: "1" } };
  await command(FROM_INPUT, options);
}

/**
 * Commits everything but the plan file; `env` says who commits, where that isn't git's own setting. Git stages it for
 * this commit alone: what a hook refuses is mended in the files, and staged it would be tried again as it was.
 */
export async function commitAll(cwd: string, message: string, env?: Record<string, string>): Promise<void> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open.filter(({ state }) => state === "untouched"));
  const everything = [".", ...NOT_WORK, ...(await notWorktrees(cwd))];
  const merging = await isMerging(cwd);
  const left = await shortStatus(cwd, everything, "--ignore-submodules=dirty");
  if (left.length === 0 && !merging) throw new Refusal("Nothing to commit.");
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged. Only then: git would
  // keep staged what a hook has formatted, as it was before, and trips over a folder in a file's place.
  const { all, here } = await staged(cwd);
  const how = !merging && all.length > here.length ? "--only" : "--include";
  const fresh = await gitNames(cwd, ["ls-files", "-z", "--others", "--exclude-standard", "--", ...everything]);
  const named = { input: writeNames(fresh.join("\0")), env: { GIT_LITERAL_PATHSPECS: "1" } };
  // A new file takes the place of a folder that is gone, or the other way round, as soon as git knows of it.
  const deleted = ["diff-files", "-z", "--diff-filter=D", "--no-renames", "--ignore-submodules=all"];
  const gone = fresh.length > 0 ? await gitNames(cwd, deleted) : [];
  const note = join(await gitDirOf(cwd), NEW_FILES);
  if (fresh.length > 0) {
    const prefix = await folderPrefix(cwd);
    await writeFile(note, writeNames(fresh.map((path) => prefix + path).join("\0")));
  }
  try {
    // It takes only files that git knows: the new ones are named to it, without what they hold.
    if (fresh.length > 0) await add(cwd, ["-N", ...FROM_INPUT], named);
    // Else it would pass over what lies where a sparse checkout has no folder.
    const whole = ["-c", "core.sparseCheckout=false"];
    await gitRun(cwd, [...whole, "commit", how, ...asWritten(text), "--", ...everything], { env });
  } catch (error) {
    const update = async (how: string[], entries: string[]) => {
      const input = writeNames(entries.map((entry) => `${entry}\0`).join(""));
      if (entries.length > 0) await gitRun(cwd, ["update-index", "-z", ...how], { input }).catch(() => {});
    };
    await update(["--force-remove", "--stdin"], fresh.map(withoutSlash));
    await update(["--index-info"], entriesIn(gone));
    throw error;
  } finally {
    await rm(note, { force: true });
  }
}

/** The files that a diff names, as the index had them. */
const entriesIn = (diff: string[]): string[] =>
  diff.flatMap((path, at) => {
    const [mode = "", , blob] = diff[at - 1]?.split(" ") ?? [];
    return at % 2 ? `${mode.slice(1)} ${blob}\t${path}` : [];
  });

/** The staged files of the whole repository, and those in this folder. */
async function staged(cwd: string): Promise<{ all: string[]; here: string[] }> {
  const diff = ["diff", "--cached", "--name-only", "-z", "--no-renames", "--ignore-submodules=none"];
  const [all, here] = await Promise.all(["--no-relative", "--relative"].map((where) => raw(cwd, ...diff, where)));
  return { all: pieces(all!), here: pieces(here!) };
}

/** Commits what is staged and nothing else. */
export async function commitStaged(cwd: string, message: string, env?: Record<string, string>): Promise<void> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open);
  const merging = await isMerging(cwd);
  const { all, here } = await staged(cwd);
  if (here.length === 0 && !merging) {
    throw new Refusal("Nothing is staged. Stage some files first, or use Commit all.");
  }
  if (all.length > here.length && !merging) {
    // The person sees only this folder's files, and git commits all that is staged.
    const prefix = await folderPrefix(cwd);
    const others = all.filter((path) => !path.startsWith(prefix)).join(", ");
    throw new Refusal(`Outside this folder more is staged: ${others}. Commit or unstage that first.`);
  }
  await gitRun(cwd, ["commit", ...asWritten(text)], { env });
}

/** The person's settings may have lines go that begin with "#", as for a message that is written in an editor. */
export const asWritten = (message: string): string[] => ["--cleanup=whitespace", "-m", message];

function messageText(message: string): string {
  const text = message.trim();
  if (!text) throw new Refusal("A commit message is required.");
  return text;
}
