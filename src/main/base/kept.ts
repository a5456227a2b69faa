// Damaged files of the home folder. Each is kept as it is, beside whatever takes its place, and the person is told.
import { copyFileSync, existsSync, linkSync, realpathSync, renameSync, rmSync, statSync } from "node:fs";
import type { KeptFile } from "../../shared/keptFile";
import { createNews } from "../../shared/news";

/** That many files are open, say: what can't be read this moment isn't damaged, and nothing may take its place. */
const PASSING = new Set(["EMFILE", "ENFILE", "ENOMEM", "EAGAIN", "EBUSY", "EINTR"]);

const found: KeptFile[] = [];
export const keptNews = createNews<{ kept(): void }>();
/** The damaged files that were found since the start. */
export const keptFiles = (): readonly KeptFile[] => found;

function tell(file: string, kept: string): void {
  if (found.some((one) => one.kept === kept)) return;
  found.push({ file, kept });
  keptNews.tell("kept");
}

/** Passes on an error that says nothing of the file. */
function refusePassing(error: unknown): void {
  if (PASSING.has(String((error as NodeJS.ErrnoException | undefined)?.code))) throw error;
}

/** Moves a damaged file out of the way, under its own name with the time behind it; gives where it lies now. */
export function setAside(file: string, error?: unknown): string {
  refusePassing(error);
  const aside = `${file}.corrupt-${Date.now()}`;
  renameSync(file, aside);
  tell(file, aside);
  return aside;
}

/** Keeps a damaged file before it is replaced: as a copy beside it, or out of the way where it can't be copied. */
export function keepDamaged(file: string, error?: unknown): void {
  refusePassing(error);
  const kept = keepCopy(file);
  try {
    if (kept) tell(file, kept);
    else setAside(file);
  } catch {
    // Where nothing can be moved, nothing can take its place either.
  }
}

/**
 * Keeps a file as it is beside itself, and gives where; undefined when it can't be copied. Named by its own time, so that
 * starting again and again keeps one copy.
 */
export function keepCopy(file: string): string | undefined {
  const { mtimeMs } = statSync(file, { throwIfNoEntry: false }) ?? {};
  if (mtimeMs === undefined) return undefined;
  const copy = `${file}.corrupt-${Math.floor(mtimeMs)}`;
  if (existsSync(copy)) return copy;
  try {
    // Files are replaced, never written into: a second name keeps what it has, and needs no room on a full disk.
    linkSync(realpathSync(file), copy);
    return copy;
  } catch {
    // Not every disk has second names.
  }
  try {
    copyFileSync(file, copy);
    return copy;
  } catch {
    rmSync(copy, { force: true });
    return undefined;
  }
}
