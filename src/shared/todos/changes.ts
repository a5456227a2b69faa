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
export function withChanges(board: TodoBoard, { removed, ...changes }: BoardChanges): TodoBoard {
  const gone = new Set(removed);
  const todos = gone.size > 0 ? board.todos.filter(({ id }) => !gone.has(id)) : [...board.todos];
  const last = Number(todos.at(-1)?.id ?? 0);
  const isNew = ({ id }: TodoChange) => Number(id) > last;
  const changed = new Map(changes.todos.filter((change) => !isNew(change)).map((change) => [change.id, change]));
  // Mostly one of the newest tasks of thousands changed.
  for (let at = todos.length - 1; at >= 0 && changed.size > 0; at--) {
    const todo = todos[at]!;
    const change = changed.get(todo.id);
    if (!change) continue;
    todos[at] = withFields(todo, change);
    changed.delete(todo.id);
  }
  const added = [...changed.values(), ...changes.todos.filter(isNew)];
  todos.push(...added.map((change) => withFields({}, change)));
  // Numbers tell in which order tasks were made: one that came back takes its old place.
  if (changed.size > 0) todos.sort((one, other) => Number(one.id) - Number(other.id));
  return { ...changes, todos };
}

const withFields = (todo: Partial<Todo>, change: TodoChange): Todo =>
  Object.fromEntries(Object.entries({ ...todo, ...change }).filter(([, value]) => value !== null)) as unknown as Todo;
