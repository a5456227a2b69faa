import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";

const LIMIT = 5000;
const SKIP = new Set([
  ".git",
  "node_modules",
  "dist",
  "build",
  ".venv",
  "venv",
  "__pycache__",
  ".next",
  ".cache",
  "target",
]);
const { compare } = new Intl.Collator();

/** The files of a folder that git doesn't know, as paths below it; links are neither followed nor listed. */
export function listFolderFiles(folder: string, { limit = LIMIT }: { limit?: number } = {}): string[] {
  const files: string[] = [];
  const walk = (below: string) => {
    let entries: Dirent[];
    try {
      entries = readdirSync(join(folder, below), { withFileTypes: true });
    } catch {
      return;
    }
    for (const entry of entries.sort((a, b) => compare(a.name, b.name))) {
      if (files.length > limit) return;
      const path = below ? `${below}/${entry.name}` : entry.name;
      if (entry.isDirectory() && !SKIP.has(entry.name)) walk(path);
      else if (entry.isFile() && entry.name !== ".DS_Store") files.push(path);
    }
  };
  walk("");
  return files.slice(0, limit).sort(compare);
}
