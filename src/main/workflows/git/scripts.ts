// The hooks of every agent's git. One script does for all of them: it asks the office where that has a say, then runs the
// repository's own hook.
import { type FSWatcher, watch } from "node:fs";
import { access, constants, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { writeWhole } from "../../base/files";
import type { Stop } from "../../base/timers";
import script from "./hook.sh?raw";

export const HOOK_NAMES: readonly string[] = [
  ...["applypatch-msg", "pre-applypatch", "post-applypatch", "pre-commit", "pre-merge-commit", "prepare-commit-msg"],
  ...["commit-msg", "post-commit", "pre-rebase", "post-checkout", "post-merge", "pre-push", "pre-auto-gc"],
  ...["post-rewrite", "reference-transaction", "push-to-checkout", "post-index-change", "sendemail-validate"],
  ...["fsmonitor-watchman", "proc-receive"],
];

/** By then an installer is through with its work. */
const INSTALLED_MS = 2_000;

/** Writes those that are missing, or aren't what they were. */
export const mendGitHooks = (folder: string) => Promise.all(HOOK_NAMES.map((name) => mend(folder, name)));

async function mend(folder: string, name: string): Promise<void> {
  const file = join(folder, name);
  const [text] = await Promise.all([readFile(file, "utf8"), access(file, constants.X_OK)]).catch(() => []);
  if (text !== script) writeWhole(file, script, 0o755);
}

/**
 * Mends them as soon as something changes them: what installs a project's hooks asks git for their folder, and an agent's
 * git names this one.
 */
export function guardGitHooks(folder: string): Stop {
  let tidying: NodeJS.Timeout | undefined;
  let watcher: FSWatcher | undefined;
  const report = (error: unknown) => console.error("git hooks:", error);
  try {
    watcher = watch(folder, (_event, name) => {
      if (name && HOOK_NAMES.includes(name)) mend(folder, name).catch(report);
      clearTimeout(tidying);
      tidying = setTimeout(() => tidy(folder).catch(report), INSTALLED_MS);
    });
    watcher.on("error", report);
  } catch (error) {
    // The computer watches too many folders already; each launch looks after them, too.
    report(error);
  }
  return () => {
    watcher?.close();
    clearTimeout(tidying);
  };
}

/** Takes away the copies that installers keep of what they replace: they refuse to work where one lies already. */
async function tidy(folder: string): Promise<void> {
  const copies = (await readdir(folder)).filter((file) => HOOK_NAMES.some((name) => file.startsWith(`${name}.`)));
  await Promise.all(copies.map((file) => rm(join(folder, file), { force: true })));
}
