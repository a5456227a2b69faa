import { relative, resolve } from "node:path";
import type { ChatItem } from "../../shared/chat";
import { isBelow, realFolder } from "../app/folders";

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
    const full = resolve(folder, path);
    const home = folders.find((each) => isBelow(each, full));
    if (home) found.add(relative(home, full));
  }
  return [...found];
}
