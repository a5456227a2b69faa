import { relative, resolve } from "node:path";
import type { ChatItem } from "../../shared/chat";
import { editedFile } from "../../shared/editedFile";
import { isBelow, realFolder } from "../base/folders";

/** The files below the folder that the agent's own edit tools wrote since a time, each once, in order. */
export function editedFiles(items: readonly ChatItem[], folder: string, since: number): string[] {
  const found = new Set<string>();
  let folders: string[] | undefined;
  for (const item of items) {
    if (item.kind !== "tool" || item.at < since) continue;
    const path = editedFile(item.name, item.input);
    if (path === undefined) continue;
    folders ??= [folder, realFolder(folder)];
    const full = resolve(folder, path);
    const home = folders.find((each) => isBelow(each, full));
    if (home) found.add(relative(home, full));
  }
  return [...found];
}
