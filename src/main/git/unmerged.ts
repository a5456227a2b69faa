import type { Unmerged } from "../../shared/agents";
import { basesOf } from "./branches";
import { git, gitRun, lines, raw } from "./git";
import { differences, tryMerge } from "./incoming";
import { pathspecs } from "./names";
import { ofCommits } from "./ofCommits";
import { branchHead, standingBase } from "./repository";

/** A commit for git to compare with. It is on no branch, and always the same. */
async function made(folder: string, tree: string, ...parents: string[]): Promise<string> {
  const by = "- <-> 0 +0000";
  const above = parents.map((parent) => `parent ${parent}\n`).join("");
  const input = `tree ${tree}\n${above}author ${by}\ncommitter ${by}\n\n`;
  return (await gitRun(folder, ["hash-object", "-t", "commit", "-w", "--stdin"], { input })).stdout.trim();
}

/** Whether that commit has all work of the branch. */
async function holds(folder: string, commit: string, head: string): Promise<boolean> {
  const tree = await git(folder, "rev-parse", `${commit}^{tree}`);
  const hasAll = async (there: string) => {
    // Not the other way round: people have git keep some files as they are where it merges.
    const merged = await tryMerge(folder, there, head);
    return merged.conflicts.length === 0 && merged.tree === tree;
  };
  if (!(await hasAll(commit))) return false;
  // What the branch took back since it was merged is no change against where it began, but against its own commits it is: the
  // last ones tell.
  const differ = pathspecs((await differences(folder, commit, head)).map(({ path }) => path));
  if (differ.length === 0) return true;
  const own = await git(folder, "rev-list", "-50", "--full-history", head, "--not", commit, "--", ...differ);
  for (const step of lines(own)) if (!(await hasAll(await made(folder, tree, commit, step)))) return false;
  return true;
}

const look = ofCommits(async (folder, head, base) => {
  const fork = await git(folder, "merge-base", base, head);
  if (fork === head) return true;
  const [before, tree = ""] = lines(await git(folder, "rev-parse", `${fork}^{tree}`, `${head}^{tree}`));
  if (before === tree) {
    // It never changed anything, or took it back, or has taken in the base, which had it already.
    const parents = lines(await git(folder, "rev-parse", `${head}^@`));
    return parents.length > 1 && (await Promise.all(parents.map((one) => isMerged(folder, one, base)))).every(Boolean);
  }
  if (await holds(folder, base, head)) return true;
  // Others may have gone on with the same lines since the newest commit that changes the same as one of it, or as all.
  const range = [`${base}...${await made(folder, tree, fork)}`, head, "--"];
  const marked = lines(await git(folder, "rev-list", "--no-merges", "--left-only", "--cherry-mark", ...range));
  const copy = marked.find((row) => row.startsWith("="))?.slice(1);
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
