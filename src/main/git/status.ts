/*
 * Turns git's NUL-separated output into lists of changed files. Status paths come from the top of
 * the repository, so the folder's prefix is read beside them and cut off each one. One reader
 * serves both the sorted status and the flat list of names; when it fails, the first rejects and
 * the second is empty.
 */
import type { FileChange, WorktreeStatus } from "../../shared/code";
import { isMerging } from "./conflicts";
import { gitNames, pieces } from "./git";
import { byPath, isPvdPath, withoutSlash } from "./lists";
import { notOwn } from "./notWork";
import { folderPrefix } from "./repository";

/** The uncommitted files, as they stand in the index and in the folder. */
export async function worktreeStatus(cwd: string): Promise<WorktreeStatus> {
  const [{ entries, prefix }, merging] = await Promise.all([readStatus(cwd, "--no-renames"), isMerging(cwd)]);
  return { ...parseStatus(entries, prefix), ...(merging && { merging }) };
}

/** The paths that are changed, added or new, a renamed file under its new name; none on failure. */
export async function uncommittedFiles(cwd: string): Promise<string[]> {
  const { entries, prefix } = await readStatus(cwd, "--renames").catch(() => ({ entries: [], prefix: "" }));
  const paths: string[] = [];
  let isOldName = false;
  for (const entry of entries) {
    if (!isOldName) paths.push(entry.slice(3 + prefix.length));
    // With `-z` a rename takes two entries, `R  new.ts` and then a bare `old.ts`. The flag skips
    // the second, whose first letters could otherwise pass for a status.
    isOldName = !isOldName && /[RC]/.test(entry.slice(0, 2));
  }
  return paths;
}

async function readStatus(cwd: string, renames: string): Promise<{ entries: string[]; prefix: string }> {
  const [prefix, worktrees] = await Promise.all([folderPrefix(cwd), notOwn(cwd)]);
  const status = ["status", "--porcelain=v1", "-z", renames, "--untracked-files=all"];
  // The `.` keeps git to this folder, so the listed paths start with the prefix that callers cut
  // off.
  return { entries: await gitNames(cwd, [...status, "--", ".", ...worktrees]), prefix };
}

/** Sorts what `status --porcelain=v1 -z --no-renames` prints; every path loses the folder's prefix. */
function parseStatus(entries: string[], prefix: string): WorktreeStatus {
  const status: WorktreeStatus = { staged: [], changed: [], untracked: [] };
  for (const entry of entries) {
    const index = entry[0] as string;
    const folder = entry[1] as string;
    // Two letters and a space precede the path: with the prefix `web/`, ` M web/a.ts` loses 3 + 4
    // characters and leaves `a.ts`.
    const path = entry.slice(3 + prefix.length);
    if (isPvdPath(path)) continue;
    if (index === "?") status.untracked.push({ path: withoutSlash(path), status: "added" });
    else if (isConflict(index + folder)) {
      status.changed.push({ path, status: index + folder === "DD" ? "deleted" : "modified", conflict: true });
    } else {
      // Each letter counts by itself, so one file can be in both lists: `AD` is added in staged
      // and deleted in changed.
      if ("MADRCT".includes(index)) status.staged.push({ path, status: statusOf(index) });
      if ("MDAT".includes(folder)) status.changed.push({ path, status: folder === "D" ? "deleted" : "modified" });
    }
  }
  for (const list of [status.staged, status.changed, status.untracked]) list.sort(byPath);
  return status;
}

/**
 * Both added and both deleted are the conflicts that git writes without a U.
 */
const isConflict = (letters: string): boolean => letters.includes("U") || letters === "AA" || letters === "DD";

/** Git's letter for a change. */
function statusOf(letter: string | undefined): FileChange["status"] {
  return letter === "A" ? "added" : letter === "D" ? "deleted" : "modified";
}

/** Reads what `--name-status -z --no-renames` prints, and what `--raw` does. */
export function parseNameStatus(output: string): FileChange[] {
  const parts = pieces(output);
  const files: FileChange[] = [];
  for (let i = 0; i + 1 < parts.length; i += 2) {
    // `--raw` gives five words, the last being the letter; `--name-status` gives just `M`, so the
    // default takes the whole piece. The mode is the one after the change, so a deleted submodule
    // isn't marked as a repository.
    const [, mode, , , letter = parts[i]!.trim()] = parts[i]!.split(" ");
    const path = parts[i + 1] as string;
    files.push({ path, status: statusOf(letter[0]), ...(mode === "160000" && { repository: true }) });
  }
  return files;
}
