// Tasks of a board, found and changed: what all of the board's operations stand on.
import { Refusal } from "../refusal";
import type { Actor, Todo, TodoBoard, TodoEvent, TodoHistoryEntry } from "./board";

/** The newest tasks are those that are worked on, among thousands of finished ones. */
function placeOf({ todos }: TodoBoard, id: string): number {
  const place = todos.findLastIndex((todo) => todo.id === id);
  if (place < 0) throw new Refusal(`No todo ${id}.`);
  return place;
}

export const findTodo = (board: TodoBoard, id: string): Todo => board.todos[placeOf(board, id)]!;

export function changeTodo(board: TodoBoard, id: string, change: (todo: Todo) => Todo): TodoBoard {
  const place = placeOf(board, id);
  return { ...board, todos: board.todos.with(place, change(board.todos[place]!)) };
}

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
