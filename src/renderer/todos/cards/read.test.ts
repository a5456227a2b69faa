import { expect, test } from "vitest";
import { isTodoCall, parseRow, parseTodoCall } from "./read";

test.each([
  ["todo_add", true],
  ["mcp__quillmoor__todo_update", true],
  ["todo_adds", false],
  ["my_todo_add", false],
  ["todo_remove", false],
])("%s is a call of the board's: %s", (name, is) => expect(isTodoCall(name)).toBe(is));

test("a task's line is read back, whatever its title and its reason hold", () => {
  const made = "; created by ann (claude), a subagent of bob 5 min ago, updated just now";
  expect(
    parseRow(
      `todo#7 [Cart [new]] Fix — open door; created by a fault — blocked, blocked: waits — open question, no answer${made}`,
    ),
  ).toEqual({
    id: "7",
    list: "Cart [new]",
    title: "Fix — open door; created by a fault",
    status: "blocked",
    needsYou: false,
    by: "ann (claude), a subagent of bob",
  });
  expect(
    parseRow("todo#8 [Cart] Paste the key — doing, needs you, cleo (claude) is on it; created by you 2 days ago"),
  ).toMatchObject({
    needsYou: true,
    on: "cleo",
    by: "you",
  });
  expect(parseRow("Lists: Cart, Mail")).toBeUndefined();
  expect(parseRow("todo#8 [Cart] No status")).toBeUndefined();
});

test("what a call says", () => {
  const added = parseTodoCall("todo_add", { title: "A", needs_you: "yes" }, "Added todo#9. Looks like todo#2.");
  expect(added).toMatchObject({ kind: "add", id: "9", needsYou: false });
  const update = parseTodoCall("todo_update", { id: 3, needs_you: false, title: "" });
  expect(update).toEqual({ kind: "update", id: "", changes: [["Needs you", "no"]] });
  expect(parseTodoCall("todo_done", { id: "3", files: ["a", 1] })).toMatchObject({ files: ["a"] });
});
