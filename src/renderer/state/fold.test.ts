/*
 * Pins down how events fold into the state of each agent, and how that state becomes a place in
 * the office and a short caption. Most tests run a list of events through applyEvent, beginning
 * with an empty world, and read the entry of "ann". Since the fold returns a new world each time,
 * earlier worlds stay usable for comparison.
 */
import { describe, expect, test } from "vitest";
import type { AgentActivity } from "../../shared/agents";
import type { AgentEvent } from "../../shared/events";
import { applyEvent, doing, emptyWorld, fitting, placeFor, readingCaption, type WorldState } from "./fold";

// Events of one agent in one session, unless they say otherwise.
type Part = AgentEvent extends infer E ? (E extends AgentEvent ? Omit<E, "agentId" | "sessionId"> : never) : never;
/**
 * Part leaves out both ids, which are filled in here; the cast is needed because the spread no
 * longer matches one member of the union.
 */
const event = (part: Part, sessionId = "s1", agentId = "ann") => ({ agentId, sessionId, ...part }) as AgentEvent;
const fold = (events: AgentEvent[], from: WorldState = emptyWorld()) => events.reduce(applyEvent, from);

describe("the fold", () => {
  test("changes one agent's entry and leaves the others the very same", () => {
    const before = fold([event({ type: "session-start" }), event({ type: "session-start" }, "s2", "bob")]);
    const after = applyEvent(before, event({ type: "subagent-start", subagentId: "x", subagentType: "Explore" }));
    expect(after.get("bob")).toBe(before.get("bob"));
    // The old world must still show no subagent: applyEvent copies the interns map before it adds
    // to it.
    expect(before.get("ann")!.interns.size).toBe(0);
    expect(after.get("ann")!.interns.get("x")).toEqual({ type: "Explore", activity: "thinking" });
  });

  test("a new session forgets tasks and plan, then takes the event", () => {
    const old = [
      event({ type: "task", id: "1", subject: "Mend it" }),
      event({ type: "plan", plan: "1. Mend", steps: ["Mend"] }),
    ];
    // The end comes in the same session s1, so tasks and plan survive it; only an event with
    // another session id clears them.
    const same = fold([...old, event({ type: "session-end" })]).get("ann")!;
    expect([same.activity, same.tasks?.length, same.planSteps]).toEqual(["asleep", 1, ["Mend"]]);
    const next = fold([...old, event({ type: "task", id: "9" }, "s2")]).get("ann")!;
    // The s2 event has neither subject nor status, so the new entry falls back to "task 9" and
    // "pending".
    expect(next.tasks).toEqual([{ id: "9", subject: "task 9", status: "pending" }]);
    expect([next.plan, next.planSteps]).toEqual([null, []]);
  });

  test("tasks keep their order and what an update leaves out", () => {
    const state = fold([
      event({ type: "task", id: "1", subject: "First" }),
      event({ type: "task", id: "2", subject: "Second" }),
      event({ type: "task", id: "1", status: "completed" }),
      event({ type: "task", id: "2" }),
      event({ type: "task", id: "3", status: "deleted" }),
    ]).get("ann")!;
    expect(state.tasks).toEqual([
      { id: "1", subject: "First", status: "completed" },
      { id: "2", subject: "Second", status: "pending" },
    ]);
  });

  test("work counts again once it is done: its event comes before the file is there", () => {
    let world = emptyWorld();
    // Folds one event and tells whether workDone went up. It moves the shared world on, so the
    // order of the calls below matters.
    const rises = (part: Part) => {
      const before = world.get("ann")?.workDone ?? 0;
      world = applyEvent(world, event(part));
      return world.get("ann")!.workDone > before;
    };
    const at = (activity: "implementing" | "running" | "thinking" | "idle", tool?: string) =>
      rises({ type: "activity", activity, tool });
    // Setting out to write counts at once, and leaving "implementing" counts again, since by then
    // the file may have changed.
    expect([at("thinking"), at("implementing", "Write"), at("thinking")]).toEqual([false, true, true]);
    // One command after another, and the turn's end.
    expect([at("running", "Bash"), at("running", "Bash"), at("thinking"), at("idle")]).toEqual([
      false,
      true,
      true,
      true,
    ]);
    rises({ type: "subagent-start", subagentId: "x", subagentType: "explore" });
    const helper = (activity: "running" | "thinking") => rises({ type: "activity", activity, subagentId: "x" });
    // The helper starts as "thinking", so its first step to "running" adds nothing; leaving
    // "running" does, and so does the session's end.
    expect([helper("running"), helper("thinking"), rises({ type: "session-end" })]).toEqual([false, true, true]);
  });

  test("a subagent's edits count, but its doings are not the agent's own", () => {
    const state = fold([
      event({ type: "subagent-start", subagentId: "x", subagentType: "explore" }),
      event({ type: "activity", activity: "delegating", detail: "tests", mode: "plan" }),
      event({ type: "activity", activity: "implementing", tool: "Edit", subagentId: "x", mode: "auto" }),
      event({ type: "activity", activity: "implementing", tool: "Bash", subagentId: "x" }),
      // A window that opens has all of them told of it again.
      event({ type: "subagent-start", subagentId: "x", subagentType: "explore" }),
    ]).get("ann")!;
    // Only Edit is a file tool, so files is 1 and not 2, and the subagent's mode "auto" doesn't
    // replace the agent's "plan".
    expect([state.activity, state.detail, state.mode, state.files]).toEqual(["delegating", "tests", "plan", 1]);
    // The repeated start must not reset a known subagent to "thinking".
    expect(state.interns.get("x")).toMatchObject({ type: "explore", activity: "implementing" });
  });

  const turn = (activity: AgentActivity) => event({ type: "activity", activity });
  const starts = event({ type: "subagent-start", subagentId: "x", subagentType: "explore" });
  const stops = event({ type: "subagent-stop", subagentId: "x" });
  // Comes after the stop: an activity of a subagent that is gone must not bring it back, or the
  // agent would seem to be delegating again.
  const late = event({ type: "activity", activity: "running", subagentId: "x" });
  // Each row gives the events, what doing() then says and how often work has ended. The count
  // rises only on a step from being on task to resting without a cut-off. In the last row, idle
  // with x still there reads as "delegating", so the stop and not the idle event brings the count
  // to 1.
  test.each<[string, AgentEvent[], AgentActivity, number]>([
    ["a turn, however short", [turn("running"), turn("idle")], "idle", 1],
    ["one after which it waits", [turn("thinking"), turn("waiting")], "waiting", 1],
    ["none while it asks", [turn("implementing"), turn("permission")], "permission", 0],
    ["none of its own accord", [turn("compacting"), turn("idle")], "idle", 0],
    ["none by its program's end", [turn("thinking"), event({ type: "session-end" })], "asleep", 0],
    ["none that was stopped", [turn("thinking"), { ...turn("idle"), cutOff: true } as AgentEvent], "idle", 0],
    ["none while its subagents go on", [turn("thinking"), starts, turn("idle")], "delegating", 0],
    ["all of it once they are through", [turn("thinking"), starts, turn("idle"), stops, late], "idle", 1],
  ])("what has ended: %s", (_what, events, does, ended) => {
    const state = fold(events).get("ann")!;
    expect([doing(state), state.ended]).toEqual([does, ended]);
  });

  // The write counts although no start told of x, so files is 1 before the end sets it back to 0.
  test("a session's end sends the subagents home and starts the count again", () => {
    const state = fold([
      event({ type: "activity", activity: "implementing", tool: "Write", subagentId: "x" }),
      event({ type: "session-end" }),
    ]).get("ann")!;
    expect([state.interns.size, state.files]).toEqual([0, 0]);
  });
});

// The rows follow the order of the checks in placeFor: subagent, asleep, turn over, reading, plan
// mode, else the desk. So "blocked" goes to the lounge even while reading in plan mode, and
// reading beats the whiteboard.
test.each([
  ["asleep", true, undefined, false, "intern"],
  ["asleep", false, undefined, true, "gone"],
  ["blocked", false, "plan", true, "lounge"],
  ["permission", false, "plan", false, "whiteboard"],
  ["thinking", false, "plan", true, "shelf"],
  ["running", false, "default", false, "desk"],
] as const)("%s (subagent %s, mode %s, reading %s) belongs at the %s", (activity, intern, mode, reading, place) => {
  expect(placeFor(activity, intern, mode, reading)).toBe(place);
});

test("captions end with a whole word where they can", () => {
  const cut = ["npm run build", "npm test -- cart", "checkout.test.ts", "cart/total.ts", "a/verylongname.ts"];
  // One character past the limit is looked at, so "cart/total", exactly 10 long, stays whole. For
  // the last text, whole words would leave just "a", less than half of 10, so it is cut hard.
  expect(cut.map((text) => fitting(text, 10))).toEqual(["npm run", "npm test", "checkout", "cart/total", "a/verylong"]);
  // Only "read" would be left as a whole word, 4 of 20 characters, so the cut falls within the
  // name after 15 letters.
  expect(readingCaption("abcdefghijklmnopqrstuvwxyz1234")).toBe("read abcdefghijklmno");
});
