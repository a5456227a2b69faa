/*
 * Loads boards through a fake bridge and checks the page's one copy of them. Each test sets the
 * answer for a folder, calls loadTodos and reads the store; the bridge notes the folder and
 * version of each request, which shows whether a whole board or only changes were asked for. The
 * store and the list of requests outlive a test, so both are emptied after each.
 */
import { afterEach, expect, test } from "vitest";
import type { BoardAnswer } from "../../shared/todos/board";
import { boardOf, todo } from "../../shared/todos/fixture";
import { connect } from "../ui/qm";
import { forgetTodos, loadTodos, todoBrief, todoPath, useTodos } from "./todos";

let answers: Record<string, (since?: string) => BoardAnswer | Promise<BoardAnswer>>;
const asked: unknown[][] = [];

connect({
  ask: async (_channel, args) => {
    asked.push(args);
    const [folder, since] = args as [string, string?];
    return answers[folder]!(since);
  },
  tell: () => {},
  hear: () => () => {},
  pathOf: async () => "",
});
afterEach(() => {
  forgetTodos();
  // Emptied in place, since the bridge keeps pushing to this same array.
  asked.length = 0;
});

const whole = (version: string, ...todos: ReturnType<typeof todo>[]): BoardAnswer => ({
  key: "shop",
  version,
  board: boardOf(todos),
});

test("what didn't change stays the same, and a task that comes back takes its old place", async () => {
  const parts = [todo("2", { parent: "1" }), todo("3", { parent: "1", needsYou: true })];
  answers = { shop: () => whole("1", todo("1"), ...parts, todo("4")) };
  await loadTodos("shop");
  const before = useTodos.getState();
  const [, first] = before.board!.todos;
  expect([before.needs, todoPath("3"), todoBrief("3")?.state, todoBrief("9")]).toEqual([
    1,
    "#1 › #3",
    "need",
    undefined,
  ]);

  // The lists and labels come with every change, so only the tasks are taken out here.
  const { todos: _, ...now } = boardOf([todo("1")]);
  // The version doubles as the id of the changed task: change("4", "1") renames task 4 and removes
  // task 1, and change("1") brings task 1 back.
  const change = (changed: string, ...removed: string[]): BoardAnswer => ({
    key: "shop",
    version: changed,
    changes: { ...now, todos: [todo(changed, { title: "New" })], removed },
  });
  answers = { shop: () => change("4", "1") };
  await loadTodos("shop");
  answers = { shop: () => change("1") };
  await loadTodos("shop");
  const after = useTodos.getState();
  // Each request carries the version of the answer before it, and the first an empty one.
  expect(asked.map(([, since]) => since)).toEqual(["", "1", "4"]);
  expect(after.board!.todos.map(({ id, title }) => `${id} ${title}`)).toEqual([
    "1 New",
    "2 Task 2",
    "3 Task 3",
    "4 New",
  ]);
  // Checked by identity: an untouched task must stay the same object, and so must the list of
  // parts, even though their parent was gone for a while.
  expect(after.board!.todos[1]).toBe(first);
  expect(after.parts.get("1")).toBe(before.parts.get("1"));
});

test("an answer for a project that was left changes nothing, and back there only the changes are asked for", async () => {
  let answer: (board: BoardAnswer) => void = () => {};
  answers = {
    shop: () => whole("7", todo("1", { title: "Shop" })),
    site: () => new Promise((resolve) => (answer = resolve)),
  };
  await loadTodos("shop");
  const late = loadTodos("site");
  // The board is swapped before the request is answered, so the old project's tasks are gone at
  // once.
  expect(todoBrief("1")).toBeUndefined();
  await loadTodos("shop");
  // This answer has the same task id, so it would replace the title if it were drawn over the
  // shop.
  answer(whole("1", todo("1", { title: "Site" })));
  await late;
  expect(todoBrief("1")?.title).toBe("Shop");
  expect(asked.at(-1)).toEqual(["shop", "7"]);
});

test("a large board shows what is there while the rest comes, and keeps what shows when it comes anew", async () => {
  const all = Array.from({ length: 120 }, (_, at) => todo(String(at + 1)));
  const ids = () => useTodos.getState().board?.todos.map(({ id }) => Number(id));
  let version = "a";
  let answer: () => void = () => {};
  /** Parts of 50, the newest tasks first; a version that isn't known any more gets it all, too. */
  const partFor = (since = ""): BoardAnswer => {
    // "a+50" continues at 50, while a plain "a" or nothing starts at 0. The 120 tasks thus come as
    // 50, 50 and 20, and the last part has the plain version.
    const from = Number(since.split("+")[1] ?? 0);
    const todos = all.toReversed().slice(from, from + 50);
    const more = from + 50 < all.length;
    const next = { key: "shop", version: more ? `${version}+${from + 50}` : version, ...(more && { more }) };
    return from === 0
      ? { ...next, board: boardOf(todos.toReversed()) }
      : { ...next, changes: { ...boardOf(todos), removed: [] } };
  };
  answers = { shop: (since) => new Promise((resolve) => (answer = () => resolve(partFor(since)))) };
  // Waits a turn after answering, so that the next request can put its own resolver into answer.
  const part = () => {
    answer();
    return new Promise((resolve) => setTimeout(resolve));
  };

  const loading = loadTodos("shop");
  await part();
  expect([ids()?.length, useTodos.getState().version]).toEqual([50, undefined]);
  await part();
  await part();
  await loading;
  expect([ids(), useTodos.getState().version]).toEqual([all.map(({ id }) => Number(id)), "a"]);

  // The app was started anew, and knows nothing of the page's version.
  version = "b";
  const again = loadTodos("shop");
  // The page holds a finished board this time, so the parts are gathered unseen and the count
  // never drops to 50.
  for (let at = 0; at < 3; at++) {
    await part();
    expect(ids()).toHaveLength(120);
  }
  await again;
  expect(useTodos.getState().version).toBe("b");
});
