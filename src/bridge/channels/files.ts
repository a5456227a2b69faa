import type { MemoryNote } from "../../shared/chat";
import type { KeptFile } from "../../shared/keptFile";
import type { FileInfo } from "../../shared/projects";
import { ask, texts, type } from "../kinds";

// Files that agents name, links, and the project memory.
export const files = {
  "file:info": ask("fileInfo", type<(id: string, paths: string[]) => (FileInfo | null)[]>),
  "file:read": ask(
    "fileRead",
    texts<(id: string, path: string) => { info: FileInfo; text: string; truncated: boolean }>,
  ),
  "file:url": ask("fileUrl", texts<(id: string, path: string) => { info: FileInfo; url: string }>),
  "file:image": ask("fileImage", texts<(id: string, path: string) => FileInfo & { src: string }>),
  "file:open-external": ask("openFileExternal", texts<(id: string, path: string) => string>),
  "reveal:show": ask("revealShow", texts<(id: string, path: string) => boolean>),
  "reveal:menu": ask("revealMenu", texts<(id: string, path: string) => boolean>),
  "open-external": ask("openExternal", texts<(url: string) => void>),
  // Damaged files of the app's own, found since its start.
  "damaged:list": ask("damagedFiles", type<() => readonly KeptFile[]>),
  // Why the app's folder takes nothing; empty while it does.
  "saving:trouble": ask("savingTrouble", type<() => string>),
  "memory:list": ask("memoryList", texts<(id: string) => MemoryNote[]>),
  "memory:add": ask("memoryAdd", texts<(id: string, text: string) => MemoryNote>),
  "memory:forget": ask("memoryForget", texts<(id: string, entryId: string) => void>),
};
