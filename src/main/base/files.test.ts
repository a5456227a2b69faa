import { appendFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { jsonLog, readJson, setAside, writeJson } from "./files";

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "files-"));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

test("a record is replaced whole, with its mode, in folders made on the way", () => {
  const file = join(dir, "a", "b", "store.json");
  expect(readJson(file)).toBeUndefined();
  writeJson(file, { one: 1 });
  writeFileSync(`${file}.tmp`, "left over", { mode: 0o644 });
  writeJson(file, { two: 2 }, 0o600);
  expect(readFileSync(file, "utf8")).toBe('{\n  "two": 2\n}');
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(readdirSync(join(dir, "a", "b"))).toEqual(["store.json"]);
});

test("a damaged record stays, and one copy of it outlives the next save", () => {
  const file = join(dir, "store.json");
  writeFileSync(file, '{"accounts": [');
  expect(readJson(file)).toBeUndefined();
  expect(readJson(file)).toBeUndefined();
  expect(readFileSync(file, "utf8")).toBe('{"accounts": [');
  writeJson(file, {});
  const kept = readdirSync(dir).filter((name) => name.startsWith("store.json.corrupt-"));
  expect(kept).toHaveLength(1);
  expect(readFileSync(join(dir, kept[0]!), "utf8")).toBe('{"accounts": [');
});

test("a damaged record can be moved out of the way instead", () => {
  const file = join(dir, "store.json");
  writeFileSync(file, "half");
  expect(readJson(file, setAside)).toBeUndefined();
  expect(readdirSync(dir)).toEqual([expect.stringMatching(/^store\.json\.corrupt-\d+$/)]);
});

test("a line that was cut short doesn't swallow the next one", () => {
  const file = join(dir, "log", "lines.jsonl");
  jsonLog(file, 0o600).append({ n: 1 }, { n: 2 });
  appendFileSync(file, '{"n": 3, "cut');
  const log = jsonLog(file, 0o600);
  log.append({ n: 4 });
  log.append({ n: 5 });
  expect(readFileSync(file, "utf8")).toBe('{"n":1}\n{"n":2}\n{"n": 3, "cut\n{"n":4}\n{"n":5}\n');
  expect(statSync(file).mode & 0o777).toBe(0o600);
});
