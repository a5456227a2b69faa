import { realpathSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative, sep } from "node:path";

/** Whether a path is the folder itself or lies below it, by their text alone. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** The same without the folder itself. */
export const isBelow = (folder: string, path: string): boolean =>
  relative(folder, path) !== "" && isInside(folder, path);

/** The folder, or file, without links on the way there, also when it isn't there yet, or any more. */
export function realFolder(folder: string): string {
  try {
    // The system itself also knows how a name is written on a disk that ignores case.
    return realpathSync.native(folder);
  } catch {
    const above = dirname(folder);
    return above === folder ? folder : join(realFolder(above), basename(folder));
  }
}

/** What all spellings have in common that a Mac's disk takes for one name. */
export const unspelled = (path: string): string => path.normalize().toLowerCase();

/**
 * The path of something that is there, as its names are written on the disk. A Mac's finds it under other spellings, too,
 * and what is kept by its path would be kept twice.
 */
export async function asWritten(path: string): Promise<string> {
  const above = dirname(path);
  if (above === path) return path;
  const folder = await asWritten(above);
  const name = basename(path);
  const names = await readdir(folder).catch(() => [name]);
  return join(
    folder,
    names.includes(name) ? name : (names.find((other) => unspelled(other) === unspelled(name)) ?? name),
  );
}
