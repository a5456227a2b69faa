/*
 * Feeds four tasks, open and finished, one by one to a searcher before reading its hits, and
 * compares texts with the open ones.
 */
import { expect, test } from "vitest";
import type { Todo } from "./board";
import { boardOf, todo } from "./fixture";
import { alikeOpen, type SearchOptions, searcher } from "./search";

/**
 * The id doubles as the finishing time: "mend" scores 4 in both titles, so 3, finished later,
 * comes before 2.
 */
const done = (id: string, more: Partial<Todo>) => todo(id, { status: "done", doneAt: Number(id), ...more });
const board = boardOf([
  todo("1", { title: "Testing the login page" }),
  done("2", { title: "Mend the parser", doneNote: "Tests pass", doneFiles: ["src/chat/parse.ts"] }),
  done("3", { title: "Mend the writer", doneHow: `${"more\n\nwords ".repeat(60)}a lookahead of two`, parent: "1" }),
  todo("4", { title: "Найти ошибку входа" }),
]);
function search(query: string, options?: SearchOptions) {
  const { add, best } = searcher(query, options);
  board.todos.forEach(add);
  return best();
}
const found = (query: string, options?: SearchOptions) => search(query, options).map((hit) => hit.todo.id);

// With no task matching all three of "mend lookahead nowhere", half is enough: ceil(3 / 2) = 2,
// which 3 reaches and 2 doesn't.
test.each([
  ["a !", []],
  ["tests", ["1", "2"]],
  ["log", ["1"]],
  ["src/chat", ["2"]],
  ["mend", ["3", "2"]],
  ["mend lookahead nowhere", ["3"]],
  ["ошибки вход", ["4"]],
])("%j finds %j", (query, ids) => expect(found(query)).toEqual(ids));

test("a hit tells where, and shows the words around one", () => {
  // With whitespace collapsed the word starts at 662, so the snippet starts at 622, in the middle
  // of a "words".
  const [hit] = search("lookahead", { status: "done", limit: 1 });
  expect(hit).toMatchObject({ where: ["how"], snippet: expect.stringMatching(/^\S*.{30,}a lookahead of two$/) });
  expect(found("mend", { status: "open" })).toEqual([]);
});

test("an open task that shares rare words with a text looks like it", () => {
  expect(alikeOpen(board, "the login page shows nothing")).toEqual([{ id: "1", title: "Testing the login page" }]);
  expect(alikeOpen(board, "mend the writer")).toEqual([]);
});
