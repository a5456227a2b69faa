/*
 * Drives the reader against a real file in a fresh temporary folder per test. Lines carry a number
 * and `numberOf` takes it back out, so results compare as plain numbers. Whether the returned list
 * is the same array matters as much as what it holds: it stays the same while the file only grows,
 * and is another once reading starts over.
 */
import { appendFileSync, mkdtempSync, renameSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { logReader } from "./logReader";

let dir: string;
let file: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "log-"));
  file = join(dir, "log.jsonl");
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const line = (n: number, more = "") => `${JSON.stringify({ n, more })}\n`;
/**
 * Throws on null and gives undefined for a value without `n`; the reader has to pass over both.
 */
const numberOf = (value: unknown) => (value as { n?: number }).n;

test("whole lines are read once, in a list that grows; a damaged line costs only itself", async () => {
  const log = logReader(file, numberOf, 16);
  expect(await log.read()).toEqual([]);
  // The first line's forty two-byte letters alone outgrow the piece of 16. Then come a value on
  // which `numberOf` throws, broken JSON and a value without a number. The last entry has no line
  // end yet, so it must wait.
  writeFileSync(file, `${line(1, "ä".repeat(40))}\nnull\n{"n":\n[]\n${line(2)}{"n":3`);
  const list = await log.read();
  expect(list).toEqual([1, 2]);
  appendFileSync(file, "}\n");
  expect(log.readNow()).toBe(list);
  expect(list).toEqual([1, 2, 3]);
  expect(await log.read()).toBe(list);
  expect(list).toHaveLength(3);
});

test("other work goes on while a long log is read, and who can't wait gets all of it", async () => {
  const numbers = Array.from({ length: 500 }, (_, n) => n);
  // About 9,900 bytes against a piece of 64, so reading takes many turns.
  writeFileSync(file, numbers.map((n) => line(n)).join(""));
  const log = logReader(file, numberOf, 64);
  const reading = log.read();
  const other = await new Promise((done) => setImmediate(() => done("other work")));
  // `reading` stands first, so it would win if it had finished without giving way.
  expect(await Promise.race([reading, other])).toBe("other work");
  appendFileSync(file, line(500));
  // Goes on from where the waiting `read` stopped. That one then finds nothing left, and no number
  // comes twice.
  expect(log.readNow()).toEqual([...numbers, 500]);
  expect(await reading).toEqual([...numbers, 500]);
});

test.each<[string, () => void, number[]]>([
  ["shortened", () => truncateSync(file, line(1).length), [1]],
  ["written anew in its place", () => writeFileSync(file, [70, 80, 90].map((n) => line(n)).join("")), [70, 80, 90]],
  [
    "replaced",
    () => {
      // As long as the old content, 36 bytes, so the size alone can't tell that this is another
      // file.
      writeFileSync(`${file}.tmp`, line(2) + line(3));
      renameSync(`${file}.tmp`, file);
    },
    [2, 3],
  ],
  ["removed", () => rmSync(file), []],
])("a log that was %s is read from its beginning", async (_, change, found) => {
  writeFileSync(file, line(1) + line(2));
  const log = logReader(file, numberOf);
  const before = await log.read();
  change();
  expect(await log.read()).toEqual(found);
  expect(log.readNow()).not.toBe(before);
  // After a removal this creates the file again.
  appendFileSync(file, line(9));
  expect(log.readNow()).toEqual([...found, 9]);
});
