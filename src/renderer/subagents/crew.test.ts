/*
 * Checks the pure functions behind the subagent list and the conversation column: nesting,
 * grouping, counting, request texts, trimming, the live line, labels and widths. Small builders
 * make the records and chat items, and time is a fixed number, so no clock or bridge is needed.
 */
import { describe, expect, test } from "vitest";
import type { ChatItem, SubagentInfo } from "../../shared/chat";
import { clampColumn, liveLine, tabLabel, trimFork } from "./conversation";
import { crewCounts, crewRows, splitCrew, stopRequestText } from "./crew";

const NOW = 1_000_000;
/**
 * A record that is neither done nor stopped, with its id as description. The id of the call that
 * started it is derived from its own, so a parent names a child x in its spawns as "use-x".
 */
const sub = (agentId: string, startedAt: number, more: Partial<SubagentInfo> = {}): SubagentInfo => ({
  agentId,
  toolUseId: `use-${agentId}`,
  type: "Explore",
  description: agentId,
  startedAt,
  updatedAt: NOW,
  done: false,
  calls: [],
  result: "",
  depth: 1,
  background: false,
  spawns: [],
  stopped: false,
  ...more,
});

describe("the list of subagents", () => {
  test("puts each below the one that started it, and a parent stays while any below it works", () => {
    const infos = [
      sub("child", 3),
      sub("done", 2, { done: true }),
      sub("parent", 1, { done: true, spawns: ["use-child"] }),
      sub("older", 0, { stopped: true }),
    ];
    // By start the order is older, parent, done, child. The child is placed right after its parent
    // and so comes before "done", although it began later.
    const rows = crewRows(infos);
    expect(rows.map(({ info, level }) => `${info.agentId} ${level}`)).toEqual([
      "older 0",
      "parent 0",
      "child 1",
      "done 0",
    ]);
    const { active, finished } = splitCrew(rows, NOW);
    // The parent is done itself and stays only because its child works.
    expect(active.map(({ info }) => info.agentId)).toEqual(["parent", "child"]);
    // The finished ones go newest first: "done" began at 2, "older" at 0.
    expect(finished.map(({ info }) => info.agentId)).toEqual(["done", "older"]);
    // Counts go by each one's own state, so the parent counts as done here although it is listed
    // as active.
    expect(crewCounts(infos, NOW)).toEqual({ working: 1, done: 2, stopped: 1 });
  });

  test("leaves nobody out who is caught in a loop of parents", () => {
    // Each has a parent, so there is no top to begin from. The last pass places a, b comes below
    // it, and b isn't placed twice.
    const loop = [sub("a", 1, { spawns: ["use-b"] }), sub("b", 2, { spawns: ["use-a"] })];
    expect(crewRows(loop).map(({ info }) => info.agentId)).toEqual(["a", "b"]);
  });

  test("asks for the tool that reaches the subagent", () => {
    expect(stopRequestText(sub("x", 1))).toContain("with the TaskStop tool");
    expect(stopRequestText(sub("x", 1, { toolUseId: "spawn:x" }))).toContain(
      "(agent id x) with the stop_subagent tool",
    );
  });
});

describe("a subagent's conversation", () => {
  const call = (name: string, toolUseId: string, input = {}): ChatItem => ({
    kind: "tool",
    id: toolUseId,
    at: 1,
    name,
    toolUseId,
    input,
  });
  const result = (toolUseId: string): ChatItem => ({
    kind: "tool-result",
    id: `r${toolUseId}`,
    at: 2,
    toolUseId,
    text: "",
    isError: false,
  });
  const user = (text: string): ChatItem => ({ kind: "user", id: text, at: 3, text });

  test("begins with the task when it was forked", () => {
    const rest = [call("Read", "2"), result("2")];
    const forked = [call("Task", "1", { prompt: "Look" }), result("1"), user("<fork-boilerplate> You are"), ...rest];
    expect(trimFork(forked)).toEqual([{ kind: "user", id: "1", at: 1, text: "Look" }, ...rest]);
    // Starts with the same kind of call but has no fork text, so the very same array has to come
    // back.
    const plain = [call("Task", "1"), result("1"), user("Go on")];
    expect(trimFork(plain)).toBe(plain);
  });

  test("tells what it does now", () => {
    // The later call is answered and the earlier one isn't, so the live line has to tell of the
    // earlier.
    const items = [call("Read", "1"), call("Bash", "2"), result("2")];
    expect(liveLine(items, "working")).toBe("reading");
    expect(liveLine([...items, result("1")], "working")).toBe("thinking");
    expect(liveLine(items, "done")).toBeUndefined();
  });

  test("has a short name, and a column that leaves room for the chat", () => {
    expect(tabLabel(sub("x".repeat(27), 1))).toBe(`${"x".repeat(26)}…`);
    expect(tabLabel(sub(" ", 1))).toBe("Explore");
    // The first is held to 1400 − 600 − 160 = 640, the second is raised to 320. In the third −60
    // would be left, and the least width wins.
    expect([clampColumn(900, 1400, 600), clampColumn(200, 1400, 600), clampColumn(900, 700, 600)]).toEqual([
      640, 320, 320,
    ]);
  });
});
