import { realpathSync } from "node:fs";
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
