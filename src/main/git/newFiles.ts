// Git commits only files that it knows, so the new ones are named to it before, without what they hold. Where the commit isn't
// made it is to forget them, also when the app ends first: until then they are noted in the repository.
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { isRecord } from "../../shared/clean";
import { inTurnAt } from "../../shared/inTurn";
import { readJson, writeJson } from "../base/files";
import { gitNames, gitRun } from "./git";
import type { GitFolders } from "./gitFiles";
import { withoutSlash } from "./lists";
import { writeNames } from "./names";
import { emptyTree, gitDirOf, topOf } from "./repository";
import { nameGoneToGit, nameToGit } from "./stage";

/** All of it as it lies below the top of the checkout. */
interface NewFiles {
  names: string[];
  /** The index's entries of deleted files that a new one displaces, as a file does those of the folder before it. */
  gone: string[];
  /** Those of them that somebody had only named to git. */
  onlyNamed: string[];
}

type Checkout = Pick<GitFolders, "top" | "own">;

const NOTE = "quillmoor-new-files.json";

/** In each checkout one after the other: what one commit names to git, the next would take for known, or forget. */
const commits = inTurnAt();

/** Commits while git knows the new files among those. */
export async function withNewFiles<Made>(
  cwd: string,
  among: readonly string[],
  commit: () => Promise<Made>,
): Promise<Made> {
  const [top, own] = await Promise.all([topOf(cwd), gitDirOf(cwd)]);
  return commits(own, async () => {
    const [files, before] = [await newFiles(cwd, among), noted(own)];
    const both = (list: keyof NewFiles) => [...before[list], ...files[list]];
    const all: NewFiles = { names: both("names"), gone: both("gone"), onlyNamed: both("onlyNamed") };
    if (files.names.length > 0) writeJson(join(own, NOTE), all);
    try {
      await nameToGit(top, files.names);
      return await commit();
    } finally {
      // Nobody waits here until another git is through.
      if (!(await forget({ top, own }).catch(() => true))) forgetNewFiles({ top, own }).catch(() => {});
    }
  });
}

/** Has git forget those of a commit that the app didn't see the end of, as soon as git is through with it. */
export async function forgetNewFiles(checkout: Checkout): Promise<void> {
  while (!(await commits(checkout.own, () => forget(checkout)))) await pause(1_000, undefined, { ref: false });
}

function noted(own: string): NewFiles {
  const files = readJson(join(own, NOTE), () => {});
  return { names: [], gone: [], onlyNamed: [], ...(isRecord(files) && files) };
}

async function newFiles(cwd: string, among: readonly string[]): Promise<NewFiles> {
  const others = ["ls-files", "-z", "--full-name", "--others", "--exclude-standard", "--", ...among];
  const names = (await gitNames(cwd, others)).map(withoutSlash);
  if (names.length === 0) return { names, gone: [], onlyNamed: [] };
  const deleted = ["diff-files", "-z", "--diff-filter=D", "--no-renames", "--ignore-submodules=all"];
  const gone = entriesIn(await gitNames(cwd, deleted));
  // One in conflict has several entries.
  const open = await gitNames(cwd, ["ls-files", "-z", "--full-name", "--unmerged", "--", ":/"]);
  const isOpen = new Set(open.map(pathOf));
  const entries = gone
    .filter(({ path }) => !isOpen.has(path))
    .map(({ mode, blob, path }) => `${mode} ${blob}\t${path}`);
  const lost = displaced([...entries, ...open], names);
  const empty = lost.filter((entry) => EMPTY.test(entry.split(" ")[1]!)).map(pathOf);
  return { names, gone: lost, onlyNamed: await notStaged(cwd, empty) };
}

async function notStaged(cwd: string, paths: string[]): Promise<string[]> {
  if (paths.length === 0) return [];
  const diff = ["diff", "--cached", "--name-only", "-z", "--no-relative", "--ita-invisible-in-index"];
  const staged = new Set(await gitNames(cwd, [...diff, await emptyTree(cwd)]));
  return paths.filter((path) => !staged.has(path));
}

/** The files that a diff names, as the index has them. */
const entriesIn = (diff: string[]) =>
  diff.flatMap((path, at) => {
    const [mode = "", , blob = "", , status] = diff[at - 1]?.split(" ") ?? [];
    return at % 2 ? { mode: mode.slice(1), blob, status, path } : [];
  });

/** False while another git is at work there. Of what was staged or committed since, git knows more than the name. */
async function forget({ top, own }: Checkout): Promise<boolean> {
  const note = join(own, NOTE);
  if (!existsSync(note)) return true;
  if (existsSync(join(own, "index.lock"))) return false;
  const files = noted(own);
  const noticed = new Set(files.names);
  const diff = ["diff", "--raw", "--no-abbrev", "-z", "--no-renames", "--diff-filter=AD", "--ignore-submodules=dirty"];
  const entries = entriesIn(await gitNames(top, diff));
  const named = entries.filter(({ path, status, blob }) => noticed.has(path) && (status === "A" || EMPTY.test(blob)));
  const without = named.map(({ blob, path }) => `0 ${blob}\t${path}`);
  const back = displaced(
    files.gone,
    named.map(({ path }) => path),
  );
  const input = writeNames([...without, ...back].map((entry) => `${entry}\0`).join(""));
  let isFree = true;
  // Who holds the lock may be committing them: then all is looked at again.
  const undo = (locked: Error) => {
    isFree = false;
    return Promise.reject(locked);
  };
  if (named.length > 0) await gitRun(top, ["update-index", "-z", "--index-info"], { input, undo }).catch(() => {});
  if (!isFree) return false;
  const paths = new Set(back.map(pathOf));
  await nameGoneToGit(
    top,
    files.onlyNamed.filter((path) => paths.has(path)),
  );
  await rm(note, { force: true });
  return true;
}

/** How git keeps a file that it knows by name only, and that is gone since. */
const EMPTY = /^(?:e69de29bb2d1d6434b8b|473a0f4c3be8a93681a2)/;

/** The entries that stood where those names are, or where their folders are. */
function displaced(gone: string[], names: string[]): string[] {
  const taken = new Set(names);
  const folders = new Set(names.flatMap(foldersOf));
  return gone.filter((entry) => {
    const path = pathOf(entry);
    return folders.has(path) || foldersOf(path).some((folder) => taken.has(folder));
  });
}

const pathOf = (entry: string): string => entry.slice(entry.indexOf("\t") + 1);
const foldersOf = (path: string): string[] => [...path.matchAll(/\//g)].map(({ index }) => path.slice(0, index));
