// Git commits only files that it knows, so the new ones are named to it before, without what they hold. Where the commit isn't
// made it is to forget them, also when the app ends first: until then they are noted in the repository.
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { isRecord } from "../../shared/clean";
import { readJson, writeJson } from "../base/files";
import { gitNames, gitRun } from "./git";
import type { GitFolders } from "./gitFiles";
import { withoutSlash } from "./lists";
import { writeNames } from "./names";
import { gitDirOf, topOf } from "./repository";
import { nameToGit } from "./stage";

/** All of it as it lies below the top of the checkout. */
interface NewFiles {
  names: string[];
  /** The index's entries of deleted files: a new one may take the place of their folder, or the other way round. */
  gone: string[];
}

const NOTE = "quillmoor-new-files.json";

/** Commits while git knows the new files among those. */
export async function withNewFiles(
  cwd: string,
  among: readonly string[],
  commit: () => Promise<unknown>,
): Promise<void> {
  const [top, gitDir, files] = await Promise.all([topOf(cwd), gitDirOf(cwd), newFiles(cwd, among)]);
  const note = join(gitDir, NOTE);
  if (files.names.length > 0) writeJson(note, files);
  try {
    await nameToGit(top, files.names);
    await commit();
  } catch (error) {
    await forget(top, files);
    throw error;
  } finally {
    await rm(note, { force: true });
  }
}

/** Has git forget those of a commit that the app didn't see the end of, as soon as git is through with it. */
export async function forgetNewFiles({ top, own }: GitFolders): Promise<void> {
  const note = join(own, NOTE);
  if (!existsSync(note)) return;
  while (existsSync(join(own, "index.lock"))) await pause(1_000, undefined, { ref: false });
  const files = readJson(note, () => {}) as NewFiles | undefined;
  // Of what was committed or staged since, git knows more than the name.
  const diff = ["diff", "--name-only", "-z", "--no-renames", "--diff-filter=A", "--ignore-submodules=dirty"];
  const named = new Set(await gitNames(top, diff));
  const names = isRecord(files) ? files.names.filter((name) => named.has(name)) : [];
  if (names.length > 0) await forget(top, { names, gone: files!.gone });
  await rm(note, { force: true });
}

async function newFiles(cwd: string, among: readonly string[]): Promise<NewFiles> {
  const others = ["ls-files", "-z", "--full-name", "--others", "--exclude-standard", "--", ...among];
  const names = (await gitNames(cwd, others)).map(withoutSlash);
  const deleted = ["diff-files", "-z", "--diff-filter=D", "--no-renames", "--ignore-submodules=all"];
  return { names, gone: names.length > 0 ? entriesIn(await gitNames(cwd, deleted)) : [] };
}

/** The files that a diff names, as the index had them. */
const entriesIn = (diff: string[]): string[] =>
  diff.flatMap((path, at) => {
    const [mode = "", , blob] = diff[at - 1]?.split(" ") ?? [];
    return at % 2 ? `${mode.slice(1)} ${blob}\t${path}` : [];
  });

async function forget(top: string, { names, gone }: NewFiles): Promise<void> {
  const update = async (how: string[], entries: string[]) => {
    const input = writeNames(entries.map((entry) => `${entry}\0`).join(""));
    if (entries.length > 0) await gitRun(top, ["update-index", "-z", ...how], { input }).catch(() => {});
  };
  await update(["--force-remove", "--stdin"], names);
  await update(["--index-info"], gone);
}
