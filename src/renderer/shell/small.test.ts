/*
 * Checks several small, unrelated pieces: the sliding bars, the readers at the shelf, the drawn
 * figures, the order of agents, the addressing of subagents and the record of a long task. Timers
 * are faked for every test, so the waits of the bars and the readers are stepped through exactly.
 * The other tests only compare results with given input.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SubagentInfo } from "../../shared/chat";
import { figureMood, renderFigure } from "../pixel/portrait";
import { agentsByRecent, byGroup } from "../state/order";
import { addressee } from "../state/subagents";
import { connect } from "../ui/qm";
import { longTaskEntry } from "./longTasks";
import { createPeek } from "./peek";
import { followReaders, useReaders } from "./readers";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("hidden bars come for a pointer that rests at the edge, and go a while after it left", () => {
  const set = vi.fn();
  const peek = createPeek({ set });
  peek.point(true);
  vi.advanceTimersByTime(100);
  // Left after 100 ms of the 150 it takes to open: the wait is dropped, and as the bars never came
  // down there is nothing to close.
  peek.point(false);
  vi.advanceTimersByTime(1000);
  expect(set).not.toHaveBeenCalled();

  peek.point(true);
  vi.advanceTimersByTime(100);
  // Moving on at the edge doesn't start the wait over: 100 and 50 ms make the full 150.
  peek.point(true);
  vi.advanceTimersByTime(50);
  expect(set.mock.calls).toEqual([[true]]);
  peek.point(false);
  // Closing takes 350 ms. A return after 300 cancels it, so `set` hears nothing new.
  vi.advanceTimersByTime(300);
  peek.point(true);
  vi.advanceTimersByTime(1000);
  expect(set.mock.calls).toEqual([[true]]);
  peek.reset();
  expect(set).toHaveBeenLastCalledWith(false);
});

test("an agent stands at the shelf until a while after it last read something", () => {
  // Replaced by the listener that `followReaders` registers, so the test can send uses itself.
  let use = (_agent: string, _how: string, _item: string) => {};
  connect({
    ask: async () => undefined,
    tell: () => {},
    hear: (_channel, listener) => {
      use = listener as never;
      return () => {};
    },
    pathOf: async () => "",
  });
  const stop = followReaders();
  const readers = () => Object.fromEntries(useReaders.getState());
  // "triggered" doesn't count as reading, so nobody goes to the shelf.
  use("ann", "triggered", "money");
  expect(readers()).toEqual({});
  use("ann", "fetched", "money");
  vi.advanceTimersByTime(5000);
  // Ann's first stay would end at 6000 ms. Reading again at 5000 moves that to 11,000 and changes
  // her item; Bob, who starts now, leaves at the same time.
  use("ann", "read", "house-style");
  use("bob", "skill", "money");
  vi.advanceTimersByTime(5000);
  expect(readers()).toEqual({ ann: "house-style", bob: "money" });
  vi.advanceTimersByTime(1000);
  expect(readers()).toEqual({});
  stop();
});

const figure = (t: number, reduced = false, mood: "working" | "asleep" | "idle" = "idle") =>
  renderFigure({ key: "ann", role: "senior", mood, t, reduced }).data;
/**
 * A row is 64 bytes, 16 pixels of four bytes each, so the 1536 bytes below are 24 rows.
 */
const row = (data: Uint8ClampedArray, y: number) => [...data.slice(y * 64, y * 64 + 64)];

test("a figure is opaque, still when motion is reduced, and hops", () => {
  const still = figure(0, true);
  expect(still.length).toBe(1536);
  // Every fourth byte is a pixel's opacity.
  expect(still.every((value, i) => i % 4 !== 3 || value === 255)).toBe(true);
  // With reduced motion the time must make no difference at all.
  for (const t of [50, 630, 4000, 99_999]) expect(figure(t, true)).toEqual(still);
  // Between the sparkles and the feet; the eyes are open at both times.
  expect(row(figure(640), 16)).not.toEqual(row(figure(130), 16));
  // The mood still shows without motion.
  expect(figure(0, true, "working")).not.toEqual(still);
  expect([figureMood("compacting"), figureMood("asleep"), figureMood("blocked"), figureMood(undefined)]).toEqual([
    "working",
    "asleep",
    "idle",
    "idle",
  ]);
});

test("agents are listed by group, those without one ahead", () => {
  const agents = [
    { id: 1, group: "b", activeAt: 1 },
    { id: 2, activeAt: 1 },
    { id: 3, group: "a" },
    { id: 4, group: "b", activeAt: 9 },
    { id: 5 },
  ];
  // 2 and 5 have no group and come first. Inside a group the given order holds, so 1 stays ahead
  // of 4.
  expect(byGroup(agents).map((agent) => agent.id)).toEqual([2, 5, 3, 1, 4]);
  // The input is reversed so that the order must come from the times: 4 with 9 precedes 1 with 1,
  // and 2 precedes 5, which has no time.
  expect(agentsByRecent(agents.toReversed()).map((agent) => agent.id)).toEqual([2, 5, 3, 4, 1]);
});

test("a subagent is addressed by a beginning of its id that is long enough", () => {
  const records = [{ agentId: "resumed0" } as SubagentInfo];
  // Six characters are enough to find the agent, five are not, though both begin its id.
  expect([addressee("resume", records)?.agentId, addressee("resum", records)]).toEqual(["resumed0", undefined]);
});

test("a long task's record", () => {
  const entry = {
    name: "self",
    entryType: "long-animation-frame",
    duration: 250.4,
    startTime: 10.6,
    scripts: [{ sourceURL: "http://a/b/main.js", duration: 99.6 }],
  };
  // The entry's own name, "self", must not appear. 250.4 rounds to 250, 10.6 to 11 and 99.6 to
  // 100.
  expect(longTaskEntry(entry, { tab: "Chat", rows: 3, focus: "body" })).toEqual({
    name: "long-animation-frame",
    ms: 250,
    start: 11,
    tab: "Chat",
    rows: 3,
    focus: "body",
    scripts: [{ file: "main.js", fn: "(anonymous)", ms: 100 }],
  });
});
