import type { Unmerged } from "../../shared/agents";
import { git, lines, raw } from "./git";
import { tryMerge } from "./incoming";
import { branchHead, revision, standingBase } from "./repository";

/** What the branch has that its base lacks, here and on the remotes; nothing where a squashed merge took it there. */
export async function unmerged(repo: string, branch: string, wanted: string | null | undefined): Promise<Unmerged> {
  const base = await standingBase(repo, wanted);
  const none = { branch, base, subjects: [] };
  if (!(await branchHead(repo, branch))) return none;
  const [from, onto] = [`refs/heads/${branch}`, await revision(repo, base)];
  const log = ["log", "--no-merges", "--no-show-signature", "--encoding=UTF-8", "--format=%s", from];
  const subjects = lines(await raw(repo, ...log, "--not", onto, `--remotes=*/${base}`, "--"));
  if (subjects.length === 0) return none;
  const { tree } = await tryMerge(repo, from, onto).catch(() => ({ tree: "" }));
  return tree === (await git(repo, "rev-parse", `${onto}^{tree}`)) ? none : { branch, base, subjects };
}

/** Those of the commits that are on other branches, and on neither that one nor its base. */
export async function unmergedBeside(
  repo: string,
  { branch, base }: Unmerged,
  commits: readonly string[],
): Promise<NonNullable<Unmerged["others"]>> {
  if (commits.length === 0) return [];
  const asked = new Set(commits);
  const own = branch ? await branchHead(repo, branch) : null;
  const known = [await revision(repo, base), `--remotes=*/${base}`, ...(own ? [own] : [])];
  const log = ["log", "--no-merges", "--no-show-signature", "--encoding=UTF-8", "--format=%H %S %s", "--branches"];
  const found = new Map<string, string[]>();
  for (const line of lines(await raw(repo, ...log, "--not", ...known, "--"))) {
    const [, sha = "", on = "", subject = ""] = /^(\S+) (?:refs\/heads\/)?(\S+) (.*)$/.exec(line) ?? [];
    if (asked.has(sha)) found.set(on, [...(found.get(on) ?? []), subject]);
  }
  return [...found].map(([on, subjects]) => ({ branch: on, subjects }));
}
