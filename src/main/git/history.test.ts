/*
 * Runs the real git on throwaway repositories to check how history is paged, searched and counted.
 * One clone, built once before the tests, holds five commits on the branch `work` above a single
 * `start`, and most tests read it through `history`, `inPlaceHistory` or `commitsSince`. What they
 * expect is worked out from `SUBJECTS` and `hashes`, which run in opposite orders. Tests that need
 * another shape of repository make their own. The last test changes the shared clone's files, so
 * one that needs them untouched has to run before it.
 */
import { execFileSync } from "node:child_process";
import { renameSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { branchDiff, changes } from "./changes";
import { newRepo, oddSettings, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { clampPage, commitsSince, history, inPlaceHistory, searchHashes } from "./history";
import { branchFileDiff } from "./sides";
import { uncommittedFiles } from "./status";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
/**
 * Each subject is a trap for the parser: one reads like git's own statistics, one isn't ASCII, one
 * is empty, and one holds the control characters 1E and 1F. The index is also the number in the
 * name of the commit's file.
 */
const SUBJECTS = ["1 file changed, 7 insertions(+)", "Füge ü hinzu", "", "a\u001eb\u001fc", "plain"];
/**
 * Newest first, as git logs them: `hashes[i]` belongs to `SUBJECTS[4 - i]`.
 */
const hashes: string[] = [];

beforeAll(() => {
  const origin = newRepo();
  origin.commit("start", { a: "1" });
  repo = repoAt(join(tempFolder(), "clone"));
  origin.git("clone", "-q", origin.dir, repo.dir);
  repo.git("config", "user.name", "Zoë O'Neil");
  repo.git("config", "user.email", "zoe@example.org");
  oddSettings(repo);
  // The upstream is what makes commits count as local: `@{upstream}..HEAD` names these five, but
  // not `start`.
  repo.git("checkout", "-q", "-b", "work", "--track", "origin/main");
  for (const [i, subject] of SUBJECTS.entries()) {
    repo.write(`file ${i}`, "1\n2\n");
    repo.git("add", "-A");
    // Without `--allow-empty-message` git would refuse the third subject.
    repo.git("commit", "-q", "--allow-empty-message", "-m", subject);
    hashes.unshift(repo.git("rev-parse", "HEAD").trim());
  }
});

it("counts from what the branch shares with its base or the remote's, whichever is newer", async () => {
  const origin = newRepo();
  origin.commit("start", { a: "1" });
  const clone = repoAt(join(tempFolder(), "clone"));
  origin.git("clone", "-q", origin.dir, clone.dir);
  origin.commit("others'", { b: "1", c: "1" });
  // Moves only `origin/main`; the clone's own `main` stays at `start` and is now the older of the
  // two.
  clone.git("-c", "user.name=Ann", "-c", "user.email=a@b", "fetch", "-q");
  // With `--no-track` the branch has no upstream that could tell where it began.
  clone.git("checkout", "-q", "--no-track", "-b", "qm/fox", "origin/main");
  clone.git("config", "user.name", "Fox");
  clone.git("config", "user.email", "fox@example.org");
  clone.commit("mine", { a: "2" });
  // Counted from the local `main`, `b` and `c` would show up here as well.
  expect((await changes(clone.dir, "main")).map(({ path }) => path)).toEqual(["a"]);
  expect((await history(clone.dir, "main", { limit: 9, skip: 0 })).commits.map(({ subject }) => subject)).toEqual([
    "mine",
  ]);
  expect(await branchDiff(clone.dir, "main", "qm/fox")).not.toContain("b/c");

  // The person's and the remote's went apart, and the branch takes in both.
  origin.commit("others' again", { d: "1" });
  clone.git("fetch", "-q");
  clone.git("checkout", "-q", "main");
  clone.commit("the person's", { e: "1" });
  clone.git("checkout", "-q", "qm/fox");
  clone.git("merge", "-q", "--no-edit", "origin/main");
  clone.git("merge", "-q", "--no-edit", "main");
  expect((await changes(clone.dir, "main")).map(({ path }) => path)).toEqual(["a"]);
  // `d` came from the remote and is missing in the local `main`. That it has the same text on both
  // sides shows that the remote's work isn't taken for the branch's.
  expect(await branchFileDiff(clone.dir, "main", "d")).toEqual({ original: "1", current: "1" });
  const { commits } = await history(clone.dir, "main", { limit: 9, skip: 0 });
  expect(commits.map(({ subject }) => subject.split(" ")[0])).toEqual(["Merge", "Merge", "mine"]);
});

describe("a page of history", () => {
  // The bounds, case by case: a limit of 0 rises to 1 and 500 falls to 200, a skip of 2.9 is cut
  // to 2 and -3 rises to 0. What is no finite number, such as the string "9" or NaN, gives way to
  // the defaults 50 and 0.
  it.each([
    [{}, { limit: 50, skip: 0 }],
    [
      { limit: 0, skip: -3 },
      { limit: 1, skip: 0 },
    ],
    [
      { limit: 500, skip: 2.9 },
      { limit: 200, skip: 2 },
    ],
    [
      { limit: "9", skip: Number.NaN },
      { limit: 50, skip: 0 },
    ],
  ])("is kept within bounds: %o", (asked, page) => expect(clampPage(asked)).toEqual(page));

  it("has the commits since the branch left its base, whatever their messages hold", async () => {
    const { commits, total, more } = await history(repo.dir, "main", clampPage({}));
    expect({ total, more }).toEqual({ total: 5, more: false });
    expect(commits.map(({ hash, subject }) => [hash, subject])).toEqual(
      hashes.map((hash, i) => [hash, SUBJECTS[SUBJECTS.length - 1 - i]]),
    );
    for (const commit of commits) {
      // The two added lines are those of each commit's file. Were the statistics looked for in the
      // subject too, the first commit would claim 7.
      const facts = { author: "Zoë O'Neil", files: 1, added: 2, deleted: 0, local: true, head: commit === commits[0] };
      expect(commit).toMatchObject(facts);
    }
  });

  it("goes on where the last one ended", async () => {
    // The scope `all` adds `start` to the five, so the total is 6, and 6 > 2 + 2 leaves more to
    // come.
    const page = await history(repo.dir, "main", { limit: 2, skip: 2, scope: "all" });
    expect(page.commits.map(({ hash }) => hash)).toEqual(hashes.slice(2, 4));
    expect([page.total, page.more]).toEqual([6, true]);
    // The second commit here is `start`. It is already upstream, so not local, and its one file is
    // counted only because `--root` compares a first commit with nothing.
    const last = await history(repo.dir, "main", { limit: 2, skip: 4, scope: "all" });
    expect([last.commits[1]?.local, last.commits[1]?.files, last.more]).toEqual([false, 1, false]);
  });

  // The numbers are indexes into `SUBJECTS`, newest first. Blanks are trimmed to nothing, which
  // means no search at all, so every commit is found.
  it.each([
    ["a word of a subject", "HINZU", [1]],
    ["a word outside ASCII", "füge ü", [1]],
    ["an author", "o'neil", [4, 3, 2, 1, 0]],
    ["text that looks like an option or a pattern", "--all", []],
    ["blanks only", "   ", [4, 3, 2, 1, 0]],
  ])("is searched in a branch and by git alike: %s", async (_, search, found) => {
    const wanted = found.map((i) => hashes[SUBJECTS.length - 1 - i]);
    const own = await history(repo.dir, "main", { limit: 50, skip: 0, search });
    expect(own.commits.map(({ hash }) => hash)).toEqual(wanted);
    const all = (await inPlaceHistory(repo.dir, { limit: 50, skip: 0, search })).commits.map(({ hash }) => hash);
    // The search in place covers all of HEAD and may also find `start`, which isn't in `hashes`.
    expect(all.filter((hash) => hashes.includes(hash))).toEqual(wanted);
  });

  it("says when a search takes too long", async () => {
    const slow = newRepo();
    slow.commit("start");
    // Git waits there for names that never come.
    const names = join(slow.dir, "names");
    // Opening a pipe to read blocks until somebody writes to it, so `log` hangs on its mailmap
    // until the 50 ms are over.
    execFileSync("mkfifo", [names]);
    slow.git("config", "mailmap.file", names);
    await expect(searchHashes(slow.dir, "x", 50)).rejects.toThrow("The search took too long");
  });

  it("finds a commit by its id", async () => {
    // Seven digits do for both ways: `matching` compares the beginning of the hash, and
    // `searchHashes` lets `rev-parse` complete it. A repository without commits answers with an
    // empty page before any search.
    const page = { limit: 50, skip: 0, search: hashes[2]!.slice(0, 7) };
    expect((await inPlaceHistory(repo.dir, page)).commits.map(({ hash }) => hash)).toEqual([hashes[2]]);
    expect((await history(repo.dir, "main", page)).commits.map(({ hash }) => hash)).toEqual([hashes[2]]);
    expect(await inPlaceHistory(newRepo().dir, page)).toEqual({ commits: [], total: 0, more: false });
  });

  it("says when it left out older ones", async () => {
    const { dir } = newRepo();
    // `data 8` is the exact length of the message in bytes: "fix " and four digits, from 1000 to
    // 1200. A number of another length would break the stream.
    const commit = (n: number) => `commit refs/heads/main\ncommitter A <a@b> ${n} +0000\ndata 8\nfix ${1_000 + n}\n`;
    // One commit more than the 200 that a search may name.
    const input = Array.from({ length: 201 }, (_, n) => commit(n)).join("");
    execFileSync("git", ["fast-import", "--quiet"], { cwd: dir, input });
    const search = (text: string) => inPlaceHistory(dir, { limit: 1, skip: 0, search: text });
    // "fix" is in all 201 messages, so git stops at 200 and the result is marked as cut. "fix 10"
    // is only in 1000 to 1099, which makes 100, and then the key is left out rather than false.
    expect([(await search("fix")).isCut, (await search("fix 10")).isCut]).toEqual([true, undefined]);
  });
});

describe("work since a time", () => {
  it("is what was committed and what is not yet", async () => {
    const here = (cwd: string) => ({ cwd, branch: null, base: null, repoPath: cwd });
    const since = await commitsSince(here(repo.dir), Date.now() - 3_600_000);
    expect(since.commits).toHaveLength(5);
    expect(since.commits[3]).toEqual({ sha: hashes[3]!.slice(0, 7), subject: "Füge ü hinzu" });
    // The files follow the order of the commits, newest first, each path once.
    expect(since.files).toEqual(["file 4", "file 3", "file 2", "file 1", "file 0"]);
    // Nothing is committed after a time that lies an hour ahead. A folder without a repository
    // likewise gives empty lists instead of an error.
    expect((await commitsSince(here(repo.dir), Date.now() + 3_600_000)).commits).toEqual([]);
    expect(await commitsSince(here(tempFolder()), 0)).toEqual({ commits: [], files: [] });

    // Names that break a careless reader of `git status`: a line break within one, and an arrow
    // like that of a rename in another. The staged rename must appear once, under its new name.
    renameSync(join(repo.dir, "file 0"), join(repo.dir, "renamed\nfile"));
    repo.git("add", "-A");
    repo.write("file 1", "edited");
    repo.write("new/ü -> b", "new");
    expect((await uncommittedFiles(repo.dir)).sort()).toEqual(["file 1", "new/ü -> b", "renamed\nfile"]);
    expect(await uncommittedFiles(tempFolder())).toEqual([]);
  });
});
