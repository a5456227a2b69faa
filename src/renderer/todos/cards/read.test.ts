import { expect, test } from "vitest";
import { addedLine } from "../../../shared/todos/line";
import { isTodoCall, parseTodoCall } from "./read";

// A server's prefix is accepted, but neither other words before the name nor letters after it.
test.each([
  ["todo_add", true],
  ["mcp__quillmoor__todo_update", true],
  ["todo_adds", false],
  ["my_todo_add", false],
  ["todo_remove", false],
])("%s is a call of the board's: %s", (name, is) => expect(isTodoCall(name)).toBe(is));

test("what a call says", () => {
  const added = parseTodoCall(
    "todo_add",
    { title: "A", needs_you: "yes" },
    `${addedLine("9")} to Cart. Looks like todo#2.`,
  );
  expect(added).toMatchObject({ kind: "add", id: "9", needsYou: false });
  // A numeric id is no text and reads as empty; an empty title is dropped, while false stays, as
  // "no".
  const update = parseTodoCall("todo_update", { id: 3, needs_you: false, title: "" });
  expect(update).toEqual({ kind: "update", id: "", changes: [["Needs you", "no"]] });
  expect(parseTodoCall("todo_done", { id: "todo#3", files: ["a", 1] })).toMatchObject({ id: "3", files: ["a"] });
});
