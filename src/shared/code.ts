// An agent's work as git tells it: changes, status, history. Every path is relative to the agent's folder, with "/".

export interface FileChange {
  path: string;
  status: "added" | "deleted" | "modified";
  /** Of an uncommitted file: a merge left it in conflict. */
  conflict?: true;
  /** A repository of its own that no address is known of: git keeps only the name of its commit. */
  repository?: true;
}

/** The uncommitted files. One that was staged and edited again stands in two lists; conflicts stand in `changed`. */
export interface WorktreeStatus extends Record<"staged" | "changed" | "untracked", FileChange[]> {
  /** A merge is under way, which a commit concludes even where no file differs. */
  merging?: true;
}

/**
 * Both sides of a file's diff, a missing one empty. A link's side is where it points, a submodule's its commit.
 * With a `note` there is nothing to compare and its sentence stands in place of the diff.
 */
export interface DiffPair {
  original: string;
  current: string;
  note?: string;
}

/** A file's text on its way to a page. A long one goes as its bytes: to make a message of it would hold everybody up. */
export type SentText = string | Uint8Array;
export type SentPair = Record<"original" | "current", SentText> & Pick<DiffPair, "note">;

export const textOf = (sent: SentText): string =>
  typeof sent === "string" ? sent : new TextDecoder("utf-8", { ignoreBOM: true }).decode(sent);

/** A repository directly inside the folder of an agent that works in place. */
export interface ChildRepo {
  name: string;
  /** "HEAD" when no branch is checked out, empty before the first commit. */
  branch: string;
  dirty: number;
}

/** A base that the person may pick. */
export interface BranchChoice {
  name: string;
  kind: "local" | "remote";
  checkedOut: boolean;
}

/** Every file that differs from where the agent's branch left its base. */
export interface AgentChanges {
  base: string;
  branch: string;
  files: FileChange[];
  /** The checked-out branch, when far fewer files differ from it than from a base that looks outdated. */
  hint: { branch: string; files: number } | null;
}

export interface AgentPlace {
  git: boolean;
  branch: string;
  /** The newest commit of the agent's own branch. */
  head?: string;
}

export interface AgentBranches {
  /** The agent's base. */
  current: string;
  branches: BranchChoice[];
}

export interface RepoBranches {
  /** The branch that is checked out. */
  current: string;
  branches: BranchChoice[];
  /** A repository without commits. */
  unborn?: true;
}

export interface CommitEntry {
  hash: string;
  short: string;
  subject: string;
  author: string;
  at: number;
  files: number;
  added: number;
  deleted: number;
  head: boolean;
  /** The branch has an upstream and this commit isn't on it yet. */
  local: boolean;
}

export interface HistoryPage {
  /** Newest first. */
  commits: CommitEntry[];
  total: number;
  more: boolean;
  /** A search that found so many that older ones are left out. */
  isCut?: boolean;
  /** Of an agent that works in place: how many commits its folder got since it was hired. */
  sinceHire?: { at: number; count: number };
}

export interface HistoryRequest {
  scope?: "branch" | "all";
  search?: string;
  limit?: number;
  skip?: number;
}

export interface CommitDetail {
  author: string;
  at: number;
  subject: string;
  body: string;
  files: FileChange[];
}

/** The git that the app runs. */
export interface GitInfo {
  source: "system" | "bundled";
  bin: string;
  version?: string;
}

/** What stands between a branch and its base. */
export interface FinishReadiness {
  /** Commits that the base doesn't have. */
  ahead: number;
  uncommitted: number;
  /** The person's checkout is on the base and holds no uncommitted work. */
  baseReady: boolean;
  conflicts: string[];
  /** Branch and base share no history. */
  unrelated: boolean;
}

/** Whoever lets a branch go lets what they have seen of it. */
export const COMMITTED_SINCE = "The agent has committed more since. Look at that first.";

/** What a merge would not bring along, in sentences for the person; empty when nothing stays behind. */
export function staysBehind(work: {
  uncommitted: number;
  branch: string;
  standsOn: string;
  /** Repositories inside the worktree. */
  repositories?: string[];
}): string {
  const { uncommitted, branch, standsOn, repositories = [] } = work;
  const notes: string[] = [];
  if (uncommitted === 1) notes.push("1 listed file is not committed and stays behind.");
  if (uncommitted > 1) notes.push(`${uncommitted} listed files are not committed and stay behind.`);
  for (const path of repositories)
    notes.push(
      `${path} is a repository of its own: only a pointer to its commit is merged, and its files stay behind.`,
    );
  if (standsOn === "HEAD") notes.push(`The worktree stands on no branch, not on ${branch}.`);
  else if (standsOn && standsOn !== branch) notes.push(`The worktree stands on ${standsOn}, not on ${branch}.`);
  return notes.join(" ");
}

/** What the person changed in a file's text and didn't save yet. */
export interface UnsavedEdit {
  text: string;
  /** What stood on disk then. */
  saved: string;
}

/** What an agent is told when its branch can't be merged into that one. */
export const solveConflicts = (base: string): string => `Merge ${base} into your branch and solve the conflicts`;
