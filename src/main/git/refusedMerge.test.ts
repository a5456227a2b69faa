/*
 * Tries merges of an agent's branch that have to be refused, and checks that the refusal says why
 * and leaves the checkout as it was. Each test starts from a fresh repository, which `repoToMerge`
 * hands out along with `branch`, to commit on another branch, and `state`, to record what the
 * checkout looks like. The helper `refuses` compares that record from before and after a merge.
 * Several tests then clear the obstacle and merge again, which shows that nothing else was in the
 * way. A test may swap the git that the app runs, and the hook after it undoes that.
 */
import { readFileSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  gitBehind,
  type MergeRepo,
  newRepo,
  removeTempFolders,
  repoAt,
  repoToMerge,
  type TestRepo,
  tempFolder,
} from "./fixture";
import { useGit } from "./git";
import { finishReadiness, mergeInto } from "./merge";
import { createWorktree } from "./worktrees";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
let branch: MergeRepo["branch"];
let state: MergeRepo["state"];
beforeEach(() => {
  ({ repo, branch, state } = repoToMerge());
});
afterEach(() => useGit(null));

describe("a refused merge leaves the checkout as it was", () => {
  // Merges qm/scout and records the state on both sides of that, so the obstacle has to be set up
  // before the call. A string need only occur in the message, while a pattern with ^ and $ covers
  // it whole.
  const refuses = async (sentence: string | RegExp, options = {}, from = repo.dir) => {
    const before = state();
    await expect(mergeInto(from, "qm/scout", "main", options)).rejects.toThrow(sentence);
    expect(state()).toEqual(before);
  };

  it.each([{ squash: false }, { squash: true }])("with a conflict: %o", async (options) => {
    repo.commit("mine", { "a ü": "mine\n", new: "also mine\n" });
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ conflicts: ["a ü", "new"] });
    await refuses(
      'Merge conflict in a ü, new; the merge was aborted and main is unchanged. Tell the agent "Merge main into your branch and solve the conflicts", then merge again.',
      options,
    );
  });

  // The second row stands for a git whose `merge-tree` fails with 129, so the conflict must be
  // found in another way. The first row gives no script, and the default is an empty one.
  it.each([["this git"], ["an older one", `case "$*" in merge-tree*) exit 129;; esac`]])(
    "where a file took the place of a folder that the agent worked in, with %s",
    async (_, script = "") => {
      repo.commit("settings", { "config/app.json": "1\n" });
      branch("qm/rex", () => repo.commit("edited", { "config/app.json": "2\n" }));
      branch("qm/ada", () => repo.commit("beside it", { other: "1\n" }));
      repo.git("rm", "-q", "config/app.json");
      repo.commit("one file", { config: "settings\n" });
      useGit(gitBehind(script));
      const before = state();
      const files = "(config, config/app.json|config/app.json, config)";
      const refusal = new RegExp(
        `^Merge conflict in ${files}; the merge was aborted and main is unchanged\\. Tell the agent`,
      );
      await expect(mergeInto(repo.dir, "qm/rex", "main")).rejects.toThrow(refusal);
      expect(state()).toEqual(before);
      await mergeInto(repo.dir, "qm/ada", "main");
      expect(repo.git("status", "--porcelain")).toBe("");
    },
  );

  it("by a hook, with a file that got another spelling, where a disk may ignore that", async () => {
    repo.commit("a file", { "README.md": "mine\n" });
    branch("qm/rex", () => {
      repo.git("mv", "README.md", "Readme.md");
      repo.commit("renamed");
    });
    // `refuses` merges qm/scout, so that branch is pointed at the rename. On a disk that ignores
    // case both spellings are one file, and undoing the merge must not lose it.
    repo.git("branch", "-f", "qm/scout", "qm/rex");
    writeFileSync(join(repo.dir, ".git/hooks/commit-msg"), "#!/bin/sh\nexit 1\n", { mode: 0o755 });
    await refuses(/^The merge did not go through, and main is unchanged: git gave no reason\.$/);
  });

  it("with uncommitted work anywhere in the repository, but not for the plan file", async () => {
    repo.write("sub/.quillmoor/plan.md", "plan");
    repo.write(".quillmoor/plan.md", "plan");
    repo.write("b", "edited");
    const project = join(repo.dir, "sub");
    // The edited b lies outside sub, yet it blocks a merge started from there.
    await refuses(`${project} has uncommitted changes; commit or stash them before merging.`, {}, project);
    repo.write("b", "b\n");
    expect((await finishReadiness(project, project, "qm/scout", "main")).baseReady).toBe(true);
    repo.git("add", ".quillmoor/plan.md");
    await refuses("has uncommitted changes");
    repo.git("reset", "-q");
    await mergeInto(project, "qm/scout", "main");
    expect(readFileSync(join(repo.dir, ".quillmoor/plan.md"), "utf8")).toBe("plan");
  });

  it.each([
    ["workflows", ".quillmoor/workflows/mine.json", ".quillmoor/workflows/theirs.json"],
    ["MCP servers", ".mcp.json", ".quillmoor/workflows/theirs.json"],
    ["more MCP servers", ".quillmoor/workflows/mine.json", ".mcp.json"],
  ])(
    "with %s that were saved to the project, once they are staged or the merge writes them",
    async (_, mine, theirs) => {
      repo.commit("saved", { [mine]: "1\n" });
      repo.git("checkout", "-q", "qm/scout");
      repo.commit("the agent saves, too", { [theirs]: "agent's\n" });
      repo.git("checkout", "-q", "main");
      repo.write(mine, "2\n");
      repo.write(theirs, "mine\n");
      // Here the file in `theirs` is what blocks, as the merge would write over it. The edit to
      // `mine` is let through further down, as long as it is not staged.
      await refuses("has uncommitted changes");
      rmSync(join(repo.dir, theirs));
      repo.git("add", mine);
      await refuses("has uncommitted changes");
      expect((await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).baseReady).toBe(false);
      repo.git("reset", "-q");
      repo.write(".quillmoor/workflows/new.json", "new\n");
      expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({
        ...{ baseReady: true, uncommitted: 2 },
      });
      await mergeInto(repo.dir, "qm/scout", "main");
      // Both survive the merge as they were, one edited but not staged, one untracked. Git lists
      // new.json by itself rather than its folder because that folder holds tracked files.
      expect(repo.git("status", "--porcelain")).toBe(` M ${mine}\n?? .quillmoor/workflows/new.json\n`);
    },
  );

  it("when it would write over what the person's git ignores", async () => {
    repo.git("checkout", "-q", "qm/scout");
    repo.write("conf.local", "agent's");
    repo.write("build/out", "agent's");
    repo.git("add", "-f", "conf.local", "build/out");
    repo.git("commit", "-qm", "ignored files");
    repo.git("checkout", "-q", "main");
    repo.write("conf.local", "mine");
    repo.write("build", "a file of mine");
    // The agent's build/out needs a folder where the person has a file, so the refusal names build
    // rather than build/out. By default git's own merge overwrites ignored files without asking.
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: build, conf.local.`);
    expect(readFileSync(join(repo.dir, "conf.local"), "utf8")).toBe("mine");
    const elsewhere = tempFolder();
    writeFileSync(join(elsewhere, "out"), "built");
    rmSync(join(repo.dir, "build"));
    rmSync(join(repo.dir, "conf.local"));
    // Now build is a link to a folder elsewhere. Putting build/out in place would replace the link
    // or write through it, so the refusal names the link.
    symlinkSync(elsewhere, join(repo.dir, "build"));
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: build.`);
    expect(readlinkSync(join(repo.dir, "build"))).toBe(elsewhere);
  });

  it("when it would write over edits that git was told to overlook", async () => {
    // This flag hides the edits from `git status`, so a check by status alone would miss them. The
    // merge changes "a ü" but not b, which is why b may keep both its edit and its flag in the
    // merge at the end.
    repo.git("update-index", "--assume-unchanged", "a ü", "b");
    repo.write("b", "my own setting");
    repo.write("a ü", "my own setting");
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: a ü.`);
    expect(readFileSync(join(repo.dir, "a ü"), "utf8")).toBe("my own setting");
    repo.write("a ü", "a\n");
    repo.git("update-index", "--no-assume-unchanged", "a ü");
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(readFileSync(join(repo.dir, "b"), "utf8")).toBe("my own setting");
  });

  it("when it would put a file in place of a submodule, but not because one was moved on", async () => {
    const library = newRepo();
    library.commit("library", { lib: "1" });
    repo.git("submodule", "add", "-q", library.dir, "module");
    repo.commit("with a module");
    const newer = library.commit("newer", { lib: "2" });
    branch("qm/rex", () => {
      // Moves the recorded commit of the submodule without touching its folder: module/lib still
      // holds 1 at the end of the test, although HEAD names the newer commit.
      repo.git("update-index", "--cacheinfo", `160000,${newer},module`);
      repo.git("commit", "-qm", "newer");
    });
    await mergeInto(repo.dir, "qm/rex", "main");
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(repo.git("rev-parse", "HEAD:module").trim()).toBe(newer);
    const { path } = await createWorktree({ repoPath: repo.dir, name: "scout-2", rootDir: tempFolder() });
    const work = repoAt(path);
    work.git("rm", "-q", "module");
    work.commit("without", { module: "a file" });
    await expect(mergeInto(repo.dir, "qm/scout-2", "main")).rejects.toThrow(
      `Merging qm/scout-2 would replace a repository inside ${repo.dir}: module. Move what is in it away first.`,
    );
    expect(readFileSync(join(repo.dir, "module/lib"), "utf8")).toBe("1");
  });

  it("on another branch, without common history, or in the middle of the person's own merge", async () => {
    repo.git("checkout", "-q", "-b", "next");
    await refuses(`main is not checked out in ${repo.dir} (it is on next); switch to main first.`);
    repo.git("checkout", "-q", "main");
    branch("same", () => repo.commit("nothing new"));
    // The commit on `same` was given no files, so the open merge by itself must count as
    // uncommitted work.
    repo.git("merge", "-q", "--no-ff", "--no-commit", "same");
    await refuses("has uncommitted changes");
    // The person's own merge has to be open still: a refusal must not abort it.
    expect(repo.git("rev-parse", "MERGE_HEAD")).toBeTruthy();
    repo.git("merge", "--abort");
    repo.git("checkout", "-q", "--orphan", "fresh");
    repo.commit("rewritten");
    // main now points to a history without common commits, while the checkout stays on fresh. The
    // refusal reports the history rather than the branch that is checked out, so the history
    // counts first.
    repo.git("branch", "-f", "main", "fresh");
    await refuses("qm/scout does not come from main's history: reset it onto main before landing.");
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ unrelated: true, ahead: 0 });
    const isGone = "There is no branch called gone.";
    await expect(mergeInto(repo.dir, "qm/scout", "gone")).rejects.toThrow(isGone);
    await expect(finishReadiness(repo.dir, repo.dir, "qm/scout", "gone")).rejects.toThrow(isGone);
    // An agent that was hired on no branch is compared with the commit.
    const commit = repo.git("rev-parse", "qm/scout^").trim();
    await expect(mergeInto(repo.dir, "qm/scout", commit)).rejects.toThrow("compare with a branch first");
  });
});
