import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type { GitProgram } from "./program";

// Repositories for tests, made by git itself and read back by git itself.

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

/** Git by hand, in any folder. */
export function gitIn(dir: string, ...args: string[]): string {
  return execFileSync("git", args, { cwd: dir, env, encoding: "utf8", stdio: ["ignore", "pipe", "pipe"] });
}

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
      git("add", "-A");
      git("commit", "-q", "--allow-empty", "-m", message);
      return git("rev-parse", "HEAD").trim();
    },
  };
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

/** An empty repository on `main` with an author of its own. */
export function newRepo(dir = join(tempFolder(), "project")): TestRepo {
  mkdirSync(dir, { recursive: true });
  gitIn(dir, "init", "-q", "-b", "main");
  gitIn(dir, "config", "user.name", "Ada Lovelace");
  gitIn(dir, "config", "user.email", "ada@example.org");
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

/** Names that a careless program takes for something else. */
export const AWKWARD_NAMES = [
  "with blank.txt",
  " leading blank",
  "quo\"te's.txt",
  "line\nbreak.txt",
  "übersicht – 概要.md",
  "-x",
  "--force",
  "*.txt",
  ":(top)magic",
  "..dots",
  "a -> b",
  "tab\tin it",
  "deep/er/file",
];

export interface MergeRepo {
  repo: TestRepo;
  /** Makes a branch off main, does the work there and goes back. */
  branch(name: string, work: () => void): void;
  /** Everything that a merge could change. */
  state(): string[];
}

/** A repository whose main lacks the work of "qm/scout". */
export function repoToMerge(): MergeRepo {
  const repo = newRepo();
  const branch = (name: string, work: () => void) => {
    repo.git("checkout", "-q", "-b", name, "main");
    work();
    repo.git("checkout", "-q", "main");
  };
  repo.commit("base", { "a ü": "a\n", b: "b\n", ".gitignore": "*.local\nbuild\n" });
  branch("qm/scout", () => repo.commit("work", { new: "new\n", "a ü": "theirs\n" }));
  const state = () => [
    repo.git("rev-parse", "HEAD"),
    repo.git("status", "--porcelain", "-uall"),
    repo.git("stash", "list"),
  ];
  return { repo, branch, state };
}

/** Git behind a script, which gets its arguments and may end before it. */
export function gitBehind(script: string): GitProgram {
  const bin = join(tempFolder(), "git");
  writeFileSync(bin, `#!/bin/sh\n${script}\nexec git "$@"\n`, { mode: 0o755 });
  return { source: "system", bin, env: {}, pathDirs: [] };
}
