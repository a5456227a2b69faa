// Files that a system starts when they are opened.
import { stat } from "node:fs/promises";
import { extname } from "node:path";

/** Their endings, on one system or another. */
const RUNS = new Set(
  `command tool sh bash zsh fish csh ksh py rb pl php js mjs cjs ts scpt applescript workflow terminal app jar pkg mpkg
  dmg webloc inetloc fileloc desktop exe msi lnk`.split(/\s+/),
);

/** Whether opening the file may start it: mostly a stranger made it. */
export async function runsWhenOpened(file: string): Promise<boolean> {
  return RUNS.has(extname(file).slice(1).toLowerCase()) || ((await stat(file)).mode & 0o111) !== 0;
}
