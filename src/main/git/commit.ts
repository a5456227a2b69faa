import { Refusal } from "../../shared/refusal";
import { conflicts, endsWithAll, isMerging, refuseOpen, refuseTorn } from "./conflicts";
import { GitError, gitRun, pieces, raw } from "./git";
import { withNewFiles } from "./newFiles";
import { notWork } from "./notWork";
import { folderPrefix, shortStatus } from "./repository";

/**
 * Commits everything but the plan file; `env` says who commits, where that isn't git's own setting. Git stages it for
 * this commit alone: what a hook refuses is mended in the files, and staged it would be tried again as it was.
 */
export async function commitAll(cwd: string, message: string, env?: Record<string, string>): Promise<void> {
  const text = messageText(message);
  const open = await conflicts(cwd);
  refuseTorn(open);
  refuseOpen(open.filter(({ state }) => state === "untouched"));
  const everything = [".", ...(await notWork(cwd))];
  const nothing = new Refusal("Nothing to commit.");
  const left = await shortStatus(cwd, everything, "--ignore-submodules=dirty");
  if (left.length === 0 && !(await isMerging(cwd))) throw nothing;
  // In a project that is a subfolder of its repository, what someone staged outside of it stays staged. Only then: git would
  // trip over a folder in a file's place.
  const { all, here } = await staged(cwd);
  const isApart = all.length > here.length && !(await endsWithAll(cwd));
  const how = [isApart ? "--only" : "--include", "--", ...everything];
  // Else it would pass over what lies where a sparse checkout has no folder.
  const commit = ["-c", "core.sparseCheckout=false", "commit"];
  await withNewFiles(cwd, everything, () =>
    gitRun(cwd, [...commit, ...asWritten(text), ...how], { env, outlives: true }).catch(async (error) => {
      if (!(error instanceof GitError && error.code === 1)) throw error;
      // All that was staged may have been taken back in the files since. It stays staged: nothing else may hold it.
      const tried = gitRun(cwd, [...commit, "--dry-run", ...how]);
      throw (await tried.catch(({ code }) => code)) === 1 ? nothing : error;
    }),
  );
  // What a hook has formatted git keeps staged as it was before.
  if (isApart) await gitRun(cwd, ["reset", "-q", "--", ...everything]).catch(() => {});
}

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
  const { all, here } = await staged(cwd);
  if (here.length === 0 && !(await isMerging(cwd))) {
    throw new Refusal("Nothing is staged. Stage some files first, or use Commit all.");
  }
  if (all.length > here.length && !(await endsWithAll(cwd))) {
    // The person sees only this folder's files, and git commits all that is staged.
    const prefix = await folderPrefix(cwd);
    const others = all.filter((path) => !path.startsWith(prefix)).join(", ");
    throw new Refusal(`Outside this folder more is staged: ${others}. Commit or unstage that first.`);
  }
  await gitRun(cwd, ["commit", ...asWritten(text)], { env, outlives: true });
}

/** The person's settings may have lines go that begin with "#", as for a message that is written in an editor. */
export const asWritten = (message: string): string[] => ["--cleanup=whitespace", "-m", message];

function messageText(message: string): string {
  const text = message.trim();
  if (!text) throw new Refusal("A commit message is required.");
  return text;
}
