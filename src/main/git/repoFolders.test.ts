/*
 * Builds a temporary folder of repositories and decoys, and checks that only the visible direct
 * children with a `.git` are named, in order.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { repoFolders } from "./repoFolders";

test("finds repositories one level down, worktrees and submodules too", async () => {
  const dir = mkdtempSync(join(tmpdir(), "repos-"));
  for (const path of ["b/.git", "plain/deep/.git", ".hidden/.git", "node_modules/.git", "a"]) {
    mkdirSync(join(dir, path), { recursive: true });
  }
  // Only the existence of `.git` counts, so the path in it may lead nowhere.
  writeFileSync(join(dir, "a", ".git"), "gitdir: elsewhere");
  expect(await repoFolders(dir)).toEqual(["a", "b"]);
  rmSync(dir, { recursive: true });
  await expect(repoFolders(dir)).rejects.toThrow();
});
