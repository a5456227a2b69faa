import type { Unmerged } from "../../shared/agents";
import { basesOf } from "./branches";
import { git, gitOk, gitRun, lines, raw } from "./git";
import { tryMerge } from "./incoming";
import { ofCommits } from "./ofCommits";
import { branchHead, standingBase } from "./repository";

/** Whether merging the branch would change nothing there. Of a picture in conflict git keeps what is there already. */
async function holds(folder: string, commit: string, head: string): Promise<boolean> {
  const { tree, conflicts } = await tryMerge(folder, head, commit);
  return conflicts.length === 0 && gitOk(folder, "diff", "--quiet", "--ignore-submodules=none", commit, tree, "--");
}

/** The newest commit there that changes the same as one of the branch, or as all of them together. */
async function lastCopy(folder: string, commit: string, head: string): Promise<string | undefined> {
  const tree = await git(folder, "rev-parse", `${head}^{tree}`);
  const fork = await git(folder, "merge-base", commit, head);
  // Git compares commits: this one is on no branch, and always the same.
  const by = "- <-> 0 +0000";
  const input = `tree ${tree}\nparent ${fork}\nauthor ${by}\ncommitter ${by}\n\n`;
  const { stdout: all } = await gitRun(folder, ["hash-object", "-t", "commit", "-w", "--stdin"], { input });
  const range = [`${commit}...${all.trim()}`, head, "--"];
  const marked = lines(await git(folder, "rev-list", "--no-merges", "--left-only", "--cherry-mark", ...range));
  return marked.find((row) => row.startsWith("="))?.slice(1);
}

const look = ofCommits(async (folder, head, base) => {
  if (await gitOk(folder, "merge-base", "--is-ancestor", head, base)) return true;
  // A commit may be there for its own sake, as one that starts a build: nothing tells that such a one was merged.
  const changing = ["rev-list", "-1", "--full-history", "--no-merges", head, "--not", base, "--", ":/"];
  if (!(await git(folder, ...changing))) return false;
  if (await holds(folder, base, head)) return true;
  // Others may have gone on with the same lines since.
  const copy = await lastCopy(folder, base, head);
  return copy !== undefined && holds(folder, copy, head);
});

/**
 * Whether the base has, or had, all work of `head`: whoever merged it, as it is, as copies of its commits or as one commit of
 * its own. What can't be told for sure isn't there. Both are whole commit ids.
 */
export const isMerged = (folder: string, head: string, base: string): Promise<boolean> =>
  look(folder, head, base).catch(() => false);

const isInOne = async (repo: string, head: string, bases: readonly string[]): Promise<boolean> =>
  (await Promise.all(bases.map((base) => isMerged(repo, head, base)))).includes(true);

const LOG = ["log", "--no-show-signature", "--encoding=UTF-8"];

/** What the branch has that its base lacks. */
export async function unmerged(repo: string, branch: string, wanted: string | null | undefined): Promise<Unmerged> {
  const base = await standingBase(repo, wanted);
  const head = await branchHead(repo, branch);
  const bases = head ? await basesOf(repo, base) : [];
  if (!head || (await isInOne(repo, head, bases))) return { branch, base, subjects: [] };
  const printed = await raw(repo, ...LOG, "--format=%s", head, "--not", ...bases, "--");
  // One without a message counts as well.
  return { branch, base, subjects: printed.split("\n").slice(0, -1) };
}

/** Those of the commits that are on other branches, and on neither that one nor its base. */
export async function unmergedBeside(
  repo: string,
  { branch, base }: Unmerged,
  commits: readonly string[],
): Promise<NonNullable<Unmerged["others"]>> {
  if (commits.length === 0) return [];
  const asked = new Set(commits);
  const [own, bases] = [branch ? await branchHead(repo, branch) : null, await basesOf(repo, base)];
  const known = [...bases, ...(own ? [own] : [])];
  const found = new Map<string, string[]>();
  for (const line of lines(await raw(repo, ...LOG, "--format=%H %S %s", "--branches", "--not", ...known, "--"))) {
    const [, sha = "", on = "", subject = ""] = /^(\S+) (?:refs\/heads\/)?(\S+) (.*)$/.exec(line) ?? [];
    if (asked.has(sha)) found.set(on, [...(found.get(on) ?? []), subject]);
  }
  const left = [...found].map(async ([on, subjects]) => {
    const head = await branchHead(repo, on);
    return head && (await isInOne(repo, head, bases)) ? [] : { branch: on, subjects };
  });
  return (await Promise.all(left)).flat();
}
