/*
 * Builds a repository of 50,000 files and 2,000 commits in a temporary folder, gives an agent a
 * worktree of it, and compares two ways to learn what that agent changed. One asks the
 * `code:changes` handler, whose other dependencies are stubs; the other runs git as a person
 * would. The worktree must hold its commit, its edits and its new files before the first question,
 * since nothing changes between the rounds.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createGitRequests } from "../src/main/git/requests";
import { worktreeFor } from "../src/main/git/worktrees";
import type { AgentRecord } from "../src/shared/agents";
import { type Figure, median, timed } from "./measure";

const FILES = 50_000;
const COMMITS = 2_000;
const ROUNDS = 9;

/** An agent's changes in a large repository against the two commands that a person would type for them. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const repoPath = largeRepository(join(folder, "project"));
    const made = (await worktreeFor({ repoPath, name: "scout", rootDir: join(folder, "worktrees") }))!;
    const { path: cwd, branch, base } = made;
    const git = (...args: string[]) => execFileSync("git", args, { cwd, encoding: "utf8", maxBuffer: 2 ** 26 });
    // Indexes reach 299 * 97 = 29,003 here and 99 * 89 + 1 = 8,812 below, so both loops overwrite
    // files that exist. They meet once, at file 7,566, which leaves 449 changed or new paths in
    // all.
    for (let i = 0; i < 300; i++) writeFileSync(join(cwd, fileName(i * 97)), `changed ${i}\n`);
    // `-a` takes in tracked files only. The edits after this commit stay uncommitted, and the new
    // files untracked, so all three kinds of change are there.
    git("-c", "user.name=A", "-c", "user.email=a@example.org", "commit", "-qam", "work");
    for (let i = 0; i < 100; i++) writeFileSync(join(cwd, fileName(i * 89 + 1)), `changed ${i}\n`);
    for (let i = 0; i < 50; i++) writeFileSync(join(cwd, `new ${i}.txt`), "new\n");

    const record = { id: "scout", name: "scout", sessionId: "", repoPath, cwd, branch, base, started: true };
    const handlers = createGitRequests({
      agent: (): AgentRecord => record,
      setBase: () => {},
      committed: async () => {},
      merged: async () => {},
      identityFor: async () => ({}),
      listFolderFiles: async () => [],
    });
    const ask = async () => handlers["code:changes"]!({ id: "" }, "scout");
    const byHand = async () => {
      git("status");
      // Comparing the working tree with the merge base covers committed and uncommitted edits at
      // once; untracked files come from `git status`.
      return git("diff", "--name-status", git("merge-base", "HEAD", base).trim());
    };

    // This first answer is not timed; it only gives the count for the detail.
    const found = (await ask()).files.length;
    const times = { ours: [] as number[], theirs: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await timed(byHand));
      times.ours.push(await timed(ask));
    }
    const [ours, theirs] = [median(times.ours), median(times.theirs)];
    const detail = `${found} changes in ${FILES} files: ${ours.toFixed(0)} ms, by hand ${theirs.toFixed(0)} ms`;
    return [
      { name: "changes of an agent / git status and git diff by hand", ratio: ours / theirs, limit: 1.5, detail },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * File 1,234 lies in `area 34/part 234`, which makes 1,000 folders of 50 files each.
 */
const fileName = (i: number) => `area ${i % 100}/part ${i % 1_000}/file ${i}.txt`;

function largeRepository(dir: string): string {
  const stream: string[] = [];
  const commit = (n: number, files: [path: string, text: string][]) => {
    const message = `change ${n}`;
    stream.push("commit refs/heads/main", `committer A <a@example.org> ${1_700_000_000 + n * 60} +0000`);
    // fast-import wants lengths in bytes; `length` fits only because all the text is ASCII.
    stream.push(`data ${message.length}`, message);
    for (const [path, text] of files) stream.push(`M 100644 inline ${path}`, `data ${text.length}`, text);
  };
  commit(
    0,
    Array.from({ length: FILES }, (_, i) => [fileName(i), `${`line of file ${i}\n`.repeat(20)}`]),
  );
  // 7,919 shares no factor with 50,000, so each of these commits touches another file: n = 7 takes
  // 55,433 % 50,000 = 5,433.
  for (let n = 1; n < COMMITS; n++) commit(n, [[fileName((n * 7_919) % FILES), `changed in ${n}\n`.repeat(20)]]);
  execFileSync("git", ["init", "-q", "-b", "main", dir]);
  execFileSync("git", ["fast-import", "--quiet"], { cwd: dir, input: `${stream.join("\n")}\n` });
  // fast-import writes objects and the branch but no working files; the reset checks them out.
  execFileSync("git", ["reset", "-q", "--hard"], { cwd: dir });
  return dir;
}
