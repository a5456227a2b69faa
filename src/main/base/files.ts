// The home folder's files: whole JSON records replaced at one stroke, and logs of one JSON value a line.
import {
  appendFileSync,
  closeSync,
  copyFileSync,
  fstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname } from "node:path";

/**
 * What a JSON file holds; undefined when there is none or it can't be read.
 * A damaged one is kept beside it before anything can overwrite it: a missing comma must not cost a person's settings.
 */
export function readJson(file: string, onDamaged: (file: string, error: unknown) => void = keepCopy): unknown {
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") onDamaged(file, error);
    return undefined;
  }
  try {
    return JSON.parse(text);
  } catch (error) {
    onDamaged(file, error);
    return undefined;
  }
}

/** Whether there is a folder at that path now. */
export const isFolder = (path: string): boolean => statOf(path)?.isDirectory() ?? false;

/** Whether there is a file at that path now. */
export const isFile = (path: string): boolean => statOf(path)?.isFile() ?? false;

/** Undefined for what isn't there, or can't be looked at. */
export function statOf(path: string): Stats | undefined {
  try {
    return statSync(path);
  } catch {
    return undefined;
  }
}

/**
 * The text of a file that came from somebody else; null when there is none. Only a plain file has an end: a project may
 * bring a link to a device along.
 */
export const readPlainFile = async (file: string): Promise<string | null> =>
  isFile(file) ? readFile(file, "utf8").catch(() => null) : null;

/** Moves a damaged file out of the way, under its own name with the time behind it; gives where it lies now. */
export function setAside(file: string): string {
  const aside = `${file}.corrupt-${Date.now()}`;
  renameSync(file, aside);
  return aside;
}

/** Keeps a file as it is beside itself. Named by its own time, so that starting again and again keeps one copy. */
export function keepCopy(file: string): void {
  try {
    copyFileSync(file, `${file}.corrupt-${Math.floor(statSync(file).mtimeMs)}`);
  } catch {
    // What can't be read can't be copied either.
  }
}

/** Replaces a JSON file whole: whoever reads it, at any moment, finds the old record or the new one. */
export function writeJson(file: string, value: unknown, mode?: number): void {
  writeWhole(file, JSON.stringify(value, null, 2), mode);
}

/** Replaces a file whole, through a sibling and a rename. */
export function writeWhole(file: string, content: string | Uint8Array, mode?: number): void {
  mkdirSync(dirname(file), { recursive: true });
  const next = `${file}.tmp`;
  // What an earlier, broken write left may have another mode, which writing would keep.
  if (mode !== undefined) rmSync(next, { force: true });
  try {
    writeFileSync(next, content, { mode });
    renameSync(next, file);
  } catch (error) {
    // On a full disk half of it would stay, and keep others from writing.
    rmSync(next, { force: true });
    throw error;
  }
}

export interface JsonLog {
  append(...values: unknown[]): void;
}

/** A log of one JSON value a line. A line that was cut short by a full disk is ended before the next one. */
export function jsonLog(file: string, mode?: number): JsonLog {
  let whole = false;
  return {
    append(...values) {
      if (values.length === 0) return;
      mkdirSync(dirname(file), { recursive: true });
      const lines = values.map((value) => `${JSON.stringify(value)}\n`).join("");
      const text = whole || endsWithLine(file) ? lines : `\n${lines}`;
      whole = false;
      appendFileSync(file, text, { mode });
      whole = true;
    },
  };
}

function endsWithLine(file: string): boolean {
  let handle: number;
  try {
    handle = openSync(file, "r");
  } catch {
    return true;
  }
  try {
    const { size } = fstatSync(handle);
    const last = Buffer.alloc(1);
    return size === 0 || (readSync(handle, last, 0, 1, size - 1) === 1 && last[0] === 0x0a);
  } finally {
    closeSync(handle);
  }
}
