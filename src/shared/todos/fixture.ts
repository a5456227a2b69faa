// Tasks for tests.
import type { Actor, Todo, TodoBoard } from "./board";

export const PERSON: Actor = { kind: "human", name: "you" };
export const agent = (name: string, more: Partial<Actor> = {}): Actor => ({ kind: "agent", name, id: name, ...more });

/**
 * `id` has to be numeric text, as `order` is computed from it. `more` comes last and so wins over
 * each default.
 */
export const todo = (id: string, more: Partial<Todo> = {}): Todo => ({
  id,
  list: "Cart",
  title: `Task ${id}`,
  notes: "",
  status: "open",
  needsYou: false,
  order: Number(id),
  createdAt: 0,
  createdBy: PERSON,
  updatedAt: 0,
  updatedBy: PERSON,
  history: [],
  ...more,
});

/**
 * `next` is above every id only while ids run from 1 without gaps; pass it in `more` for other
 * boards.
 */
export const boardOf = (todos: Todo[], more: Partial<TodoBoard> = {}): TodoBoard => ({
  lists: [...new Set(todos.map(({ list }) => list))],
  todos,
  next: todos.length + 1,
  ...more,
});
