/*
 * Checks in which order makeTasks calls the board, and what it returns when the board refuses. The
 * fake board logs its calls in one list, which the tests compare.
 */
import { expect, test } from "vitest";
import { Refusal } from "../../shared/refusal";
import type { NewTodo } from "../../shared/todos/board";
import { makeTasks } from "./tasks";

function board(refuses?: string) {
  const said: string[] = [];
  return {
    said,
    lists: ["Back end"],
    async add({ title, list, parent }: NewTodo) {
      if (title === refuses) throw new Refusal("No todo 9.");
      said.push(`${title} in ${list ?? parent}`);
      // The id is the length of the log, in which finished tasks count too: a gets 1, its tick
      // takes the second entry, so b gets 3.
      return { id: String(said.length) };
    },
    done: async (id: string) => void said.push(`done ${id}`),
  };
}

test("umbrellas come before their parts, ticked lines are finished at once", async () => {
  const todos = board();
  const { made } = await makeTasks("- [x] a\n  - b\n# The back ends\n- c", todos);
  expect(todos.said).toEqual(["a in Inbox", "done 1", "b in 1", "c in Back end"]);
  expect(made).toEqual([
    { line: 0, id: "1" },
    { line: 1, id: "3" },
    { line: 3, id: "4" },
  ]);
});

test("what was made before the board refused a line is told", async () => {
  // The task made before the refusal stays in the answer, and c is never tried.
  expect(await makeTasks("- a\n- b\n- c", board("b"))).toEqual({ made: [{ line: 0, id: "1" }], refused: "No todo 9." });
});

test("each line is told to be its task before the next one is made", async () => {
  const todos = board();
  const order: number[] = [];
  // Notes how many tasks the board had at each call: 1 and 2, where telling them all at the end
  // would give 2 and 2.
  await makeTasks("- a\n- b", { ...todos, made: () => void order.push(todos.said.length) });
  expect(order).toEqual([1, 2]);
});
