// What the app itself puts into a project, links and copies of files, is no work: git leaves it out by a list that all
// worktrees of a repository share.
import { existsSync, lstatSync, readFileSync, statSync } from "node:fs";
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
  return { file: realFolder(resolve(folder, file)), path, lines: [pattern, `!${pattern}/`].map(inBytes) };
}

/** As bytes: the names in it may be written in any way. Only one that isn't there is empty. */
const bytesOf = (file: string): string => (existsSync(file) ? readFileSync(file, "latin1") : "");
const inBytes = (line: string): string => Buffer.from(line).toString("latin1");

/** As readable for others as it was. */
const write = (file: string, bytes: string) =>
  writeWhole(file, Buffer.from(bytes, "latin1"), existsSync(file) ? statSync(file).mode & 0o777 : undefined);

/** To be called before the link is made, so that no merge meets it. */
export async function hideOwn(link: string): Promise<void> {
  const hidden = await hiddenIn(link);
  if (!hidden) return;
  const { file, lines } = hidden;
  const text = bytesOf(file);
  if (lines.every((line) => text.split("\n").includes(line))) return;
  write(file, `${text}${text && !text.endsWith("\n") ? "\n" : ""}${lines.join("\n")}\n`);
}

/** The link is gone; the lines stay while another worktree has one there. */
export async function unhideOwn(link: string): Promise<void> {
  const hidden = await hiddenIn(link);
  if (!hidden) return;
  const { file, path, lines } = hidden;
  const worktrees = await listed(dirname(link));
  if (worktrees.some((worktree) => isLink(join(worktree, path)))) return;
  const text = bytesOf(file);
  const left = text.split("\n").filter((line) => !lines.includes(line));
  if (left.join("\n") !== text) write(file, left.join("\n"));
}

const isLink = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;
