/*
 * Covers the list of running agents from its writing to the restart: it is saved and read back,
 * counts only while young, and its agents are then started in turns. The files lie in a temporary
 * folder that is removed at the end.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { savingNews } from "../../base/saving";
import { readLastRun, recentlyRunning, wakeInTurns, writeRunning } from "./running";

const folder = mkdtempSync(join(tmpdir(), "running-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("only a young list brings agents back", () => {
  const lastRun = { at: 1_000, ids: ["b", "a"] };
  // 21,000 - 1,000 is just the 20,000 allowed; one more is too old.
  expect(recentlyRunning(lastRun, 21_000, 20_000)).toEqual(["b", "a"]);
  expect(recentlyRunning(lastRun, 21_001, 20_000)).toEqual([]);
});

test("its writes tell whether anything can be saved", () => {
  const told: string[] = [];
  savingNews.on("changed", (why) => told.push(why));
  mkdirSync(join(folder, "taken"));
  // A folder stands where the first two writes should go. The same failure twice is told once, and
  // the write that works tells an empty reason.
  for (const at of ["taken", "taken", "running.json"]) writeRunning(join(folder, at), [], 1_000);
  expect(told).toEqual([expect.stringContaining("is a folder, not a file."), ""]);
});

test("a list that can't be read brings nobody back", () => {
  const file = join(folder, "running.json");
  writeRunning(file, ["b", "a"], 1_000);
  expect(readLastRun(file)).toEqual({ at: 1_000, ids: ["b", "a"] });
  const nobody = { at: 0, ids: [] };
  // No JSON, nothing to take fields from, a time that is text, and ids that aren't a list.
  for (const text of ["", "null", '{"at":"now","ids":["a"]}', '{"at":1000,"ids":"a"}']) {
    writeFileSync(file, text);
    expect(readLastRun(file), text).toEqual(nobody);
  }
  expect(readLastRun(join(folder, "none.json"))).toEqual(nobody);
});

test("programs start a few at a time, and who still waits for its turn comes back after another end, too", async () => {
  const due = new Set(["a", "b", "c", "d", "e", "f"]);
  const started: [id: string, runs: () => void][] = [];
  const all = wakeInTurns(due, (id) => new Promise((runs) => started.push([id, runs])));
  expect(started.map(([id]) => id)).toEqual(["a", "b", "c", "d"]);
  // The end of "b" frees one of four places, which "e" takes; "f" hasn't started but is still due.
  started[1]![1]();
  await expect.poll(() => started.length).toBe(5);
  expect([...due]).toEqual(["a", "c", "d", "e", "f"]);
  for (const [, runs] of started) runs();
  await expect.poll(() => started.length).toBe(6);
  started[5]![1]();
  await all;
  expect(due.size).toBe(0);
});
