/*
 * Runs real git in temporary repositories to check what becomes of new files when a commit fails.
 * The table and the overlap test make a commit fail, by a thrown error or a hook, and compare the
 * whole porcelain status afterwards. The last test gives nameToGit paths that have nothing behind
 * them.
 */
import { spawn } from "node:child_process";
import { existsSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, it, vi } from "vitest";
import { commitAll } from "./commit";
import { hook, newRepo, removeTempFolders, type TestRepo } from "./fixture";
import { withNewFiles } from "./newFiles";
import { nameToGit } from "./stage";

vi.setConfig({ testTimeout: 90_000 });
afterAll(removeTempFolders);

const NOTE = ".git/quillmoor-new-files.json";

// The middle entry runs inside the commit callback, when "new" is already named to git; the last
// is the status expected once that is undone.
it.each<[string, (repo: TestRepo) => unknown, string]>([
  ["nothing", () => {}, " D old\n?? new\n"],
  ["staged", (repo) => repo.git("add", "new"), "A  new\n D old\n"],
  ["committed", (repo) => repo.git("commit", "-q", "-m", "An agent's", "--include", "new"), " D old\n"],
  ["deleted", (repo) => rmSync(join(repo.dir, "new")), " D old\n"],
  [
    "not touched, but another file's deletion committed",
    (repo) => repo.git("commit", "-q", "-m", "An agent's", "old"),
    "?? new\n",
  ],
  [
    "being committed",
    async (repo) => {
      hook(repo, "sleep 2");
      spawn("git", ["commit", "-q", "-m", "An agent's", "--include", "new"], { cwd: repo.dir, stdio: "ignore" });
      await vi.waitUntil(() => existsSync(join(repo.dir, ".git/index.lock")), 20_000);
    },
    " D old\n",
  ],
])("after a refused commit, a new file stays as others have it by then: %s", async (_, others, status) => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n", old: "1\n" });
  rmSync(join(repo.dir, "old"));
  repo.write("new", "1\n");
  const commit = async () => {
    await others(repo);
    throw new Error("refused");
  };
  await expect(withNewFiles(repo.dir, ["."], commit)).rejects.toThrow("refused");
  // While index.lock exists, forgetting goes on in the background after the rejection, so only the
  // vanished note tells that the index is settled.
  await vi.waitUntil(() => !existsSync(join(repo.dir, NOTE)), 20_000);
  expect(repo.git("status", "--porcelain")).toBe(status);
});

it("commits the new files, too, where another commit of them is refused meanwhile", async () => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n" });
  repo.write("a", "2\n");
  repo.write("new", "1\n");
  // Only one run of the hook can make the folder: that commit waits and fails, and the later one
  // passes.
  hook(repo, "mkdir .git/first 2>/dev/null || exit 0", "sleep 2", "exit 1");
  const refused = expect(commitAll(repo.dir, "first")).rejects.toThrow();
  await vi.waitUntil(() => existsSync(join(repo.dir, ".git/first")), 20_000);
  await Promise.all([refused, commitAll(repo.dir, "second")]);
  expect(repo.git("status", "--porcelain")).toBe("");
});

it("names the new files to git though one of them is gone by then", async () => {
  const repo = newRepo();
  repo.write("new", "1\n");
  symlinkSync("nowhere", join(repo.dir, "link"));
  // The link leads nowhere but is an entry itself, so it is named; "new/gone" would lie below a
  // plain file.
  await nameToGit(repo.dir, ["link", "gone", "new", "new/gone"]);
  expect(repo.git("status", "--porcelain")).toBe(" A link\n A new\n");
});
