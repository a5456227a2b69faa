import { beforeEach, expect, test } from "vitest";
import type { BoardAnswer } from "../../shared/todos/board";
import { boardOf, todo } from "../../shared/todos/fixture";
import { connect } from "../ui/qm";
import { forgetTodos, loadTodos, useTodos } from "./todos";

const all = Array.from({ length: 120 }, (_, at) => todo(String(at + 1)));
const ids = () => useTodos.getState().board?.todos.map(({ id }) => Number(id));
let version: string;
/** Holds up the answer to each question until it is called. */
let answer: () => void;

/** The board comes in parts of 50, the newest tasks first; a version that isn't known any more gets it all, too. */
function partFor(since: string): BoardAnswer {
  const from = Number(since.split("+")[1] ?? 0);
  const todos = all.toReversed().slice(from, from + 50);
  const more = from + 50 < all.length;
  const next = { key: "shop", version: more ? `${version}+${from + 50}` : version, ...(more && { more }) };
  return from === 0
    ? { ...next, board: boardOf(todos.toReversed()) }
    : { ...next, changes: { ...boardOf(todos), removed: [] } };
}

beforeEach(() => {
  forgetTodos();
  version = "a";
  connect({
    ask: (_channel: string, [, since]: string[]) =>
      new Promise((resolve) => {
        answer = () => resolve(partFor(since!));
      }),
  } as never);
});

const pause = () => new Promise((resolve) => setTimeout(resolve));

test("a large board shows what is there while the rest comes", async () => {
  const loading = loadTodos("/shop");
  answer();
  await pause();
  expect(ids()).toHaveLength(50);
  expect(useTodos.getState().version).toBeUndefined();
  answer();
  await pause();
  answer();
  await loading;
  expect([useTodos.getState().version, ids()]).toEqual(["a", all.map(({ id }) => Number(id))]);

  // The app was started anew, and knows nothing of the page's version.
  version = "b";
  const again = loadTodos("/shop");
  for (let part = 0; part < 3; part++) {
    answer();
    await pause();
    expect(ids()).toHaveLength(120);
  }
  await again;
  expect(useTodos.getState().version).toBe("b");
});
