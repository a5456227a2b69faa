import { afterEach, expect, test } from "vitest";
import { newRepo, removeTempFolders } from "./fixture";
import { beyond } from "./merge";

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
  repo.git("pack-refs", "--all");
  expect(await beyond(repo.dir, head, base)).toEqual(related);
  repo.git("replace", "-d", head);
  expect(await beyond(repo.dir, head, base)).toEqual(unrelated);
});
