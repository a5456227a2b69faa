/*
 * Builds small chat rows by hand and checks how they fold into groups and how a group is told in
 * words and totals. The helpers make tool calls and thoughts, and a shared counter gives each of
 * these its own id, so that a test can tell which step lent its id to a group.
 */
import { expect, test } from "vitest";
import type { ChatRow, GroupRow, ToolRun } from "../row";
import { groupLabel, groupSteps, groupSummary } from "./foldedSteps";

let count = 0;
/**
 * Without `text` the run has no result, while an empty string still counts as an answer. `more` is
 * spread last, so a test can put a failed or cut-off result in place of the plain one.
 */
const call = (name: string, input: ToolRun["input"] = {}, text?: string, more: Partial<ToolRun> = {}) => {
  const id = `${name}${count++}`;
  const run: ToolRun = {
    id,
    at: 0,
    name,
    input,
    ...(text !== undefined && { result: { text, isError: false } }),
    ...more,
  };
  return { kind: "tool" as const, id, run };
};
const thought = (took?: number) => ({ kind: "thinking" as const, id: `t${count++}`, took });
const reply: ChatRow = { kind: "assistant", id: "a", text: "Done." };
/**
 * Shows a group as its number of steps and other rows by their kind, so a 3 stands for three steps
 * folded into one row.
 */
const kinds = (rows: ChatRow[]) => groupSteps(rows).map((row) => (row.kind === "group" ? row.steps.length : row.kind));

test("runs of steps become groups", () => {
  // Length alone makes no group: thoughts without a call among them stay as they are.
  expect(kinds([thought(), thought(), reply])).toEqual(["thinking", "thinking", "assistant"]);
  expect(kinds([thought(), call("Bash"), reply, call("Read"), call("Grep"), call("Glob")])).toEqual([
    2,
    "assistant",
    3,
  ]);
  // Edit isn't a tool that folds, so it splits the reads into runs of one.
  expect(kinds([call("Read"), call("Edit"), call("Read")])).toEqual(["tool", "tool", "tool"]);
});

test("a group keeps its id while it grows", () => {
  const steps = [call("Read"), call("Bash"), thought()];
  const idOf = (rows: ChatRow[]) => (groupSteps(rows)[0] as GroupRow).id;
  // The id is that of the first step, which the third step doesn't change.
  expect(idOf(steps.slice(0, 2))).toBe(idOf(steps));
});

test("a group gives an account of itself", () => {
  const file = { file_path: "a.ts" };
  // Both reads name the same path and count as one file, whereas searches count by call.
  expect(groupLabel([call("Read", file), call("Read", file), call("Grep")]).text).toBe("Read 1 file · searched 1");
  expect(groupLabel([call("WebFetch"), call("Bash")]).text).toBe("Looked up 1 on the web · ran 1 command");
  // ToolSearch folds like the others but has no phrase, so the text stays empty.
  expect(groupLabel([call("ToolSearch"), thought(3)]).text).toBe("");
  const tests = { command: "npm test" };
  const steps = [
    call("Bash", tests, "5 passed"),
    call("Bash", tests, "2 failed"),
    call("Bash", { command: "ls" }, "9 passed"),
  ];
  // The later of the two test runs tells. The output of `ls` looks like a result, but its command
  // isn't one that runs tests.
  expect(groupLabel(steps).tests).toEqual({ text: "tests 2 failed", bad: true });
  const failed = call("Bash", {}, "", { sec: 70, result: { text: "", isError: true } });
  // 70 seconds of the call and 5 of the first thought make 75; the thought without a time adds
  // nothing.
  expect(groupSummary([failed, thought(5), thought()])).toEqual({
    commands: 1,
    failed: 1,
    denied: 0,
    unfinished: 0,
    sec: 75,
  });
});

test("a group tells what wasn't done apart from what was", () => {
  const denied = { result: { text: "", isError: true, denied: { byPerson: true, words: "" } } };
  const steps = [
    call("Read", { file_path: "a.ts" }, ""),
    call("Bash", {}, "", denied),
    call("Bash", {}, undefined, { lost: true }),
    call("Bash", {}, undefined, { result: { text: "", isError: true, cutOff: "ended" } }),
    call("Bash", {}, undefined, { asks: true }),
  ];
  // The denied, the lost and the cut-off call are told together as wanted, and the one that still
  // asks gets its own phrase. The capital stays on the first phrase alone.
  expect(groupLabel(steps).text).toBe("Read 1 file · wanted to run 3 commands · wants to run 1 command");
  expect(groupLabel(steps.slice(-1)).text).toBe("Wants to run 1 command");
  // The denied and the cut-off result both have `isError` set, and still neither counts as failed.
  expect(groupSummary(steps)).toMatchObject({ failed: 0, denied: 1, unfinished: 2 });
});
