// The hooks of every agent's git. One script does for all of them: it asks the office where that has a say, then runs the
// repository's own hook.
import { accessSync, constants, type FSWatcher, readFileSync, rmSync, watch } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { isFile, writeWhole } from "../../base/files";
import script from "./hook.sh?raw";

export const HOOK_NAMES: readonly string[] = [
  ...["applypatch-msg", "pre-applypatch", "post-applypatch", "pre-commit", "pre-merge-commit", "prepare-commit-msg"],
  ...["commit-msg", "post-commit", "pre-rebase", "post-checkout", "post-merge", "pre-push", "pre-auto-gc"],
  ...["post-rewrite", "reference-transaction", "push-to-checkout", "post-index-change", "sendemail-validate"],
  ...["fsmonitor-watchman", "proc-receive"],
];

/** Git runs these for whatever it does, up to eleven times for each commit of a rebase. Each time takes as long as git itself. */
const COSTLY = ["reference-transaction", "post-index-change"];

/** By then an installer is through with its work. */
const INSTALLED_MS = 2_000;

function isWhole(file: string): boolean {
  if (!isFile(file)) return false;
  try {
    accessSync(file, constants.X_OK);
    return readFileSync(file, "utf8") === script;
  } catch {
    return false;
  }
}

/** `asks` tells whether the office has a say in what agents do with git. */
export function createGitHooks(folder: string, asks: () => boolean) {
  const fileOf = (name: string) => join(folder, name);
  const report = (error: unknown) => console.error("git hooks:", error);
  /** The costly ones that a repository has itself. */
  const owned = new Set<string>();
  const isNeeded = (name: string) =>
    !COSTLY.includes(name) || owned.has(name) || (name === "reference-transaction" && asks());

  // At once: nothing that may be held gets through between a look and what follows from it.
  function mendOne(name: string): void {
    try {
      if (!isNeeded(name)) rmSync(fileOf(name), { force: true });
      else if (!isWhole(fileOf(name))) writeWhole(fileOf(name), script, 0o755);
    } catch (error) {
      report(error);
    }
  }

  /** Takes away the copies that installers keep of what they replace: they refuse to work where one lies already. */
  async function tidy(): Promise<void> {
    const copies = (await readdir(folder)).filter((file) => HOOK_NAMES.some((name) => file.startsWith(`${name}.`)));
    await Promise.all(copies.map((file) => rm(fileOf(file), { force: true })));
  }

  return {
    /** Writes those that are missing, or aren't what they were. `own` is the folder of a repository's own hooks. */
    mend(own?: string) {
      for (const name of COSTLY) if (own && isFile(join(own, name))) owned.add(name);
      HOOK_NAMES.forEach(mendOne);
    },
    /**
     * Mends them as soon as something changes them: what installs a project's hooks asks git for their folder, and an agent's
     * git names this one.
     */
    guard() {
      let tidying: NodeJS.Timeout | undefined;
      let watcher: FSWatcher | undefined;
      try {
        watcher = watch(folder, (_event, name) => {
          if (name && HOOK_NAMES.includes(name)) mendOne(name);
          clearTimeout(tidying);
          tidying = setTimeout(() => tidy().catch(report), INSTALLED_MS);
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
    },
  };
}
