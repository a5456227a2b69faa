// Flat lists of paths as the rows of a folder tree.
import { baseName } from "../../../shared/paths";
import { folderOf } from "../../ui/paths";

interface TreeRow {
  path: string;
  name: string;
  depth: number;
  dir: boolean;
}

export interface ChangeRow extends TreeRow {
  /** The files anywhere under a folder; 1 for a file. */
  count: number;
}

interface Folder {
  path: string;
  folders: Folder[];
  files: string[];
  count: number;
}

const collator = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });

const byName = (a: string, b: string) => collator.compare(baseName(a), baseName(b));

/** Files by their own names, wherever they lie. */
export function sortedByName<T extends { path: string }>(files: readonly T[]): T[] {
  return [...files].sort((a, b) => byName(a.path, b.path));
}

/** Whether a path answers a search; an empty search takes every path. */
export function matcher(search: string): (path: string) => boolean {
  const wanted = search.trim().toLowerCase();
  return (path) => !wanted || path.toLowerCase().includes(wanted);
}

/** The last tree of each list: opening a folder must not cost a walk through 50,000 names. */
const planted = new WeakMap<readonly string[], { filter: string; top: Folder }>();

function plant(paths: readonly string[], filter: string): Folder {
  const last = planted.get(paths);
  if (last?.filter === filter) return last.top;
  const top: Folder = { path: "", folders: [], files: [], count: 0 };
  const known = new Map([["", top]]);
  const at = (path: string): Folder => {
    const found = known.get(path);
    if (found) return found;
    const made: Folder = { path, folders: [], files: [], count: 0 };
    known.set(path, made);
    at(folderOf(path)).folders.push(made);
    return made;
  };
  const passes = matcher(filter);
  for (const path of paths) if (passes(path)) at(folderOf(path)).files.push(path);
  planted.set(paths, { filter, top });
  return top;
}

const inOrder = (folders: Folder[]) => folders.sort((a, b) => byName(a.path, b.path));

/** The tree of all files: folders show what they hold once they are opened, or while a filter is typed. */
export function visibleRows(paths: readonly string[], open: ReadonlySet<string>, filter: string): TreeRow[] {
  const rows: TreeRow[] = [];
  const searching = filter.trim() !== "";
  const walk = ({ folders, files }: Folder, depth: number) => {
    for (const folder of inOrder(folders)) {
      rows.push({ path: folder.path, name: baseName(folder.path), depth, dir: true });
      if (searching || open.has(folder.path)) walk(folder, depth + 1);
    }
    for (const path of files.sort(byName)) rows.push({ path, name: baseName(path), depth, dir: false });
  };
  walk(plant(paths, filter), 0);
  return rows;
}

function tally(folder: Folder): number {
  folder.count = folder.folders.reduce((sum, inner) => sum + tally(inner), folder.files.length);
  return folder.count;
}

/** The tree of changed files: folders are open unless closed, and a chain that holds nothing else is one row. */
export function changeRows(paths: readonly string[], closed: ReadonlySet<string>, filter: string): ChangeRow[] {
  const rows: ChangeRow[] = [];
  const walk = ({ folders, files }: Folder, depth: number) => {
    for (let folder of inOrder(folders)) {
      let name = baseName(folder.path);
      while (folder.files.length === 0 && folder.folders.length === 1) {
        folder = folder.folders[0]!;
        name += `/${baseName(folder.path)}`;
      }
      rows.push({ path: folder.path, name, depth, dir: true, count: folder.count });
      if (!closed.has(folder.path)) walk(folder, depth + 1);
    }
    for (const path of files.sort(byName)) rows.push({ path, name: baseName(path), depth, dir: false, count: 1 });
  };
  const top = plant(paths, filter);
  tally(top);
  walk(top, 0);
  return rows;
}
