/*
 * Merges branches into `main` in real repositories and checks what is left in the commits, the
 * files and the merge state, after success as well as failure. Every test starts from a fresh
 * repository with a branch `qm/scout`, and adds further branches where it needs them.
 * `finishReadiness` tells beforehand what a merge would meet, and `mergeInto` does it. The failing
 * cases compare the checkout with what it was before, since a refused merge has to leave `main` as
 * it stood. Some of them put another git in place through `useGit`, which is shared by the whole
 * module and has to be reset.
 */
import { chmodSync, existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { changes } from "./changes";
import { commitAll } from "./commit";
import { gitBehind, type MergeRepo, removeTempFolders, repoToMerge, type TestRepo } from "./fixture";
import { useGit } from "./git";
import { finishReadiness, mergeInto } from "./merge";
import { worktreeStatus } from "./status";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
let branch: MergeRepo["branch"];
let state: MergeRepo["state"];
// `branch` and `state` belong to the repository they came with, so all three are replaced
// together.
beforeEach(() => {
  ({ repo, branch, state } = repoToMerge());
});

describe("merging into the base", () => {
  it("makes a merge commit, even of what could be moved forward", async () => {
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toEqual({
      ahead: 1,
      uncommitted: 0,
      baseReady: true,
      conflicts: [],
      unrelated: false,
    });
    await mergeInto(repo.dir, "qm/scout", "main");
    // `%p` prints the parents: two of them prove a merge commit, where moving `main` forward would
    // have left only one.
    expect(repo.git("log", "-1", "--format=%s %p").trim()).toMatch(/^Merge branch 'qm\/scout' \w+ \w+$/);
    await expect(mergeInto(repo.dir, "qm/scout", "main")).rejects.toThrow(
      "qm/scout has nothing that main does not already have.",
    );
  });

  it("squashes into one commit", async () => {
    // A blank message counts as none, so the subject is the default one. The single parent shows
    // that the commit doesn't point to the branch.
    await mergeInto(repo.dir, "qm/scout", "main", { squash: true, message: " " });
    expect(repo.git("log", "-1", "--format=%s %p").trim()).toMatch(/^Merge qm\/scout \w+$/);
    // The app may not have seen the end of the first one.
    const there = state();
    // After a squash git still sees the branch as unmerged, since its commit is no ancestor of
    // `main`. The repeated call must neither fail nor add a commit.
    await mergeInto(repo.dir, "qm/scout", "main", { squash: true });
    expect(state()).toEqual(there);
  });

  // Either value gets in the way of one kind: git won't combine `--squash` with the `--no-ff` that
  // `false` stands for, and `only` forbids a real merge commit.
  it.each(["false", "only"])("whatever kind of merge the person's settings ask for: merge.ff=%s", async (ff) => {
    repo.commit("mine", { mine: "x" });
    branch("qm/rex", () => repo.commit("more", { other: "x" }));
    repo.git("config", "merge.ff", ff);
    // Taken over from the settings, this would leave the merge staged but not committed, and the
    // status below wouldn't be empty.
    repo.git("config", "branch.main.mergeOptions", "--no-commit");
    await mergeInto(repo.dir, "qm/scout", "main", { squash: true });
    await mergeInto(repo.dir, "qm/rex", "main");
    expect(repo.git("log", "-2", "--first-parent", "--format=%s")).toBe("Merge branch 'qm/rex'\nMerge qm/scout\n");
    expect(repo.git("status", "--porcelain")).toBe("");
  });

  it("takes a tag that is called like the base for something else", async () => {
    // For a bare `main` git prefers the tag to the branch. As the tag lies on `qm/scout`, the
    // branch would then be 0 ahead instead of 1.
    repo.git("tag", "main", "qm/scout");
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ ahead: 1, baseReady: true });
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(repo.git("show", "HEAD:new")).toBe("new\n");
  });

  it("takes the worktrees of an agent program's subagents for no work, and commits none of them", async () => {
    // Lies inside the checkout, where git would list it as an untracked folder.
    repo.git("worktree", "add", "-q", ".claude/worktrees/agent-1");
    const ready = () => finishReadiness(repo.dir, repo.dir, "qm/scout", "main");
    expect(await ready()).toMatchObject({ uncommitted: 0, baseReady: true });
    expect(await worktreeStatus(repo.dir)).toEqual({ staged: [], changed: [], untracked: [] });
    expect(await changes(repo.dir, "main")).toEqual([]);
    // A plain file beside that worktree is work like any other: it counts, and keeps the base from
    // being ready until it is committed.
    repo.write(".claude/worktrees/mine", "1");
    expect(await ready()).toMatchObject({ uncommitted: 1, baseReady: false });
    await commitAll(repo.dir, "mine");
    expect(repo.git("ls-files", ".claude")).toBe(".claude/worktrees/mine\n");
    // Now the folder is ignored as a whole. `git add` reports an error when it is given an ignored
    // path by name, so a commit has to get along with that too.
    repo.write(".git/info/exclude", ".claude\n");
    repo.write("b", "more\n");
    await commitAll(repo.dir, "beside one that is ignored");
    await mergeInto(repo.dir, "qm/scout", "main");
  });

  it("commits nothing of what stands there while an agent's program runs a command in its sandbox", async () => {
    for (const name of [".bashrc", ".claude/settings.json"]) {
      repo.write(name, "");
      chmodSync(join(repo.dir, name), 0o444);
    }
    expect(await changes(repo.dir, "main")).toEqual([]);
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ uncommitted: 0 });
    // Empty as well, but writable and under another name, so it has to be committed.
    repo.write(".keep", "");
    await commitAll(repo.dir, "mine");
    expect(repo.git("show", "--format=", "--name-only", "HEAD")).toBe(".keep\n");
  });

  it("merges what was looked at, whatever the agent commits meanwhile", async () => {
    // Noted before the branch moves on, as a person would have seen it.
    const head = repo.git("rev-parse", "qm/scout").trim();
    repo.git("checkout", "-q", "qm/scout");
    repo.commit("later", { later: "x" });
    // The merge goes into the checkout of `main`, so that branch has to be checked out again.
    repo.git("checkout", "-q", "main");
    expect(await mergeInto(repo.dir, "qm/scout", "main", { head })).toBe(head);
    // `new` was in the commit that was looked at; `later` came after it and stays out.
    expect([existsSync(join(repo.dir, "new")), existsSync(join(repo.dir, "later"))]).toEqual([true, false]);
  });

  it.each([false, true])(
    "tells that it merged, though git stumbles over what a hook left as soon as it has committed (squash: %s)",
    async (squash) => {
      // The hook runs when git has written the merged files but not yet made the commit. It puts a
      // folder where a tracked file was, and git trips over that afterwards, although the commit
      // exists by then.
      repo.write(".git/hooks/commit-msg", "#!/bin/sh\nrm 'a ü'; mkdir 'a ü'; echo mine > 'a ü/in'\n");
      // Git passes over a hook that isn't executable.
      chmodSync(join(repo.dir, ".git/hooks/commit-msg"), 0o755);
      await mergeInto(repo.dir, "qm/scout", "main", { squash });
      expect(repo.git("show", "HEAD:new")).toBe("new\n");
      expect(readFileSync(join(repo.dir, "a ü/in"), "utf8")).toBe("mine\n");
      // A `MERGE_HEAD` left there would mean that git still takes the merge for unfinished.
      expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);
    },
  );

  it("takes merges into one checkout one after another", async () => {
    branch("qm/rex", () => repo.commit("more", { other: "x" }));
    branch("qm/ada", () => repo.commit("most", { third: "x" }));
    // All three start at once. Git locks the index while it writes, so merges that overlapped
    // could fail, and a single failure would reject the whole `Promise.all`.
    await Promise.all(["qm/scout", "qm/rex", "qm/ada"].map((name) => mergeInto(repo.dir, name, "main")));
    expect(["new", "other", "third"].every((file) => existsSync(join(repo.dir, file)))).toBe(true);
  });
});

// Runs after a failed test too, so a replaced git never reaches the next one.
afterEach(() => useGit(null));

describe("a merge that fails while git writes the files", () => {
  it.each([{ squash: false }, { squash: true }])(
    "leaves nothing behind, and the next one works: %o",
    async (options) => {
      // One branch with every kind of change to undo: a deleted file, an edited one, one in new
      // folders, and one of 100,000 bytes. The limit set below is 64 blocks, at most 65,536 bytes,
      // so only the last is too large.
      branch("qm/rex", () => {
        repo.git("rm", "-q", "b");
        repo.commit("large", { "a ü": "rex\n", "deep/er/one": "1", "zz/large": "x".repeat(100_000) });
      });
      const before = state();
      // As on a full disk: what is larger can't be written whole.
      useGit(gitBehind(`case "$*" in *" merge "*) trap "" XFSZ; ulimit -f 64;; esac`));
      // With the signal XFSZ ignored, git isn't killed at the limit but gets a write error, which
      // it can report with the file's name.
      await expect(mergeInto(repo.dir, "qm/rex", "main", options)).rejects.toThrow(
        /main is unchanged:\n[\s\S]*zz\/large/,
      );
      expect(state()).toEqual(before);
      // Also proves that `deep` and `zz` are gone: git's status says nothing of empty folders.
      // `b`, which the merge deletes, is back.
      expect(readdirSync(repo.dir).sort()).toEqual([".git", ".gitignore", "a ü", "b"]);
      useGit(null);
      // The same merge goes through with the usual git, so no lock or half-written file was left
      // in its way.
      await mergeInto(repo.dir, "qm/rex", "main", options);
      expect([existsSync(join(repo.dir, "b")), repo.git("status", "--porcelain")]).toEqual([false, ""]);
    },
  );
});

it("a merge that would write files anew which git can't write any more doesn't begin", async () => {
  // No filter `store` is set up yet, so git takes the content as it is. The settings come only
  // after both commits, or switching branches would already fail.
  repo.commit("large files", { ".gitattributes": "large* filter=store\n", large: "content" });
  branch("qm/rex", () => repo.commit("larger", { large: "more content", a: "1" }));
  repo.git("config", "filter.store.clean", "cat");
  repo.git("config", "filter.store.smudge", "no-such-program");
  // Without `required` git would ignore the failing filter and write the stored content
  // unfiltered.
  repo.git("config", "filter.store.required", "true");
  const refusal = /^The merge did not go through, and main is unchanged:\n.*no-such-program/;
  // The dot doesn't match a line break, so the name of the missing program must stand in the line
  // right after the first.
  await expect(mergeInto(repo.dir, "qm/rex", "main")).rejects.toThrow(refusal);
  // Git deletes the old `large` before it writes the new one, so its content shows that the merge
  // never got that far.
  expect([readFileSync(join(repo.dir, "large"), "utf8"), existsSync(join(repo.dir, "a"))]).toEqual(["content", false]);
});
