// For tests: somebody's random work in a checkout, and what it looks like afterwards.
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import type { TestRepo } from "./fixture";

/** The same numbers for the same seed. */
export function dice(seed: number) {
  let state = seed * 2_654_435_761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4_294_967_296;
  };
  const below = (n: number) => Math.floor(next() * n);
  return {
    below,
    chance: (part: number) => next() < part,
    pick: <T>(items: readonly T[]): T => items[below(items.length)]!,
  };
}
export type Dice = ReturnType<typeof dice>;

export const FOLDERS = ["config", "src", "docs/guide", "a b"];
export const PATHS = [
  ...FOLDERS,
  ...FOLDERS.flatMap((folder) => [`${folder}/one`, `${folder}/two`, `${folder}/deep/er`]),
  "x",
  "y",
];
export const text = (from: number) => Array.from({ length: 12 }, (_, n) => `line ${n} of ${from}\n`);

/** Also where a link on the way leads nowhere, or to a file. */
function entryAt(full: string) {
  try {
    return lstatSync(full);
  } catch {
    return undefined;
  }
}

export function put(root: string, path: string, write: (full: string) => void): void {
  for (let at = dirname(path); at !== "."; at = dirname(at)) {
    const entry = entryAt(join(root, at));
    if (entry && !entry.isDirectory()) rmSync(join(root, at));
  }
  const full = join(root, path);
  rmSync(full, { recursive: true, force: true });
  mkdirSync(dirname(full), { recursive: true });
  write(full);
}

/** Somebody's work: files edited, made, deleted, moved, and put in each other's places. */
export function work(root: string, { pick, below, chance }: Dice, steps: number): void {
  for (let n = 0; n < steps; n++) {
    const path = pick(PATHS);
    const full = join(root, path);
    const old = entryAt(full);
    if (old?.isFile() && chance(0.6)) {
      const lines = readFileSync(full, "utf8").split(/(?<=\n)/);
      lines[below(lines.length)] = `changed ${below(1_000)}\n`;
      writeFileSync(full, lines.join(""));
      if (chance(0.1)) chmodSync(full, 0o755);
    } else if (old && chance(0.4)) rmSync(full, { recursive: true });
    else if (chance(0.25)) put(root, path, (at) => symlinkSync(pick(["x", "src", "../outside", "nowhere"]), at));
    else put(root, path, (at) => writeFileSync(at, text(below(5)).join("")));
  }
}

/** Every file and link that lies there, but in git's own folder. */
function all(root: string, at = ""): Record<string, string> {
  const found: Record<string, string> = {};
  for (const name of readdirSync(join(root, at))) {
    if (name === ".git") continue;
    const path = at ? `${at}/${name}` : name;
    const full = join(root, path);
    const entry = lstatSync(full);
    if (entry.isDirectory()) Object.assign(found, all(root, path));
    else
      found[path] = entry.isSymbolicLink()
        ? `-> ${readlinkSync(full)}`
        : `${entry.mode & 0o111} ${readFileSync(full, "utf8")}`;
  }
  return found;
}

/** All that a merge could change. */
export const state = (repo: TestRepo) => ({
  files: all(repo.dir),
  head: repo.git("rev-parse", "HEAD"),
  index: repo.git("ls-files", "--stage"),
  status: repo.git("status", "--porcelain", "-uall"),
  merging: existsSync(join(repo.dir, ".git/MERGE_HEAD")),
});
