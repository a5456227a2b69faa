// What the Todos window shows of a board.
import { brandOf } from "../../shared/providers";
import type { Actor, Todo, TodoBoard } from "../../shared/todos/board";
import { grouped } from "../state/grouped";

interface ActorTag {
  /** The person or the app. */
  isMe: boolean;
  label: string;
  /** For a subagent: the agent at the top that it works for. */
  forMain?: string;
}

export function actorTag({ kind, name, provider, forMain }: Actor): ActorTag {
  if (kind === "human") return { isMe: true, label: name };
  return {
    isMe: false,
    label: `${name} · ${brandOf(provider)}`,
    ...(forMain && { forMain }),
  };
}

/** How the app closed a task that nobody said was done. */
export const autoClosed = ({ closedBy, closedAtTurnEnd }: Todo): "stopped" | "turn" | undefined =>
  closedBy ?? (closedAtTurnEnd ? "turn" : undefined);

export const isDone = ({ status }: Todo): boolean => status === "done";

const listed = new WeakMap<readonly Todo[], ReadonlyMap<string, readonly Todo[]>>();

/** The tasks of a list. With each change all lists are asked for, so a board is gone through once. */
export function todosIn({ todos }: TodoBoard, list: string): readonly Todo[] {
  const lists = listed.get(todos) ?? grouped(todos, (todo) => todo.list);
  listed.set(todos, lists);
  return lists.get(list) ?? [];
}

/** The rows of a list; parts are drawn with the task that they belong to. */
export function splitList(board: TodoBoard, list: string): { open: Todo[]; finished: Todo[] } {
  const rows = todosIn(board, list).filter(({ parent }) => !parent);
  return {
    open: rows.filter((todo) => !isDone(todo)).sort((a, b) => a.order - b.order),
    finished: rows.filter(isDone).sort((a, b) => (b.doneAt ?? 0) - (a.doneAt ?? 0)),
  };
}

export const progressOf = (parts: readonly Todo[]): { done: number; total: number } => ({
  done: parts.filter(isDone).length,
  total: parts.length,
});

export interface BoardFilter {
  /** Whose tasks: everybody's, the person's, or those of an agent, which may have any name. */
  who: "all" | "you" | { agent: string };
  /** As typed. */
  query: string;
  label?: string;
}

/** Thousands of tasks are searched with every letter that is typed. */
const searched = new WeakMap<Todo, string>();

function wordsOf(todo: Todo): string {
  const known = searched.get(todo);
  if (known !== undefined) return known;
  const { id, title, notes, labels = [], doneNote = "" } = todo;
  const words = [title, notes, `todo#${id}`, ...labels, doneNote].join(" ").toLowerCase();
  searched.set(todo, words);
  return words;
}

/** The board with the tasks that fit, the umbrellas of parts that fit, and all parts of umbrellas that do. */
export function filterBoard(board: TodoBoard, { who, query, label }: BoardFilter): TodoBoard {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (who === "all" && !label && words.length === 0) return board;
  const isTheirs = ({ createdBy }: Todo) =>
    who === "all" ||
    (who === "you" ? createdBy.kind === "human" : createdBy.kind === "agent" && createdBy.name === who.agent);
  const fits = (todo: Todo) =>
    isTheirs(todo) && (!label || todo.labels?.includes(label)) && words.every((word) => wordsOf(todo).includes(word));

  const fitting = new Set<string>();
  const umbrellas = new Set<string>();
  for (const todo of board.todos) {
    if (!fits(todo)) continue;
    fitting.add(todo.id);
    if (todo.parent) umbrellas.add(todo.parent);
  }
  const isKept = ({ id, parent }: Todo) => fitting.has(id) || umbrellas.has(id) || (parent && fitting.has(parent));
  return { ...board, todos: board.todos.filter(isKept) };
}

/** The agents that made tasks. */
export const makers = ({ todos }: TodoBoard): string[] =>
  [...new Set(todos.flatMap(({ createdBy: { kind, name } }) => (kind === "agent" ? name : [])))].sort();

/** Lists with open tasks and those without; what is remembered of a list holds whatever became of its tasks since. */
export function listGroups(
  lists: readonly string[],
  openCount: (list: string) => number,
  remembered?: ReadonlyMap<string, boolean>,
): { active: string[]; quiet: string[] } {
  const isActive = (list: string) => remembered?.get(list) ?? openCount(list) > 0;
  return { active: lists.filter(isActive), quiet: lists.filter((list) => !isActive(list)) };
}

/**
 * Where a task goes that was dropped at a place among a list's open rows. Between those rows may stand tasks that aren't
 * drawn there: finished ones, parts and those that a filter hides.
 */
export function placeAmongAll(
  board: TodoBoard,
  list: string,
  id: string,
  openRows: readonly Todo[],
  place: number,
): number {
  const others = todosIn(board, list)
    .filter((todo) => todo.id !== id)
    .sort((a, b) => a.order - b.order);
  const rows = openRows.filter((row) => row.id !== id);
  const after = rows[place];
  if (after) return others.findIndex((other) => other.id === after.id);
  const before = rows.at(-1);
  return before ? others.findIndex((other) => other.id === before.id) + 1 : 0;
}
