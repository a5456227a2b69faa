/*
 * Checks which files and commits count as an agent's work since a given moment. The path filter
 * runs on plain data with one symlinked folder; the rest runs against real temporary git
 * repositories, because the answer depends on commits, git's view of uncommitted files and the
 * times on disk. Edits arrive in two ways, as chat items from `itemsOf` and as `toolUsed` events,
 * and both must end in the same list. Each test removes its folders afterwards.
 */
import { symlinkSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import type { ChatItem } from "../../../shared/chat";
import { newRepo, removeTempFolders, tempFolder } from "../../git/fixture";
import { createServices } from "../services";
import { createWorkSince, filesBelow } from "./workSince";

afterEach(removeTempFolders);

test("names the files below the agent's folder, also through a link to it", () => {
  const real = tempFolder();
  const link = join(tempFolder(), "link");
  symlinkSync(real, link);
  // With a start of 5, the edit at 1 is dropped, the second "b" merges into the first, and a
  // relative path is resolved against the folder. The last three lie outside the folder or are the
  // folder itself, so they give nothing.
  const edits = [
    { at: 1, path: join(link, "too early") },
    { at: 5, path: join(link, "b") },
    { at: 6, path: join(real, "a ü") },
    { at: 7, path: "own/..notes" },
    { at: 7, path: join(link, "b") },
    ...["/etc/hosts", "../up", link].map((path) => ({ at: 8, path })),
  ];
  expect(filesBelow(edits, link, 5)).toEqual(["b", "a ü", "own/..notes"]);
});

test("finds what was committed, left lying and written where git doesn't look, but no edit that was refused", async () => {
  const repo = newRepo();
  repo.commit("Start", { ".gitignore": "*.log\n", "old.ts": "1", "new.ts": "1" });
  const since = Date.now() - 60_000;
  // Both files get a modification time of one second after the epoch, long before `since`.
  // `old.ts` is still found through the commit, while `refused.log` has only its edit to speak for
  // it.
  for (const file of ["old.ts", "refused.log"]) {
    repo.write(file, "1");
    utimesSync(join(repo.dir, file), 1, 1);
  }
  repo.write("made.log", "1");
  repo.write("left.ts", "1");
  // The plan lies there uncommitted and fresh, yet the expected list leaves it out.
  repo.write(".quillmoor/plan.md", "1");
  const services = createServices();
  // Git ignores `made.log`, so only this tool call can name it.
  const said: ChatItem[] = [
    { kind: "tool", id: "1", at: since + 1, toolUseId: "", name: "Write", input: { file_path: "made.log" } },
  ];
  const workSince = createWorkSince({
    byId: (id) => (id === "fox" ? ({ cwd: repo.dir } as AgentRecord) : undefined),
    itemsOf: () => said,
    on: services.on,
  });
  // Told only after `createWorkSince`, which is what registers the listener.
  services.tell("toolUsed", "fox", "Edit", { file_path: join(repo.dir, "refused.log") });
  const { commits, files } = await workSince("fox", since);
  expect(commits).toEqual([{ sha: expect.any(String), subject: "Start" }]);
  expect(files).toEqual([".gitignore", "new.ts", "old.ts", "left.ts", "made.log"]);
  expect(await workSince("owl", since)).toEqual({ commits: [], files: [] });
});

test("what lay there uncommitted before isn't new work", async () => {
  const repo = newRepo();
  repo.commit("Start", { "moved.ts": "1" });
  repo.write("before.ts", "1");
  // The system's clock for files runs in steps.
  await sleep(50);
  const since = Date.now();
  await sleep(50);
  // A rename keeps the modification time and renews the change time, so a look at the modification
  // time alone would miss `there.ts`.
  repo.git("mv", "moved.ts", "there.ts");
  const workSince = createWorkSince({
    byId: () => ({ cwd: repo.dir }) as AgentRecord,
    itemsOf: () => [],
    on: createServices().on,
  });
  const { files } = await workSince("fox", since);
  expect(files).toContain("there.ts");
  expect(files).not.toContain("before.ts");
});
