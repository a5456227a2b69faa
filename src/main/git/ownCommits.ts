// Whose commits are these? Whoever tells of an agent's work asks here.
import type { AgentRecord } from "../../shared/agents";
import { git, lines } from "./git";
import { revision, standingBase } from "./repository";

/** Where somebody works; without a branch of their own, in a folder that others commit in, too. */
export type Workplace = Pick<AgentRecord, "cwd" | "branch" | "base" | "repoPath">;

/** What git notes of a step that makes a commit; a branch that moves to another one makes none. */
const MAKES =
  /^(?:commit|cherry-pick|revert|am)\b|^[^:]*(?:\((?:pick|reword|edit|squash|fixup|continue)\):|: Merge made )/;

/** Where the folder stood, or a branch, the last first, and by what it came there. */
export async function pastOf(folder: string, ref = "HEAD"): Promise<{ commit: string; by: string }[]> {
  const log = ["log", "-g", "--no-show-signature", "--format=%H %gs", ref, "--"];
  return lines(await git(folder, ...log).catch(() => "")).map((line) => {
    const [commit = "", by = ""] = line.split(/ (.*)/);
    return { commit, by };
  });
}

/**
 * What tells which commits in the range are the work of who works there: what was made in the folder, and what neither its base
 * nor a remote has. On a branch of their own all is theirs that a remote has there; the rest was taken over from others.
 */
export async function ownWork(place: Workplace, range: readonly string[]): Promise<ReadonlySet<string>> {
  const { cwd, branch, base, repoPath } = place;
  const others = [...(branch ? [`--exclude=*/${branch}`] : []), "--remotes"];
  if (branch && base) others.push(await revision(cwd, await standingBase(repoPath, base)));
  // The second "--not" ends the first.
  const nobodys = git(cwd, "rev-list", "--not", ...others, "--not", ...range, "--").then(lines);
  const [here, past] = await Promise.all([nobodys, pastOf(cwd)]);
  const made = past.flatMap(({ commit, by }) => (MAKES.test(by) ? commit : []));
  return new Set([...here, ...made]);
}

/** Those commits themselves, the newest first. */
export async function ownCommits(place: Workplace, range: readonly string[]): Promise<string[]> {
  const all = git(place.cwd, "rev-list", ...range, "--").then(lines);
  const [commits, own] = await Promise.all([all, ownWork(place, range)]);
  return commits.filter((commit) => own.has(commit));
}
