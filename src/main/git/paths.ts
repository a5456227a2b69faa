import { randomUUID } from "node:crypto";
import { constants, existsSync } from "node:fs";
import { chmod, type FileHandle, lstat, mkdir, open, realpath, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative, resolve } from "node:path";
import type { SentText } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { isInside } from "../base/folders";
import { readNames, writeNames } from "./names";

// Every path that a window names is checked here before it is read, written or handed to git.

/** The most that is read of one file. */
export const MAX_FILE = 64 * 1024 * 1024;

export const outside = (path: string) => new Refusal(`${path} is outside the agent's worktree`);

/** The path in full, by its text alone. */
export function inside(cwd: string, path: string): string {
  const full = resolve(cwd, path);
  if (isAbsolute(path) || !isInside(cwd, full)) throw outside(path);
  return full;
}

/** The real path to open: no link on the way may lead out of the folder, not even for a file that is still to be made. */
export async function contained(cwd: string, path: string): Promise<string> {
  const full = inside(cwd, path);
  const root = await realpath(cwd).catch(() => {
    throw new Refusal(`The folder ${cwd} is not there any more.`);
  });
  for (let at = full; ; at = dirname(at)) {
    const real = await realpath(writeNames(at), "buffer").then(readNames, () => null);
    if (real !== null) {
      if (!isInside(root, real)) throw outside(path);
      return join(real, relative(at, full));
    }
    // Writing through a link that leads nowhere would create the file where it points.
    if (await lstat(writeNames(at)).catch(() => null)) throw outside(path);
    if (at === dirname(at)) return full;
  }
}

/** Where the entry itself lies, so that a link can be looked at or removed in place of what it points to. */
export async function containedEntry(cwd: string, path: string): Promise<string> {
  const full = inside(cwd, path);
  const parent = await contained(cwd, relative(cwd, dirname(full)));
  return join(parent, basename(full));
}

/**
 * What stands where a file is to be written, relative like the path: something under its name,
 * or a file, a link or a repository in place of a folder above it. Git replaces it without a word.
 */
export async function inTheWay(root: string, path: string): Promise<string | undefined> {
  const names = path.split("/");
  for (let depth = 1; depth <= names.length; depth++) {
    const at = names.slice(0, depth).join("/");
    const entry = await lstat(writeNames(join(root, at))).catch(() => null);
    if (!entry) return undefined;
    if (!entry.isDirectory() || existsSync(writeNames(join(root, at, ".git")))) return at;
  }
  return path;
}

/** Opens a file, but never a link that took its place after the check, and never waits for the other end of a pipe. */
function openNoFollow(path: string, flags: number): Promise<FileHandle> {
  return open(writeNames(path), flags | constants.O_NOFOLLOW | constants.O_NONBLOCK);
}

/** The bytes of a plain file. */
export async function readBytes(real: string, path: string): Promise<Buffer> {
  const file = await openNoFollow(real, constants.O_RDONLY).catch((error: NodeJS.ErrnoException) => {
    throw error.code === "ENOENT" ? new Refusal(`${path} is not there any more.`) : error;
  });
  try {
    const entry = await file.stat();
    if (!entry.isFile()) throw new Refusal(`${path} is not a file.`);
    if (entry.size > MAX_FILE) throw new Refusal(`${path} is too large to show here.`);
    return await file.readFile();
  } finally {
    await file.close();
  }
}

/** Like git, takes what holds a zero byte near its start for something other than text. */
export const isText = (content: Buffer): boolean => !content.subarray(0, 8_000).includes(0);

const LONG = 1_000_000;

/** A buffer itself would be taken apart into numbers on its way. */
export const toSend = (text: Buffer): SentText =>
  text.length > LONG ? new Uint8Array(text.buffer, text.byteOffset, text.length) : text.toString("utf8");

export const readWorktreeFile = async (cwd: string, path: string): Promise<SentText> =>
  toSend(await readBytes(await contained(cwd, path), path));

/** Creates or replaces a file, with the folders that it needs. Where that fails, as on a full disk, the old text stays. */
export async function writeWorktreeFile(cwd: string, path: string, content: string): Promise<void> {
  const real = await contained(cwd, path);
  await mkdir(writeNames(dirname(real)), { recursive: true });
  const mode = await writableMode(real, path);
  const next = writeNames(join(dirname(real), `.saving-${randomUUID().slice(0, 8)}`));
  try {
    await writeFile(next, content, { flag: "wx" });
    if (mode !== undefined) await chmod(next, mode);
    await rename(next, writeNames(real));
  } catch (error) {
    await rm(next, { force: true });
    throw error;
  }
}

/** The permissions of a file that the person may write to; undefined when there is none yet. */
async function writableMode(real: string, path: string): Promise<number | undefined> {
  const file = await openNoFollow(real, constants.O_WRONLY).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
  if (!file) return undefined;
  try {
    const entry = await file.stat();
    if (!entry.isFile()) throw new Refusal(`${path} is not a file.`);
    return entry.mode & 0o7777;
  } finally {
    await file.close();
  }
}
