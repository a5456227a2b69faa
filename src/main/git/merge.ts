import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import { type FinishReadiness, solveConflicts } from "../../shared/code";
import { inTurnAt } from "../../shared/inTurn";
import { Refusal } from "../../shared/refusal";
import { forgetBegun, noteBegun, noteIn, settleBegun } from "./begun";
import { assertBranch } from "./branches";
import { unrelatedMessage } from "./changes";
import { asWritten } from "./commit";
import { isMerging, unmerged } from "./conflicts";
import { because, GitError, git, gitOk, gitRun, gitSaid, lines } from "./git";
import { incoming, type Merged, tryFilters, tryMerge, wouldOverwrite } from "./incoming";
import { named } from "./lists";
import { notWork } from "./notWork";
import { ofCommits } from "./ofCommits";
import { checkedOutBranch, mergedCommit, revision, shortStatus, topOf } from "./repository";
import { forgetMerge, NO_SIDEWAYS, rewrite, stagedIn, unstageMerge, writtenBy } from "./takeBack";

/** The branch holds no commit that its base lacks. */
export class NothingToMerge extends Refusal {
  constructor(branch: string, base: string) {
    super(`${branch} has nothing that ${base} does not already have.`);
  }
}

/** How many commits one has beyond the other, and whether the two have no common history. */
export const beyond = ofCommits(async (cwd, head, base) => {
  const rows = lines(await git(cwd, "rev-list", "--boundary", `${base}..${head}`, "--"));
  // Those of the base that a new one stands on have a dash before them.
  const ahead = rows.filter((row) => !row.startsWith("-")).length;
  return { ahead, unrelated: ahead > 0 && ahead === rows.length };
});

/** What stands between a branch in the worktree `cwd` and its base in the person's checkout `repo`; changes nothing. */
export async function finishReadiness(
  repo: string,
  cwd: string,
  branch: string,
  base: string,
): Promise<FinishReadiness> {
  const tried = async () => {
    const [head, onto] = [await assertBranch(cwd, branch), await assertBranch(cwd, base)];
    const { ahead, unrelated } = await beyond(cwd, head, onto);
    if (unrelated) return { ahead: 0, conflicts: [], unrelated };
    const merged = ahead > 0 && (await tryMerge(repo, head, onto).catch(() => null));
    return { ahead, conflicts: merged ? merged.conflicts : [], unrelated };
  };
  const [mine, isFree, current, merge] = await Promise.all([
    notWork(cwd).then((others) => shortStatus(cwd, [".", ...others])),
    takesMerges(repo),
    checkedOutBranch(repo),
    tried(),
  ]);
  return { ...merge, uncommitted: mine.length, baseReady: current === base && isFree };
}

/** The whole repository, not only the project's folder in it; the plan file may lie in either. */
const whole = async (repo: string) => [":(top)", ...(await notWork(repo)), ":(top,exclude).quillmoor/plan.md"];

/**
 * A submodule stands where it stood before a merge moved it, which is no work of the person's: committed, it would
 * undo the merge. And no merge touches what is inside.
 */
export const uncommittedIn = async (repo: string) => shortStatus(repo, await whole(repo), "--ignore-submodules=all");

/** What the app saves to a project for the person, workflows and MCP servers. An agent commits what it writes there. */
const SAVED = [".quillmoor/workflows/", ".mcp.json"];
const isSaved = (path: string) => /(?:^|\/)(?:\.quillmoor\/workflows\/|\.mcp\.json$)/.test(path);

/**
 * Nothing in the person's checkout stands in a merge's way. What the app saved to the project doesn't, until it is
 * staged: else each change of it would hold up all agents until somebody commits it by hand.
 */
async function takesMerges(repo: string): Promise<boolean> {
  // What is staged or half merged is the person's, even the plan file: backing out would take it along.
  const found = await Promise.all([ownWork(repo), stagedIn(repo)]);
  return found.flat().length === 0 && !(await isMerging(repo));
}

async function ownWork(repo: string): Promise<string[]> {
  const saved = SAVED.flatMap((path) => [`:(exclude)${path}`, `:(top,exclude)${path}`]);
  return shortStatus(repo, [...(await whole(repo)), ...saved], "--ignore-submodules=all");
}

/** Whether the merge would write one of those files, which isn't committed as it stands there. */
async function meetsSaved(top: string, { files }: Merged): Promise<boolean> {
  const paths = files.flatMap(({ path }) => (isSaved(path) ? `:(top,literal)${path}` : []));
  return paths.length > 0 && (await shortStatus(top, paths)).length > 0;
}

interface MergeOptions {
  /** The commit of the branch that somebody looked at; its head as it is now when absent. */
  head?: string;
  squash?: boolean;
  /** The squashed commit's. */
  message?: string;
  /** Who commits the merge, where that isn't git's own setting. */
  env?: Record<string, string>;
}

const merges = inTurnAt();

/** Settles when no merge is under way. */
export const mergesOver = merges.rest;

/** In each checkout one after the other. */
async function inLine<T>(folder: string, job: (top: string) => Promise<T>): Promise<T> {
  const top = await topOf(folder);
  return merges(top, () => job(top));
}

/** Merges the branch into its base in the person's checkout, or leaves that as it was. Gives what it merged. */
export const mergeInto = (repo: string, branch: string, base: string, options: MergeOptions = {}): Promise<string> =>
  inLine(repo, (top) => mergeNow(repo, top, branch, base, options));

/** Takes back what the app's end cut short, once git is through with it. Gives the stash of what was edited meanwhile. */
export async function settleIn(folder: string): Promise<string> {
  const edits = await inLine(folder, async (top) => settleBegun(top, await noteIn(top)));
  if (edits !== null) return edits;
  await pause(1_000, undefined, { ref: false });
  return settleIn(folder);
}

async function mergeNow(
  repo: string,
  top: string,
  branch: string,
  base: string,
  options: MergeOptions,
): Promise<string> {
  const note = await noteIn(top);
  await settleBegun(top, note);
  const start = await assertBranch(repo, base);
  const onto = await revision(repo, base);
  // The agent may commit at any moment: what was looked at is what is merged.
  const from = options.head ?? (await assertBranch(repo, branch));
  const { ahead, unrelated } = await beyond(repo, from, start);
  if (unrelated) throw new Refusal(unrelatedMessage(branch, base));
  if (ahead === 0) throw new NothingToMerge(branch, base);
  // A commit, where the agent was hired on no branch, or a branch of a remote.
  if (onto === base) {
    throw new Refusal(
      `${base} is no branch of ${repo}, so nothing can be merged into it: compare with a branch first.`,
    );
  }
  const current = await checkedOutBranch(repo);
  if (current !== base) {
    throw new Refusal(`${base} is not checked out in ${repo} (it is on ${current}); switch to ${base} first.`);
  }
  const uncommitted = new Refusal(`${repo} has uncommitted changes; commit or stash them before merging.`);
  if (!(await takesMerges(repo))) throw uncommitted;
  const merged = await incoming(top, from);
  if (merged.conflicts.length) throw new Refusal(inConflict(merged.conflicts, base));
  // As after a squashed merge that was there before the app could say so: git has nothing to commit then.
  if (options.squash && !merged.files.length) return from;
  if (await meetsSaved(top, merged)) throw uncommitted;
  const { files, repositories } = await wouldOverwrite(top, merged.files);
  if (files.length) {
    throw new Refusal(
      `Merging ${branch} would write over what git ignores in ${repo}: ${named(files)}. Move it away first.`,
    );
  }
  if (repositories.length) {
    throw new Refusal(
      `Merging ${branch} would replace a repository inside ${repo}: ${named(repositories)}. Move what is in it away first.`,
    );
  }
  const failure = await attempt(top, { branch, from }, merged, note, options);
  if (!failure) return from;
  const { error, conflicted, edits, trouble } = failure;
  if (trouble) {
    throw new Refusal(because(`The merge did not go through, and ${repo} could not be put back`, gitSaid(trouble)));
  }
  const why = conflicted.length
    ? inConflict(conflicted, base)
    : because(`The merge did not go through, and ${base} is unchanged`, gitSaid(error));
  // There was none before, so it came meanwhile: from a hook that also writes elsewhere, or from the person.
  const edited = (await ownWork(repo)).map((line) => line.slice("?? ".length));
  const notes = [
    edits && "What was edited in the merged files meanwhile is in git's stash.",
    edited.length && `What was edited meanwhile stands as it is: ${named(edited)}.`,
  ].filter(Boolean);
  throw new Refusal(
    notes.length ? [`${why.replace(/\.$/, "")}.`, ...notes].join(why.includes("\n") ? "\n" : " ") : why,
  );
}

const inConflict = (paths: string[], base: string): string =>
  `Merge conflict in ${named(paths)}; the merge was aborted and ${base} is unchanged. Tell the agent "${solveConflicts(base)}", then merge again.`;

interface Failure {
  error: unknown;
  conflicted: string[];
  /** The stash that keeps what was edited while the merge was under way. */
  edits: string;
  /** Why the checkout could not be put back. */
  trouble?: unknown;
}

/** Merges, or puts the checkout back and tells what went wrong. */
async function attempt(
  top: string,
  { branch, from }: { branch: string; from: string },
  merged: Merged,
  note: string,
  options: MergeOptions,
): Promise<Failure | null> {
  const onto = await git(top, "rev-parse", "HEAD^{commit}");
  let edits = "";
  let isEdited = false;
  let squashed = false;

  const undo = async (failure: unknown) => {
    const under = await mergedCommit(top);
    const own = under === from;
    if (squashed || hasBegun(failure, own) || (await isStaged(top, merged))) edits ||= await unstageMerge(top, merged);
    if (!(await stagedIn(top)).length) {
      const { byMerge, edited } = await writtenBy(merged, top);
      isEdited = edited.length > 0;
      await rewrite(top, byMerge);
    }
    if (own || !under) await forgetMerge(top);
  };
  const step = async (args: string[], config: string[] = []) => {
    // By this setting, which means nothing to git, its command is known again.
    const command = `quillmoor.merge=${randomUUID()}`;
    const stop = noteBegun(note, { from, onto, command });
    await gitRun(top, ["-c", command, ...config, ...args], {
      env: options.env,
      outlives: true,
      async undo(failure) {
        await undo(failure);
        if (edits || isEdited) throw failure;
      },
    }).finally(stop);
  };

  try {
    await tryFilters(top, merged.files);
    // Said in full, since the person's settings may ask for another kind of merge, or for none that commits.
    if (options.squash) {
      await step(["merge", "--ff", "--squash", from], NO_SIDEWAYS);
      squashed = true;
      await step(["commit", ...asWritten(options.message?.trim() || `Merge ${branch}`)]);
    } else {
      // As git itself words the merge of a branch.
      const { stdout } = await gitRun(top, ["fmt-merge-msg"], { input: `${from}\t\tbranch '${branch}' of .\n` });
      const how = ["--no-squash", "--commit", "--no-ff", "--no-edit", "-m", stdout.trim()];
      await step(["merge", ...how, from], NO_SIDEWAYS);
    }
  } catch (error) {
    // Git may stumble once it has committed: over a folder that a hook put in a file's place, as it tells what changed.
    const isCommitted = squashed
      ? (await git(top, "rev-parse", "--verify", "--quiet", "HEAD^").catch(() => "")) === onto
      : await gitOk(top, "merge-base", "--is-ancestor", from, "HEAD");
    if (isCommitted) {
      await forgetMerge(top);
      await forgetBegun(note);
      return null;
    }
    const conflicted = await unmerged(top).catch(() => []);
    const trouble = await undo(error).then(
      () => undefined,
      (trouble) => trouble,
    );
    // What couldn't be put back is tried again before the next merge.
    if (!trouble) await forgetBegun(note);
    return { error, conflicted, edits, trouble };
  }
  await forgetBegun(note);
  return null;
}

/**
 * Git has written all of it, and stumbled then: over settings of submodules that came along, as it tells what changed. To
 * write the index as a tree would wait for a lock that another git holds.
 */
const isStaged = async (top: string, { tree, files }: Merged): Promise<boolean> =>
  files.length > 0 && (await stagedIn(top, tree).catch(() => [""])).length === 0;

/**
 * Whether a merge that failed had changed anything. If not, what is staged now is somebody's who was quicker.
 * `own` tells that git notes this merge as under way, which it also does when it couldn't begin.
 */
function hasBegun(failure: unknown, own: boolean): boolean {
  if (!(failure instanceof GitError)) return own;
  if (/^error: (?:Unable to write index|.* would be overwritten by merge)/m.test(failure.stderr)) return false;
  return own || failure.code === 1;
}
