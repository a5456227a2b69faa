import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { savingNews } from "../../base/saving";
import { readLastRun, recentlyRunning, writeRunning } from "./running";

const folder = mkdtempSync(join(tmpdir(), "running-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("only a young list brings agents back", () => {
  const lastRun = { at: 1_000, ids: ["b", "a"] };
  expect(recentlyRunning(lastRun, 21_000, 20_000)).toEqual(["b", "a"]);
  expect(recentlyRunning(lastRun, 21_001, 20_000)).toEqual([]);
});

test("its writes tell whether anything can be saved", () => {
  const told: string[] = [];
  savingNews.on("changed", (why) => told.push(why));
  mkdirSync(join(folder, "taken"));
  for (const at of ["taken", "taken", "running.json"]) writeRunning(join(folder, at), [], 1_000);
  expect(told).toEqual([expect.stringContaining("is a folder, not a file."), ""]);
});

test("a list that can't be read brings nobody back", () => {
  const file = join(folder, "running.json");
  writeRunning(file, ["b", "a"], 1_000);
  expect(readLastRun(file)).toEqual({ at: 1_000, ids: ["b", "a"] });
  const nobody = { at: 0, ids: [] };
  for (const text of ["", "null", '{"at":"now","ids":["a"]}', '{"at":1000,"ids":"a"}']) {
    writeFileSync(file, text);
    expect(readLastRun(file), text).toEqual(nobody);
  }
  expect(readLastRun(join(folder, "none.json"))).toEqual(nobody);
});
