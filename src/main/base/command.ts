import { existsSync } from "node:fs";
import { win32 } from "node:path";

interface CommandSearch {
  platform: NodeJS.Platform;
  exists(path: string): boolean;
  extensions: string[];
  folders: string[];
}

const list = (value: string) => value.split(";").filter(Boolean);

/** How to start a program. Windows finds none by its bare name, and its scripts only through the shell. */
export function resolveCommand(bin: string, search: Partial<CommandSearch> = {}): { file: string; prefix: string[] } {
  const { platform = process.platform, exists = existsSync } = search;
  if (platform !== "win32") return { file: bin, prefix: [] };
  const { extensions = list(process.env.PATHEXT ?? ".EXE;.CMD"), folders = list(process.env.PATH ?? "") } = search;
  const named = /\.[a-z]{2,4}$/i.test(bin);
  const placed = win32.isAbsolute(bin) || /[\\/]/.test(bin);
  for (const folder of placed ? [""] : folders) {
    for (const extension of named ? [""] : extensions) {
      const file = (folder ? win32.join(folder, bin) : bin) + extension;
      if (!exists(file)) continue;
      return /\.(cmd|bat)$/i.test(file) ? { file: "cmd.exe", prefix: ["/c", file] } : { file, prefix: [] };
    }
  }
  return { file: bin, prefix: [] };
}
