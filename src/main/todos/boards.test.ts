import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TodoBoard } from "../../shared/todos/board";
import { withChanges } from "../../shared/todos/changes";
import { addList } from "../../shared/todos/lists";
import { doneTodo } from "../../shared/todos/progress";
import { addTodo, updateTodo } from "../../shared/todos/tasks";
import { keptFiles } from "../base/kept";
import { YOU } from "./actors";
import { createBoards } from "./boards";

vi.mock("node:fs/promises", async (load) => {
  const real = await load<typeof import("node:fs/promises")>();
  return { ...real, open: vi.fn(real.open) };
});

let dir: string;
const pushed: string[] = [];
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "todos-"));
  pushed.length = 0;
});
afterEach(async () => {
  vi.useRealTimers();
  await Promise.all(started.splice(0).map((boards) => boards.close()));
  rmSync(dir, { recursive: true, force: true });
});

const started: ReturnType<typeof createBoards>[] = [];
/** The app started once more over the same files. */
function start() {
  const boards = createBoards({ dir, projectKey: (folder) => folder, onChange: (key) => pushed.push(key) });
  started.push(boards);
  return boards;
}
const add = (title: string, list?: string) => (board: TodoBoard) => addTodo(board, { title, list }, YOU, 1);
const inFile = (name: string) => JSON.parse(readFileSync(join(dir, `${name}.json`), "utf8"));
const titles = ({ todos }: TodoBoard) => todos.map(({ title }) => title);

test("what was answered outlives a kill, and the file takes the journal in", async () => {
  // The killed one never gets to write its board's file.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const killed = start();
  await killed.change("a/b", add("one"));
  await killed.change("a/b", add("Zwölf\n  }, 12"));
  expect(readdirSync(dir)).toEqual(["a_b.journal.jsonl"]);
  expect(pushed).toEqual(["a/b", "a/b"]);

  vi.useRealTimers();
  const next = start();
  const board = await next.board("a/b");
  expect(titles(board)).toEqual(["one", "Zwölf\n  }, 12"]);
  await vi.waitFor(() => expect(readdirSync(dir)).toEqual(["a_b.json"]));
  expect(inFile("a_b")).toMatchObject(board);
  expect(await start().board("a/b")).toEqual(board);
});

test("a file is written anew around what stayed, whatever changed in it meanwhile", async () => {
  const boards = start();
  for (let at = 0; at < 400; at++) await boards.change("p", add(`${at} ${"ä".repeat(at * 7)}`, "A"));
  await boards.close();
  const again = start();
  await again.board("p");
  await again.change("p", (board) => ({ board: updateTodo(board, "200", { notes: "longer ".repeat(99) }, YOU, 2) }));
  await again.change("p", (board) => ({ board: { ...board, todos: board.todos.filter(({ id }) => id !== "3") } }));
  await again.change("p", add("last"));
  await again.close();
  expect(inFile("p")).toMatchObject(await again.board("p"));

  // Somebody else's work on the file costs nothing that the board holds.
  writeFileSync(join(dir, "p.json"), "{}");
  await again.change("p", add("really last"));
  await again.close();
  const board = await again.board("p");
  expect(board.todos).toHaveLength(401);
  expect(await start().board("p")).toEqual(board);
});

test.each([
  ["broken", "{"],
  ["no board", '{"lists": [], "todos": {}, "next": 1}'],
])("a file that is %s is told of and kept as soon as it is read", async (_, text) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  writeFileSync(join(dir, "p.json"), text);
  // Killed before the file followed: of a task that is lost, a change alone makes no task.
  const lost = { lists: ["A"], next: 3, todos: [{ id: "1", title: "lost", history: [] }], removed: [] };
  const whole = addTodo({ lists: ["A"], todos: [], next: 2 }, { title: "kept" }, YOU, 1).todo;
  writeFileSync(join(dir, "p.journal.jsonl"), `${JSON.stringify({ ...lost, todos: [...lost.todos, whole] })}\n`);
  const boards = start();
  expect(titles(await boards.board("p"))).toEqual(["kept"]);
  const { kept } = keptFiles().find(({ file }) => file === join(dir, "p.json"))!;
  await boards.change("p", add("one"));
  await boards.close();
  expect(readFileSync(kept, "utf8")).toBe(text);
  expect(titles(await start().board("p"))).toEqual(["kept", "one"]);
});

test("a file that can't be opened this moment is no damaged one", async () => {
  const before = start();
  await before.change("p", add("one"));
  await before.close();
  vi.mocked(open).mockRejectedValueOnce(Object.assign(new Error("too many open files"), { code: "EMFILE" }));
  const boards = start();
  await expect(boards.change("p", add("two"))).rejects.toThrow("too many open files");
  await boards.change("p", add("two"));
  await boards.close();
  expect([titles(await start().board("p")), readdirSync(dir)]).toEqual([["one", "two"], ["p.json"]]);
});

test("a damaged task costs none of the others", async () => {
  const boards = start();
  for (const title of ["one", "two", "three"]) await boards.change("p", add(title));
  await boards.close();
  const file = join(dir, "p.json");
  const board = JSON.parse(readFileSync(file, "utf8"));
  Object.assign(board.todos[1], { history: 5, claimedBy: null, status: "lost" });
  const text = JSON.stringify({ ...board, todos: [...board.todos, null, { id: 7 }] });
  writeFileSync(file, text);
  const again = start();
  await again.change("p", add("four"));
  const { todos } = await again.board("p");
  expect(todos.map(({ title, status, history }) => [title, status, history.length])).toEqual([
    ["one", "open", 1],
    ["two", "open", 0],
    ["three", "open", 1],
    ["four", "open", 1],
  ]);
  const aside = readdirSync(dir).find((name) => name.startsWith("p.json.corrupt-"));
  expect(readFileSync(join(dir, aside!), "utf8")).toBe(text);
});

test("a change that is refused, or can't be kept, changes nothing", async () => {
  const boards = start();
  await boards.change("p", add("one"));
  await expect(boards.change("p", add(" "))).rejects.toThrow("A todo needs a title.");
  rmSync(dir, { recursive: true });
  writeFileSync(dir, "");
  await expect(boards.change("p", add("two"))).rejects.toThrow();
  expect(titles(await boards.board("p"))).toEqual(["one"]);
  expect(pushed).toEqual(["p"]);
});

test("a page gets what changed since its version, and everything when that is long ago", async () => {
  const boards = start();
  await boards.change("p", add("one"));
  const first = await boards.answer("p");
  if (!("board" in first)) throw new Error("A first answer has the board.");
  await boards.change("p", add("two"));
  const second = await boards.answer("p", first.version);
  if (!("changes" in second)) throw new Error("Only the changes are needed.");
  expect(titles(withChanges(first.board, second.changes))).toEqual(["one", "two"]);
  expect(second.changes.todos).toHaveLength(1);
  expect(await boards.answer("p", second.version)).toMatchObject({ changes: { todos: [], removed: [] } });
  await boards.change("p", (now) => ({ board: doneTodo(now, "1", YOU, "", 2) }));
  expect(await start().answer("p", first.version)).toHaveProperty("board", await boards.board("p"));
});

test("a large board comes in parts, whatever changes meanwhile", async () => {
  const boards = start();
  for (let at = 0; at < 120; at++) await boards.change("p", add(`${at}`, "A"));
  await boards.change("p", (now) => ({ board: doneTodo(now, "2", YOU, "", 2) }));
  let answer = await boards.answer("p", "");
  let parts = 1;
  if (!("board" in answer)) throw new Error("It begins with a board.");
  let { board } = answer;
  expect([board.todos.length, board.todos.every(({ status }) => status === "open")]).toEqual([50, true]);
  while (answer.more) {
    if (parts === 2) await boards.change("p", (now) => ({ board: updateTodo(now, "1", { title: "new" }, YOU, 2) }));
    answer = await boards.answer("p", answer.version);
    if ("changes" in answer) board = withChanges(board, answer.changes);
    parts += 1;
  }
  expect(parts).toBe(4);
  expect(board).toEqual(await boards.board("p"));
});

test("a board of an earlier version is converted once", async () => {
  const link = (excerpt: string) => ({ agentId: "a", itemId: "", at: 1, excerpt });
  const request = (board: TodoBoard, title: string, excerpt: string) =>
    addTodo(board, { title, list: "Requests", auto: true }, YOU, 1, link(excerpt)).board;
  let old = add("kept", "Chat")({ lists: [], todos: [], next: 1 }).board;
  old = request(old, "raw", "please fix the login redirect");
  old = request(old, "echo", "<task-notification>done</task-notification>");
  old = add("sorted", "Misc")(old).board;
  old = {
    ...old,
    todos: old.todos.map((todo) => (todo.id === "4" ? { ...todo, doneFiles: ["src/main/library/a.ts"] } : todo)),
  };
  old = add("unsorted", "Misc")(old).board;
  writeFileSync(join(dir, "p.json"), JSON.stringify(old));

  const boards = start();
  const { lists, todos } = await boards.board("p");
  expect(lists).toEqual(["Chat", "Library", "Inbox"]);
  const placed = todos.map(({ list, title }) => `${list}: ${title}`);
  expect(placed).toEqual(["Chat: kept", "Inbox: fix the login redirect", "Library: sorted", "Inbox: unsorted"]);
  await vi.waitFor(() => expect(inFile("p").lists).toEqual(lists));
  expect(pushed).toEqual([]);

  await boards.change("p", (board) => ({ board: addList(board, "Backlog") }));
  await boards.change("p", add("my own", "Backlog"));
  await boards.close();
  expect((await start().board("p")).todos.at(-1)?.list).toBe("Backlog");
});
