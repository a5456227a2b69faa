/*
 * Checks which commit subjects `unmerged` lists for a branch, with real git repositories. Apart
 * from the last test, which adds a branch of its own, each starts from `project()`, where main and
 * `qm/fox` have parted, changes the repository with git commands, and asks about `qm/fox` against
 * main. An empty list means that the base has the work, else the subjects come newest first. The
 * order of git steps matters, as most cases switch branches and have to end on main again.
 */
import { afterEach, expect, test } from "vitest";
import { newRepo, removeTempFolders, type TestRepo } from "./fixture";
import { unmerged } from "./unmerged";

afterEach(removeTempFolders);

/**
 * Replaces rows from the front: `rows("a", "B")` gives a, B, c, d, e, f, g.
 */
const rows = (...changed: string[]) =>
  ["a", "b", "c", "d", "e", "f", "g"].map((row, i) => changed[i] ?? row).join("\n");
/**
 * Both places have the same four dashes before and after them, more than the three lines of
 * context in a diff. So the same change looks alike in either place but for its line numbers.
 */
const twice = (one: string, other: string) => [..."----", one, ..."----", other, ..."----"].join("\n");
/**
 * The zero byte makes git treat the file as binary, so it can't merge two versions line by line.
 */
const logo = (last: string) => new Uint8Array([0, 1, last.charCodeAt(0)]);

/** Main, where others work as well, and an agent's branch with two commits. */
function project(): TestRepo {
  const repo = newRepo();
  repo.commit("Start", { list: rows(), twice: twice("x", "x"), logo: logo("a") });
  repo.git("checkout", "-q", "-b", "qm/fox");
  repo.commit("one", { list: rows("a", "B") });
  repo.commit("two", { list: rows("a", "B", "C"), fresh: "1\n" });
  repo.git("checkout", "-q", "main");
  // Puts main ahead of the fork, so that taking the branch in can't be a mere fast-forward.
  repo.commit("Others'", { other: "1\n" });
  return repo;
}

/**
 * A squash records no second parent: main gets the content, but neither `one` nor `two` becomes
 * part of its history.
 */
const commit = ({ git }: TestRepo) => {
  git("merge", "-q", "--squash", "qm/fox");
  git("commit", "-q", "-m", "All");
};
const copy = ({ git }: TestRepo) => git("cherry-pick", "main..qm/fox");
/**
 * Changes row two again, from B to Bee. Merging `qm/fox` into the newest main would now conflict,
 * so the answer has to come from an older commit of main.
 */
const goOn = (repo: TestRepo) => repo.commit("Later", { list: rows("a", "Bee", "C", "D") });

test.each<[string, (repo: TestRepo) => unknown]>([
  ["as one commit", commit],
  ["as one commit, and others went on in it", (repo) => [commit(repo), goOn(repo)]],
  [
    "as one commit, which the agent has merged since",
    (repo) => {
      commit(repo);
      repo.git("checkout", "-q", "qm/fox");
      // Now main is the fork, and its tree equals that of the branch, so only the parents of the
      // merge can tell.
      repo.git("merge", "-q", "main");
      repo.git("checkout", "-q", "main");
    },
  ],
  ["as copies", copy],
  ["as copies, and others went on in them", (repo) => [copy(repo), goOn(repo)]],
  [
    "as one commit that only a remote has yet",
    (repo) => {
      commit(repo);
      // Has to come before the reset, which takes the squashed commit from main.
      repo.git("update-ref", "refs/remotes/origin/main", "main");
      repo.git("reset", "-q", "--hard", "HEAD^");
    },
  ],
])("what the person took to the base %s is merged", async (_, take) => {
  const repo = project();
  take(repo);
  expect((await unmerged(repo.dir, "qm/fox", "main")).subjects).toEqual([]);
});

// The base has `one` and `two` by content here, yet all three subjects are expected: a branch
// counts as a whole.
test.each<[string, Record<string, string | Uint8Array>, (repo: TestRepo) => unknown]>([
  ["of which the base has all but the last", { fresh: "2\n" }, goOn],
  [
    "that a remote has on another branch of such a name",
    { fresh: "2\n" },
    (repo) => repo.git("update-ref", "refs/remotes/origin/next/main", "qm/fox"),
  ],
  ["a picture where the base has another one", { logo: logo("b") }, (repo) => repo.commit("Logo", { logo: logo("c") })],
  [
    "what the base has in another place",
    { twice: twice("x", "y") },
    (repo) => repo.commit("Same", { twice: twice("y", "x") }),
  ],
])("work %s isn't merged", async (_, work, take) => {
  const repo = project();
  commit(repo);
  repo.git("checkout", "-q", "qm/fox");
  repo.commit("three", work);
  repo.git("checkout", "-q", "main");
  take(repo);
  expect((await unmerged(repo.dir, "qm/fox", "main")).subjects).toEqual(["three", "two", "one"]);
});

test.each<[string, (repo: TestRepo) => unknown]>([
  [
    "takes back what the base has got of it",
    (repo) => {
      commit(repo);
      repo.git("checkout", "-q", "qm/fox");
      repo.git("rm", "-q", "fresh");
      // Against the fork the branch now changes only row two, which main has too. Merging it would
      // change nothing, though main still has C and `fresh`.
      repo.commit("three", { list: rows("a", "B") });
    },
  ],
  ["was taken back", ({ git }) => git("checkout", "-q", "qm/fox") + git("revert", "--no-edit", "HEAD", "HEAD^")],
  [
    "was lost as the agent took the base in",
    (repo) => {
      repo.commit("Theirs", { list: rows("a", "x", "y"), fresh: "2\n" });
      repo.git("checkout", "-q", "qm/fox");
      // Conflicts go to main's side, so the branch ends up with main's content, without its own
      // work ever having reached main.
      repo.git("merge", "-q", "-X", "theirs", "main");
    },
  ],
  [
    "git leaves out where it merges",
    (repo) => {
      // This driver succeeds without touching the file, so merges keep main's version and report
      // no conflict.
      repo.git("config", "merge.ours.driver", "true");
      repo.commit("Theirs", { list: rows("a", "x", "y"), fresh: "2\n", ".gitattributes": "* merge=ours\n" });
    },
  ],
])("work that %s isn't merged", async (_, happen) => {
  const repo = project();
  happen(repo);
  expect((await unmerged(repo.dir, "qm/fox", "main")).subjects).toEqual(expect.arrayContaining(["two", "one"]));
});

test("work is unmerged also where git compares only the project's folder", async () => {
  const repo = project();
  repo.commit("Project", { "app/a": "1\n" });
  // With this setting a diff run in `app` leaves out `list` and `fresh`, which lie above it.
  repo.git("config", "diff.relative", "true");
  expect((await unmerged(`${repo.dir}/app`, "qm/fox", "main")).subjects).toEqual(["two", "one"]);
});

test("a commit without changes is merged once the base has it", async () => {
  const repo = project();
  repo.git("checkout", "-q", "-b", "qm/owl");
  repo.commit("Build again");
  repo.git("checkout", "-q", "main");
  const subjects = async () => (await unmerged(repo.dir, "qm/owl", "main")).subjects;
  expect(await subjects()).toEqual(["Build again"]);
  // Main hasn't moved since `qm/owl` began, so this is a fast-forward, and the empty commit itself
  // becomes part of main.
  repo.git("merge", "-q", "qm/owl");
  expect(await subjects()).toEqual([]);
});
