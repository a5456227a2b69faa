/*
 * Pins the rules by which menus are offered, subagents ask and are trusted, spending and work are
 * counted, and commands and options are made fit. Time goes in as plain numbers, so nothing waits.
 * Several tests feed successive readings and compare the list of results, which makes the order of
 * the readings part of the case. The menu tests also share a clock and, but for one, a tracker, so
 * they must run in the order written.
 */
import { describe, expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { PermissionCard, StatusReading } from "../../shared/events";
import { effortsFor, fitOptions, modelOf } from "../../shared/models";
import { resolveCommand } from "../base/command";
import type { ScreenMenu } from "../providers/provider";
import { createMenuTracker } from "./asks/menuTracker";
import { mayTrust, shownTo } from "./crew/family";
import { added, budgetAlert, withoutPlans } from "./doing/figures";
import { hiredAtOf, profileCounts } from "./doing/profile";
import { finishedTurn } from "./doing/turns";
import { advanceWork, workedNow } from "./doing/workClock";
import { lastLines } from "./program/terminal";
import { commandLine } from "./talk/palette";

describe("a menu is offered", () => {
  const menu = (title: string): ScreenMenu => ({
    title,
    context: "",
    options: ["Yes", "No"],
    highlighted: 0,
    hint: "",
  });
  let now = 0;
  const tracker = createMenuTracker(() => now);
  // Rows are successive looks at one screen. "b" is first seen at 700 and offered at 1 500, "c" at
  // 9 100 and 9 900: 800 ms unchanged is enough both times.
  test.each<[string, number, ScreenMenu | null, ReturnType<typeof tracker.update>]>([
    ["not at first sight", 0, menu("a"), null],
    ["not while it changes", 700, menu("b"), null],
    ["once it has stayed", 1_500, menu("b"), "offer"],
    ["only once", 9_000, menu("b"), null],
    ["no more when another took its place", 9_100, menu("c"), null],
    ["and that one in its turn", 9_900, menu("c"), "offer"],
    ["until it goes", 10_000, null, "withdraw"],
    ["which is told once", 10_100, null, null],
  ])("%s", (_when, at, seen, expected) => {
    now = at;
    expect(tracker.update(seen)).toBe(expected);
  });

  test("not while its program is slow to take away what was answered on another card", () => {
    const tracker = createMenuTracker(() => now);
    // The true second argument on the first look marks the menu as answered elsewhere. It then
    // stays unoffered up to 15 000, far longer than a fresh menu has to wait.
    const looks = [0, 300, 1_400, 4_000].map((after) => {
      now = 11_000 + after;
      return tracker.update(menu("answered"), after === 0);
    });
    expect(looks).toEqual([null, null, null, null]);
    // Nobody answered it after all: its program asks by itself.
    now = 17_000;
    tracker.update(menu("answered"));
    now = 18_000;
    expect(tracker.update(menu("answered"))).toBe("offer");
  });

  test("again when a key for it changed nothing; an answer still counts for it", () => {
    now = 20_000;
    tracker.update(menu("d"));
    now = 21_000;
    tracker.update(menu("d"));
    // A key leaves the offer open to an answer but starts the wait anew: the look at 21 000 begins
    // it, the one at 22 000 offers "d" again.
    tracker.pressed();
    expect([tracker.isOffered(menu("d")), tracker.isOffered(menu("e"))]).toEqual([true, false]);
    tracker.update(menu("d"));
    now = 22_000;
    expect(tracker.update(menu("d"))).toBe("offer");
  });

  test("once for each answer, though the next one reads the same", () => {
    // Goes on from the "d" that the test before left on offer. Unlike a key alone, an answer ends
    // the offer at once.
    tracker.pressed();
    tracker.answered();
    expect(tracker.isOffered(menu("d"))).toBe(false);
    tracker.update(menu("d"));
    now += 1_000;
    expect([tracker.update(menu("d")), tracker.isOffered(menu("d"))]).toEqual(["offer", true]);
  });

  test("at once when the answer only changed a mark in it", () => {
    const ticked = { ...menu("e"), options: ["[ ] one", "[✔] two"] };
    tracker.pressed();
    tracker.answered();
    // Carries the offer over to the ticked text, so it stays open and no second "offer" is
    // reported, even 5 seconds later.
    tracker.changed(ticked);
    now += 5_000;
    expect([tracker.update(ticked), tracker.isOffered(ticked)]).toEqual([null, true]);
  });
});

describe("subagents", () => {
  const agent = (id: string, cwd: string, parent?: string) =>
    ({ id, name: id, sessionId: `s-${id}`, cwd, parent }) as AgentRecord;
  const all = [agent("top", "/shop"), agent("mid", "/home/worktrees/mid", "top"), agent("low", "/else", "mid")];

  test("ask the person on the card of the agent at the top", () => {
    const card: PermissionCard = { id: "r", agentId: "low", sessionId: "s-low", tool: "Bash", detail: "ls" };
    const detail = "low (subagent) wants: ls";
    const shown = { ...card, agentId: "top", sessionId: "s-top", detail, fromSubagent: true };
    expect(shownTo(all, card)).toEqual(shown);
    expect(shownTo(all, { ...card, agentId: "top" })).toEqual({ ...card, agentId: "top" });
  });

  test("are trusted where the office put them, or where their parent works", () => {
    // "mid" lies under the worktrees folder and "same" shares /shop with its parent. "near" is
    // refused although its path begins with the same letters as that folder, so a bare prefix
    // check would not do.
    const trusted = (record: AgentRecord) => mayTrust([...all, record], record.id, "/home/worktrees");
    expect([...all, agent("same", "/shop", "top"), agent("near", "/home/worktrees-2", "top")].map(trusted)).toEqual([
      false,
      true,
      false,
      true,
      false,
    ]);
  });
});

test("a budget is told of at four fifths and when it is spent, each once", () => {
  // Neighbours are compared against a budget of 10: 7 to 8.5 crosses 8 and gives "near", 9 to 12
  // crosses 10 and gives "over". A fall from 13 to 0.5 tells nothing.
  const readings = [0, 7, 8.5, 9, 12, 13, 0.5];
  expect(readings.slice(1).map((cost, n) => budgetAlert(readings[n]!, cost, 10))).toEqual([
    null,
    "near",
    null,
    "over",
    null,
    null,
  ]);
  expect(budgetAlert(0, 99)).toBeNull();
});

// The numbers are the total last seen, the total now and the amount to add. A fresh count that
// falls from 5 to 1 adds its whole 1; one that goes on and falls from 5 to 4 adds nothing, as that
// 4 was counted before.
test.each([
  ["a new conversation", undefined, 2, false, 2],
  ["more of it", 2, 5, false, 3],
  ["another one, counted from zero", 5, 1, false, 1],
  ["a clone, or one taken up again, with what was spent before", undefined, 5, true, 0],
  ["one that goes on", 5, 6, true, 1],
  ["one whose program was killed, and lost a part of its count", 5, 4, true, 0],
])("totals are counted once: %s", (_what, seen, now, goesOn, usd) => expect(added(seen, now, goesOn)).toBe(usd));

test("a plan's lines are no work, also once the program goes on or counts anew", () => {
  const record = { planLines: { added: 40, removed: 2 } };
  // The order of the calls matters. 45 leaves 5 while the plan's 40 are still in the count; once a
  // new count has read 3, below 40, the later 41 is kept whole.
  const lines = (linesAdded: number, anew = false) => {
    const { linesAdded: left } = withoutPlans(record, { linesAdded, linesRemoved: 2 } as StatusReading, anew);
    return left;
  };
  // The first report is older than the plan.
  expect([lines(0), lines(40), lines(45), lines(45, true), lines(3, true), lines(41)]).toEqual([0, 0, 5, 5, 3, 41]);
});

test("a turn is finished once", () => {
  // Only leaving work for rest gives true: "thinking" to "idle" and "running" to "waiting". A
  // first known state finishes nothing.
  const steps = [undefined, "idle", "thinking", "idle", "idle", "running", "waiting"] as const;
  const finished = steps.slice(1).map((now, n) => now !== undefined && finishedTurn(steps[n], now));
  expect(finished).toEqual([false, false, true, false, false, true]);
});

test("the work clock counts whole stretches of work", () => {
  let clock = { total: 100, since: null as number | null };
  for (const [activity, at] of [
    ["thinking", 1_000],
    ["running", 2_000],
    ["permission", 3_000],
    ["idle", 9_000],
    ["thinking", 10_000],
  ] as const)
    clock = advanceWork(clock, activity, at);
  // Work from 1 000 to 3 000 adds 2 000 to the 100, with no break where thinking turns to running.
  // The wait for permission adds nothing, and the open stretch since 10 000 gives 500 more at 10
  // 500.
  expect([clock, workedNow(clock, 10_500)]).toEqual([{ total: 2_100, since: 10_000 }, 2_600]);
});

test("a profile names the three tools used most, and each file once, but no plan", () => {
  const use = (name: string, input = {}) => ({ kind: "tool", name, input, at: 5 }) as ChatItem;
  const edit = use("Edit", { file_path: "/a" });
  const items = [
    edit,
    edit,
    edit,
    use("Write", { file_path: "/home/.claude/plans/a.md" }),
    use("Read", { file_path: "/b" }),
    use("Read"),
    use("Bash"),
    use("Bash"),
    use("Glob"),
  ];
  // Read and Bash tie at 2 and stand in the order of first use; Write and Glob, used once, drop
  // out.
  const tools = [
    ["Edit", 3],
    ["Read", 2],
    ["Bash", 2],
  ];
  // Three edits of "/a" make one file; neither the plan nor the merely read "/b" counts.
  expect(profileCounts(items, "/home/.claude")).toEqual({ turns: 0, files: 1, tools });
  expect(hiredAtOf({}, null, items)).toEqual({ hiredAt: 5, hiredEstimated: true });
});

test("types a palette command as one line that presses no key of its own", () => {
  // A line break typed as it stands would press Enter halfway, so each run of blanks becomes one
  // space.
  expect(commandLine("review", "  two   words\r\nmore ")).toBe("/review two words more");
  // Paste markers must go whole: without their escape byte alone, "[200~" would remain as text.
  expect(commandLine("plugin:do-it", "\x1b[200~a\x1b[201~\x03")).toBe("/plugin:do-it a");
  expect(commandLine("clear", " \n ")).toBe("/clear");
  for (const name of ["two words", "", "a\r", "a::b", "/a"]) {
    expect(() => commandLine(name), name).toThrow(`Not a command name: ${name}`);
  }
});

test("the last lines of a screen are those that say something", () => {
  // Indentation stays, as in "  b", while trailing blanks, empty lines and drawn rules go.
  expect(lastLines("a  \n──────\n\n  b\n ▔▔━━ \n")).toEqual(["a", "  b"]);
});

test("options are kept as far as the program knows them", () => {
  const claude = [
    { value: "", label: "Default" },
    { value: "opus", label: "Opus" },
  ];
  const levels = [
    { value: "pro-low", label: "Pro (Low)", efforts: ["low"] },
    { value: "pro-high", label: "Pro (High)", efforts: [] },
  ];
  const wanted = { model: "opus", effort: "high", role: "Tester" };
  expect(fitOptions(claude, wanted)).toEqual(wanted);
  // "opus" is not among these models, so the effort goes with it; the role stays.
  expect(fitOptions(levels, wanted)).toEqual({ role: "Tester" });
  // No label matches in full, so the effort "high" settles which "Pro" entry is meant.
  expect(modelOf(levels, undefined, "Pro (Thinking)", "high")?.value).toBe("pro-high");
  expect(effortsFor(levels, "pro-low")).toEqual(["low"]);
});

test("Windows starts a script through its shell, and finds a program along the path", () => {
  const files = ["C:\\npm\\claude.CMD", "C:\\bin\\agy.EXE"];
  const search = {
    platform: "win32" as const,
    exists: (path: string) => files.includes(path),
    extensions: [".EXE", ".CMD"],
    folders: ["C:\\bin", "C:\\npm"],
  };
  // A .CMD script needs cmd.exe to run it, while the .EXE below starts directly.
  expect(resolveCommand("claude", search)).toEqual({ file: "cmd.exe", prefix: ["/c", files[0]] });
  expect(resolveCommand("agy", search)).toEqual({ file: files[1], prefix: [] });
  expect(resolveCommand("none", search)).toEqual({ file: "none", prefix: [] });
  expect(resolveCommand("claude", { ...search, platform: "linux" })).toEqual({ file: "claude", prefix: [] });
});
