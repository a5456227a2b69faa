/*
 * Checks how spending and allowances are recorded, added up and kept over a restart. Each test
 * gets a temporary home of its own; a second createUsage on the same home stands for the next
 * start of the app and has to find everything in the files. The tests of sums, prices and single
 * decisions call those pieces directly, with small made-up moments and amounts that can be checked
 * by hand.
 */
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { midnight } from "../../shared/times";
import { costDelta, type LedgerEvent, limitDue } from "../agents/doing/ledger";
import { LimitsBook } from "./limitsBook";
import { cleanRates, estimateUsd } from "./rates";
import { createSpending } from "./spending";
import { createUsage, type Usage } from "./usage";

const who = { agent: "a1", project: "p", provider: "agy", name: "ann" };

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "usage-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

test("what is recorded is counted once, now and after the next start, without the lines that aren't records", async () => {
  const file = join(home, "ledger.jsonl");
  const cost = (t: number): LedgerEvent => ({ k: "cost", t, ...who, model: "m", usd: 1 });
  const spent = async (usage: Usage) => (await usage.spending()).between("a1", 0, 10).usd;
  const usage = createUsage(home);
  usage.record(cost(1));
  const { usd: _, ...half } = cost(2) as LedgerEvent & { k: "cost" };
  const damaged = [
    { k: "other", t: 1 },
    { ...cost(2), t: "2" },
    null,
    half,
    { ...cost(2), usd: "3" },
    { ...cost(2), name: 1 },
  ];
  // The last line breaks off without a line end, as when writing was cut short. The record written
  // next must still count, so it can't just be glued to that piece.
  appendFileSync(file, `${damaged.map((line) => JSON.stringify(line)).join("\n")}\n{"k":"cost"`);
  const next = createUsage(home);
  next.record(cost(2));
  expect([await spent(usage), await spent(next)]).toEqual([2, 2]);
  usage.record(cost(3));
  expect(await Promise.all([spent(usage), spent(usage), spent(next)])).toEqual([3, 3, 3]);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  // The person put an older copy there.
  rmSync(file);
  // Three dollars were counted before; the file now holds one record, so the answer has to drop to
  // 1 rather than rise to 4.
  writeFileSync(file, `${JSON.stringify(cost(4))}\n`);
  expect(await spent(usage)).toBe(1);
});

test("the days are those of where the computer is now, also while the app runs", async () => {
  const before = process.env.TZ;
  try {
    process.env.TZ = "UTC";
    const usage = createUsage(home);
    // Two in the morning of 3 January in UTC is nine in the evening of 2 January in New York, so
    // midnight(t) gives another day after the change and the books must follow.
    const t = Date.UTC(2027, 0, 3, 2);
    usage.record({ k: "cost", t, ...who, model: "m", usd: 1 });
    const spentThen = async () => (await usage.books()).day(midnight(t))?.total.usd;
    expect(await spentThen()).toBe(1);
    // It was the evening before there.
    process.env.TZ = "America/New_York";
    expect(await spentThen()).toBe(1);
  } finally {
    if (before === undefined) delete process.env.TZ;
    else process.env.TZ = before;
  }
});

test("a record that can't be written isn't forgotten, also after the next start once the disk has room", async () => {
  // Only interval timers are faked, so five seconds can pass at once while files and promises work
  // as usual.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => {
    vi.useRealTimers();
    log.mockRestore();
  });
  const file = join(home, "ledger.jsonl");
  mkdirSync(file);
  const usage = createUsage(home);
  const entries = async (of: Usage) => (await of.spending()).entries();
  const work = (t: number) => usage.record({ k: "work", t, ...who, ms: 5 });
  work(1);
  expect(await entries(usage)).toBe(1);
  work(2);
  rmSync(file, { recursive: true });
  vi.advanceTimersByTime(5_000);
  // The second usage starts from what is on disk, so its 2 shows that both records were written
  // after all, and the 3 below that neither was written twice.
  expect([await entries(usage), await entries(createUsage(home))]).toEqual([2, 2]);
  work(3);
  expect([await entries(usage), await entries(createUsage(home))]).toEqual([3, 3]);
});

test("what was spent between two moments, with entries that come late", () => {
  const spending = createSpending();
  for (const [t, usd] of [
    [10, 1],
    [30, 4],
    [20, 2],
    [30, 8],
    [5, 16],
  ] as const) {
    spending.add({ k: "cost", t, ...who, model: "m", usd });
    spending.add({ k: "req", t, ...who, model: "m", input: usd, output: usd, cacheRead: 100 });
  }
  const between = (from: number, to: number) => spending.between("a1", from, to);
  // Both ends count: 10 to 30 gives 1 + 2 + 4 + 8 = 15, and 10 to 20 gives 3. Tokens are input
  // plus output, twice the dollars here; the 100 read from the cache stay out.
  expect([between(10, 30), between(10, 20), between(21, 29), between(0, 9), between(31, 99)]).toEqual(
    [15, 3, 0, 16, 0].map((usd) => ({ usd, tokens: 2 * usd })),
  );
});

test("thousands of entries, some of them late, add up between any two moments", () => {
  const spending = createSpending();
  // Entries whose n divides by 7 get another moment: n = 385 gets 5,005 % 5,000 = 5 and so comes
  // long after its time.
  const times = Array.from({ length: 5_000 }, (_, n) => (n % 7 ? n : (n * 13) % 5_000));
  for (const t of times) spending.add({ k: "cost", t, ...who, model: "m", usd: 1 });
  for (const [from, to] of [
    [0, 4_999],
    [990, 1_010],
    [1_000, 1_000],
    [2_500, 4_000],
    [4_998, 9_999],
  ] as const) {
    const count = times.filter((t) => t >= from && t <= to).length;
    expect(spending.between("a1", from, to).usd).toBe(count);
  }
});

test("the tightest allowance counts, over all logins and starts of the app", () => {
  const soon = Date.now() + 60_000;
  const usage = createUsage(home);
  usage.noteLimits("", { fiveHour: { pct: 20, resetsAt: soon }, sevenDay: { pct: 70, resetsAt: soon } });
  usage.noteLimits("work", { fiveHour: { pct: 50, resetsAt: soon }, sevenDay: null });
  // One that was reset since doesn't hide one that is running low.
  usage.noteLimits("old", { fiveHour: { pct: 99, resetsAt: 5 }, sevenDay: null });
  // The null leaves the 70 of the seven days in place. For the five hours 50 wins over 30, and the
  // 99 of "old" is out because its reset is past.
  const tightest = usage.noteLimits("", { fiveHour: { pct: 30, resetsAt: soon }, sevenDay: null });
  expect(tightest).toEqual({ fiveHour: { pct: 50, resetsAt: soon }, sevenDay: { pct: 70, resetsAt: soon } });
  expect(createUsage(home).limits()).toEqual(tightest);
  // Told again by every agent, and late by one that was quiet for hours.
  const quiet = { fiveHour: { pct: 90, resetsAt: 5 }, sevenDay: { pct: 70, resetsAt: soon } };
  expect([usage.noteLimits("", quiet), usage.limits()]).toEqual([undefined, tightest]);

  writeFileSync(join(home, "usage.json"), '{"by": {"": {"fiveHour": {"pct": "9"}}, "x": 3}}');
  expect(createUsage(home).limits()).toEqual({ fiveHour: null, sevenDay: null });
  expect(JSON.stringify(new LimitsBook())).toBe('{"by":{}}');
});

test("prices: the closest name counts, the person's list first", () => {
  // The negative price and the bare 3 are refused, so the opus model below gets the built-in 30
  // and not 1 - 1 = 0. Prices are per million tokens.
  const rates = cleanRates({
    "gemini-flash": { input: 10, output: 0 },
    "claude-opus-4": { input: 1, output: -1 },
    x: 3,
  });
  const million = (model: string) => estimateUsd(model, 1_000_000, 1_000_000, rates);
  expect(million("gemini-3.8-flash-high")).toBe(10);
  expect(million("claude-opus-4-6-thinking")).toBe(30);
  expect(million("Claude Sonnet 4.6")).toBe(18);
  expect(million("something new")).toBeNull();
});

test("totals grow or begin anew; an allowance is noted when it moved or half an hour is over", () => {
  expect([costDelta(2, 5), costDelta(5, 2), costDelta(5, 5)]).toEqual([3, 2, 0]);
  const last = { t: 0, pct: 10 };
  // One point up a moment later isn't noted, two points down are; 1,800,000 ms is the half hour,
  // after which the same 10 is noted again.
  expect([
    limitDue(undefined, 0, 0),
    limitDue(last, 1, 11),
    limitDue(last, 1, 8),
    limitDue(last, 1_800_000, 10),
  ]).toEqual([true, false, true, true]);
});
