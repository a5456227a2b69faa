/*
 * Builds a project, its bare remote and a second clone, then checks which commits count as work
 * done in a folder. The table mixes one commit of one's own with three fetched ones, both in the
 * project folder and in a worktree with its own branch. The last test takes a commit from another
 * clone through the remote branch of the same name.
 */
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { gitIn, newRepo, removeTempFolders, repoAt, tempFolder } from "./fixture";
import { commitsSince } from "./history";
import { ownCommits } from "./ownCommits";

vi.setConfig({ testTimeout: 90_000 });
afterAll(removeTempFolders);

/** A project whose remote has got three commits of others, and one that only the person's own `main` has. */
function project() {
  const home = tempFolder();
  const repo = newRepo(join(home, "project"));
  repo.commit("Start", { start: "1\n" });
  const origin = join(home, "origin.git");
  // Cloned when only "Start" exists, so the later commits of the two sides diverge and a plain
  // pull has to make a merge.
  gitIn(home, "clone", "-q", "--bare", repo.dir, origin);
  repo.git("remote", "add", "origin", origin);
  const theirs = repoAt(join(home, "theirs"));
  gitIn(home, "clone", "-q", origin, theirs.dir);
  for (const [name, value] of Object.entries({ "user.name": "Bo", "user.email": "bo@example.org" }))
    theirs.git("config", name, value);
  for (const n of ["1", "2", "3"]) theirs.commit(`Theirs ${n}`, { [`theirs ${n}`]: n });
  theirs.git("push", "-q", "origin", "main");
  return { repo, theirs, home };
}

test.each([
  { how: "not pushed", steps: ["pull -q --no-rebase --no-edit origin main"], merges: 1 },
  { how: "replayed and pushed", steps: ["pull -q --rebase origin main", "push -q origin HEAD:main"], merges: 0 },
  {
    how: "pushed, and caught up since",
    steps: ["push -q origin HEAD:work", "pull -q --no-rebase --no-edit origin main"],
    merges: 1,
  },
  {
    how: "merged and pushed",
    steps: ["pull -q --no-rebase --no-edit origin main", "push -q origin HEAD:main"],
    merges: 1,
  },
])("what was taken over from a remote is others', whatever became of one's own: $how", async ({ steps, merges }) => {
  for (const inPlace of [true, false]) {
    const { repo, home } = project();
    const fox = inPlace ? repo : repoAt(join(home, "fox"));
    if (!inPlace) {
      repo.git("worktree", "add", "-q", "--no-track", "-b", "qm/fox", fox.dir);
      // Replayed, it would be a copy of fox's own.
      if (!steps[0]!.includes("--rebase")) repo.commit("The person's", { person: "1\n" });
      // Brings the person's commit into the worktree by a fast-forward, so it must be left out as
      // the base's. In the rebase case there is none, and this changes nothing.
      fox.git("merge", "-q", "main");
    }
    fox.commit("Mine", { mine: "1\n" });
    for (const step of steps) fox.git(...step.split(" "));
    const place = {
      cwd: fox.dir,
      repoPath: repo.dir,
      ...(inPlace ? { branch: null, base: null } : { branch: "qm/fox", base: "main" }),
    };
    const { commits, files } = await commitsSince(place, Date.now() - 3_600_000);
    const subjects = commits.map(({ subject }) => subject).filter((subject) => !subject.startsWith("Merge "));
    // Without a branch and base, "Start" counts because the folder's own reflog says that it was
    // committed there; in the worktree it belongs to the base. Once pushed, "Mine" is found
    // through the reflog as well, even replayed, since a rebase notes its picks there.
    expect([subjects, commits.length - subjects.length, files]).toEqual([
      inPlace ? ["Mine", "Start"] : ["Mine"],
      merges,
      inPlace ? ["mine", "start"] : ["mine"],
    ]);
  }
});

test("on a branch of one's own all is one's own that its remote has, too", async () => {
  const { repo, theirs } = project();
  repo.git("checkout", "-q", "-b", "qm/fox");
  repo.commit("Mine", { mine: "1\n" });
  repo.git("push", "-q", "origin", "qm/fox");
  theirs.git("fetch", "-q");
  theirs.git("checkout", "-q", "qm/fox");
  theirs.commit("Asked for in the review", { mine: "2\n" });
  theirs.git("push", "-q", "origin", "qm/fox");
  // A fast-forward makes no commit, so the reflog can't claim the one from the other clone. It
  // counts only because the remote's "qm/fox" is kept out of what others have.
  repo.git("pull", "-q", "--ff-only", "origin", "qm/fox");
  const place = { cwd: repo.dir, repoPath: repo.dir, branch: "qm/fox", base: "main" };
  expect(await ownCommits(place, ["main..qm/fox"])).toHaveLength(2);
});
