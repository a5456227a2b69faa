// What the hooks tell of branches that move, and what git knows about it.
import { readFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { realFolder } from "../../base/folders";
import { git, gitNames, gitOk, lines } from "../../git/git";
import { gitFolders, isAlone } from "../../git/gitFiles";
import { ofCommits } from "../../git/ofCommits";
import { pastOf } from "../../git/ownCommits";

/** `from` is absent for a new branch, `to` for one that is deleted. */
export interface Move {
  ref: string;
  from?: string;
  to?: string;
}

/** An answer that comes later than this finds nobody waiting. */
const QUICK = { timeoutMs: 5_000 };
const HEADS = "refs/heads/";
const REMOTES = "refs/remotes/";

export const headRef = (branch: string): string => HEADS + branch;
export const branchOf = (ref: string): string => ref.slice(HEADS.length);

const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : []);
const commitIn = (value = ""): string | undefined =>
  /^[0-9a-f]{40,64}$/.test(value) && /[^0]/.test(value) ? value : undefined;

/** The three lists of a hook's call. What moves without a branch has the name HEAD. */
export function allMoves({ refs, olds, news }: Record<string, unknown>): Move[] {
  const [from, to] = [texts(olds), texts(news)];
  return texts(refs).map((ref, at) => ({ ref, from: commitIn(from[at]), to: commitIn(to[at]) }));
}
export const movesIn = (payload: Record<string, unknown>): Move[] =>
  allMoves(payload).filter(({ ref }) => ref.startsWith("refs/"));

/** Where the branches stand before they move: a forced move doesn't say, and reads as if they were new. */
export async function standing(folder: string, moves: readonly Move[]): Promise<Move[]> {
  const forced = moves.filter(({ from }) => !from).map(({ ref }) => ref);
  if (forced.length === 0) return [...moves];
  const printed = await git(folder, "for-each-ref", "--format=%(objectname) %(refname)", ...forced).catch(() => "");
  const now = new Map(lines(printed).map((line) => line.split(" ", 2).reverse() as [string, string]));
  return moves.map((move) => ({ ...move, from: move.from ?? now.get(move.ref) }));
}

/**
 * What the last fetch brought, of that branch or at all. A fetch straight into a branch moves that one first: until then only
 * its own notes tell where the commits come from.
 */
export async function fetchedHeads(gitDir: string, branch?: string): Promise<string[]> {
  const notes = lines(await readFile(join(gitDir, "FETCH_HEAD"), "utf8").catch(() => ""));
  const asked = branch === undefined ? notes : notes.filter((line) => line.includes(`\tbranch '${branch}' of `));
  return asked.flatMap((line) => commitIn(line.split("\t", 1)[0]) ?? []);
}

/** The commits that the remotes' branches of that name point at, as far as they were fetched. */
export async function remoteHeads(folder: string, gitDir: string, branch: string): Promise<string[]> {
  const [known, fetched] = await Promise.all([
    git(folder, "for-each-ref", "--format=%(objectname)", `${REMOTES}*/${branch}`).catch(() => ""),
    fetchedHeads(gitDir, branch),
  ]);
  return [...lines(known), ...fetched];
}

export const isPartOf = (folder: string, commit: string, of: string): Promise<boolean> =>
  gitOk(folder, "merge-base", "--is-ancestor", commit, of);

/**
 * The files, from the top, in which a move brings work that neither the branch nor anything in `known` had; null when git
 * can't tell. A merge or a rebase brings nothing of its own, unless something was changed on the way.
 */
export async function newWork(folder: string, { from, to }: Move, known: readonly string[]): Promise<string[] | null> {
  if (!to || from === to) return [];
  const range = from ? ["--right-only", "--cherry-pick", `${from}...${to}`] : [to];
  const log = ["log", "-c", "--name-only", "-z", "--no-show-signature", "--format=", "--ignore-missing"];
  const files = await gitNames(folder, [...log, ...range, "--not", ...known, "--"], QUICK).catch(() => null);
  return files && [...new Set(files)];
}

/** The commits at which the branch ever stood, without those that others made: where it began, and what it was only moved to. */
export async function headsMade(folder: string, branch: string): Promise<ReadonlySet<string>> {
  const moved = /^(?:(?:branch|reset): |(?:merge|pull|fetch)\b.*: fast-forward$)/i;
  const past = await pastOf(folder, headRef(branch));
  const made = past.filter(({ commit, by }) => !moved.test(by) && !by.endsWith(` onto ${commit}`));
  return new Set(made.map(({ commit }) => commit));
}

/**
 * The remotes that lead back to this repository, by which an agent gets the person's work: what they have was taken nowhere.
 */
async function leadingBack(folder: string): Promise<string[]> {
  const own = (await gitFolders(folder))?.common;
  const urls = await git(folder, "config", "--get-regexp", "^remote\\..*\\.url$").catch(() => "");
  const back = lines(urls).map(async (line) => {
    const [, name, url = ""] = /^remote\.(.+)\.url (?:file:\/\/)?(.+)$/.exec(line) ?? [];
    const at = resolve(folder, url);
    const isHere = own !== undefined && (realFolder(at) === own || (await gitFolders(at))?.common === own);
    return isHere && name ? [name] : [];
  });
  return (await Promise.all(back)).flat();
}

/** What the other remotes have, for git's lists of commits. */
export const sent = async (folder: string): Promise<string[]> => [
  ...(await leadingBack(folder)).map((name) => `--exclude=${name}/*`),
  "--remotes",
];

interface SentBranch {
  /** With its remote's in front. */
  name: string;
  commit: string;
}

/** The branches of those remotes. */
export async function sentBranches(folder: string): Promise<SentBranch[]> {
  const folders = await gitFolders(folder);
  if (folders && (await isAlone(folders))) return [];
  const list = ["for-each-ref", "--format=%(objectname) %(refname:lstrip=2)", "refs/remotes"];
  const branches = lines(await git(folder, ...list)).map((line) => {
    const end = line.indexOf(" ");
    return { commit: line.slice(0, end), name: line.slice(end + 1) };
  });
  const back = await leadingBack(folder);
  return branches.filter(({ name }) => !back.some((remote) => name.startsWith(`${remote}/`)));
}

/** Whether one of those commits has that one below it. There may be thousands: they are one question. */
export const isWithin = ofCommits(
  async (folder, commit, ...tips) => (await git(folder, "rev-list", "-1", commit, "--not", ...tips, "--")) === "",
);

/** The files of the commit that is about to be made; `index` is the name of the one that git takes them from. */
export async function stagedFiles(folder: string, gitDir: string, index: string): Promise<string[]> {
  const diff = ["diff", "--cached", "--name-only", "--no-renames", "--no-ext-diff", "-z"];
  const env = { GIT_INDEX_FILE: join(gitDir, index) };
  return gitNames(folder, diff, { ...QUICK, env }).catch(() => []);
}

/** When a push moved the remote branch, if that moved it last; in milliseconds, though git counts whole seconds. */
export async function pushedAt(folder: string, ref: string): Promise<number | undefined> {
  const log = ["log", "-g", "-1", "--no-show-signature", "--date=unix", "--format=%gd %gs", ref, "--"];
  const told = /@\{(\d+)\} update by push$/.exec(await git(folder, ...log).catch(() => ""));
  return told ? Number(told[1]) * 1_000 : undefined;
}
