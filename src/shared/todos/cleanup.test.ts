/*
 * Checks how a model's answer about a board is parsed and turned into a tidy plan, and which tasks
 * that plan must leave alone. The plan cases build a board with `task`, whose defaults give a
 * finished request in the Inbox, and pass it with made-up answers to `plan`. That runs
 * `parseCleanup` and then `planTidy`, so both are tested together. Tasks that a rule holds back
 * stand beside ones it lets through.
 */
import { expect, test } from "vitest";
import type { Todo } from "./board";
import { CHORE_TITLE, cleanupPrompt, parseCleanup, planTidy } from "./cleanup";
import { agent, todo } from "./fixture";

/** A request that is over, unless it says otherwise. */
const task = (id: number, title: string, more: Partial<Todo> = {}): Todo =>
  todo(String(id), { title, list: "Inbox", status: "done", auto: true, ...more });
/**
 * The explicit undefined overrides the `auto: true` that `task` sets; with the fixture's human
 * creator the task then counts as written by the person.
 */
const byHand = { auto: undefined, status: "open" } as const;
const inHand = { status: "doing", claimedBy: agent("bob") } as const;
/**
 * Going through JSON and `parseCleanup` lets the cases give ids as numbers: they come out as the
 * strings that tasks carry.
 */
const plan = (todos: Todo[], answers: object[]) =>
  planTidy(
    todos,
    parseCleanup(
      JSON.stringify(answers),
      todos.map(({ id }) => id),
    ),
  );
const ids = (rows: { id: string }[]) => rows.map(({ id }) => id);

// The pattern is anchored at the start and ends on a word boundary, which rules out "add a push
// button" and "pushbutton styles".
test.each([
  ["push it to main", true],
  ["Merged the branch", true],
  ["run the review", true],
  ["open a test copy", true],
  ["start my-branch in a test instance", true],
  ["start the shop", false],
  ["pushbutton styles", false],
  ["add a push button", false],
])("%s: a chore is %s", (title, expected) => {
  expect(CHORE_TITLE.test(title)).toBe(expected);
});

test("only an answer for a task that was asked about counts, and only once", () => {
  // The second answer for 1 is dropped although its id is a string this time, and 9 was never
  // asked about. Task 2 keeps its row but loses each unusable field.
  const answer = `Here: [{"id":1,"drop":"chore","kind":" Bug ","family":2,"list":" Chat "}, {"id":"1","kind":"test"},
    {"id":"9","kind":"test"}, "x", {"id":"2","drop":"all","kind":"b","family":null,"list":" "}] Done.`;
  expect(parseCleanup(answer, ["1", "2"])).toEqual([
    { id: "1", drop: "chore", kind: "bug", family: "2", list: "Chat" },
    { id: "2" },
  ]);
  expect(parseCleanup("Nothing to do.", ["1"])).toEqual([]);
});

test("a question has one line for each task", () => {
  const rows = [task(3, `Fix\nthis | ${"x".repeat(200)}`)];
  expect(cleanupPrompt(rows, [])).toMatch(/one of the lists of the board\..*\n3 \| Inbox \| done \| Fix this \| x+…$/);
});

test("only requests that are over are removed: the app's own lines, and chores that read like one", () => {
  const todos = [
    task(1, "[Quillmoor] Run 3 is open"),
    task(2, "[Quillmoor] Message from ann: Fix the door"),
    task(3, "push it"),
    task(4, "push it"),
    task(5, "add a push button"),
    task(6, "push it", { status: "open" }),
    task(7, "push it"),
    task(8, "Part", { parent: "7", ...byHand }),
    task(9, "push it", { auto: undefined }),
  ];
  const { read, remove } = plan(
    todos,
    [3, 5, 6, 7, 9].map((id) => ({ id, drop: "chore" })),
  );
  expect(read).toBe(9);
  // Task 4 got no answer, 5 doesn't read like a chore, 6 is open, 7 has a part and 9 isn't marked
  // `auto`.
  expect(remove.map(({ id, why }) => id + why)).toEqual(["1echo", "3chore"]);
});

test("the same work goes under its first task, but never what a person wrote or an agent is on", () => {
  const todos = [
    task(1, "Gift cards", byHand),
    task(2, "Gift cards again"),
    task(3, "Written", byHand),
    task(4, "In hand", inHand),
    task(5, "Names the next"),
    task(6, "Names the one before"),
    task(7, "Is a part", { parent: "1" }),
    task(8, "Under a part"),
    task(9, "Over"),
    task(10, "Open under what is over", { status: "open" }),
    task(11, "Itself"),
  ];
  // 5 and 6 name each other, so neither can be an umbrella; 8 names a task that is itself a part.
  const families = { 2: 1, 3: 1, 4: 1, 5: 6, 6: 5, 7: 9, 8: 7, 10: 9, 11: 11 };
  const { nest } = plan(
    todos,
    Object.entries(families).map(([id, family]) => ({ id, family })),
  );
  expect(nest).toEqual([{ id: "2", title: "Gift cards again", parent: "1", parentTitle: "Gift cards" }]);
});

test("a task moves from the Inbox or a small list to an area; a label goes to a task without one", () => {
  const area = [1, 2, 3, 4, 5].map((id) => task(id, "Chat work", { list: "Chat" }));
  const other = [11, 12, 13, 14, 15].map((id) => task(id, "Search work", { list: "Search" }));
  const todos = [
    ...area,
    ...other,
    task(21, "From the Inbox", { labels: ["bug"] }),
    task(22, "From a small list", { list: "Talk" }),
    task(23, "Written", { ...byHand, list: "Talk" }),
    task(24, "Its part is in hand", { list: "Talk" }),
    task(25, "In hand", { ...inHand, list: "Talk", parent: "24" }),
  ];
  // Talk has four tasks, one short of an area, so 22 may leave it; Search has five, so 11 stays.
  // 24 is held by its part 25.
  const { move, label } = plan(
    todos,
    [11, 21, 22, 23, 24, 25].map((id) => ({ id, list: "chat", kind: "test" })),
  );
  expect(move).toEqual([
    { id: "21", title: "From the Inbox", from: "Inbox", to: "Chat" },
    { id: "22", title: "From a small list", from: "Talk", to: "Chat" },
  ]);
  expect(ids(label)).toEqual(["11", "22", "23", "24", "25"]);
});
