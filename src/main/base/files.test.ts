import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { jsonLog, readClean, readJson, writeJson } from "./files";
import { keepDamaged, setAside } from "./kept";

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

test("the disk is asked for a record at once, and once more for all that was written right after", async () => {
  const handle = await open(dir);
  const asked: string[] = [];
  const sync = vi.spyOn(Object.getPrototypeOf(handle), "sync").mockImplementation(async function (this: FileHandle) {
    asked.push(readFileSync(this.fd, "utf8"));
  });
  await handle.close();
  // What other tests of this process wrote may still be on its way to the disk.
  const own = () => asked.filter((text) => text.startsWith('"mine'));
  const file = join(dir, "store.json");
  for (let n = 1; n <= 50; n++) writeJson(file, `mine ${n}`);
  await expect.poll(own).toEqual([expect.anything(), '"mine 50"']);
  writeJson(file, "mine at last");
  await expect.poll(own).toEqual([expect.anything(), '"mine 50"', '"mine at last"']);
  sync.mockRestore();
});

test("no link that lies in the way is written through", () => {
  const [file, theirs] = [join(dir, "store.json"), join(dir, "theirs")];
  writeFileSync(theirs, "theirs");
  symlinkSync(theirs, `${file}.tmp`);
  writeJson(file, {});
  expect([readJson(file), readFileSync(theirs, "utf8")]).toEqual([{}, "theirs"]);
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

const strict = (stored: unknown) => ({ on: (stored as { on?: unknown })?.on === true });

test.each<[string, make: (file: string) => void, kept: string]>([
  ["a newer version's settings", (file) => writeFileSync(file, '{"on":true,"more":1}'), '{"on":true,"more":1}'],
  ["a value of the wrong kind", (file) => writeFileSync(file, '{"on":"yes"}'), '{"on":"yes"}'],
  ["a folder in the file's place", (file) => mkdirSync(join(file, "mine"), { recursive: true }), "mine"],
])("%s outlives the next save", (_, make, kept) => {
  const file = join(dir, "store.json");
  make(file);
  readClean(file, strict);
  readClean(file, strict);
  writeJson(file, { on: false });
  expect(readClean(file, strict)).toEqual({ on: false });
  const [aside, ...more] = readdirSync(dir).filter((name) => name !== "store.json");
  expect(more).toEqual([]);
  const path = join(dir, aside!);
  expect(statSync(path).isDirectory() ? readdirSync(path).join() : readFileSync(path, "utf8")).toBe(kept);
});

test("a file that can't be opened this moment is nobody's to replace", () => {
  const file = join(dir, "store.json");
  writeFileSync(file, "{}");
  const busy = Object.assign(new Error("too many open files"), { code: "EMFILE" });
  for (const keep of [setAside, keepDamaged]) expect(() => keep(file, busy)).toThrow(busy);
  expect(readdirSync(dir)).toEqual(["store.json"]);
});

test("settings that are a link stay one", () => {
  const [file, real] = [join(dir, "store.json"), join(dir, "dotfiles", "store.json")];
  mkdirSync(join(dir, "dotfiles"));
  writeFileSync(real, '{"on":true,"more":1}');
  symlinkSync(real, file);
  readClean(file, strict);
  writeJson(file, { on: false });
  expect(JSON.parse(readFileSync(real, "utf8"))).toEqual({ on: false });
  const kept = readdirSync(dir).find((name) => name.includes("corrupt"));
  expect(readFileSync(join(dir, kept!), "utf8")).toBe('{"on":true,"more":1}');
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
