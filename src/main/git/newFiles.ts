import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { gitNames, gitRun } from "./git";
import type { GitFolders } from "./gitFiles";
import { readNames, writeNames } from "./names";

/** While everything is committed, the names of the new files stand there: git was told of them, and not what they hold. */
export const NEW_FILES = "quillmoor-new-files";

/** Has git forget them where the app ended before a hook refused the commit, once git is through with it. */
export async function forgetNewFiles({ top, own }: GitFolders): Promise<void> {
  const note = join(own, NEW_FILES);
  if (!existsSync(note)) return;
  while (existsSync(join(own, "index.lock"))) await pause(1_000, undefined, { ref: false });
  const noted = new Set(readNames(await readFile(note)).split("\0"));
  // Those that git knows no more of.
  const named = await gitNames(top, ["diff-files", "--name-only", "-z", "--diff-filter=A", "--ignore-submodules=all"]);
  const input = writeNames(named.map((path) => (noted.has(path) ? `${path}\0` : "")).join(""));
  if (input.length > 0) await gitRun(top, ["update-index", "--force-remove", "-z", "--stdin"], { input });
  await rm(note, { force: true });
}
