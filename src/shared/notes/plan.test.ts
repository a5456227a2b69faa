/*
 * Expects from notePlan the tasks that a note still lacks, with their parents and lists.
 */
import { expect, test } from "vitest";
import { notePlan } from "./plan";

const lists = ["Back end"];

test("items at the margin are tasks, what stands under them are their parts", () => {
  const note = "  - alone\n# Backend\n- a\n    - deep\n  - b (todo#4)\n- c (todo#7)\n  - d\n- [ ]\n# Else\n  - [x] e";
  expect(notePlan(note, ["Backend"])).toEqual([
    { line: 0, title: "alone", done: false },
    { line: 2, title: "a", done: false, list: "Backend" },
    { line: 3, title: "deep", done: false, parent: 2, list: "Backend" },
    { line: 6, title: "d", done: false, parentTodo: "7", list: "Backend" },
    { line: 9, title: "e", done: true },
  ]);
});

test("a part alone is a task of its own", () => {
  const note = "# the back ends\n- a\n  - b";
  expect(notePlan(note, lists, new Set([2]))).toEqual([{ line: 2, title: "b", done: false, list: "Back end" }]);
});
