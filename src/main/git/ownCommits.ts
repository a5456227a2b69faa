// Whose commits are these? Whoever tells of an agent's work asks here.
import type { AgentRecord } from "../../shared/agents";
import { git, lines } from "./git";
import { revision, standingBase } from "./repository";

/** Where somebody works; without a branch of their own, in a folder that others commit in, too. */
export type Workplace = Pick<AgentRecord, "cwd" | "branch" | "base" | "repoPath">;

/** What git notes of a step that makes a commit; a branch that moves to another one makes none. */
const MAKES =
  /^(?:commit|cherry-pick|revert|am)\b|^[^:]*(?:\((?:pick|reword|edit|squash|fixup|continue)\):|: Merge made )/;

/** Where the folder stood, the last first, and by what it came there. */
export async function pastOf(folder: string): Promise<{ commit: string; by: string }[]> {
  const log = ["log", "-g", "--no-show-signature", "--format=%H %gs", "HEAD", "--"];
  return lines(await git(folder, ...log).catch(() => "")).map((line) => {
    const end = line.indexOf(" ");
    return { commit: line.slice(0, end), by: line.slice(end + 1) };
  });
}

/**
 * Those in the range that are the work of who works there, the newest first: what was made in the folder, and what neither its
 * base nor a remote has. On a branch of their own all is theirs that a remote has there; the rest was taken over from others.
 */
export async function ownCommits(place: Workplace, range: readonly string[]): Promise<string[]> {
  const { cwd, branch, base, repoPath } = place;
  const others = [...(branch ? [`--exclude=*/${branch}`] : []), "--remotes"];
  if (branch && base) others.push(await revision(cwd, await standingBase(repoPath, base)));
  const list = async (...less: string[]) => lines(await git(cwd, "rev-list", ...less, ...range, "--"));
  // The second "--not" ends the first.
  const [all, nobodys, past] = await Promise.all([list(), list("--not", ...others, "--not"), pastOf(cwd)]);
  const made = past.flatMap(({ commit, by }) => (MAKES.test(by) ? commit : []));
  const own = new Set([...nobodys, ...made]);
  return all.filter((commit) => own.has(commit));
}
