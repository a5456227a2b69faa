// What the app itself puts into a project, links and copies of files, is no work: git leaves it out by a list that all
// worktrees of a repository share.
import { lstatSync, readFileSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { writeWhole } from "../base/files";
import { realFolder } from "../base/folders";
import { git } from "./git";
import { listed } from "./removeWorktree";
import { folderPrefix } from "./repository";

interface Hidden {
  /** The repository's own list. */
  file: string;
  /** Where the link lies in the repository. */
  path: string;
  lines: string[];
}

/** Nothing where no repository is. */
async function hiddenIn(link: string): Promise<Hidden | undefined> {
  const folder = dirname(link);
  const file = await git(folder, "rev-parse", "--git-path", "info/exclude").catch(() => "");
  if (!file) return undefined;
  const path = `${await folderPrefix(folder)}${basename(link)}`;
  const pattern = `/${path.replace(/[\\*?[]/g, "\\$&")}`;
  // A real folder of that name, which an agent may make in its worktree, is work like any other.
  return { file: realFolder(resolve(folder, file)), path, lines: [pattern, `!${pattern}/`] };
}

const textOf = (file: string): string => {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
};

/** To be called before the link is made, so that no merge meets it. */
export async function hideOwn(link: string): Promise<void> {
  const hidden = await hiddenIn(link);
  if (!hidden) return;
  const { file, lines } = hidden;
  const text = textOf(file);
  if (lines.every((line) => text.split("\n").includes(line))) return;
  writeWhole(file, `${text}${text && !text.endsWith("\n") ? "\n" : ""}${lines.join("\n")}\n`);
}

/** The link is gone; the lines stay while another worktree has one there. */
export async function unhideOwn(link: string): Promise<void> {
  const hidden = await hiddenIn(link);
  if (!hidden) return;
  const { file, path, lines } = hidden;
  const worktrees = await listed(dirname(link));
  if (worktrees.some((worktree) => isLink(join(worktree, path)))) return;
  const text = textOf(file);
  const left = text.split("\n").filter((line) => !lines.includes(line));
  if (left.join("\n") !== text) writeWhole(file, left.join("\n"));
}

const isLink = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
