// A tidy's plan carried out. Agents went on since the board was read, so each step is judged anew.

import type { Todo, TodoBoard } from "../../shared/todos/board";
import { fitsUnder, movable, removable, type TidyPlan, type TidyResult, umbrellasOf } from "../../shared/todos/cleanup";
import { setLabels } from "../../shared/todos/labels";
import { moveTodo, updateTodo } from "../../shared/todos/tasks";
import { APP } from "./actors";

/** The board after the steps that still fit, and how many those were. */
export function tidied(
  before: TodoBoard,
  plan: TidyPlan,
  at: number,
): { board: TodoBoard } & Omit<TidyResult, "backup"> {
  const now = new Map(before.todos.map((todo) => [todo.id, todo]));
  let frame: TodoBoard = { ...before, todos: [] };
  /** Steps go over a few tasks each: thousands of steps over thousands of tasks would take seconds. */
  function change(some: readonly Todo[], operation: (board: TodoBoard) => TodoBoard): true {
    const { todos, ...rest } = operation({ ...frame, todos: [...some] });
    frame = { ...rest, todos: [] };
    for (const todo of todos) now.set(todo.id, todo);
    return true;
  }
  const done = <Row extends { id: string }>(rows: readonly Row[], step: (todo: Todo, row: Row) => boolean): number =>
    rows.filter((row) => now.has(row.id) && step(now.get(row.id)!, row)).length;

  /** The labels of the first task of each kind; the others take them over. */
  const kinds = new Map<string, string[] | undefined>();
  const labelled = done(plan.label, (todo, { label }) => {
    if (!label || todo.labels?.length) return false;
    const labels = kinds.get(label);
    if (labels) now.set(todo.id, { ...todo, labels });
    else change([todo], (board) => setLabels(board, todo.id, [label]));
    kinds.set(label, now.get(todo.id)!.labels);
    return true;
  });

  const mayMove = movable(before.todos);
  const parts = before.todos.filter(({ parent }) => parent);
  const lastOrders = new Map<string, number>();
  for (const { list, order } of before.todos) lastOrders.set(list, Math.max(order, lastOrders.get(list) ?? 0));
  const moved = done(plan.move, (todo, { from, to }) => {
    // Where somebody put it since, it stays.
    if (todo.list !== from || todo.parent || !mayMove(todo) || !frame.lists.includes(to)) return false;
    const order = (lastOrders.get(to) ?? -1) + 1;
    lastOrders.set(to, order);
    change([todo, ...parts.filter(({ parent }) => parent === todo.id)], (board) =>
      moveTodo(board, todo.id, to, 0, APP, at),
    );
    now.set(todo.id, { ...now.get(todo.id)!, order });
    return true;
  });

  const umbrellas = umbrellasOf(before.todos);
  const nested = done(plan.nest, (todo, { parent }) => {
    const umbrella = now.get(parent);
    if (!umbrella || todo.parent || umbrellas.has(todo.id) || !mayMove(todo) || !fitsUnder(todo, umbrella))
      return false;
    umbrellas.add(parent);
    return change([umbrella, todo], (board) => updateTodo(board, todo.id, { parent }, APP, at));
  });

  const todos = [...now.values()];
  const gone = new Set(plan.remove.map(({ id }) => id));
  const mayGo = removable(todos);
  const left = todos.filter((todo) => !gone.has(todo.id) || !mayGo(todo));
  const removed = todos.length - left.length;
  return { board: { ...frame, todos: left }, removed, nested, labelled, moved };
}
