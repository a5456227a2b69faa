/*
 * Fills books with ledger events and compares what the `ledger:` requests answer with sums that
 * can be done by hand. Before a test the time zone is set and the books are made anew; `enter`
 * then puts events into them, and `ask` calls a request's handler on the same books. The clock
 * stands still at 14:20 on 28 October 2026, so windows of days, running weeks and the cut by hour
 * don't depend on when the tests run.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Handler } from "../../bridge/table";
import { HOUR } from "../../shared/times";
import { noFigures } from "../../shared/usage/reports";
import type { LedgerEvent } from "../agents/doing/ledger";
import { type Books, createBooks } from "./books";
import { ledgerRequests } from "./requests";

const window = { id: "w" };
const ann = { agent: "a1", project: "shop", provider: "claude", name: "ann" };
const bob = { agent: "b1", project: "notes", provider: "claude", name: "bob", account: "studio" };

let books: Books;
/** A Wednesday; on the Sunday before, the clock was set back from 3 to 2. */
const now = () => at(28, 14, 20);
const at = (day: number, hour: number, minute = 0) => new Date(2026, 9, day, hour, minute).getTime();

beforeEach(() => {
  // Days begin at local midnight, and the day of 25 hours needs a zone whose clock goes back on 25
  // October.
  vi.stubEnv("TZ", "Europe/Berlin");
  books = createBooks();
  return () => void vi.unstubAllEnvs();
});

function ask<C extends keyof ReturnType<typeof ledgerRequests> & `ledger:${string}`>(
  channel: C,
  ...args: Parameters<Handler<C>> extends [unknown, ...infer Rest] ? Rest : never
) {
  const handler = ledgerRequests({ books: async () => books }, now)[channel] as unknown as Handler<C>;
  return handler(window, ...(args as never)) as ReturnType<Handler<C>>;
}

/**
 * `add` is handed over without its object, so it has to work without `this`, and it gets the index
 * and the list as further arguments.
 */
const enter = (...events: LedgerEvent[]) => events.forEach(books.add);

test("each figure counts something of what the ledger tells", () => {
  const model = "Opus 4.8";
  // The type asks for one entry for each kind of event: a new kind doesn't compile until it stands
  // here.
  const entries: Record<LedgerEvent["k"], LedgerEvent> = {
    cost: { k: "cost", t: at(26, 9), ...ann, model, usd: 1, est: true },
    tokens: { k: "tokens", t: at(26, 9), ...ann, model, input: 1, output: 1 },
    req: { k: "req", t: at(26, 9), ...ann, model, input: 1, output: 1, cacheRead: 1, cacheWrite: 1 },
    work: { k: "work", t: at(26, 9), ...ann, ms: 1 },
    limit: { k: "limit", t: at(26, 9), provider: "claude", group: "all", kind: "week", usedPct: 1 },
  };
  enter(...Object.values(entries));
  const { tokens, ...figures } = books.day(at(26, 0))!.total;
  expect(Object.entries({ ...figures, ...tokens }).filter(([, counted]) => !counted)).toEqual([]);
});

test("costs and tokens by day and by whom, also when a day has 25 hours", async () => {
  // The first cost lies one minute before the seven days and must stay out of them, so the total
  // is 1 + 4 + 2 = 7 and not 107.
  enter(
    { k: "cost", t: at(21, 23, 59), ...ann, model: "Opus 4.8", usd: 100 },
    { k: "cost", t: at(25, 0, 10), ...ann, model: "Opus 4.8", usd: 1 },
    { k: "cost", t: at(25, 23, 50), ...bob, model: "Haiku 4.5", usd: 4 },
    { k: "cost", t: at(26, 0, 5), ...ann, name: "anna", account: "studio", model: "Opus 4.8", usd: 2, est: true },
    { k: "req", t: at(26, 0, 5), ...ann, name: "anna", model: "claude-opus-4-8", input: 1, cacheRead: 20, output: 3 },
  );
  const costs = await ask("ledger:usage", 7);
  // Steps of 24 hours would fail here: one from midnight of 25 October ends at 23:00 of the same
  // day.
  expect(costs.days).toEqual([22, 23, 24, 25, 26, 27, 28].map((day) => at(day, 0)));
  expect(costs.total).toMatchObject({ usd: 7, estimated: 2, requests: 1 });
  expect(costs.daily).toEqual({ money: [0, 0, 0, 5, 2, 0, 0], tokens: [0, 0, 0, 0, 24, 0, 0] });
  expect(costs.by.agent).toEqual([
    {
      ...{ ...noFigures(), key: "b1", name: "bob", provider: "claude", project: "notes" },
      until: at(25, 23, 50),
      usd: 4,
      daily: { money: [0, 0, 0, 4, 0, 0, 0], tokens: [0, 0, 0, 0, 0, 0, 0] },
    },
    {
      ...{ ...noFigures(), key: "a1", name: "anna", provider: "claude", project: "shop" },
      until: at(26, 0, 5),
      usd: 3,
      estimated: 2,
      tokens: { input: 1, cacheRead: 20, cacheWrite: 0, output: 3 },
      requests: 1,
      daily: { money: [0, 0, 0, 1, 2, 0, 0], tokens: [0, 0, 0, 0, 24, 0, 0] },
    },
  ]);
  // The same agent counts under two logins: her 2 dollars of the 26th join bob's 4 under `studio`,
  // her 1 dollar stays with the login without a name.
  expect(costs.by.account.map(({ key, usd }) => [key, usd])).toEqual([
    ["claude/studio", 6],
    ["claude/", 1],
  ]);
  // The status line and the requests name models differently.
  expect(costs.by.model.map(({ key, usd, requests }) => [key, usd, requests])).toEqual([
    ["Haiku 4.5", 4, 0],
    ["Opus 4.8", 3, 1],
  ]);

  // This login has costs but no tokens, since the request was entered without an account; a model
  // without tokens isn't listed.
  expect(await ask("ledger:tokenMix", 30, "claude/studio")).toMatchObject({ models: [] });
  expect((await ask("ledger:tokenMix")).total).toEqual({ input: 1, cacheRead: 20, cacheWrite: 0, output: 3 });
  expect(await ask("ledger:overview", 3)).toMatchObject({
    total: { usd: 2, requests: 1 },
    // Three days ago, what came after this hour doesn't count.
    before: { usd: 1 },
    activeDays: 1,
    costliest: { day: at(26, 0), usd: 2 },
    since: at(21, 23, 59),
  });
  // The ledger begins in the middle of the five days before.
  expect(await ask("ledger:overview", 5)).toMatchObject({ total: { usd: 7 }, before: { usd: 0 } });

  // She has her old name again; who only worked spent nothing, and a program may tell no price.
  enter(
    { k: "work", t: at(28, 9), ...ann, ms: HOUR },
    { k: "work", t: at(28, 9), ...bob, agent: "c1", name: "cleo", ms: HOUR },
    { k: "tokens", t: at(28, 9), ...bob, agent: "d1", name: "dev", model: "m", input: 5, output: 1 },
    { k: "tokens", t: at(28, 9), ...bob, agent: "e1", name: "eve", model: "m", input: 50, output: 1 },
  );
  // Dollars come first, 4 before 3; among those without any, 51 tokens stand before 6.
  expect((await ask("ledger:usage", 7)).by.agent.map(({ name }) => name)).toEqual(["bob", "ann", "eve", "dev"]);
});

test("a page's number of days is brought into its limits", async () => {
  // 0 and NaN fall back to the 7 days of this request, -5 and 400 go to the nearest limit, and
  // 30.6 is rounded.
  const lengths = [0, -5, 400, 30.6, Number.NaN].map(async (days) => (await ask("ledger:tokens", days)).days.length);
  expect(await Promise.all(lengths)).toEqual([7, 1, 365, 31, 7]);
});

test("a running week stands against the last one up to the same hour", async () => {
  // Bob's three hours begin on Sunday at 23:00, so one belongs to the week of the 12th and two to
  // that of the 19th. Of the two costs only the one before 14:00 on Wednesday may count against
  // the running week.
  enter(
    { k: "work", t: at(18, 23), ...bob, ms: 3 * HOUR },
    { k: "cost", t: at(21, 13, 59), ...ann, model: "m", usd: 1 },
    { k: "cost", t: at(21, 14, 1), ...ann, model: "m", usd: 2 },
    // From before the clock was set back until after it.
    { k: "work", t: at(25, 1, 30), ...ann, ms: 3 * HOUR },
    { k: "work", t: at(27, 9), ...bob, ms: HOUR / 2 },
  );
  const week = await ask("ledger:week");
  expect(week).toMatchObject({ start: at(26, 0), end: new Date(2026, 10, 2).getTime(), later: null });
  expect([week.total.workMs, week.before.usd, week.longest]).toEqual([
    HOUR / 2,
    1,
    { key: "b1", name: "bob", provider: "claude", project: "notes", until: at(27, 9, 30), at: at(27, 9), ms: HOUR / 2 },
  ]);
  const last = await ask("ledger:week", week.earlier!);
  expect(last).toMatchObject({ start: at(19, 0), earlier: at(12, 0), later: week.start });
  // Sunday's row: half an hour from 1:30, the hour from 2 to 3 twice, then half an hour up to
  // 3:30, which makes 3 hours.
  expect(last.workByHour[6]!.slice(0, 5)).toEqual([0, HOUR / 2, 2 * HOUR, HOUR / 2, 0]);
  expect(last.agents.map(({ name, workMs, usd }) => [name, workMs / HOUR, usd])).toEqual([
    ["ann", 3, 3],
    ["bob", 2, 0],
  ]);
  // Long before the ledger's first entry.
  expect(await ask("ledger:week", 0)).toMatchObject({ start: at(12, 0), earlier: null, total: { workMs: HOUR } });
});

test("how far each allowance was used up in a month", async () => {
  const limit = { k: "limit", provider: "claude", group: "Claude Code", kind: "weekly" } as const;
  // The 80 has to outlast the later 0 of the same day, and the 99 of the other kind must not show
  // up on the 2nd.
  enter(
    { ...limit, t: at(1, 3), usedPct: 30 },
    { ...limit, t: at(1, 9), usedPct: 80 },
    { ...limit, t: at(1, 12), usedPct: 0 },
    { ...limit, t: at(31, 23), usedPct: 12, account: "studio" },
    { ...limit, t: at(2, 3), kind: "five_hour", usedPct: 99 },
  );
  const { days, allowances } = await ask("ledger:share", 2026, 9, "weekly");
  expect([days.length, days[30]]).toEqual([31, at(31, 0)]);
  expect(allowances.map(({ account, peaks }) => [account, peaks[0], peaks[1], peaks[30]])).toEqual([
    ["", 80, null, null],
    ["studio", null, null, 12],
  ]);
});
