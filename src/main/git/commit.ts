import { Refusal } from "../../shared/refusal";
import { conflicts, isMerging, refuseLeavingOut, refuseOpen, refuseTorn } from "./conflicts";
import { GitError, gitNames, gitRun, pieces, raw } from "./git";
import { NOT_WORK, withoutSlash } from "./lists";
import { writeNames } from "./names";
import { notWorktrees } from "./notWork";
import { inside } from "./paths";
import { folderPrefix, shortStatus } from "./repository";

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
  const options = { input: paths.join("\0"), env: { GIT_LITERAL_PATHSPECS: "1" } };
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
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged.
  const how = !merging && (await folderPrefix(cwd)) ? "--only" : "--include";
  const fresh = await gitNames(cwd, ["ls-files", "-z", "--others", "--exclude-standard", "--", ...everything]);
  const named = { input: writeNames(fresh.join("\0")), env: { GIT_LITERAL_PATHSPECS: "1" } };
  // It takes only files that git knows: the new ones are named to it, without what they hold.
  if (fresh.length > 0) await add(cwd, ["-N", ...FROM_INPUT], named);
  try {
    // Else it would pass over what lies where a sparse checkout has no folder.
    const whole = ["-c", "core.sparseCheckout=false"];
    await gitRun(cwd, [...whole, "commit", how, ...asWritten(text), "--", ...everything], { env });
  } catch (error) {
    const forget = ["update-index", "--force-remove", "-z", "--stdin"];
    const input = writeNames(fresh.map((path) => `${withoutSlash(path)}\0`).join(""));
    if (fresh.length > 0) await gitRun(cwd, forget, { input }).catch(() => {});
    throw error;
  }
}

/** Commits what is staged and nothing else. */
export async function commitStaged(cwd: string, message: string, env?: Record<string, string>): Promise<void> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open);
  const staged = async (...where: string[]) =>
    pieces(await raw(cwd, "diff", "--cached", "--name-only", "-z", "--no-renames", ...where));
  const merging = await isMerging(cwd);
  const [all, here] = await Promise.all([staged("--no-relative"), staged("--relative")]);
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
