import { Refusal } from "../../shared/refusal";
import { conflicts, isMerging, refuseLeavingOut, refuseOpen, refuseTorn } from "./conflicts";
import { GitError, git, gitRun, pieces, raw } from "./git";
import { NOT_WORK } from "./lists";
import { notWorktrees } from "./notWork";
import { inside } from "./paths";
import { folderPrefix } from "./repository";

type Options = Parameters<typeof gitRun>[2];

/** Also what lies where a sparse checkout has no folder, which git would refuse. */
const addAll = (cwd: string, where: string[], options?: Options): Promise<unknown> =>
  gitRun(cwd, ["add", "--sparse", "-A", ...where], options).catch((error) => {
    // An older git doesn't know the option, and refuses nothing.
    if (!(error instanceof GitError && error.code === 129)) throw error;
    return gitRun(cwd, ["add", "-A", ...where], options);
  });

/** Stages these files, new and deleted ones included. */
export const stage = (cwd: string, paths: string[]): Promise<void> =>
  withPaths(cwd, paths, async (where, options) => {
    // Staged, a conflict counts as settled and would be committed with its markers.
    refuseTorn(await conflicts(cwd, paths));
    await addAll(cwd, where, options);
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
  await command(["--pathspec-from-file=-", "--pathspec-file-nul"], options);
}

/** The plan file again, as a pattern: beside a plain name that is ignored, git adds everything and then fails. */
const BUT_THE_PLAN = ":(exclude)[.]quillmoor/plan.md";

/** Stages everything but the plan file and commits it; `env` says who commits, where that isn't git's own setting. */
export async function commitAll(cwd: string, message: string, env?: Record<string, string>): Promise<void> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open.filter(({ state }) => state === "untouched"));
  const worktrees = await notWorktrees(cwd);
  await addAll(cwd, ["--", ".", BUT_THE_PLAN, ...worktrees]);
  const everything = ["--", ".", ...NOT_WORK, ...worktrees];
  const merging = await isMerging(cwd);
  const left = await git(cwd, "status", "--porcelain", "--ignore-submodules=dirty", ...everything);
  if (!left && !merging) throw new Refusal("Nothing to commit.");
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged.
  const only = !merging && (await folderPrefix(cwd)) ? everything : [];
  await gitRun(cwd, ["commit", ...asWritten(text), ...only], { env });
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
