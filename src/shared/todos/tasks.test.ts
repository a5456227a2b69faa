/*
 * Builds small boards from short strings and runs them through the operations on lists, labels,
 * tasks and progress. An operation returns the board that results, so calls are nested or chained
 * and an earlier board can serve as the start of several cases. Ids are given in the order of
 * adding, from "1", and the tests name tasks by them. The small numbers passed as times are
 * milliseconds, and they rise where the order of events matters.
 */
import { expect, test } from "vitest";
import type { Actor, Todo, TodoBoard } from "./board";
import { changesBetween, withChanges } from "./changes";
import { findTodo } from "./find";
import { addLabel, LABEL_PRESETS, removeLabel, renameLabel, setLabels } from "./labels";
import { addList, removeList, renameList, resolveList } from "./lists";
import {
  assignTodo,
  attachWork,
  claimTodo,
  currentTodoOf,
  doneTodo,
  knowledgeLine,
  markStale,
  reopenTodo,
} from "./progress";
import { addTodo, emptyBoard, moveTodo, removeTodo, updateTodo } from "./tasks";

/**
 * The kind matters: when a task is set to doing by an update, only an agent becomes its claimant,
 * not a human.
 */
const YOU: Actor = { kind: "human", name: "you" };
const rue: Actor = { kind: "agent", id: "a1", name: "rue", provider: "claude" };
const fen: Actor = { kind: "agent", id: "a2", name: "fen", provider: "claude" };

/** Tasks as "title@list", a part as "title@list<number of its umbrella". */
function boardOf(...tasks: string[]): TodoBoard {
  // An umbrella has to come before its parts, because its number is looked up while the part is
  // being added. A string that doesn't fit the pattern, such as one with a space in the title,
  // throws at the destructuring.
  return tasks.reduce((board, task) => {
    const [, title, list, parent] = /^(\w+)(?:@(\w+))?(?:<(\d+))?$/.exec(task)!;
    return addTodo(board, { title: title!, list, parent }, YOU, 1).board;
  }, emptyBoard);
}

const states = ({ todos }: TodoBoard) => todos.map(({ id, status }) => `${id} ${status}`).join(", ");
/**
 * Sorts by the order field, since moving a task changes that number and leaves its position in the
 * array alone.
 */
const inOrder = ({ todos }: TodoBoard, name: string) =>
  todos
    .filter(({ list }) => list === name)
    .sort((one, other) => one.order - other.order)
    .map(({ title }) => title)
    .join(" ");
/**
 * An event without a note gives just two words, so "moved you" also proves that no change of list
 * was noted.
 */
const lastEvent = (todo: Todo) => {
  const { what, by, note } = todo.history.at(-1)!;
  return [what, by.name, note].filter(Boolean).join(" ");
};

test.each([
  [["Library", "Chat", "Settings"], "libraries", "Library"],
  [["Library", "Chat", "Settings"], "the chat", "Chat"],
  [["Chat"], "chat view", "Chat"],
  [["Chat", "Chat view"], "chat view", "Chat view"],
  [["Library"], "Billing", "Billing"],
  [["Library"], "  ", ""],
  [["Настройки", "Чат"], "чат", "Чат"],
  [["Настройки"], "Чат", "Чат"],
])("of the lists %j, %j means %j", (lists, name, meant) => {
  expect(resolveList(lists, name)).toBe(meant);
});

// The counter stays at 3 though only task 2 is left, so the number of a removed task isn't given
// again.
test("a list is renamed and removed with its tasks", () => {
  const board = renameList(boardOf("one@A", "two@B"), "A", "C");
  expect(board.lists).toEqual(["C", "B"]);
  expect(findTodo(board, "1").list).toBe("C");
  expect(() => renameList(board, "C", "B")).toThrow("A list called B already exists.");
  expect(removeList(board, "C")).toMatchObject({ lists: ["B"], todos: [{ id: "2" }], next: 3 });
  expect(() => addList(board, "  ")).toThrow("A list needs a name.");
});

test("labels are one, whatever their case, and go from tasks with the board's", () => {
  let board = addLabel(boardOf("one"), "Design");
  // The spelling the board already has wins over the one asked for, and the second "design" falls
  // away as a duplicate.
  board = setLabels(board, "1", ["DESIGN", "bug", "design"]);
  expect(findTodo(board, "1").labels).toEqual(["Design", "bug"]);
  board = renameLabel(board, "design", "Look");
  expect(findTodo(board, "1").labels).toEqual(["Look", "bug"]);
  expect(() => renameLabel(board, "look", "BUG")).toThrow("A label called BUG already exists.");
  board = removeLabel(removeLabel(board, "look"), "bug");
  expect(findTodo(board, "1")).not.toHaveProperty("labels");
  // Takes as many labels as there are presets, so the next one has to start again with the first
  // colour.
  const many = LABEL_PRESETS.reduce((all, _, at) => addLabel(all, `label ${at}`), emptyBoard);
  expect(addLabel(many, "more").labels?.at(-1)?.color).toBe(LABEL_PRESETS[0]);
});

test("a task without a list lands in the first, and numbers are never given twice", () => {
  expect(findTodo(boardOf("one"), "1").list).toBe("To do");
  // "two" names no list and lands in Chat, the board's first. Removing it leaves the counter at 3,
  // which "three" then gets.
  const board = removeTodo(boardOf("one@Chat", "two"), "2");
  expect(addTodo(board, { title: "three" }, YOU, 2).todo).toMatchObject({ id: "3", list: "Chat" });
  expect(() => addTodo(board, { title: " " }, YOU, 2)).toThrow("A todo needs a title.");
});

test("there is one level of parts, and a part stands in its umbrella's list", () => {
  // The part asks for A but gets the list of its umbrella, B.
  const board = boardOf("whole@B", "part@A<1", "other@A");
  expect(findTodo(board, "2").list).toBe("B");
  const refused = (id: string, parent: string) => () => updateTodo(board, id, { parent }, YOU, 2);
  // One pair for each reason to refuse: 2 is itself a part, 1 already has a part, and 3 would
  // stand under itself.
  for (const [id, parent] of [
    ["3", "2"],
    ["1", "3"],
    ["3", "3"],
  ]) {
    expect(refused(id!, parent!)).toThrow(`todo ${parent} cannot be an umbrella here`);
  }
  // Moving the part moves its umbrella, and the event is written there. The part follows into A
  // with its old order 1, equal to that of "other"; the sort is stable, so the part, earlier in
  // the array, comes first.
  const moved = moveTodo(board, "2", "A", 0, YOU, 2);
  expect(inOrder(moved, "A")).toBe("whole part other");
  expect(lastEvent(findTodo(moved, "1"))).toBe("moved you B → A");
  expect(findTodo(removeTodo(board, "1"), "2")).toMatchObject({ list: "B" });
  expect(findTodo(removeTodo(board, "1"), "2")).not.toHaveProperty("parent");
});

test("an umbrella is finished with its parts, and with the last of them", () => {
  const board = boardOf("whole", "one<1", "two<1");
  const whole = doneTodo(board, "1", YOU, "", 2);
  expect(states(whole)).toBe("1 done, 2 done, 3 done");
  expect(findTodo(whole, "3").doneNote).toBe("Its umbrella is done.");
  // Finishing the last open part closes the umbrella in the name of whoever finished that part.
  // Reopening one part later reopens the umbrella too, but leaves the other part done.
  const parts = doneTodo(doneTodo(board, "2", rue, "ok", 2), "3", rue, "ok", 3);
  expect(findTodo(parts, "1")).toMatchObject({ status: "done", doneNote: "Its last subtask is done.", doneBy: rue });
  expect(states(reopenTodo(parts, "2", YOU, 4))).toBe("1 open, 2 open, 3 done");
});

test.each([
  ["is blocked", { status: "blocked", blockedWhy: "No key" }],
  ["needs the person", { needsYou: true }],
] as const)("an umbrella that %s stays as it is when its last part ends", (_, patch) => {
  const board = updateTodo(boardOf("whole", "one<1"), "1", patch, rue, 2);
  const next = doneTodo(board, "2", rue, "", 3);
  // Compared by identity: the umbrella must be the very same object, without even a new stamp.
  // Finishing it directly still works.
  expect(findTodo(next, "1")).toBe(findTodo(board, "1"));
  expect(findTodo(doneTodo(next, "1", YOU, "", 4), "1").status).toBe("done");
});

// Each change is made by fen, while the umbrella was finished by the person: the reopening must be
// recorded under the name of whoever caused it.
test.each([
  ["added", (board: TodoBoard) => addTodo(board, { title: "new", parent: "1" }, fen, 5).board],
  ["put there", (board: TodoBoard) => updateTodo(board, "3", { parent: "1" }, fen, 5)],
  ["claimed there", (board: TodoBoard) => claimTodo(board, "2", fen, 5)],
  ["taken up there", (board: TodoBoard) => updateTodo(board, "2", { status: "doing" }, fen, 5)],
  ["given to an agent", (board: TodoBoard) => assignTodo(board, "2", rue, fen, 5)],
])("an unfinished part %s reopens a finished umbrella", (_, change) => {
  // Finishing the umbrella also finishes part 2, so the cases that take up 2 start from a done
  // task. Task 3 is still open and only needs to be put under 1.
  const next = change(doneTodo(boardOf("whole", "part<1", "other"), "1", YOU, "", 2));
  expect(findTodo(next, "1").status).toBe("open");
  expect(lastEvent(findTodo(next, "1"))).toBe("reopened fen");
});

test("how a task was done outlives a follow-up; that the app closed it does not", () => {
  let board = doneTodo(boardOf("one"), "1", rue, "first", 2, undefined, { how: "carefully", files: ["a.ts"] });
  board = attachWork(board, "1", { commits: [{ sha: "1".repeat(40), subject: "Old" }], files: ["b.ts"] });
  const closed = { closedAtTurnEnd: true, closedBy: "turn" } as const;
  // Sets the marks of a closing by the app straight on the tasks, to see that reopening takes them
  // off.
  board = { ...board, todos: board.todos.map((todo) => ({ ...todo, ...closed })) };
  board = reopenTodo(board, "1", YOU, 3);
  expect(findTodo(board, "1")).toMatchObject({ doneHow: "carefully", doneFiles: ["a.ts", "b.ts"] });
  for (const field of ["doneAt", "doneBy", "doneNote", "closedAtTurnEnd", "closedBy"]) {
    expect(findTodo(board, "1")).not.toHaveProperty(field);
  }
  board = doneTodo(board, "1", fen, "again", 4, undefined, { files: ["c.ts"] });
  board = attachWork(board, "1", { commits: [{ sha: "2".repeat(40), subject: "New" }], files: [] });
  // The second finish gives no "how", so the first one stays. Files and commits of the second
  // round come before the older ones, a commit is cut to 12 characters, and time 4 falls on the
  // first day of 1970.
  expect(knowledgeLine(findTodo(board, "1"))).toBe(
    'Done todo#1 "one" by fen on 1970-01-01. again How: carefully Files: c.ts, a.ts, b.ts ' +
      "Commits: 222222222222 New; 111111111111 Old",
  );
});

test("one agent at a time is on a task, and the last one taken is what it is on", () => {
  let board = claimTodo(claimTodo(boardOf("one", "two"), "1", rue, 2), "2", rue, 3);
  expect(currentTodoOf(board, "a1")?.id).toBe("2");
  expect(() => claimTodo(board, "1", fen, 4)).toThrow("rue is already doing todo 1.");
  // An update to doing, unlike a claim, isn't refused here, but it doesn't take the task from rue
  // either.
  expect(findTodo(updateTodo(board, "1", { status: "doing" }, fen, 4), "1").claimedBy).toBe(rue);
  board = updateTodo(board, "1", { status: "blocked", blockedWhy: "no key" }, rue, 4);
  expect(findTodo(board, "1")).toMatchObject({ blockedWhy: "no key", claimedBy: rue });
  // A blocked task keeps its claimant, yet another agent may claim it, and the reason for the
  // block goes with that.
  board = claimTodo(board, "1", fen, 5);
  expect(findTodo(board, "1")).toMatchObject({ status: "doing", claimedBy: fen });
  expect(findTodo(board, "1")).not.toHaveProperty("blockedWhy");
  expect(findTodo(updateTodo(board, "1", { status: "open" }, YOU, 6), "1")).not.toHaveProperty("claimedBy");
});

test("only what the app gave an agent is stale, until somebody changes it", () => {
  const asked = addTodo(boardOf("own"), { title: "asked", auto: true }, YOU, 1).board;
  // Rue holds both tasks, but only the second was added with auto, so only that one is marked.
  const board = markStale(claimTodo(claimTodo(asked, "1", rue, 2), "2", rue, 2), "a1");
  expect(board.todos.map(({ stale }) => stale)).toEqual([undefined, true]);
  // With nothing left to mark, the same board object comes back, so callers can tell by identity
  // that nothing changed.
  expect(markStale(board, "a1")).toBe(board);
  expect(findTodo(claimTodo(board, "2", rue, 3), "2")).not.toHaveProperty("stale");
  expect(findTodo(assignTodo(board, "2", fen, YOU, 3), "2").claimedBy).toBe(fen);
});

test("a task goes to its place among all others of a list", () => {
  const board = boardOf("a@A", "b@A", "c@A", "x@B");
  // The index counts places among the other tasks: without c they are a and b, so 1 puts c between
  // them. An index past the end, like 99, means last.
  expect(inOrder(moveTodo(board, "3", "A", 1, YOU, 2), "A")).toBe("a c b");
  expect(inOrder(moveTodo(board, "4", "A", 99, YOU, 2), "A")).toBe("a b c x");
  expect(lastEvent(findTodo(moveTodo(board, "3", "A", 0, YOU, 2), "3"))).toBe("moved you");
  // A blank title leaves the old one. The list name is matched to B, and the task goes behind x,
  // which has order 0, so it gets 1.
  const named = updateTodo(board, "1", { title: " ", list: "bs" }, YOU, 2);
  expect(findTodo(named, "1")).toMatchObject({ title: "a", list: "B", order: 1, named: true });
});

test("changes bring an older board up to date, also one that has some of them", () => {
  const first = boardOf("a@A", "b@A", "c@A");
  const second = claimTodo(moveTodo(first, "3", "A", 0, YOU, 2), "1", rue, 3);
  const third = addTodo(removeTodo(doneTodo(second, "1", rue, "", 4), "2"), { title: "d" }, YOU, 5).board;
  const steps = [changesBetween(first, second), changesBetween(second, third)];
  // A round trip through JSON drops fields that are undefined, so the changes must tell of a
  // removed field in some other way.
  const sent = (board: TodoBoard) => JSON.parse(JSON.stringify(board));
  // Both steps are applied even to a board that already has one or both of them: applying a change
  // again must do no harm.
  for (const known of [first, second, third]) {
    const now = JSON.parse(JSON.stringify(steps)).reduce(withChanges, sent(known));
    expect(now).toEqual(sent(third));
  }
  // Changes work backwards as well: the removed "b" returns, "d" disappears and the counter goes
  // back from 5 to 4.
  expect(withChanges(third, changesBetween(third, first))).toEqual(first);
  // A task that only got another place costs no more than that.
  expect(steps[0]!.todos.find(({ id }) => id === "2")).toEqual({ id: "2", order: 2 });
});

test("no word gets lost with a title that is too long, or with a long report", () => {
  // This is 249 characters, over the 200 a title may have, and the report's 14,999 stay well under
  // the limit for notes.
  const long = "word ".repeat(50).trim();
  const report = "line\n".repeat(3_000).trim();
  const { board } = addTodo(emptyBoard, { title: long, notes: report }, YOU, 1);
  expect(findTodo(board, "1").notes).toBe(`${long}\n${report}`);
  const next = updateTodo(
    updateTodo(board, "1", { title: "short", notes: "mine" }, YOU, 2),
    "1",
    { title: long },
    YOU,
    3,
  );
  // The last update passes no notes, so the whole long title is put before those already there,
  // "mine".
  expect(findTodo(next, "1")).toMatchObject({ title: long.slice(0, 200), notes: `${long}\nmine` });
});
