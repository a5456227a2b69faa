/*
 * Runs `createAllowances` against a fake Claude program, a clock set by hand and reports filled in
 * by each test. What the program prints is looked up by login, where the empty id is the program's
 * own login. The tests follow when a login is asked, how its answer is merged with the agents'
 * reports, and which changes reach the ledger. All state is made anew before each test, so the
 * order of tests doesn't matter.
 */
import { beforeEach, expect, test } from "vitest";
import type { AccountLimits } from "../../shared/events";
import { type LimitWindow, usedPct } from "../../shared/limitWindows";
import { MINUTE } from "../../shared/times";
import type { LedgerEvent } from "../agents/doing/ledger";
import { claudeProgram } from "../providers/claude";
import type { AgentProvider } from "../providers/provider";
import { createAllowances } from "./allowances";

const START = Date.UTC(2027, 0, 4);

let now: number;
/** The logins that the program was asked about. */
let asked: string[];
let printed: Record<string, LimitWindow[]>;
let reported: Map<string, { limits: AccountLimits; at?: number }>;
let recorded: LedgerEvent[];
let get: ReturnType<typeof createAllowances>;

const window = (group: string, kind: LimitWindow["kind"], remainingPct: number): LimitWindow => ({
  provider: "claude",
  group,
  kind,
  remainingPct,
  resetsAt: new Date(START + 300 * MINUTE).toISOString(),
});

beforeEach(() => {
  now = START;
  asked = [];
  recorded = [];
  reported = new Map();
  printed = { "": [window("Claude Code", "weekly", 60), window("Claude Code (Opus)", "weekly", 9)] };
  // Everything but the reading of limits stays as in the real provider, including the capabilities
  // that decide whether agents' reports count.
  const program: AgentProvider = { ...claudeProgram, limits: { read: async (run) => JSON.parse(await run([])) } };
  get = createAllowances({
    providers: [program],
    // The second account belongs to a provider that isn't in the list, so it is never asked about.
    accounts: () => [
      { id: "studio", name: "Studio", provider: "claude" },
      { id: "other", name: "Other", provider: "agy" },
    ],
    inUse: async () => true,
    runAs: (_, account) => async () => {
      asked.push(account);
      // A login without an entry gives undefined here, which `JSON.parse` rejects. That is how a
      // failing program is played.
      return JSON.stringify(printed[account]);
    },
    forgetAnswers() {},
    reported: (account) => reported.get(account) ?? { limits: { fiveHour: null, sevenDay: null } },
    record: (event) => void recorded.push(event),
    // Given a clock, the code uses it for both the wall time and the steady time, so moving `now`
    // also ages the kept answers.
    now: () => now,
  });
});

const shown = async (refresh = false) =>
  (await get(refresh)).map(({ account, group, kind, remainingPct }) => [account, group, kind, remainingPct].join(" "));

test("a login is asked about once in a quarter of an hour, and not while its agents report", async () => {
  // The studio's program fails: its answer is no JSON.
  const first = [" Claude Code weekly 60", " Claude Code (Opus) weekly 9"];
  // The second call finds a reading under way and joins it, hence one question for each login and
  // not two.
  expect(await Promise.all([shown(), shown()])).toEqual([first, first]);
  expect(asked).toEqual(["", "studio"]);

  now += 5 * MINUTE;
  const fiveHour = { pct: 30, resetsAt: START + 200 * MINUTE };
  reported.set("studio", { limits: { fiveHour, sevenDay: null }, at: now });
  reported.set("", { limits: { fiveHour, sevenDay: { pct: 50, resetsAt: fiveHour.resetsAt } }, at: now });
  // What only the program tells stays.
  expect(await shown()).toEqual([
    " Claude Code five_hour 70",
    " Claude Code weekly 50",
    " Claude Code (Opus) weekly 9",
    "studio Claude Code five_hour 70",
  ]);

  // Sixteen minutes after the last round a new one starts, but the reports are only 11 minutes
  // old, so it skips both logins.
  now += 11 * MINUTE;
  await shown();
  expect(asked).toHaveLength(2);
  // The agents have been quiet since; what the program says now is newer.
  now += 16 * MINUTE;
  printed[""] = [window("Claude Code", "weekly", 41)];
  // The answer is now newer than the report and covers the same group, so it replaces the live
  // windows whole. The studio's program fails again and leaves only its report.
  expect(await shown()).toEqual([" Claude Code weekly 41", "studio Claude Code five_hour 70"]);
  expect(asked.slice(2)).toEqual(["", "studio"]);
});

test("who asks for new figures gets them, also while others are being read", async () => {
  // A fresh report keeps the ordinary reading from asking the program's own login. That it was
  // asked in the end proves a second, forced round.
  reported.set("", { limits: { fiveHour: null, sevenDay: null }, at: now });
  const before = shown();
  printed.studio = [window("Claude Code", "weekly", 12)];
  expect(await shown(true)).toContain("studio Claude Code weekly 12");
  await before;
  expect(asked).toContain("");
});

test("the ledger hears of an allowance when it moved, and that it is full again", async () => {
  // Empties the record as it reads, so each check sees only what came since the last one.
  const used = () => recorded.splice(0).map((event) => event.k === "limit" && event.usedPct);
  await get(false);
  expect(used()).toEqual([40, 91]);
  await get(false);
  expect(used()).toEqual([]);
  printed[""]![0]!.remainingPct = 57.4;
  // Without the refresh the kept answer would still count. 57.4 left is 42.6 used, rounded to 43,
  // and the unchanged Opus window isn't recorded again.
  await get(true);
  expect(used()).toEqual([43]);
  // One minute past the reset of both windows, each counts as unused whatever the program printed.
  now = START + 301 * MINUTE;
  await get(false);
  expect(used()).toEqual([0, 0]);
});

test("a share that is used up isn't full again because nobody said until when", async () => {
  // A reset equal to the moment of reading is moved on by the five hours the window lasts. Left as
  // it was, the 80 used would count as 0.
  printed[""] = [{ ...window("Claude Code", "five_hour", 20), resetsAt: new Date(now).toISOString() }];
  const [only] = await get(false);
  expect([usedPct(only!, now), only!.resetsAt]).toEqual([80, new Date(now + 300 * MINUTE).toISOString()]);
});
