// The home folder's files: whole JSON records replaced at one stroke, and logs of one JSON value a line.
import {
  appendFileSync,
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { open, readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { realFolder } from "./folders";
import { keepCopy, keepDamaged } from "./kept";

/**
 * What a JSON file holds; undefined when there is none or it can't be read.
 * A damaged one is kept before anything can overwrite it: a missing comma must not cost a person's settings.
 */
export function readJson(file: string, onDamaged: (file: string, error: unknown) => void = keepDamaged): unknown {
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

/**
 * The settings that a file holds, as `clean` understands them. What it leaves out, a newer version's or a slip of the
 * person's, would be gone with the next save: then the file is kept as it was, too.
 */
export function readClean<Settings>(file: string, clean: (stored: unknown) => Settings): Settings {
  const stored = readJson(file);
  const settings = clean(stored);
  if (stored !== undefined && !holds(settings, stored)) keepCopy(file);
  return settings;
}

/** Whether a value has all that another one has. */
export function holds(value: unknown, all: unknown): boolean {
  if (all === null) return (value ?? null) === null;
  if (typeof all !== "object") return value === all;
  if (typeof value !== "object" || value === null || Array.isArray(all) !== Array.isArray(value)) return false;
  return Object.entries(all).every(([name, part]) => holds((value as Record<string, unknown>)[name], part));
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

/**
 * Replaces a JSON file whole: whoever reads it, at any moment, finds the old record or the new one. It may be a link to
 * where the person keeps their settings, and stays one.
 */
export function writeJson(file: string, value: unknown, mode?: number): void {
  writeKept(realFolder(file), JSON.stringify(value, null, 2), mode);
}

/** Replaces a file whole, through a sibling and a rename. */
export function writeWhole(file: string, content: string | Uint8Array, mode?: number): void {
  mkdirSync(dirname(file), { recursive: true });
  const next = `${file}.tmp`;
  // What an earlier, broken write left may have another mode, and what a project brought along may lead anywhere.
  rmSync(next, { force: true });
  writeNew(next, content, mode);
  try {
    renameSync(next, file);
  } catch (error) {
    rmSync(next, { force: true });
    throw error;
  }
}

/** The same for what the person would miss: it also outlives a power cut. */
export function writeKept(file: string, content: string | Uint8Array, mode?: number): void {
  writeWhole(file, content, mode);
  void settle(file);
}

/** The disk is asked for each file once in so long: twenty agents change their records all the time. */
const SETTLES_MS = 1_000;
/** The files that the disk is asked to take up, and whether they were written since. */
const settling = new Map<string, boolean>();

/**
 * Has the disk take up a file. Otherwise it may have the new name long before the content, and a power cut leaves an empty
 * file. Slow disks take their time for that, so nobody waits for it.
 */
async function settle(file: string): Promise<void> {
  if (settling.has(file)) return void settling.set(file, true);
  do {
    settling.set(file, false);
    try {
      const handle = await open(file);
      await handle.sync().finally(() => handle.close());
    } catch {
      // It is gone already, or this disk can't say.
    }
    await delay(SETTLES_MS, undefined, { ref: false });
  } while (settling.get(file));
  settling.delete(file);
}

/** Writes a file that isn't there yet; fails when there is one, and leaves none when it can't be written whole. */
export function writeNew(file: string, content: string | Uint8Array, mode?: number): void {
  const made = openSync(file, "wx", mode);
  try {
    writeFileSync(made, content);
  } catch (error) {
    rmSync(file, { force: true });
    throw error;
  } finally {
    closeSync(made);
  }
}

/**
 * A log of one JSON value a line. What is given together is there as a whole or, when the disk is full, not at all; a line
 * that was cut short by the app's end is ended before the next one.
 */
export function jsonLog(file: string, mode?: number) {
  let whole = false;
  return {
    append(...values: unknown[]) {
      if (values.length === 0) return;
      mkdirSync(dirname(file), { recursive: true });
      const lines = values.map((value) => `${JSON.stringify(value)}\n`).join("");
      const text = whole || endsWithLine(file) ? lines : `\n${lines}`;
      const before = statOf(file)?.size ?? 0;
      whole = false;
      try {
        appendFileSync(file, text, { mode });
      } catch (error) {
        if (isFile(file)) truncateSync(file, before);
        throw error;
      }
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
