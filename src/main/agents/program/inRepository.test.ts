/*
 * Checks, against a real repository with a second worktree, which folder pairs `inRepository`
 * gives an agent that works apart from the opened project, and that it gives none when both are
 * the same folder.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import { newRepo } from "../../git/fixture";
import { inRepository } from "./inRepository";

/**
 * The expectations compare paths as plain text, so a temporary folder that is itself a link, as on
 * macOS, is resolved first.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), "qm-in-repository-")));
afterAll(() => rmSync(root, { recursive: true }));

test("the settings of the project are those in the checkout that the person has open", async () => {
  // `own` is never created: only its path goes into the result.
  const [first, second, own] = ["first", "second", "own"].map((name) => join(root, name)) as [string, string, string];
  mkdirSync(first);
  const repo = newRepo(first);
  // The worktree added next needs a commit to check out.
  repo.commit("Begin");
  repo.git("worktree", "add", second);
  mkdirSync(join(second, "shop"));
  const placesOf = async (repoPath: string, cwd: string) =>
    (await inRepository({ repoPath, cwd } as AgentRecord)).places;
  expect(await placesOf(second, own)).toEqual([{ here: own, opened: second }]);
  // From the top of `second` the project lies at `shop`, so that same step is joined to `own` for
  // a second pair.
  expect(await placesOf(join(second, "shop"), own)).toEqual([
    { here: own, opened: second },
    { here: join(own, "shop"), opened: join(second, "shop") },
  ]);
  // There its program reads them itself.
  expect(await placesOf(join(second, "shop"), join(second, "shop"))).toEqual([]);
});
