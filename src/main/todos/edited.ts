import { realpathSync } from "node:fs";
import { isAbsolute, relative, sep } from "node:path";
import type { ChatItem } from "../../shared/chat";

const EDIT_TOOLS = new Set(["Edit", "Write", "MultiEdit", "NotebookEdit"]);

/** The files below the folder that the agent's own edit tools wrote since a time, each once, in order. */
export function editedFiles(items: readonly ChatItem[], folder: string, since: number): string[] {
  const found = new Set<string>();
  let folders: string[] | undefined;
  for (const item of items) {
    if (item.kind !== "tool" || item.at < since || !EDIT_TOOLS.has(item.name)) continue;
    const path = item.input.file_path ?? item.input.notebook_path;
    if (typeof path !== "string") continue;
    folders ??= [folder, realFolder(folder)];
    const own = isAbsolute(path) ? folders.map((from) => relative(from, path)).find(isBelow) : path;
    if (own && isBelow(own)) found.add(own);
  }
  return [...found];
}

const isBelow = (path: string): boolean =>
  path !== "" && path !== ".." && !path.startsWith(`..${sep}`) && !isAbsolute(path);

function realFolder(folder: string): string {
  try {
    return realpathSync(folder);
  } catch {
    return folder;
  }
}
