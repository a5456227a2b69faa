import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { isFile, isFolder, readPlainFile, statOf } from "../base/files";
import { isBelow, realFolder } from "../base/folders";

// How the branches stand is asked all day, for each agent. Git keeps that in small files, and to read one takes a fraction
// of the start of a program. Nothing is remembered, and whatever is out of the ordinary is left to git: then the answer
// is undefined.

/** All paths are real ones. */
export interface GitFolders {
  /** Holds the checked-out files. */
  top: string;
  /** What git keeps for this checkout. */
  own: string;
  /** What it keeps for all checkouts of the repository. */
  common: string;
}

/** Those of the checkout in which a folder lies. */
export async function gitFolders(folder: string): Promise<GitFolders | undefined> {
  if (!isFolder(folder)) return undefined;
  let top = realFolder(folder);
  while (!statOf(join(top, ".git"))) {
    const above = dirname(top);
    // A folder with such a file may be a repository without a checkout, and on another disk git doesn't look for one.
    if (top === above || isFile(join(top, "HEAD")) || statOf(above)?.dev !== statOf(top)?.dev) return undefined;
    top = above;
  }
  const entry = join(top, ".git");
  const elsewhere = /^gitdir: (.+)\n$/.exec((await readPlainFile(entry)) ?? "")?.[1];
  const own = realFolder(elsewhere ? resolve(top, elsewhere) : entry);
  const shared = (await readPlainFile(join(own, "commondir"))) ?? "";
  const common = realFolder(resolve(own, shared.trim()));
  const isWhole =
    isFile(join(own, "HEAD")) && isFolder(join(common, "objects")) && isFolder(join(common, "refs/heads"));
  // Git works in nobody else's repository, unless its settings say so.
  const user = process.geteuid?.() ?? 0;
  const isOwn = [top, entry, own].every((path) => statOf(path)?.uid === user);
  return isWhole && isOwn ? { top, own, common } : undefined;
}

/** The first checkout of a repository, where that isn't bare, nor part of another one. */
export const firstCheckout = ({ common }: GitFolders): string | undefined =>
  basename(common) === ".git" ? dirname(common) : undefined;

/** Whether its files are checked out there, as far as the repository's settings say so plainly. */
export async function isCheckout({ common }: GitFolders): Promise<boolean> {
  const settings = (await readPlainFile(join(common, "config"))) ?? "";
  return /^\tbare = false$/m.test(settings) && !/worktree|include|bare(?! = false\n)/i.test(settings);
}

/** Names that git allows, and that it takes for nothing but a branch. */
const isPlain = (name: string): boolean =>
  /^\w[\w./-]*$/.test(name) && !/\.\.|\/\/|\/\.|\.lock(?:\/|$)|[./]$/.test(name);

/** The commit that a branch points at; null when there is no such branch. */
export async function branchIn({ common }: GitFolders, branch: string): Promise<string | null | undefined> {
  if (!isPlain(branch)) return undefined;
  const ref = `refs/heads/${branch}`;
  // What has a file of its own may stand in the list as well, as it was.
  const file = join(common, ref);
  if (isFile(file)) return /^[0-9a-f]{40,64}(?=\n$)/.exec((await readPlainFile(file)) ?? "")?.[0];
  const list = join(common, "packed-refs");
  if (!existsSync(list)) return null;
  const packed = await readPlainFile(list);
  const end = packed?.indexOf(` ${ref}\n`);
  if (packed === null || end === undefined) return undefined;
  return end < 0 ? null : /[0-9a-f]{40,64}$/.exec(packed.slice(Math.max(0, end - 64), end))?.[0];
}

/** Whether there may be names of that kind, such as the branches of "remotes". */
async function mayHave({ common }: GitFolders, kind: string): Promise<boolean> {
  const list = join(common, "packed-refs");
  if (existsSync(join(common, "refs", kind))) return true;
  return existsSync(list) && (await readPlainFile(list))?.includes(` refs/${kind}/`) !== false;
}

/** Whether no branch of a remote is known there. */
export const isAlone = async (folders: GitFolders): Promise<boolean> => !(await mayHave(folders, "remotes"));

/** Whether commits may get another past there: the rest of it in a shallow repository, or what the person put in its place. */
export const mayRewritePast = async (folders: GitFolders): Promise<boolean> =>
  ["shallow", "info/grafts"].some((file) => isFile(join(folders.common, file))) || mayHave(folders, "replace");

/** The branch that is checked out and the commit it points at. */
export async function headIn(folders: GitFolders): Promise<{ branch: string; commit: string } | undefined> {
  const head = (await readPlainFile(join(folders.own, "HEAD"))) ?? "";
  const branch = /^ref: refs\/heads\/(.+)\n$/.exec(head)?.[1];
  const commit = branch && (await branchIn(folders, branch));
  return branch && commit ? { branch, commit } : undefined;
}

/** Whether another checkout of the repository may lie in this one. */
export async function mayHoldOthers({ top, common }: GitFolders): Promise<boolean> {
  const notes = join(common, "worktrees");
  if (!existsSync(notes)) return false;
  for (const name of readdirSync(notes)) {
    const entry = await readPlainFile(join(notes, name, "gitdir"));
    if (entry === null || isBelow(top, realFolder(dirname(resolve(notes, name, entry.trim()))))) return true;
  }
  return isBelow(top, dirname(common));
}
