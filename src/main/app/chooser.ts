/*
 * Lets the person walk through the folders on disk until they choose one or give up. Each round
 * shows the page a view of one folder and waits for the answer, which either names a folder to
 * look into or chooses one. The current view is the only state: typed paths are resolved against
 * its path, and a failed step shows it again with the reason.
 */
import { access, readdir, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, resolve } from "node:path";
import type { FolderLink, FolderView } from "../../shared/asks";
import { reasonOf } from "../../shared/failure";
import { asWritten } from "../base/folders";
import { type AskablePage, askPage } from "./pageMenus";

interface FolderChooserDeps {
  /** The person's home folder. */
  home: string;
  /** The projects worked in lately, newest first. */
  recent(): string[];
}

const MAX_FOLDERS = 2_000;

/** Lets the person choose one existing folder in the page; null when they cancel or the page goes away. */
export function createFolderChooser({ home, recent }: FolderChooserDeps) {
  const link = (path: string): FolderLink => ({ name: basename(path) || path, path });

  async function look(path: string): Promise<FolderView> {
    // Only the first eight projects are checked. Those behind them have no entry in `known`, so
    // the filter below drops them like projects whose folder is gone.
    const [folders, known] = await Promise.all([foldersIn(path), Promise.all(recent().slice(0, 8).map(isFolder))]);
    const above = dirname(path);
    const places = [
      { name: "Home", path: home },
      ...recent()
        .filter((_, i) => known[i])
        .map(link),
    ];
    // The root is its own parent, so there is nothing above it.
    return { path, above: above === path ? undefined : above, folders, places };
  }

  return async function chooseFolder(page: AskablePage): Promise<string | null> {
    const [latest] = recent();
    // Begins in the folder that holds the latest project, so that its neighbours are in sight. If
    // the first folder can't be read, the root is shown.
    let view = await look(latest && (await isFolder(dirname(latest))) ? dirname(latest) : home).catch(() => look("/"));
    for (;;) {
      const answer = await askPage(page, "choose-folder", view);
      if (!answer) return null;
      const wanted = typed("choose" in answer ? answer.choose : answer.look, view.path, home);
      // A choice that is no folder goes on to the look below, whose error tells the person why.
      if ("choose" in answer && (await isFolder(wanted))) return asWritten(wanted);
      try {
        view = await look(wanted);
      } catch (error) {
        // Keeps the old path and folders, so the next relative path still starts from there. A
        // look that succeeds builds a new view, without the trouble.
        view = { ...view, trouble: troubleOf(error as NodeJS.ErrnoException) };
      }
    }
  };
}

/** A path as people write it: `~` is the home folder, anything not absolute starts where they are. */
function typed(path: string, here: string, home: string): string {
  const text = path.trim();
  // "~/work" leaves "/work", which `join` puts below home; `resolve` would take it as absolute.
  if (text === "~" || text.startsWith("~/")) return join(home, text.slice(1));
  return isAbsolute(text) ? resolve(text) : resolve(here, text);
}

async function foldersIn(path: string): Promise<FolderView["folders"]> {
  const entries = await readdir(path, { withFileTypes: true });
  // An entry that is a link doesn't tell what it leads to, so links stay in until `isFolder` has
  // followed them.
  const names = entries.filter((entry) => entry.isDirectory() || entry.isSymbolicLink()).map((entry) => entry.name);
  names.sort((a, b) => a.localeCompare(b, undefined, { numeric: true, sensitivity: "base" }));
  // Cut after sorting, so a huge folder shows the first names in order. Links to files are dropped
  // only later and count towards the limit.
  const folders = await Promise.all(
    names.slice(0, MAX_FOLDERS).map(async (name) => {
      const folder = join(path, name);
      return (await isFolder(folder)) && { name, path: folder, git: await exists(join(folder, ".git")) };
    }),
  );
  return folders.filter((folder) => folder !== false);
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

/**
 * `stat` follows links, so a link to a folder counts as one. A path that is missing or can't be
 * reached gives false, not an error.
 */
const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

function troubleOf(error: NodeJS.ErrnoException): string {
  const { code } = error;
  if (code === "ENOENT") return "There is no such folder.";
  if (code === "ENOTDIR") return "That is a file, not a folder.";
  if (code === "EACCES" || code === "EPERM") return "You may not look into that folder.";
  return reasonOf(error);
}
