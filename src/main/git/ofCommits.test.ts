/*
 * Shows how long an answer about commits holds: not past a change of replace refs, and otherwise
 * until nobody has asked for five minutes.
 */
import { afterEach, expect, test, vi } from "vitest";
import { newRepo, removeTempFolders } from "./fixture";
import { beyond } from "./merge";
import { ofCommits } from "./ofCommits";

afterEach(removeTempFolders);

test("a past that the person joins to a commit, or takes away again, counts at once", async () => {
  const repo = newRepo();
  const base = repo.commit("Old", { old: "1\n" });
  repo.git("checkout", "-q", "--orphan", "new");
  const head = repo.commit("New", { fresh: "1\n" });
  const unrelated = { ahead: 1, unrelated: true };
  expect(await beyond(repo.dir, head, base)).toEqual(unrelated);
  repo.git("replace", "--graft", head, base);
  const related = { ahead: 1, unrelated: false };
  expect(await beyond(repo.dir, head, base)).toEqual(related);
  // Packing moves the replace ref out of its loose file, and the graft must count from there, too.
  repo.git("pack-refs", "--all");
  expect(await beyond(repo.dir, head, base)).toEqual(related);
  repo.git("replace", "-d", head);
  expect(await beyond(repo.dir, head, base)).toEqual(unrelated);
});

test("an answer is remembered while somebody goes on asking for it", async () => {
  const { dir } = newRepo();
  const asked: string[] = [];
  const ask = ofCommits(async (_folder, commit) => asked.push(commit!));
  vi.useFakeTimers({ toFake: ["performance"] });
  try {
    for (const commit of ["a", "b", "a", "a", "b"]) {
      await ask(dir, commit);
      vi.advanceTimersByTime(120_000);
    }
  } finally {
    vi.useRealTimers();
  }
  // The questions come at 0, 120, 240, 360 and 480 seconds. Each "a" renews its answer in time,
  // but "b" is 360 seconds old when asked for again, over the limit of 300.
  expect(asked).toEqual(["a", "b", "b"]);
});
