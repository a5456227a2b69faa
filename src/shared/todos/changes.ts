// How a page keeps a project's board: whole at first, and then what changed laid over it.
import type { BoardChanges, TodoBoard } from "./board";

/** Tasks that didn't change stay the same objects. */
export function boardAfter(held: TodoBoard, { removed, todos, ...now }: BoardChanges): TodoBoard {
  const gone = new Set(removed);
  const byId = new Map(held.todos.map((todo) => [todo.id, todo]));
  for (const id of gone) byId.delete(id);
  for (const todo of todos) byId.set(todo.id, todo);
  // A removed task may come back: its number says where it stands.
  return { ...now, todos: [...byId.values()].sort((a, b) => Number(a.id) - Number(b.id)) };
}
