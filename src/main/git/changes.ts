import { join } from "node:path";
import type { AgentChanges, FileChange } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { basesOf } from "./branches";
import { GitError, git, lines, pieces, raw } from "./git";
import { tryMerge } from "./incoming";
import { byName, byPath, isPvdPath, withoutSlash } from "./lists";
import { notOwn } from "./notWork";
import { checkedOutBranch, folderPrefix, topOf } from "./repository";
import { parseNameStatus } from "./status";

export const unrelatedMessage = (branch: string, base: string): string =>
  `${branch} does not come from ${base}'s history: reset it onto ${base} before landing.`;

/**
 * The commits at which the folder's branch left its base: the newest that the two share. Where they went apart and it took in
 * both, there are several.
 */
export async function forks(cwd: string, base: string, branch = "HEAD"): Promise<string[]> {
  const bases = await basesOf(cwd, base);
  return git(cwd, "merge-base", "--all", branch, ...bases).then(lines, async (error) => {
    if (!(error instanceof GitError && error.code === 1)) throw error;
    throw new Refusal(unrelatedMessage(await checkedOutBranch(cwd), base));
  });
}

/** What the branch had from others: a commit, or the files of two together. */
export async function startOf(cwd: string, base: string, branch?: string): Promise<string> {
  const [one, other] = await forks(cwd, base, branch);
  if (!other) return one!;
  return tryMerge(cwd, other, one!).then(
    ({ tree }) => tree,
    () => one!,
  );
}

/** Every file that differs from the branch point, committed or not. */
export async function changes(cwd: string, base: string): Promise<FileChange[]> {
  const point = await startOf(cwd, base);
  const others = ["ls-files", "-z", "--others", "--exclude-standard", "--", ".", ...(await notOwn(cwd))];
  const [tracked, fresh] = await Promise.all([
    raw(cwd, "diff", "--raw", "-z", "--no-renames", "--relative", point, "--"),
    raw(cwd, ...others),
  ]);
  // A file that git was told to forget is deleted in one list and new in the other.
  const files = new Map(parseNameStatus(tracked).map((file) => [file.path, file]));
  const repositories = [...files.values()].filter((file) => file.repository);
  const known = repositories.length ? await submodules(cwd) : [];
  for (const file of repositories) if (known.includes(file.path)) delete file.repository;
  for (const path of pieces(fresh).map(withoutSlash))
    files.set(path, { path, status: files.has(path) ? "modified" : "added" });
  return [...files.values()].filter(({ path }) => !isPvdPath(path)).sort(byPath);
}

/** The repositories inside that everybody can get, since the project says where. */
async function submodules(cwd: string): Promise<string[]> {
  const [prefix, top] = await Promise.all([folderPrefix(cwd), topOf(cwd)]);
  const list = ["config", "-z", "--file", join(top, ".gitmodules"), "--get-regexp", "^submodule\\..*\\.path$"];
  const entries = pieces(await raw(cwd, ...list).catch(() => ""));
  return entries.map((entry) => entry.slice(entry.indexOf("\n") + 1 + prefix.length));
}

/**
 * The branch to suggest when the agent's base looks like one left over from its hire:
 * far fewer files differ from what the person has checked out now.
 */
export async function staleHint(repo: string, cwd: string, base: string, files: number): Promise<AgentChanges["hint"]> {
  if (files < 5) return null;
  const branch = await checkedOutBranch(repo);
  if (!branch || branch === base || branch === "HEAD") return null;
  const fewer = await changes(cwd, branch).then(
    (list) => list.length,
    () => files,
  );
  return files - fewer >= 5 && 2 * fewer <= files ? { branch, files: fewer } : null;
}

/** The files that git knows or would add. */
export async function listFiles(cwd: string): Promise<string[]> {
  const list = ["ls-files", "-z", "--cached", "--others", "--exclude-standard"];
  const output = await raw(cwd, ...list, "--", ".", ...(await notOwn(cwd)));
  return [...new Set(pieces(output).map(withoutSlash))].filter((path) => !isPvdPath(path)).sort(byName);
}

/** The form of a patch that everybody knows, whatever the person's settings make of theirs. */
const PATCH = ["--no-color", "--no-ext-diff", "--src-prefix=a/", "--dst-prefix=b/", "--unified=3", "--submodule=short"];

/** The patch that the branch's commits added to its base, without the folder where agents keep their plans. */
export async function branchDiff(cwd: string, base: string, branch: string): Promise<string> {
  const range = [await startOf(cwd, base, branch), branch];
  return git(cwd, "-c", "core.quotePath=false", "diff", ...PATCH, ...range, "--", ".", ":(exclude).quillmoor");
}
