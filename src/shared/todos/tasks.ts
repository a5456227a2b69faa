// How the tasks of a board are made, changed, placed and removed.
import { trimmedText } from "../clean";
import { Refusal } from "../refusal";
import type { Actor, MessageLink, NewTodo, Todo, TodoBoard, TodoPatch } from "./board";
import { changeTodo, findTodo, isUnfinished, stamped, subtasksOf, without } from "./find";
import { setLabels } from "./labels";
import { addList, LIST_MAX, resolveList } from "./lists";
import { NOTE_MAX, reopenAbove, standing } from "./progress";

export const TITLE_MAX = 200;
/** The person may paste a whole report. */
const NOTES_MAX = 100_000;

export const emptyBoard: TodoBoard = { lists: [], todos: [], next: 1 };

/** The task under which another may stand, or one that is still to be made. There is one level only. */
function umbrellaFor(board: TodoBoard, id: string | undefined, umbrellaId: string): Todo {
  const umbrella = findTodo(board, umbrellaId);
  if (umbrella.parent || umbrellaId === id || (id && subtasksOf(board, id).length > 0)) {
    throw new Refusal(`todo ${umbrellaId} cannot be an umbrella here: only one level, and not for itself.`);
  }
  return umbrella;
}

/** The notes, with all of a title that it has no room for: no word gets lost. */
const notesWith = (title: string | undefined, notes: string | undefined): string => {
  const isCut = title !== undefined && title.trim().length > TITLE_MAX;
  return trimmedText([isCut && title.trim(), notes].filter(Boolean).join("\n"), NOTES_MAX);
};

const lastOrder = ({ todos }: TodoBoard, list: string): number =>
  todos.reduce((last, todo) => (todo.list === list ? Math.max(last, todo.order) : last), -1);

export function addTodo(
  board: TodoBoard,
  asked: NewTodo,
  by: Actor,
  at: number,
  link?: MessageLink,
): { board: TodoBoard; todo: Todo } {
  const title = trimmedText(asked.title, TITLE_MAX);
  if (!title) throw new Refusal("A todo needs a title.");
  const umbrella = asked.parent ? umbrellaFor(board, undefined, asked.parent) : undefined;
  const list = umbrella?.list ?? (trimmedText(asked.list, LIST_MAX) || (board.lists[0] ?? "To do"));
  const id = String(board.next);
  const todo: Todo = {
    id,
    list,
    title,
    ...(umbrella && { parent: umbrella.id }),
    notes: notesWith(asked.title, asked.notes),
    status: "open",
    needsYou: asked.needsYou ?? false,
    ...(asked.auto && { auto: true }),
    order: lastOrder(board, list) + 1,
    createdAt: at,
    createdBy: by,
    ...(link && { createdLink: link }),
    updatedAt: at,
    updatedBy: by,
    history: [{ at, by, what: "created", ...(link && { link }) }],
  };
  let next = addList(board, list);
  next = { ...next, todos: [...next.todos, todo], next: board.next + 1 };
  if (asked.labels?.length) next = setLabels(next, id, asked.labels);
  next = reopenAbove(next, id, by, at);
  return { board: next, todo: findTodo(next, id) };
}

/** An unfinished part under a finished umbrella reopens it: a list folds its finished tasks away. */
export const updateTodo = (board: TodoBoard, id: string, patch: TodoPatch, by: Actor, at: number): TodoBoard =>
  reopenAbove(patchTodo(board, id, patch, by, at), id, by, at);

/** The same without a look at the umbrella, for a task that is about to be finished. */
export function patchTodo(board: TodoBoard, id: string, patch: TodoPatch, by: Actor, at: number): TodoBoard {
  const before = findTodo(board, id);
  const umbrella = patch.parent ? umbrellaFor(board, id, patch.parent) : undefined;
  const target = patch.list?.trim() ? resolveList(board.lists, patch.list) : undefined;
  const status = patch.status ?? before.status;

  let todo = standing(before, status);
  todo.title = trimmedText(patch.title, TITLE_MAX) || todo.title;
  todo.notes = notesWith(patch.title, patch.notes ?? todo.notes);
  if (patch.needsYou !== undefined) todo.needsYou = patch.needsYou;
  if (patch.title?.trim() || patch.list?.trim()) todo.named = true;
  if (umbrella) Object.assign(todo, { parent: umbrella.id, list: umbrella.list });
  else if (patch.parent === "") todo = without(todo, "parent");

  if (status === "blocked" && patch.blockedWhy !== undefined) {
    const why = trimmedText(patch.blockedWhy, NOTE_MAX);
    todo = why ? { ...todo, blockedWhy: why } : without(todo, "blockedWhy");
  }
  if (status === "doing" && by.kind === "agent" && !todo.claimedBy) Object.assign(todo, { claimedBy: by, since: at });

  let next = changeTodo(board, id, () => stamped(todo, "updated", by, at));
  if (patch.labels) next = setLabels(next, id, patch.labels);
  if (!target || target === todo.list || todo.parent) return next;
  return moveTodo(next, id, target, Number.POSITIVE_INFINITY, by, at);
}

/** Puts a task among all others of a list, finished ones and parts too. A part takes its umbrella along. */
export function moveTodo(board: TodoBoard, id: string, name: string, index: number, by: Actor, at: number): TodoBoard {
  const moved = findTodo(board, id);
  if (moved.parent) return moveTodo(board, moved.parent, name, index, by, at);
  const list = trimmedText(name, LIST_MAX);
  const next = addList(board, list);
  const others = board.todos
    .filter((todo) => todo.list === list && todo.id !== id)
    .sort((one, other) => one.order - other.order);
  const place = Math.min(Math.max(0, Math.trunc(index) || 0), others.length);
  const sequence = new Map(others.toSpliced(place, 0, moved).map((todo, order) => [todo.id, order]));
  const note = moved.list === list ? undefined : `${moved.list} → ${list}`;
  return {
    ...next,
    todos: next.todos.map((todo) => {
      const order = sequence.get(todo.id) ?? todo.order;
      if (todo.id === id) return stamped({ ...todo, list, order }, "moved", by, at, { note });
      if (todo.parent === id && todo.list !== list) return { ...todo, list };
      return order === todo.order ? todo : { ...todo, order };
    }),
  };
}

/** Its parts stay, as tasks of their own. */
export function removeTodo(board: TodoBoard, id: string): TodoBoard {
  findTodo(board, id);
  const left = board.todos.filter((todo) => todo.id !== id);
  return { ...board, todos: left.map((todo) => (todo.parent === id ? without(todo, "parent") : todo)) };
}

/** How many tasks wait for the person. */
export const needsYou = ({ todos }: TodoBoard): number =>
  todos.filter((todo) => todo.needsYou && isUnfinished(todo)).length;
