import { readdir, rm, stat } from "node:fs/promises";
import { uptime } from "node:os";
import { basename, join } from "node:path";
import { gitFolders } from "./gitFiles";

/** Git's own: where a repository has no checkout, a project's "yarn.lock" may lie beside them. */
const OWN = /^(?:[A-Z_]+|config(?:\.worktree)?|packed-refs|shallow|gc\.pid|(?:next-)?index[\w.-]*)\.lock$/;

/**
 * Removes the locks that git left in a checkout when the computer was switched off: whoever held them is gone, and every
 * git command there, an agent's too, would refuse for ever.
 */
export async function dropOldLocks(folder: string): Promise<void> {
  const found = await gitFolders(folder);
  if (!found) return;
  const started = Date.now() - uptime() * 1_000;
  const places = [...new Set([found.own, found.common])];
  const locks = (await Promise.all(places.map((place) => locksIn(place)))).flat();
  const own = locks.filter((lock) => OWN.test(basename(lock)));
  for (const lock of [...own, ...(await locksIn(join(found.common, "refs"), true))]) {
    const entry = await stat(lock).catch(() => null);
    if (entry && entry.mtimeMs < started) await rm(lock, { force: true });
  }
}

const locksIn = async (place: string, recursive = false): Promise<string[]> =>
  (await readdir(place, { recursive }).catch(() => []))
    .filter((name) => name.endsWith(".lock"))
    .map((name) => join(place, name));
