import { expect, test } from "vitest";
import type { Todo, TodoHistoryEntry } from "../../shared/todos/board";
import { agent, boardOf, PERSON, todo } from "../../shared/todos/fixture";
import { historyLines } from "./activity";
import { actorTag, type BoardFilter, filterBoard, listGroups, makers, placeAmongAll, splitList } from "./todoView";

test("who made a task is named with the program", () => {
  // The second agent names no program and is expected to be shown as Claude.
  const tags = [agent("sable", { provider: "codex" }), agent("sable"), agent("io", { provider: "agy" }), PERSON];
  expect(tags.map(actorTag)).toEqual([
    { isMe: false, label: "sable · codex" },
    { isMe: false, label: "sable · Claude" },
    { isMe: false, label: "io · agy" },
    { isMe: true, label: "you" },
  ]);
  // Only agents work for another; for a person the field is dropped even when given.
  expect(actorTag({ ...PERSON, forMain: "ann" }).forMain).toBeUndefined();
});

const ids = (todos: readonly Todo[]) => todos.map(({ id }) => id).join(" ");

test("a list's rows: open ones by their order, finished ones by when, parts in neither", () => {
  const board = boardOf([
    todo("1", { order: 5 }),
    todo("2", { order: 1 }),
    todo("3", { status: "done" }),
    todo("4", { status: "done", doneAt: 9 }),
    todo("5", { parent: "1" }),
  ]);
  const { open, finished } = splitList(board, "Cart");
  // Order 1 comes before 5, so 2 leads. Of the finished, 4 has the later time and 3, given none,
  // comes last. Task 5 is a part and is in neither.
  expect([ids(open), ids(finished)]).toEqual(["2 1", "4 3"]);
});

const all: BoardFilter = { who: "all", query: "" };
// Umbrellas and parts bring each other, but siblings don't: "bug" fits only 2, which brings 1 and
// not 3. Words of a query may stand in any order and case, yet one task must have them all.
test.each<[string, Partial<BoardFilter>, string]>([
  ["a part brings its umbrella", { label: "bug" }, "1 2"],
  ["an umbrella brings its parts", { query: " SCROLL fix " }, "1 2 3"],
  ["blanks filter nothing", { query: "  " }, "1 2 3 4 5"],
  ["notes are searched, too", { query: "coins" }, "4"],
  ["what a card shows is found", { query: "bug todo#2" }, "1 2"],
  ["the person's", { who: "you" }, "1 2 3 4"],
  // An agent may have any name.
  ["an agent's", { who: { agent: "you" } }, "5"],
])("%s", (_name, filter, kept) => {
  const board = boardOf([
    todo("1", { title: "fix the chat scroll" }),
    todo("2", { parent: "1", labels: ["bug"] }),
    todo("3", { parent: "1" }),
    todo("4", { notes: "Count the coins" }),
    todo("5", { createdBy: agent("you") }),
  ]);
  expect(ids(filterBoard(board, { ...all, ...filter }).todos)).toBe(kept);
  // Only the agent of task 5 is listed, not the person who made the others, though both go by
  // "you".
  expect(makers(board)).toEqual(["you"]);
});

test("a history in lines: edits in a row are one, the last closing is the app's", () => {
  // Entries are by the agent unless more says otherwise.
  const entry = (what: TodoHistoryEntry["what"], at: number, more = {}) => ({ what, at, by: agent("ann"), ...more });
  const history = [
    entry("created", 1, { by: PERSON }),
    entry("updated", 2),
    entry("updated", 3),
    entry("moved", 4, { note: "Cart → Mail" }),
    entry("updated", 5),
    entry("asked", 6, { by: PERSON }),
    entry("done", 7, { note: "Pushed" }),
    entry("done", 8),
  ];
  // A run of edits takes the time of its last one, so 2 and 3 become one line at 3. The move at 4
  // ends the run, and the edit at 5 stands alone. Of the two closings only the last is the app's,
  // marked "!" here.
  const lines = historyLines(todo("1", { history, status: "done", closedAtTurnEnd: true }));
  expect(lines.map(({ at, text, app }) => `${at} ${text}${app ? " !" : ""}`)).toEqual([
    "1 Made by you",
    "3 Edited 2 times",
    "4 ann moved it Cart → Mail",
    "5 Edited 1 time",
    "6 you asked",
    "7 Done by ann: Pushed",
    "8 Closed by Quillmoor when ann's turn ended, nobody said it was done !",
  ]);
});

test("a list stays where it is remembered", () => {
  // Open tasks per list. What is remembered beats the count: Cart is active with 0, Mail quiet
  // with 2. New isn't remembered, so its one open task decides.
  const open: Record<string, number> = { Cart: 0, Mail: 2, New: 1 };
  const groups = listGroups(
    Object.keys(open),
    (list) => open[list]!,
    new Map(Object.entries({ Cart: true, Mail: false })),
  );
  expect(groups).toEqual({ active: ["Cart", "New"], quiet: ["Mail"] });
});

// Drawn are 1, 4 and 6; between them stand a finished task, a part and one that a filter hides.
test.each([
  ["1", 1, "2 3 4 5 1 6"],
  ["1", 2, "2 3 4 5 6 1"],
  ["6", 0, "6 1 2 3 4 5"],
  ["6", 1, "1 2 3 6 4 5"],
  ["9", 1, "1 2 3 9 4 5 6"],
  ["9", 3, "1 2 3 4 5 6 9"],
])("%s dropped on place %d ends there", (id, place, order) => {
  // Task 2 is finished, 3 is a part, and 5 is an ordinary task that only the filter leaves out.
  const hidden = { 2: { status: "done" }, 3: { parent: "1" }, 5: {} } as Record<string, Partial<Todo>>;
  const board = boardOf([..."123456"].map((each) => todo(each, hidden[each])));
  const drawn = board.todos.filter((each) => !hidden[each.id]);
  // The place is an index into the list without the dragged task. Task 9 isn't on the board, like
  // one dragged in from another list.
  const others = board.todos.filter((each) => each.id !== id);
  // For 1 on place 1 the other drawn rows are 4 and 6, so it goes before 6, at index 4 of 2 3 4 5
  // 6. On place 2 no row follows, so it goes right behind 6.
  const at = placeAmongAll(board, "Cart", id, drawn, place);
  expect(ids(others.toSpliced(at, 0, todo(id)))).toBe(order);
});
