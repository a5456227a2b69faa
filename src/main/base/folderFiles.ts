import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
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
export async function listFolderFiles(folder: string, { limit = LIMIT }: { limit?: number } = {}): Promise<string[]> {
  const files: string[] = [];
  const walk = async (below: string) => {
    let entries: Dirent[];
    try {
      entries = await readdir(join(folder, below), { withFileTypes: true });
    } catch {
      return;
    }
    for (const entry of entries.sort((a, b) => compare(a.name, b.name))) {
      if (files.length > limit) return;
      const path = below ? `${below}/${entry.name}` : entry.name;
      if (entry.isDirectory() && !SKIP.has(entry.name)) await walk(path);
      else if (entry.isFile() && entry.name !== ".DS_Store") files.push(path);
    }
  };
  await walk("");
  return files.slice(0, limit).sort(compare);
}
