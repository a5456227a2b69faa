// Merges of random work into random checkouts, with hooks that meddle and programs that die. QM_MERGES says how many.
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
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, afterEach, expect, test } from "vitest";
import { settleIn } from "./begun";
import { newRepo, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { useGit as runGit } from "./git";
import { differences, tryMerge } from "./incoming";
import { mergeInto } from "./merge";

afterAll(removeTempFolders);
afterEach(() => runGit(null));

const MERGES = Number(process.env.QM_MERGES ?? 12);
const FIRST = Number(process.env.QM_FIRST ?? 1);

/** The same numbers for the same seed. */
function dice(seed: number) {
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
type Dice = ReturnType<typeof dice>;

const FOLDERS = ["config", "src", "docs/guide", "a b"];
const PATHS = [
  ...FOLDERS,
  ...FOLDERS.flatMap((folder) => [`${folder}/one`, `${folder}/two`, `${folder}/deep/er`]),
  "x",
  "y",
];
const text = (from: number) => Array.from({ length: 12 }, (_, n) => `line ${n} of ${from}\n`);

/** Also where a link on the way leads nowhere, or to a file. */
function entryAt(full: string) {
  try {
    return lstatSync(full);
  } catch {
    return undefined;
  }
}

function put(root: string, path: string, write: (full: string) => void): void {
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
function work(root: string, { pick, below, chance }: Dice, steps: number): void {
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

const state = (repo: TestRepo) => ({
  files: all(repo.dir),
  head: repo.git("rev-parse", "HEAD"),
  index: repo.git("ls-files", "--stage"),
  status: repo.git("status", "--porcelain", "-uall"),
  merging: existsSync(join(repo.dir, ".git/MERGE_HEAD")),
});

/** What a hook does to files that the merge writes. */
function meddle({ pick, chance, below }: Dice, paths: string[]): string[] {
  return Array.from({ length: below(3) }, () => {
    const path = `'${pick(paths)}'`;
    const edit = pick([
      `[ -L ${path} ] || echo formatted >> ${path}`,
      `rm -rf ${path}`,
      `rm -rf ${path}; echo new > ${path}`,
    ]);
    return `{ ${edit}; } 2>/dev/null${chance(0.5) ? `; git add -A ${path} 2>/dev/null` : ""}`;
  });
}

async function round(seed: number): Promise<string> {
  const luck = dice(seed);
  const { pick, chance, below } = luck;
  const repo = newRepo();
  for (const path of PATHS.slice(4)) if (chance(0.6)) repo.write(path, text(below(5)).join(""));
  repo.write(".gitignore", "*.log\n");
  repo.write(".quillmoor/workflows/mine.json", "1\n");
  repo.commit("base");
  const worktree = join(tempFolder(), "fox");
  repo.git("worktree", "add", "-q", "-b", "qm/fox", worktree);
  const agent = repoAt(worktree);
  work(worktree, luck, 1 + below(4));
  agent.commit("agent's");
  if (chance(0.7)) {
    work(repo.dir, luck, 1 + below(3));
    repo.commit("person's");
  }
  // Unsaved work that no merge minds, and some that each does.
  if (chance(0.5)) repo.write(".quillmoor/plan.md", "plan\n");
  if (chance(0.5)) repo.write(".quillmoor/workflows/mine.json", "2\n");
  if (chance(0.3)) put(repo.dir, `${pick(FOLDERS)}/own.log`, (at) => writeFileSync(at, "mine\n"));
  if (chance(0.1)) work(repo.dir, luck, 1);

  const squash = chance(0.4);
  const { tree } = await tryMerge(repo.dir, "qm/fox", "main");
  const merged = tree ? (await differences(repo.dir, "HEAD", tree)).map(({ path }) => path) : [];
  const hook = merged.length > 0 && chance(0.6) ? meddle(luck, merged) : null;
  const refuses = hook !== null && chance(0.7);
  if (hook) {
    const name = pick(squash ? ["pre-commit", "commit-msg"] : ["pre-merge-commit", "commit-msg", "prepare-commit-msg"]);
    const slow = chance(0.5) ? ["sleep 0.1"] : [];
    const lines = ["#!/bin/sh", ...slow, ...hook, ...slow, refuses ? "echo no way >&2; exit 1" : "exit 0"];
    repo.write(`.git/hooks/${name}`, lines.join("\n"));
    chmodSync(join(repo.dir, ".git/hooks", name), 0o755);
  }
  const before = state(repo);
  const death = chance(0.4) ? pick(["both", "app"]) : "";
  const dead = join(tempFolder(), "dead");
  if (death) {
    const bin = join(dirname(dead), "git");
    const wait = (below(30) / 100).toFixed(2);
    const script = [
      "#!/bin/bash",
      `[ -e '${dead}' ] && exit 1`,
      `case " $* " in *" merge --"*|*" commit -m"*) ;; *) exec git "$@";; esac`,
      `setsid git "$@" & git=$!`,
      `sleep ${wait}; kill -0 $git 2>/dev/null || { wait $git; exit; }`,
      `touch '${dead}'`,
      death === "both" ? "kill -9 -- -$git; wait $git" : "wait $git",
      "exit 137",
    ];
    writeFileSync(bin, script.join("\n"), { mode: 0o755 });
    runGit({ source: "system", bin, env: {}, pathDirs: [] });
  }
  const error = await mergeInto(repo.dir, "qm/fox", "main", { squash }).then(
    () => null,
    (failure: Error) => failure.message,
  );
  runGit(null);
  const died = existsSync(dead);
  if (died) {
    // As after a start of the computer.
    const locks = readdirSync(join(repo.dir, ".git"), { recursive: true, encoding: "utf8" });
    for (const lock of locks.filter((name) => name.endsWith(".lock"))) utimesSync(join(repo.dir, ".git", lock), 0, 0);
    await settleIn(repo.dir);
  }

  const after = state(repo);
  const story = `seed ${seed}: ${squash ? "squash " : ""}${died ? `${death} died ` : ""}${hook ? `hook ${JSON.stringify(hook)} ${refuses} ` : ""}${error}`;
  // What a hook wrote may as well be the person's work since: it stands as it is.
  const isTheirs = died && hook?.length && after.head === before.head && after.status !== before.status;
  const left = isTheirs ? ", left" : "";
  if (!left && after.head === before.head) expect(after, story).toEqual(before);
  else if (!left) {
    expect(after.merging, story).toBe(false);
    if (!hook?.length) {
      expect(after.status, story).toBe(before.status);
      expect(repo.git("rev-parse", "HEAD^{tree}").trim(), story).toBe(tree);
    }
  }
  const own = readdirSync(join(repo.dir, ".git")).filter(
    (name) => /lock|quillmoor|_MSG$/.test(name) && name !== "COMMIT_EDITMSG",
  );
  expect(own, story).toEqual(left ? expect.anything() : []);
  rmSync(repo.dir, { recursive: true });
  rmSync(worktree, { recursive: true });
  return died ? `${death} died${left}` : error === null ? "merged" : error.replace(/ .*?[:;]/, "").slice(0, 40);
}

test.each(Array.from({ length: MERGES }, (_, n) => FIRST + n))("merge %i", { timeout: 60_000 }, async (seed) => {
  const end = await round(seed);
  if (process.env.QM_MERGES) console.log(`END ${end}`);
});
