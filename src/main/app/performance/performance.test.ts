/*
 * Checks the log file, the stall monitor and what the performance log tells of slow calls. The log
 * tests write to a fresh temporary folder, while the monitor and the shares get their times from
 * the test, so that their sums can be checked exactly.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { watched, watchWith } from "../../base/watched";
import { LogFile } from "./logFile";
import { createShares, perfMode, startPerf, summaryEntry } from "./performance";
import { StallMonitor } from "./stallMonitor";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "perf-"));
});
// Watching set up in one test must not go on into the next.
afterEach(() => {
  watchWith(undefined);
  rmSync(home, { recursive: true, force: true });
});

test("a log keeps its order, goes over into a second file, and never fails", async () => {
  const file = join(home, "a.log");
  // The first three lines take 19 bytes and fit into 20; `later` would make it 25, so the file is
  // put aside first.
  const log = new LogFile(file, { capBytes: 20, flushMs: 5 });
  const read = (path = file) => readFileSync(path, "utf8");
  log.add("first");
  log.add("second");
  // Not awaited on purpose: `third` is added while this write may still run, and must come after
  // it.
  void log.flush();
  log.add("third");
  await log.flush();
  expect(read()).toBe("first\nsecond\nthird\n");
  log.add("later");
  // No flush is called here, the timer alone writes. Between putting aside and writing there is no
  // file for a moment, hence the look whether it exists.
  await expect.poll(() => existsSync(file) && read()).toBe("later\n");
  expect(read(`${file}.1`)).toBe("first\nsecond\nthird\n");
  // 17 bytes on top of 6 are too many again, and the file put aside now replaces the earlier one.
  log.add("at the end, long");
  log.flushSync();
  expect([read(`${file}.1`), read()]).toEqual(["later\n", "at the end, long\n"]);

  // The folder is missing, so the line is lost, yet `flush` settles. Its 5 bytes stay counted;
  // with the 6 of `found` that is 11, so nothing needs putting aside.
  const lost = new LogFile(join(home, "none", "a.log"), { capBytes: 20, flushMs: 5 });
  lost.add("lost");
  await lost.flush();
  mkdirSync(join(home, "none"));
  lost.add("found");
  await lost.flush();
  expect(read(join(home, "none", "a.log"))).toBe("found\n");
});

test("a late tick tells what ran in it", () => {
  const monitor = new StallMonitor(50, 150, 2);
  expect(monitor.tick(1_000)).toBeUndefined();
  monitor.note("old", 1_000, 10);
  monitor.note("before", 1_020, 29);
  monitor.note("slow", 1_040, 150);
  // 199 ms after the last tick, of which 50 were due, is 149 late: just under the 150 that count.
  expect(monitor.tick(1_199)).toBeUndefined();
  monitor.note("slower", 1_200, 220);
  // 231 ms since the tick at 1,199, less the 50 due, is 181 late, counted from 1,249. Notes from
  // before that tick are not named.
  expect(monitor.tick(1_430)).toEqual({ lateMs: 181, from: 1_249, to: 1_430, ran: [{ what: "slower", ms: 220 }] });
});

test("what holds the process up is named, and only that", async () => {
  const perf = startPerf(home, "on", async () => []);
  const busy = watched("busy", (ms: number, word: string) => {
    for (const until = performance.now() + ms; performance.now() < until; );
    // The word is both an argument and the error's message; neither may get into the log.
    if (ms > 200) throw new Error(word);
    return word;
  });
  expect(busy(1, "answer")).toBe("answer");
  expect(() => busy(250, "secret")).toThrow("secret");
  // Gives the timers a turn after the busy loop, so that the late tick can be noticed before the
  // end.
  await pause(80);
  perf.end();
  const text = readFileSync(join(home, "perf.log"), "utf8");
  const lines = text
    .trim()
    .split("\n")
    .map((line) => JSON.parse(line));
  expect(lines.map(({ kind, what, ran }) => [kind, what ?? ran?.at(-1).what])).toEqual([
    ["start", undefined],
    ["blocked", "busy"],
    ["main-stall", "busy"],
  ]);
  expect(text).not.toContain("secret");
});

test("without the wish nothing is watched", () => {
  const modes = [undefined, "", "0", "1", "yes"].map((QM_PERF) => perfMode({ QM_PERF }));
  expect(modes).toEqual(["off", "off", "off", "verbose", "on"]);
  startPerf(home, "off", async () => []).end();
  expect(existsSync(join(home, "perf.log"))).toBe(false);
});

test("a pause that the clock itself makes is no delay", () => {
  // Nanoseconds, of which 10 ms come off before rounding: 35.6 ms becomes 26, and 10.1 ms becomes
  // 0.
  const delays = { percentile: (share: number) => (share === 50 ? 10_100_000 : 35_600_000), max: 212_000_000 };
  const counts = { stalls: 1, blocked: 2 };
  expect(summaryEntry(delays, counts)).toEqual({ loopMedianMs: 0, loopP99Ms: 26, loopMaxMs: 202, ...counts });
  let now = 0;
  const shares = createShares(() => now);
  now = 2_000;
  // The first call gives the value to compare with; one more second of processor time within the
  // next two is then 50 percent.
  shares([{ type: "browser", id: 1, cpuTime: 5 }]);
  now = 4_000;
  expect(shares([{ type: "browser", id: 1, cpuTime: 6 }])).toEqual([{ type: "browser", cpu: 50 }]);
});
