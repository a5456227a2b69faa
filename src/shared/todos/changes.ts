// What changed between two states of a board: small enough to be sent, and written down, with each change.
import type { BoardChanges, Todo, TodoBoard, TodoChange } from "./board";

/** What stayed the same is the same object in both. */
export function changesBetween(before: TodoBoard, after: TodoBoard): BoardChanges {
  // Mostly one of the newest tasks of thousands changed.
  let same = 0;
  while (same < before.todos.length && before.todos[same] === after.todos[same]) same += 1;
  const left = new Map(before.todos.slice(same).map((todo) => [todo.id, todo]));
  const todos: TodoChange[] = [];
  for (const todo of after.todos.slice(same)) {
    const old = left.get(todo.id);
    left.delete(todo.id);
    if (old !== todo) todos.push(old ? fieldsChanged(old, todo) : todo);
  }
  return { ...after, todos, removed: [...left.keys()] };
}

function fieldsChanged(old: Todo, now: Todo): TodoChange {
  const fields = new Set([...Object.keys(old), ...Object.keys(now)]) as Set<keyof Todo>;
  const changed = [...fields].filter((field) => old[field] !== now[field]);
  return { id: now.id, ...Object.fromEntries(changed.map((field) => [field, now[field] ?? null])) };
}

/** The board after those changes. It doesn't matter if it has some of them already. */
export function withChanges({ todos }: TodoBoard, { removed, ...changes }: BoardChanges): TodoBoard {
  const changed = new Map(changes.todos.map((change) => [change.id, change]));
  const gone = new Set(removed);
  const next: Todo[] = [];
  for (const todo of todos) {
    const change = changed.get(todo.id);
    changed.delete(todo.id);
    if (!gone.has(todo.id)) next.push(change ? withFields(todo, change) : todo);
  }
  const last = Number(next.at(-1)?.id ?? 0);
  const added = [...changed.values()].map((change) => withFields({}, change));
  next.push(...added);
  // Numbers tell in which order tasks were made: one that came back takes its old place.
  if (added.some(({ id }) => Number(id) < last)) next.sort((one, other) => Number(one.id) - Number(other.id));
  return { ...changes, todos: next };
}

const withFields = (todo: Partial<Todo>, change: TodoChange): Todo =>
  Object.fromEntries(Object.entries({ ...todo, ...change }).filter(([, value]) => value !== null)) as unknown as Todo;
