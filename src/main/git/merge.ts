import { existsSync } from "node:fs";
import { join } from "node:path";
import type { FinishReadiness } from "../../shared/code";
import { type InTurn, inTurn } from "../../shared/inTurn";
import { Refusal } from "../../shared/refusal";
import { assertBranch } from "./branches";
import { unrelatedMessage } from "./changes";
import { isMerging } from "./conflicts";
import { GitError, git, gitOk, gitRun, gitSaid, pieces, raw, revision } from "./git";
import { NOT_WORK } from "./lists";
import { inTheWay } from "./paths";
import { checkedOutBranch, shortStatus } from "./repository";

/** The branch holds no commit that its base lacks. */
export class NothingToMerge extends Refusal {
  constructor(branch: string, base: string) {
    super(`${branch} has nothing that ${base} does not already have.`);
  }
}

/** Whether git finds no common ancestor. */
export const noMergeBase = async (cwd: string, branch: string, base: string): Promise<boolean> =>
  !(await gitOk(cwd, "merge-base", revision(base), revision(branch)));

const commitsAhead = async (cwd: string, branch: string, base: string): Promise<number> =>
  Number(await git(cwd, "rev-list", "--count", `${base}..${branch}`, "--"));

/** What stands between a branch in the worktree `cwd` and its base in the person's checkout `repo`; changes nothing. */
export async function finishReadiness(
  repo: string,
  cwd: string,
  branch: string,
  base: string,
): Promise<FinishReadiness> {
  const work = [".", ...NOT_WORK];
  const [mine, theirs, current, unrelated] = await Promise.all([
    shortStatus(cwd, work),
    uncommittedIn(repo),
    checkedOutBranch(repo),
    noMergeBase(cwd, branch, base),
  ]);
  const state = { uncommitted: mine.length, baseReady: current === base && theirs.length === 0 };
  if (unrelated) return { ahead: 0, ...state, conflicts: [], unrelated };
  const ahead = await commitsAhead(cwd, branch, base);
  const conflicts = ahead > 0 ? (await tryMerge(repo, branch, base)).conflicts : [];
  return { ahead, ...state, conflicts, unrelated };
}

/** The whole repository, not only the project's folder in it; the plan file may lie in either. */
const WHOLE = [":(top)", ...NOT_WORK, ":(top,exclude).quillmoor/plan.md"];

/**
 * A submodule stands where it stood before a merge moved it, which is no work of the person's: committed, it would
 * undo the merge. And no merge touches what is inside.
 */
const uncommittedIn = (repo: string) => shortStatus(repo, WHOLE, "--ignore-submodules=all");

/** Merges without touching a folder or an index. An older git can't, and finds neither tree nor conflicts. */
async function tryMerge(repo: string, branch: string, base: string): Promise<{ tree?: string; conflicts: string[] }> {
  const merge = ["merge-tree", "--write-tree", "-z", "--name-only", "--no-messages", base, branch];
  const output = await gitRun(repo, merge, { okCodes: [0, 1] }).catch(() => null);
  const [tree, ...conflicts] = pieces(output?.stdout ?? "");
  return { tree, conflicts };
}

export interface MergeOptions {
  squash?: boolean;
  /** The squashed commit's. */
  message?: string;
}

/** The person's settings must not have a merge put edits aside, or reset what is inside submodules. */
const NO_SIDEWAYS = ["-c", "merge.autoStash=false", "-c", "submodule.recurse=false"];

const merges = new Map<string, InTurn>();

/** Merges the branch into its base in the person's checkout, one merge at a time, or leaves that as it was. */
export async function mergeInto(repo: string, branch: string, base: string, options: MergeOptions = {}): Promise<void> {
  const top = (await raw(repo, "rev-parse", "--show-toplevel")).replace(/\n$/, "");
  const line = merges.get(top) ?? inTurn();
  merges.set(top, line);
  await line(() => mergeNow(repo, top, branch, base, options));
}

async function mergeNow(repo: string, top: string, branch: string, base: string, options: MergeOptions): Promise<void> {
  await assertBranch(repo, base);
  if (await noMergeBase(repo, branch, base)) throw new Refusal(unrelatedMessage(branch, base));
  if ((await commitsAhead(repo, branch, base)) === 0) throw new NothingToMerge(branch, base);
  const current = await checkedOutBranch(repo);
  if (current !== base) {
    throw new Refusal(`${base} is not checked out in ${repo} (it is on ${current}); switch to ${base} first.`);
  }
  // What is staged or half merged is the person's, even the plan file: backing out would take it along.
  const staged = await raw(top, "diff", "--cached", "--name-only", "-z");
  if (staged || (await isMerging(top)) || (await uncommittedIn(repo)).length) {
    throw new Refusal(`${repo} has uncommitted changes; commit or stash them before merging.`);
  }
  const { files, repositories } = await wouldOverwrite(top, branch, base);
  if (files.length) {
    throw new Refusal(
      `Merging ${branch} would write over what git ignores in ${repo}: ${some(files)}. Move it away first.`,
    );
  }
  if (repositories.length) {
    throw new Refusal(
      `Merging ${branch} would replace a repository inside ${repo}: ${some(repositories)}. Move what is in it away first.`,
    );
  }

  // Said in full, since the person's settings may ask for another kind of merge, or for none that commits.
  let edits = "";
  let squashed = false;
  const undo = async (failure: unknown) => {
    const under = await git(top, "rev-parse", "--verify", "--quiet", "MERGE_HEAD").catch(() => "");
    const own = under !== "" && under === (await git(top, "rev-parse", `${branch}^{commit}`));
    if (squashed || hasBegun(failure, own)) edits ||= await backOut(top, branch, base);
    // Left behind, the next commit would count as this merge and hold none of its changes.
    if (own || !under) await git(top, "merge", "--quit");
  };
  const merge = (...how: string[]) =>
    gitRun(top, [...NO_SIDEWAYS, "merge", ...how, branch], {
      async undo(failure) {
        await undo(failure);
        if (edits) throw failure;
      },
    });
  try {
    if (options.squash) {
      await merge("--ff", "--squash");
      squashed = true;
      await git(top, "commit", "-m", options.message?.trim() || `Merge ${branch}`);
    } else await merge("--no-squash", "--commit", "--no-ff", "--no-edit");
  } catch (error) {
    const conflicted = pieces(await raw(top, "diff", "--name-only", "-z", "--diff-filter=U")).join(", ");
    await undo(error).catch((trouble) => {
      throw new Refusal(`The merge did not go through, and ${repo} could not be put back: ${gitSaid(trouble)}`);
    });
    const why = conflicted
      ? `Merge conflict in ${conflicted}; the merge was aborted and ${base} is unchanged.`
      : `The merge did not go through, and ${base} is unchanged: ${gitSaid(error)}`;
    if (!edits) throw new Refusal(why);
    throw new Refusal(`${why.replace(/\.$/, "")}. What was edited in the merged files meanwhile is in git's stash.`);
  }
}

/**
 * Whether a merge that failed had changed anything. If not, what is staged now is somebody's who was quicker.
 * `own` tells that git notes this merge as under way, which it also does when it couldn't begin.
 */
function hasBegun(failure: unknown, own: boolean): boolean {
  if (!(failure instanceof GitError)) return own;
  if (failure.stderr.includes("error: Unable to write index")) return false;
  return own || failure.code === 1;
}

/**
 * Takes a merge that began back. Git may do so and fail all the same, when somebody holds the branch: what is staged
 * tells. Gives the stash that keeps what a hook or a person wrote into merged files, or staged, since.
 */
async function backOut(top: string, branch: string, base: string): Promise<string> {
  const staged = () => raw(top, "diff", "--cached", "--name-only", "-z", "--no-renames");
  if (!(await staged())) return "";
  const { tree } = await tryMerge(top, branch, base);
  // With conflicts there is none to write, and nobody had the time to stage more.
  const index = await git(top, "write-tree").catch(() => tree);
  if (!tree || index === tree) await gitOk(top, ...NO_SIDEWAYS, "reset", "--merge");
  const merged = await staged();
  if (!merged) return "";
  const edits = await git(top, "stash", "create");
  if (edits) await git(top, "stash", "store", "-m", "Edited during a merge that was refused", edits);
  // Git only takes back what the index knows.
  const add = ["--literal-pathspecs", "add", "-u", "--pathspec-from-file=-", "--pathspec-file-nul"];
  await gitRun(top, add, { input: merged });
  await git(top, ...NO_SIDEWAYS, "reset", "--merge");
  return edits;
}

/** What git would replace without a word: the person's ignored files, edits that it was told to overlook, submodules. */
async function wouldOverwrite(
  top: string,
  branch: string,
  base: string,
): Promise<{ files: string[]; repositories: string[] }> {
  const names = async (...what: string[]) =>
    pieces(await raw(top, "diff", "--name-only", "-z", "--no-renames", ...what, "--"));
  const { tree } = await tryMerge(top, branch, base);
  let written = await names("--diff-filter=AT", base, tree ?? branch);
  if (!tree) {
    const touched = new Set(await names("--diff-filter=d", `${base}...${branch}`));
    written = written.filter((path) => touched.has(path));
  }
  const places = new Set<string>();
  const repositories = new Set<string>();
  for (const path of written) {
    const place = await inTheWay(top, path);
    if (place && existsSync(join(top, place, ".git"))) repositories.add(place);
    else if (place) places.add(place);
  }
  // What lies there and isn't tracked is ignored, or the checkout would count as changed.
  const others = ["--literal-pathspecs", "ls-files", "-z", "--others", "--"];
  const ignored = places.size ? pieces(await raw(top, ...others, ...places)) : [];
  return {
    files: [...ignored, ...(await overlooked(top, await names(base, tree ?? branch)))],
    repositories: [...repositories],
  };
}

/**
 * Those of the files that git was told to take for unchanged. Edited or only touched, git would refuse to merge them,
 * and then reset the checkout with all the edits that it overlooks.
 */
async function overlooked(top: string, paths: string[]): Promise<string[]> {
  const flagged = pieces(await raw(top, "ls-files", "-v", "-z")).filter((entry) => /^[a-zS] /.test(entry));
  const among = new Set(paths);
  return flagged.map((entry) => entry.slice(2)).filter((path) => among.has(path) && existsSync(join(top, path)));
}

const some = (paths: string[]): string =>
  paths.length > 5 ? `${paths.slice(0, 5).join(", ")} and ${paths.length - 5} more` : paths.join(", ");
