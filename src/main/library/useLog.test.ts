/*
 * Checks the use log and its tally through what they return, with no mocks: the log runs against a
 * real file in a fresh temporary folder, the tally against entries built in memory. The log test
 * writes both through the log's own add and straight into the file, then compares what each read
 * brings. The tally tests feed entries in order and compare the sums afterwards, so the order and
 * the launch and turn numbers in their tables are part of what is tested.
 */
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { LibraryUse } from "../../shared/library/uses";
import { DAY } from "../../shared/times";
import { createTally } from "./tally";
import { createUseLog } from "./useLog";

const NOW = 100 * DAY;
/**
 * A whole entry of one agent; `more` is spread last, so it can replace even `t` or the agent.
 */
const use = (how: LibraryUse["how"], more: Partial<LibraryUse> = {}): LibraryUse => ({
  ...{ t: NOW, agent: "a1", name: "ann", provider: "claude", workspace: "shop-1", id: "notes", how },
  ...more,
});

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "uses-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("the log is read as it grows, whoever writes there, and anew when it was replaced", async () => {
  const file = join(folder, "library", "uses.jsonl");
  const log = createUseLog(file, () => 5);
  const linesOf = async (agent: string) => (await log.read()).of(agent).map(({ t, how }) => `${t} ${how}`);
  expect(await linesOf("a1")).toEqual([]);
  // The time is taken out because add spreads the entry over its own `t`: one left in would win
  // over the clock's 5.
  const { t: _, ...started } = use("started", { id: "" });
  log.add(started);
  // The first line is dropped as no JSON. The last one has no line break yet, so it stays unread
  // until the break is appended below.
  appendFileSync(file, `no JSON\n${JSON.stringify(use("read", { t: 6 }))}\n${JSON.stringify(use("skill", { t: 7 }))}`);
  expect(await linesOf("a1")).toEqual(["5 started", "6 read"]);
  appendFileSync(file, "\n");
  expect(await Promise.all([linesOf("a1"), linesOf("a2")])).toEqual([["5 started", "6 read", "7 skill"], []]);
  // The entry has no launch, so its `t` of 5 stands in for it.
  expect([...(await log.read()).startsIn("shop-1")]).toEqual([["a1", 5]]);

  writeFileSync(file, `${JSON.stringify(use("read", { t: 8, agent: "a2" }))}\n`);
  expect(await Promise.all([linesOf("a1"), linesOf("a2")])).toEqual([[], ["8 read"]]);
  rmSync(file);
  expect(await linesOf("a2")).toEqual([]);
});

test("a pointing is answered by a use in the same launch, then or later", () => {
  const tally = createTally();
  const turns: [LibraryUse["how"], number, number, Partial<LibraryUse>?][] = [
    ["triggered", 3, 1, { related: true }],
    ["fetched", 3, 1],
    ["triggered", 7, 1],
    ["read", 1, 2],
    ["triggered", 2, 2, { id: "other" }],
    ["skipped", 2, 2, { id: "other", reason: "no" }],
    ["skipped", 2, 2, { id: "other", reason: "" }],
    ["delivered", 0, 2, { id: "constructor" }],
  ];
  for (const [how, turn, launch, more] of turns) tally.add(use(how, { turn, launch, ...more }));
  const { items, agents, top } = tally.stats();
  expect(top).toMatchObject([
    {
      id: "notes",
      triggered: 2,
      answered: 1,
      related: 1,
      relatedAnswered: 1,
      used: 2,
      providers: [{ id: "claude", used: 2 }],
    },
  ]);
  // Both refusals count, but the empty reason is not listed. The id "constructor" is also a name
  // that plain objects inherit, and must still be counted like any other.
  expect(items.slice(1)).toMatchObject([
    { id: "other", triggered: 1, answered: 0, declined: 2, reasons: ["no"] },
    { id: "constructor", delivered: 1 },
  ]);
  expect(agents).toMatchObject([{ id: "a1", name: "ann", triggered: 3, used: 2 }]);
});

test("the last 30 days count each item once for a turn", () => {
  const tally = createTally();
  const uses: Partial<LibraryUse>[] = [
    { t: NOW - 31 * DAY },
    { t: NOW - 29.5 * DAY, turn: 1, launch: 1 },
    { t: NOW - 29.5 * DAY, turn: 1, launch: 1 },
    { t: NOW - 1, agent: "a2", name: "bob", provider: "agy", account: "Work", workspace: "shop-2" },
    { t: NOW + DAY, agent: "a2", name: "bob", provider: "agy" },
    { t: NOW - 40 * DAY, id: "old" },
  ];
  for (const each of uses) tally.add(use("read", each));
  // The two reads of one turn give 1 on the first day; the read just before NOW and the one a day
  // ahead both fall on the last, so 1 + 2 = 3. The read 31 days back counts for none.
  expect(tally.usage(NOW)).toEqual([
    {
      ...{ id: "notes", used: 3, last: NOW + DAY, days: [1, ...Array(28).fill(0), 2] },
      ...{
        agents: ["ann", "bob"],
        accounts: ["Work"],
        who: [
          { id: "a1", name: "ann" },
          { id: "a2", name: "bob" },
        ],
      },
      projects: [
        { key: "shop-1", used: 2 },
        { key: "shop-2", used: 1 },
      ],
    },
    {
      id: "old",
      used: 0,
      last: NOW - 40 * DAY,
      days: Array(30).fill(0),
      agents: [],
      accounts: [],
      who: [],
      projects: [],
    },
  ]);
  // By program nothing is merged or left out by age: all three reads with claude count, the
  // repeated one too.
  expect(tally.byProgram()).toEqual([
    { id: "notes", claude: 3, agy: 2, total: 5 },
    { id: "old", claude: 1, agy: 0, total: 1 },
  ]);
});
