/*
 * Leaves a repository as an app that ended in the middle of a merge would, and checks how the next
 * merge or `settleIn` clears it up. Each test writes the note of a begun merge, brings about the
 * half-done state with git or by hand, and then compares the repository with how it was before.
 * Where somebody has worked on since, nothing may be touched.
 */
import { existsSync, readdirSync, readFileSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeEach, describe, expect, it, vi } from "vitest";
import { noteBegun, noteIn } from "./begun";
import { removeTempFolders, repoToMerge, type TestRepo } from "./fixture";
import { state } from "./fixtures/randomWork";
import { mergeInto, settleIn } from "./merge";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;

beforeEach(() => {
  // Every test changes branches and files, so each gets a repository of its own.
  ({ repo } = repoToMerge());
});

describe("a merge in whose midst the app ended", () => {
  const merge = (...how: string[]) => {
    try {
      // The branch is passed as a commit id; without `trim` the line break of git's output would
      // be part of the argument.
      repo.git("merge", "-q", ...how, repo.git("rev-parse", "qm/scout").trim());
    } catch {
      // A conflict.
    }
  };
  // Only the first case leaves a MERGE_HEAD. A squash and half-written files leave none, so there
  // the note has to be enough.
  const cases: [string, () => void][] = [
    ["while a hook ran", () => merge("--no-ff", "--no-commit")],
    ["before the squashed commit", () => merge("--squash")],
    ["while git wrote the files", () => void [repo.write("a ü", "thei"), repo.write("new", "ne")]],
  ];
  const begun = async () => {
    const [from, onto] = ["qm/scout", "main"].map((name) => repo.git("rev-parse", name).trim()) as [string, string];
    // Once this has run the note exists on disk, which the test that changes its time depends on.
    noteBegun(await noteIn(repo.dir), { from, onto, command: "no such command" })();
  };

  it.each(cases)("is taken back before the next one: %s", async (_, leave) => {
    await begun();
    leave();
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(repo.git("status", "--porcelain")).toBe("");
    // The new merge must really have happened, not just the clearing up.
    expect(repo.git("log", "-1", "--format=%s")).toBe("Merge branch 'qm/scout'\n");
  });

  it("is left alone where somebody worked on since", async () => {
    await begun();
    merge("--no-ff", "--no-commit");
    // Puts the note and MERGE_HEAD back to 1970, so the write to `new` below is clearly later than
    // the merge.
    for (const file of [await noteIn(repo.dir), join(repo.dir, ".git/MERGE_HEAD")]) utimesSync(file, 1, 1);
    repo.write("new", "mine\n");
    const before = state(repo);
    await expect(mergeInto(repo.dir, "qm/scout", "main")).rejects.toThrow("has uncommitted changes");
    // Refusing isn't enough: the half-done merge and the new text must both still be there.
    expect(state(repo)).toEqual(before);
  });

  it("is taken back with what a hook had written until then, which the stash keeps", async () => {
    const before = state(repo);
    await begun();
    merge("--no-ff", "--no-commit");
    repo.write("new", "formatted\n");
    const edits = await settleIn(repo.dir);
    expect(state(repo)).toEqual(before);
    // `settleIn` returns a name that git can read files from, and the hook's text is found under
    // it.
    expect(repo.git("show", `${edits}:new`)).toBe("formatted\n");

    // Also where that was cut short itself, right after the stash.
    await begun();
    // Sets up the same leftovers by hand, with the edits already stashed. Getting the same `edits`
    // back shows that they weren't stashed a second time.
    repo.write(".git/MERGE_HEAD", repo.git("rev-parse", "qm/scout"));
    repo.write("new", "formatted\n");
    expect(await settleIn(repo.dir)).toBe(edits);
    expect(state(repo)).toEqual(before);
  });

  it("is taken back with its conflicts, and forgotten where only the end was missing", async () => {
    repo.git("checkout", "-q", "qm/scout");
    // One branch has a folder `new.d` and the other a file of that name, so git moves the file
    // aside as `new.d~HEAD`. That extra file has to go too, and `new.d` must be a file again.
    repo.commit("in a folder", { "new.d/one": "1\n" });
    repo.git("checkout", "-q", "main");
    repo.commit("mine", { "a ü": "mine\n", "new.d": "a file\n" });
    const before = state(repo);
    await begun();
    merge();
    expect(repo.git("status", "--porcelain")).toContain("UU");
    expect(readdirSync(repo.dir)).toContain("new.d~HEAD");
    await settleIn(repo.dir);
    expect(state(repo)).toEqual(before);
    expect(readFileSync(join(repo.dir, "new.d"), "utf8")).toBe("a file\n");

    await begun();
    // This merge completes with its commit. MERGE_HEAD is then put back by hand, as if only git's
    // last step were missing, and settling has to remove it.
    merge("-s", "ours");
    const from = repo.git("rev-parse", "qm/scout");
    repo.write(".git/MERGE_HEAD", from);
    await settleIn(repo.dir);
    expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);
  });
});
