import { existsSync } from "node:fs";
import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { gitBytes, gitNames, gitOk, pieces, raw } from "./git";
import { named } from "./lists";
import { writeNames } from "./names";
import { isText, MAX_FILE, readBytes } from "./paths";
import { gitDirOf, mergedCommit } from "./repository";

/** A merge is under way, which is committed even when it changes nothing. */
export const isMerging = async (cwd: string): Promise<boolean> => (await mergedCommit(cwd)) !== null;

/**
 * A merge, a pick, a revert or a rebase is under way: all that it staged belongs into one commit, wherever in the repository
 * it lies.
 */
export const endsWithAll = async (cwd: string): Promise<boolean> =>
  (await isMerging(cwd)) ||
  (await isAt(cwd, "CHERRY_PICK_HEAD")) ||
  (await isAt(cwd, "REVERT_HEAD")) ||
  isReplaying(await gitDirOf(cwd));

const isAt = (cwd: string, commit: string) => gitOk(cwd, "rev-parse", "--verify", "--quiet", commit);

/** A rebase has stopped at a commit that it couldn't make; where it was told to stop, that one is made. */
const isReplaying = (gitDir: string) =>
  existsSync(join(gitDir, "rebase-merge/stopped-sha")) && !existsSync(join(gitDir, "rebase-merge/amend"));

/**
 * What a merge under way brings belongs into its commit. Left out, it would count as undone, and be undone wherever this
 * branch is merged later.
 */
export async function refuseLeavingOut(cwd: string, paths: readonly string[]): Promise<void> {
  const merged = await mergedCommit(cwd);
  if (!merged) return;
  const since = ["diff", "--name-only", "-z", "--no-renames", "--relative", `HEAD...${merged}`, "--"];
  // Two histories without a common beginning have no such list.
  const brought = new Set(pieces(await raw(cwd, ...since).catch(() => "")));
  const left = paths.filter((path) => brought.has(path));
  if (left.length === 0) return;
  throw new Refusal(`${named(left)}: the merge that is under way brings this, so it is committed with it.`);
}

interface Conflict {
  path: string;
  /** Holds git's markers; is no text and still as git left it; or somebody has been at it. */
  state: "torn" | "untouched" | "edited";
}

/** The files in conflict. A diff would fail where git can't read the settings of submodules. */
export async function unmerged(cwd: string, options?: Parameters<typeof gitNames>[2]): Promise<string[]> {
  const entries = await gitNames(cwd, ["ls-files", "--unmerged", "-z"], options);
  return [...new Set(entries.map((entry) => entry.slice(entry.indexOf("\t") + 1)))];
}

/** How those in conflict stand, all of them or those among `wanted`. */
export async function conflicts(cwd: string, wanted?: readonly string[]): Promise<Conflict[]> {
  const paths = await unmerged(cwd);
  const asked = wanted ? wanted.filter((path) => paths.includes(path)) : paths;
  return Promise.all(asked.map(async (path) => ({ path, state: await stateOf(cwd, path) })));
}

async function stateOf(cwd: string, path: string): Promise<Conflict["state"]> {
  const full = join(cwd, path);
  const entry = await lstat(writeNames(full)).catch(() => null);
  if (!entry?.isFile() || entry.size > MAX_FILE) return "edited";
  const content = await readBytes(full, path);
  if (isText(content)) return /^(<{7}|\|{7}|>{7}) /m.test(content.toString("latin1")) ? "torn" : "edited";
  // Both sides have it, and git put ours there without a mark.
  const [ours, theirs] = await Promise.all(
    [2, 3].map((side) =>
      gitBytes(cwd, ["cat-file", "blob", `:${side}:./${path}`]).then(
        ({ stdout }) => stdout,
        () => null,
      ),
    ),
  );
  return theirs && ours?.equals(content) ? "untouched" : "edited";
}

export function refuseTorn(found: Conflict[]): void {
  const torn = found.filter(({ state }) => state === "torn").map(({ path }) => path);
  if (torn.length === 0) return;
  const hold = torn.length === 1 ? "holds" : "hold";
  throw new Refusal(`${named(torn)} still ${hold} conflict markers: settle the conflict before you commit it.`);
}

export function refuseOpen(found: Conflict[]): void {
  if (found.length === 0) return;
  const paths = found.map(({ path }) => path);
  throw new Refusal(`${named(paths)}: the conflict is not settled. Stage what is to stay as it is now.`);
}
