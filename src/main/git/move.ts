// Moves an agent's branch onto its base when the two share no history any more. The commits are replayed in a worktree made
// for that; the agent's own changes in one step at the end, so whatever ends the app before leaves the branch as it was.
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { inTurn } from "../../shared/inTurn";
import { MOVE_MAX, type Moved, type MovePlan, type MoveRefusal } from "../../shared/move";
import { Refusal } from "../../shared/refusal";
import { assertBranch } from "./branches";
import { git, gitOk, gitRun, lines, pieces, raw } from "./git";
import { differences, tryFilters, wouldOverwrite } from "./incoming";
import { uncommittedIn } from "./merge";
import { branchHead, checkedOutBranch, revision, topOf } from "./repository";
import { NO_SIDEWAYS, rewrite, writtenBy } from "./takeBack";

export class MoveError extends Refusal {
  constructor(readonly refusal: MoveRefusal) {
    super(refusal.message);
  }
}

/** Where branches are kept as they were before a move. */
export const BACKUPS = "qm/backup/";

export const isBackup = (name: string): boolean =>
  name.startsWith(BACKUPS) && /^[\w./-]+$/.test(name.slice(BACKUPS.length));

const FORMAT = ["--no-walk=unsorted", "--no-show-signature", "--encoding=UTF-8", "--format=%H%x1f%cI%x1f%s"];

interface Commit {
  sha: string;
  committed: string;
  subject: string;
}

async function commitsOf(cwd: string, ids: readonly string[]): Promise<Commit[]> {
  if (ids.length === 0) return [];
  return lines(await git(cwd, "log", ...FORMAT, ...ids, "--")).map((line) => {
    const [sha = "", committed = "", ...subject] = line.split("\x1f");
    return { sha, committed, subject: subject.join("\x1f") };
  });
}

/** Which of the branch's commits are its own, by what each changes. */
export async function unrelatedPlan(
  cwd: string,
  branch: string,
  base: string,
): Promise<Pick<MovePlan, "mine" | "already">> {
  const rows = lines(await git(cwd, "cherry", await revision(cwd, base), await revision(cwd, branch)));
  const ids = rows.filter((row) => row.startsWith("+ ")).map((row) => row.slice(2));
  const known = await commitsOf(cwd, ids.slice(0, MOVE_MAX)).catch(() => []);
  const subjects = new Map(known.map(({ sha, subject }) => [sha, subject]));
  return {
    mine: ids.map((sha) => ({ sha, subject: subjects.get(sha) ?? "" })),
    already: rows.length - ids.length,
  };
}

interface MoveOptions {
  /** The branch's head as the person saw it. */
  head: string;
  /** Who commits. */
  env?: Record<string, string>;
  /** Throws when the agent has begun to work. */
  assertIdle?(): void;
}

/** One at a time, since each takes the same place beside the agent's worktree. */
const line = inTurn();

/** Settles when no move is under way. */
export const movesOver = line.rest;

/** Starts the branch again at its base, with the picked commits on top. */
export const moveOntoBase = (
  cwd: string,
  branch: string,
  base: string,
  pick: readonly string[],
  options: MoveOptions,
): Promise<Moved> => line(() => move(cwd, branch, base, pick, options));

async function move(
  cwd: string,
  branch: string,
  base: string,
  pick: readonly string[],
  { head, env = {}, assertIdle }: MoveOptions,
): Promise<Moved> {
  await assertReady(cwd, branch, head);
  if (pick.length > MOVE_MAX) throw new Refusal(`No more than ${MOVE_MAX} commits can be moved at once.`);
  const top = await topOf(cwd);
  const onto = await assertBranch(cwd, base);
  const replayed = await replay(top, onto, base, await commitsOf(cwd, pick), env);
  const backup = await keepBackup(cwd, branch, head);
  try {
    await turn(top, branch, head, replayed.head, async () => {
      await assertReady(cwd, branch, head);
      assertIdle?.();
    });
  } catch (error) {
    await gitOk(cwd, "branch", "-D", backup);
    throw error;
  }
  return { moved: replayed.moved, backup, head: replayed.head };
}

/** Puts a moved branch back to its backup, which stays. */
export const undoMove = (
  cwd: string,
  branch: string,
  backup: string,
  expectHead: string,
  assertIdle?: () => void,
): Promise<void> =>
  line(async () => {
    const changed = "The branch has changed since it was moved, so it is not put back.";
    if ((await branchHead(cwd, branch)) !== expectHead) throw new Refusal(changed);
    await assertReady(cwd, branch, expectHead);
    const to = await assertBranch(cwd, backup);
    await turn(await topOf(cwd), branch, expectHead, to, async () => {
      await assertReady(cwd, branch, expectHead);
      assertIdle?.();
    });
  });

/** Refuses what would lose work. */
async function assertReady(cwd: string, branch: string, head: string): Promise<void> {
  const count = (await uncommittedIn(cwd)).length;
  if (count > 0) {
    const files = count === 1 ? "1 file is" : `${count} files are`;
    const message = `${files} not committed: commit them first so nothing is lost.`;
    throw new MoveError({ kind: "uncommitted", message, count });
  }
  if ((await checkedOutBranch(cwd)) !== branch) {
    throw new MoveError({ kind: "branch", message: `${branch} is not the branch checked out here.` });
  }
  if ((await branchHead(cwd, branch)) !== head) {
    throw changedMeanwhile(branch);
  }
}

const changedMeanwhile = (branch: string) =>
  new MoveError({ kind: "branch", message: `${branch} has changed since you looked at it. Look again first.` });

// The person's hooks are for their own commits, and an earlier answer to a conflict is not one to this.
const QUIETLY = ["-c", "core.hooksPath=/dev/null", "-c", "rerere.enabled=false", "-c", "submodule.recurse=false"];

/** No agent's name has a dot, so no agent works there. */
const replayPlace = (top: string): string => `${top}.move`;

async function replay(top: string, onto: string, base: string, pick: Commit[], env: Record<string, string>) {
  const place = replayPlace(top);
  await rm(place, { recursive: true, force: true });
  try {
    // Forced twice, it also takes the place of one that was cut short.
    await git(top, ...QUIETLY, "worktree", "add", "--force", "--force", "--detach", place, onto);
    let moved = 0;
    for (const commit of pick) if (await applies(place, commit, base, env)) moved++;
    return { moved, head: await git(place, "rev-parse", "HEAD") };
  } finally {
    await clearReplay(top);
  }
}

/** Removes what a move left that was cut short. */
export async function clearReplay(top: string): Promise<void> {
  const place = replayPlace(top);
  if (!existsSync(place)) return;
  await gitOk(top, "worktree", "remove", "--force", "--force", place);
  await rm(place, { recursive: true, force: true });
}

/** Whether the commit still changes something there. */
async function applies(place: string, { sha, subject, committed }: Commit, base: string, env: Record<string, string>) {
  try {
    // With its old date it stays in the task in which it was made.
    await gitRun(place, [...QUIETLY, "cherry-pick", sha], { env: { ...env, GIT_COMMITTER_DATE: committed } });
    return true;
  } catch (error) {
    const files = pieces(await raw(place, "diff", "--name-only", "-z", "--diff-filter=U"));
    if (files.length > 0) {
      const message = `${sha.slice(0, 7)} does not apply on ${base}.`;
      throw new MoveError({ kind: "conflict", message, sha, subject, files });
    }
    // Only what became empty may be passed over: a commit that git couldn't sign leaves its changes staged.
    const picked = await git(place, "rev-parse", "--verify", "--quiet", "CHERRY_PICK_HEAD").catch(() => "");
    if (picked !== sha || !(await gitOk(place, "diff", "--cached", "--quiet", "HEAD"))) throw error;
    await git(place, "reset", "--hard");
    return false;
  }
}

/** A branch that keeps that head, under a name of its own. */
async function keepBackup(cwd: string, branch: string, head: string): Promise<string> {
  for (let n = 1; ; n++) {
    const name = `${BACKUPS}${branch.replace(/^qm\//, "")}-${stamp(new Date())}${n > 1 ? `-${n}` : ""}`;
    if (await branchHead(cwd, name)) continue;
    await git(cwd, "branch", "--no-track", name, head);
    return name;
  }
}

export function stamp(date: Date): string {
  const two = (value: number) => String(value).padStart(2, "0");
  const day = `${date.getFullYear()}${two(date.getMonth() + 1)}${two(date.getDate())}`;
  return `${day}-${two(date.getHours())}${two(date.getMinutes())}`;
}

/** Points the checked-out branch at another commit, files and all, or leaves both as they were. */
async function turn(
  top: string,
  branch: string,
  from: string,
  to: string,
  assertStill: () => Promise<void>,
): Promise<void> {
  const files = await differences(top, from, to);
  const inTheWay = await wouldOverwrite(top, files);
  const names = [...inTheWay.files, ...inTheWay.repositories];
  if (names.length > 0) {
    throw new Refusal(`This would write over what git ignores in ${top}: ${names.join(", ")}. Move it away first.`);
  }
  await tryFilters(top, files);
  await assertStill();
  if (from === to) return;
  const point = (at: string) => git(top, ...NO_SIDEWAYS, "checkout", "--no-overwrite-ignore", "-B", branch, at, "--");
  await point(to).catch(async (error) => {
    // A hook that fails afterwards gives git its exit code.
    if ((await branchHead(top, branch)) === to) return;
    await rewrite(top, (await writtenBy({ files }, top)).byMerge);
    throw error;
  });
  // The agent may have committed in the very last moment.
  const past = lines(await git(top, "log", "-g", "-2", "--no-show-signature", "--format=%H", branch, "--"));
  if (past[0] !== to || !past[1] || past[1] === from) return;
  await point(past[1]);
  throw changedMeanwhile(branch);
}
