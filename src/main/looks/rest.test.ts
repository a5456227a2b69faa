/*
 * Runs the watch for stuck windows against a real look store in a temporary folder, with one
 * made-up window and fake time. The window's answers gather in a list that the tests release at
 * chosen seconds, which decides how long the page seems busy. A second store opened on the same
 * folder shows what the next start would read.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { watchRest } from "./rest";
import { createLookStore, type LookStore } from "./store";

let folder: string;
let looks: LookStore;
let stop = () => {};
let answers: (() => void)[];
const startAnew = vi.fn();
const page = { asking: false, startAnew, ask: () => new Promise<void>((done) => void answers.push(done)) };
const open = () => createLookStore(folder);

beforeEach(() => {
  vi.useFakeTimers();
  startAnew.mockReset();
  Object.assign(page, { asking: false });
  answers = [];
  folder = mkdtempSync(join(tmpdir(), "rest-"));
  looks = open();
  looks.write({ css: "a{}", by: "Ada" });
  stop = watchRest({ windows: () => [page], looks });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/** The page has time for others after so many seconds, again and again. */
async function pass(seconds: number, busyFor: number) {
  for (let second = 1; second <= seconds; second++) {
    await vi.advanceTimersByTimeAsync(1000);
    if (second % busyFor === 0) for (const answer of answers.splice(0)) answer();
  }
}

// Busy seconds add up, and at 15 the look is set aside. Without answers that happens in second 16;
// with one every sixth second the count goes 5, 10, 15 and gets there in second 18.
it.each([
  ["answers at once", 60, 1, false],
  ["is busy for a moment now and then", 60, 2, false],
  ["never answers", 20, 100, true],
  ["answers between long spells", 60, 6, true],
])("a window that %s", async (_, seconds, busyFor, isStuck) => {
  await pass(seconds, busyFor);
  expect([looks.state().aside.draft, startAnew.mock.calls.length]).toEqual([isStuck, Number(isStuck)]);
  expect(open().state().aside.draft).toBe(isStuck);
  looks.show("draft");
  expect([looks.sheet(), open().sheet()]).toEqual(["a{}", "a{}"]);
});

it("when the app is ended while a window is busy, its next start doesn't show the look", async () => {
  // The count is 6 now: past 4, where the doubt is written to disk, but short of 15.
  await pass(7, 100);
  expect([looks.state().aside.draft, open().state().aside.draft]).toEqual([false, true]);
  for (const answer of answers) answer();
  // Prompt answers take off half a tick each second, so the count falls from 6 to 3.5 in the
  // sixth.
  await pass(12, 1);
  expect(open().state().aside.draft).toBe(false);
});

it("a window over which the browser asks something is no look's fault", async () => {
  Object.assign(page, { asking: true });
  await pass(60, 100);
  expect(startAnew).not.toHaveBeenCalled();
});
