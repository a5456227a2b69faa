import { execFileSync } from "node:child_process";
import {
  appendFileSync,
  chmodSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { GitProgram } from "./program";

// Repositories for tests and benchmarks, made by git itself and read back by git itself. Benchmarks run without the test
// runner, so nothing here may need it.

export interface TestRepo {
  dir: string;
  /** What git prints, exactly. */
  git: (...args: string[]) => string;
  write: (path: string, content: string | Uint8Array) => void;
  /** Writes the files, stages everything and commits. */
  commit: (message: string, files?: Record<string, string | Uint8Array>) => string;
}

const env = {
  ...process.env,
  GIT_CONFIG_GLOBAL: "/dev/null",
  GIT_CONFIG_SYSTEM: "/dev/null",
  GIT_CONFIG_COUNT: "2",
  GIT_CONFIG_KEY_0: "protocol.file.allow",
  GIT_CONFIG_VALUE_0: "always",
  GIT_CONFIG_KEY_1: "advice.detachedHead",
  GIT_CONFIG_VALUE_1: "false",
};

const runIn = (dir: string, program: string, args: string[]) =>
  execFileSync(program, args, { cwd: dir, env, encoding: "utf8", stdio: ["ignore", "pipe", "pipe"] });

/** Git by hand, in any folder. */
export const gitIn = (dir: string, ...args: string[]): string => runIn(dir, "git", args);

/** Several at once: starts from a small shell cost half of those from a test's large process. Git names the new commit. */
const COMMIT = 'git add -A && git -c core.abbrev=no commit --allow-empty -m "$1"';
// Said in full, git looks for no setting in a `.gitmodules` that it may be unable to read.
const STATE = "git status --porcelain=v2 --branch -uall --ignore-submodules=none && git stash list";

export function repoAt(dir: string): TestRepo {
  const git = (...args: string[]) => gitIn(dir, ...args);
  const write = (path: string, content: string | Uint8Array) => {
    mkdirSync(dirname(join(dir, path)), { recursive: true });
    writeFileSync(join(dir, path), content);
  };
  return {
    dir,
    git,
    write,
    commit(message, files = {}) {
      for (const [path, content] of Object.entries(files)) write(path, content);
      const said = runIn(dir, "sh", ["-c", COMMIT, "commit", message]);
      return /^\[.* ([0-9a-f]{40})\] /m.exec(said)![1]!;
    },
  };
}

/** Git runs those lines of a shell before each commit. */
export function hook(repo: TestRepo, ...lines: string[]): void {
  repo.write(".git/hooks/pre-commit", ["#!/bin/sh", ...lines].join("\n"));
  chmodSync(join(repo.dir, ".git/hooks/pre-commit"), 0o755);
}

/** What is checked out; what differs from it in the index and in the folder; the stashes. */
export function stateOf(dir: string): [head: string[], changes: string[], stashes: string[]] {
  const rows = runIn(dir, "sh", ["-c", STATE]).split("\n");
  const among = (kind: RegExp) => rows.filter((row) => kind.test(row));
  return [among(/^# /), among(/^[12u?] /), among(/^stash@/)];
}

const made: string[] = [];

export function tempFolder(): string {
  const dir = realpathSync(mkdtempSync(join(tmpdir(), "qm-git-")));
  made.push(dir);
  return dir;
}

export function removeTempFolders(): void {
  for (const dir of made.splice(0)) rmSync(dir, { recursive: true, force: true });
}

const models = new Map<(dir: string) => void, string>();

export function removeModels(): void {
  for (const dir of models.values()) rmSync(dir, { recursive: true, force: true });
  models.clear();
}

/**
 * What many tests begin with is made once for a file of tests and then copied, which starts no programs. In `pointing`,
 * files say where the folder lies.
 */
export function copied(make: (dir: string) => void, pointing: string[] = []): (dir: string) => void {
  return (dir) => {
    const model = models.get(make) ?? realpathSync(mkdtempSync(join(tmpdir(), "qm-model-")));
    if (!models.has(make)) {
      models.set(make, model);
      make(model);
    }
    cpSync(model, dir, { recursive: true });
    for (const file of pointing.map((path) => join(dir, path))) {
      writeFileSync(file, readFileSync(file, "utf8").replaceAll(model, dir));
    }
  };
}

const CONFIG = `[user]
	name = Ada Lovelace
	email = ada@example.org
[maintenance]
	auto = false
`;

const copyEmpty = copied((dir) => {
  gitIn(dir, "init", "-q", "-b", "main");
  appendFileSync(join(dir, ".git/config"), CONFIG);
  const hooks = join(dir, ".git/hooks");
  for (const sample of readdirSync(hooks)) rmSync(join(hooks, sample));
});

/** Git knows its files by where they lie on the disk: to be said of a copy. */
export function refreshed(repo: TestRepo): TestRepo {
  repo.git("update-index", "-q", "--refresh");
  return repo;
}

/** An empty repository on `main` with an author of its own. */
export function newRepo(dir = join(tempFolder(), "project")): TestRepo {
  copyEmpty(dir);
  return repoAt(dir);
}

/** Settings of a person's own that change what git prints. */
export function oddSettings(repo: TestRepo): void {
  const settings = {
    "color.ui": "always",
    "diff.renames": "copies",
    "diff.noprefix": "true",
    "log.showRoot": "false",
    "log.showSignature": "true",
    "status.showUntrackedFiles": "no",
    "status.relativePaths": "false",
    "i18n.logOutputEncoding": "ISO-8859-1",
  };
  for (const [name, value] of Object.entries(settings)) repo.git("config", name, value);
}

export interface MergeRepo {
  repo: TestRepo;
  /** Makes a branch off main, does the work there and goes back. */
  branch(name: string, work: () => void): void;
  /** Everything that a merge could change. */
  state(): ReturnType<typeof stateOf>;
}

const brancher = (repo: TestRepo) => (name: string, work: () => void) => {
  repo.git("checkout", "-q", "-b", name, "main");
  work();
  repo.git("checkout", "-q", "main");
};

const copyToMerge = copied((dir) => {
  const repo = newRepo(dir);
  repo.commit("base", { "a ü": "a\n", b: "b\n", ".gitignore": "*.local\nbuild\n" });
  brancher(repo)("qm/scout", () => repo.commit("work", { new: "new\n", "a ü": "theirs\n" }));
});

/** A repository whose main lacks the work of "qm/scout". */
export function repoToMerge(): MergeRepo {
  const dir = join(tempFolder(), "project");
  copyToMerge(dir);
  const repo = refreshed(repoAt(dir));
  return { repo, branch: brancher(repo), state: () => stateOf(dir) };
}

/** Git behind a script, which gets its arguments and may end before it. */
export function gitBehind(script: string): GitProgram {
  const bin = join(tempFolder(), "git");
  writeFileSync(bin, `#!/bin/sh\n${script}\nexec git "$@"\n`, { mode: 0o755 });
  return { source: "system", bin, env: {}, pathDirs: [] };
}
