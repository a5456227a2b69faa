// The files of a skill's folder: as the library lists them, and all of them, to compare two folders.
import type { Dirent } from "node:fs";
import { open, readdir, readFile, readlink, stat } from "node:fs/promises";
import { join } from "node:path";
import { tokens } from "../../shared/library/document";
import type { SkillFile } from "../../shared/library/items";
import { steadyNow } from "../base/clock";

export const SKILL = "SKILL.md";
const MOST_FILES = 500;
/** What others installed there is no part of the skill. */
const INSTALLED = new Set(["node_modules", "__pycache__", "venv", "site-packages"]);
const LONGEST = 102_400;
const BLOCK = 1024 * 1024;
/** For so long a list serves while the folder looks the same: a file deeper inside may have changed. */
const KEPT_MS = 30_000;

const entriesIn = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).then(
    (entries) => entries.sort((a, b) => (a.name < b.name ? -1 : 1)),
    () => [],
  );

/** The files beside SKILL.md, those nearest to it when there are many. */
export async function listFiles(skill: string): Promise<string[]> {
  const files: string[] = [];
  const folders = [""];
  for (const below of folders) {
    if (files.length >= MOST_FILES) break;
    for (const entry of await entriesIn(join(skill, below))) {
      const path = below ? `${below}/${entry.name}` : entry.name;
      if (entry.name.startsWith(".") || entry.isSymbolicLink()) continue;
      if (!entry.isDirectory()) {
        if (path !== SKILL && files.length < MOST_FILES) files.push(path);
      } else if (!INSTALLED.has(entry.name)) folders.push(path);
    }
  }
  return files.sort();
}

/** Opening what is no plain file could wait for ever. */
const lookAt = async (file: string) => {
  const entry = await stat(file);
  return { size: entry.size, isFile: entry.isFile() };
};

async function tokensOf(file: string): Promise<number | undefined> {
  try {
    const { size, isFile } = await lookAt(file);
    if (!isFile || size > LONGEST) return undefined;
    const text = await readFile(file, "utf8");
    return text.includes("\0") ? undefined : tokens(text);
  } catch {
    return undefined;
  }
}

/** Gives a skill's files with what each takes to read; they are counted anew when the folder changed. */
export function createFileLists(now: () => number = steadyNow) {
  const known = new Map<string, { stamp: string; at: number; files: SkillFile[] }>();

  return async (skill: string): Promise<SkillFile[]> => {
    const times = await Promise.all([join(skill, SKILL), skill].map((path) => stat(path).catch(() => undefined)));
    const stamp = times.map((entry) => entry?.mtimeMs).join(":");
    const last = known.get(skill);
    if (last?.stamp === stamp && now() - last.at < KEPT_MS) return last.files;
    const files: SkillFile[] = [];
    // One after the other: a skill may have hundreds, and nobody waits for the last of them.
    for (const path of await listFiles(skill)) files.push({ path, tokens: await tokensOf(join(skill, path)) });
    known.set(skill, { stamp, at: now(), files });
    return files;
  };
}

/** All that differs from `other` or is missing there, but for the app's own notes. */
export async function differences(skill: string, other: string): Promise<string[]> {
  const differing: string[] = [];
  const folders = [""];
  for (const below of folders) {
    for (const entry of await readdir(join(skill, below), { withFileTypes: true })) {
      const path = below ? `${below}/${entry.name}` : entry.name;
      if (entry.isDirectory()) folders.push(path);
      else if (path.startsWith(".qm-")) continue;
      else if (!(await sameEntry(entry, join(skill, path), join(other, path)))) differing.push(path);
    }
  }
  return differing.sort();
}

async function sameEntry(entry: Dirent, file: string, other: string): Promise<boolean> {
  try {
    return entry.isSymbolicLink() ? (await readlink(file)) === (await readlink(other)) : await sameFile(file, other);
  } catch {
    return false;
  }
}

async function sameFile(a: string, b: string): Promise<boolean> {
  const [one, two] = await Promise.all([lookAt(a), lookAt(b)]);
  if (!one.isFile || !two.isFile || one.size !== two.size) return false;
  const files = await Promise.all([open(a), open(b)]);
  try {
    const blocks = [Buffer.alloc(BLOCK), Buffer.alloc(BLOCK)];
    for (;;) {
      const read = await Promise.all(files.map((file, at) => file.read(blocks[at]!, 0, BLOCK)));
      const [first, second] = read.map(({ buffer, bytesRead }) => buffer.subarray(0, bytesRead));
      if (!first!.equals(second!)) return false;
      if (first!.length === 0) return true;
    }
  } finally {
    await Promise.all(files.map((file) => file.close()));
  }
}
