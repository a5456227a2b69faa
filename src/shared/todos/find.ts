// Tasks of a board, found and changed: what all of the board's operations stand on.
import { Refusal } from "../refusal";
import type { Actor, Todo, TodoBoard, TodoEvent, TodoHistoryEntry } from "./board";

export function findTodo({ todos }: TodoBoard, id: string): Todo {
  const todo = todos.find((each) => each.id === id);
  if (!todo) throw new Refusal(`No todo ${id}.`);
  return todo;
}

export const changeTodo = (board: TodoBoard, id: string, change: (todo: Todo) => Todo): TodoBoard => ({
  ...board,
  todos: board.todos.map((todo) => (todo.id === id ? change(todo) : todo)),
});

/** The parts of a task, in the order in which they were made. */
export const subtasksOf = ({ todos }: TodoBoard, id: string): Todo[] => todos.filter(({ parent }) => parent === id);

export const isUnfinished = ({ status }: Todo): boolean => status !== "done";

/** Writes down who changed a task, when and how. */
export function stamped(
  { stale: _, ...todo }: Todo,
  what: TodoEvent,
  by: Actor,
  at: number,
  more: Pick<TodoHistoryEntry, "note" | "link"> = {},
): Todo {
  const entry: TodoHistoryEntry = {
    at,
    by,
    what,
    ...(more.note && { note: more.note }),
    ...(more.link && { link: more.link }),
  };
  return { ...todo, updatedAt: at, updatedBy: by, history: [...todo.history, entry] };
}

/** Leaves out fields that a task doesn't have, so that a stored one never holds them empty. */
export function without(todo: Todo, ...fields: (keyof Todo)[]): Todo {
  const left = { ...todo };
  for (const field of fields) delete left[field];
  return left;
}
