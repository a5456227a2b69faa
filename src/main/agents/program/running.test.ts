import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { recentlyRunning, writeRunning } from "./running";

const folder = mkdtempSync(join(tmpdir(), "running-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("only a young list brings agents back", () => {
  const file = join(folder, "running.json");
  writeRunning(file, ["b", "a"], 1_000);
  expect(recentlyRunning(file, 21_000, 20_000)).toEqual(["b", "a"]);
  expect(recentlyRunning(file, 21_001, 20_000)).toEqual([]);
  for (const text of ["", "null", '{"at":"now","ids":["a"]}', '{"at":1000,"ids":"a"}']) {
    writeFileSync(file, text);
    expect(recentlyRunning(file, 1_000, 20_000), text).toEqual([]);
  }
  expect(recentlyRunning(join(folder, "none.json"), 0, 20_000)).toEqual([]);
});
