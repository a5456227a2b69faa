/*
 * Holds what the repository functions find out against what the git program says of the same
 * folder. One helper asks both and compares the answers as a single list, so a test brings a
 * repository into some state and calls it again after each change. Where git itself is replaced or
 * missing, the expected answers are written out instead.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, expect, it, vi } from "vitest";
import { gitBehind, gitIn, newRepo, removeTempFolders, tempFolder } from "./fixture";
import { useGit } from "./git";
import { notOwn } from "./notWork";
import { branchHead, checkedOutBranch, gitDirOf, headCommit, isGitRepo, mergedCommit } from "./repository";

vi.setConfig({ testTimeout: 90_000 });
// A test that fails before its own reset would otherwise leave its replaced git to the next one.
afterEach(() => useGit(null));
afterAll(removeTempFolders);

const asked = (dir: string, ...args: string[]): string | null => {
  try {
    return gitIn(dir, "rev-parse", ...args).trim();
  } catch {
    return null;
  }
};

/** What the app finds out about a folder, beside what git says to each. */
async function compare(dir: string, branches: string[]): Promise<void> {
  const named = asked(dir, "--symbolic-full-name", "HEAD") ?? "";
  const told = await Promise.all([
    ...[isGitRepo(dir), checkedOutBranch(dir), headCommit(dir), mergedCommit(dir), gitDirOf(dir)],
    ...branches.map((branch) => branchHead(dir, branch)),
  ]);
  const heads = ["HEAD", "MERGE_HEAD"].map((name) => asked(dir, "--verify", "--quiet", name));
  // `lstrip=2` cuts `refs/heads/` off, so `refs/heads/qm/fox` is known as `qm/fox`.
  const rows = gitIn(dir, "for-each-ref", "--format=%(refname:lstrip=2) %(objectname)", "refs/heads").split("\n");
  const known = new Map(rows.map((row) => row.split(" ") as [string, string]));
  expect(told).toEqual([
    ...[
      asked(dir, "--is-inside-work-tree") === "true",
      named.replace("refs/heads/", ""),
      ...heads,
      asked(dir, "--absolute-git-dir"),
    ],
    ...branches.map((branch) => known.get(branch) ?? null),
  ]);
}

it("knows how branches stand as git does, and starts no program for what is usual", async () => {
  const repo = newRepo();
  const { dir, git } = repo;
  await compare(dir, ["main"]);

  repo.commit("one", { "deep/file": "1\n" });
  for (const name of ["qm/fox", "qm/old", "größe", "a@b"]) git("branch", name);
  const worktree = join(tempFolder(), "fox");
  git("worktree", "add", "-q", worktree, "qm/fox");
  // `qm` is only the folder above `qm/fox` and `ain` only the end of `main`: both must give null,
  // just as `none` does.
  const branches = ["main", "qm/fox", "qm", "ain", "none", "größe", "a@b"];
  const folders = [join(dir, "deep"), worktree];
  for (const folder of folders) await compare(folder, branches);

  // What moves once all stand in one list has a file of its own again.
  git("pack-refs", "--all");
  repo.commit("two", { file: "2\n" });
  git("branch", "-D", "qm/old");
  for (const folder of folders) await compare(folder, [...branches, "qm/old"]);
  const head = asked(dir, "HEAD");
  useGit(gitBehind("exit 1"));
  // Asked of a git that only fails, the first three would be false, empty and null.
  const told = [isGitRepo(dir), checkedOutBranch(dir), headCommit(dir), branchHead(dir, "none"), notOwn(dir)];
  expect(await Promise.all(told)).toEqual([true, "main", head, null, []]);
  useGit(null);

  // The side commit has the tree of HEAD's parent, so it merges without a conflict, and
  // `--no-commit` leaves MERGE_HEAD there to compare.
  git("merge", "-q", "--no-commit", "--no-ff", git("commit-tree", "-p", "HEAD~", "-m", "side", "HEAD~^{tree}").trim());
  await compare(dir, []);
  git("merge", "--abort");
  git("checkout", "-q", "--detach");
  await compare(dir, ["main"]);
  git("config", "core.bare", "true");
  await compare(dir, ["main"]);
});

it("never takes a repository around another one, or around a folder that is gone, for its own", async () => {
  const repo = newRepo();
  repo.commit("one", { file: "1\n" });
  const bare = join(repo.dir, "bare.git");
  repo.git("clone", "-q", "--bare", ".", bare);
  gitIn(bare, "branch", "only");
  await compare(bare, ["main", "only"]);
  const empty = join(repo.dir, "empty");
  // Git passes over a `.git` folder with nothing in it and goes on upwards, so here the outer
  // repository's answers are the right ones.
  mkdirSync(join(empty, ".git"), { recursive: true });
  await compare(empty, ["main"]);
  expect(await branchHead(join(repo.dir, "gone"), "main")).toBe(null);
  vi.stubEnv("PATH", "");
  expect(await isGitRepo(repo.dir)).toBe(false);
  vi.unstubAllEnvs();
});
