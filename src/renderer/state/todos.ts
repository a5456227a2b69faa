// The todo board of the open project: the page's one copy, for every view that shows tasks.
import { create } from "zustand";
import { errText } from "../../bridge/errors";
import type { BoardAnswer, MessageLink, Todo, TodoBoard } from "../../shared/todos/board";
import { withChanges } from "../../shared/todos/changes";
import { needsYou } from "../../shared/todos/tasks";
import { qm } from "../ui/qm";
import { grouped } from "./grouped";
import { open } from "./open";

declare module "./open" {
  interface Openable {
    /** The todo board; with a task, that one is opened. */
    todos: { task?: string };
  }
}

interface Known {
  folder: string | null;
  version?: string;
  /** Undefined until it is known. What didn't change stays the same object: its tasks, its lists and labels. */
  board?: TodoBoard;
  byId: ReadonlyMap<string, Todo>;
  /** The parts of each task that has some, oldest first; the same list as long as they are the same. */
  parts: ReadonlyMap<string, readonly Todo[]>;
  /** How many unfinished tasks wait for the person. */
  needs: number;
  /** Why the board could not be read again. */
  error: string;
}

const nothing = (folder: string | null): Known => ({
  folder,
  version: undefined,
  board: undefined,
  byId: new Map(),
  parts: new Map(),
  needs: 0,
  error: "",
});

export const useTodos = create<Known>(() => nothing(null));

/** The boards of the projects that the window has shown: back there, it asks only for what changed. */
const left = new Map<string, Known>();

/** Every answer brings the lists and labels, mostly those that are there already. */
const kept = <T>(before: T, now: T): T => (JSON.stringify(before) === JSON.stringify(now) ? before : now);

/** The boards that are on their way. */
const coming = new Map<string, Promise<BoardAnswer>>();

/** A large one comes in parts. */
function wholeBoard(folder: string): Promise<BoardAnswer> {
  const known = coming.get(folder);
  if (known) return known;
  const load = async () => {
    let answer = await qm.todos.get(folder, "");
    while (answer.more && "board" in answer) {
      const next = await qm.todos.get(folder, answer.version);
      const { key, version, more } = next;
      const board = "board" in next ? next.board : withChanges(answer.board, next.changes);
      answer = { key, version, more, board };
    }
    return answer;
  };
  const loading = load().finally(() => coming.delete(folder));
  coming.set(folder, loading);
  return loading;
}

/** Makes the page's board that of the project, or brings it up to date. */
export async function loadTodos(folder: string | null): Promise<void> {
  const before = useTodos.getState();
  if (before.folder !== folder) {
    if (before.folder) left.set(before.folder, before);
    useTodos.setState((folder && left.get(folder)) || nothing(folder), true);
  }
  if (!folder) return;
  const held = useTodos.getState();
  try {
    const answer = held.version === undefined ? await wholeBoard(folder) : await qm.todos.get(folder, held.version);
    const now = useTodos.getState();
    if (now.folder !== folder) return;
    // What changed fits only over the version that it was asked for.
    if (now.version !== held.version) return await loadTodos(folder);
    if (answer.version === held.version) {
      if (held.error) useTodos.setState({ error: "" });
      return;
    }
    const next = "board" in answer ? answer.board : withChanges(held.board!, answer.changes);
    const board = {
      ...next,
      lists: kept(held.board?.lists, next.lists)!,
      labels: kept(held.board?.labels, next.labels),
    };
    useTodos.setState({
      version: answer.version,
      board,
      byId: new Map(board.todos.map((todo) => [todo.id, todo])),
      parts: grouped(board.todos, ({ parent }) => parent, held.parts),
      needs: needsYou(board),
      error: "",
    });
  } catch (error) {
    if (useTodos.getState().folder === folder) useTodos.setState({ error: errText(error) });
    throw error;
  }
}

export function forgetTodos(): void {
  left.clear();
  useTodos.setState(nothing(null), true);
}

/** What a mark in a text needs of a task. */
export interface TodoBrief {
  title: string;
  state: "done" | "doing" | "blocked" | "need" | "open";
  /** The message that it was finished in, else the one that it was made from. */
  link?: MessageLink;
  parent?: string;
}

const briefs = new WeakMap<Todo, TodoBrief>();

function briefOf(todo: Todo): TodoBrief {
  const known = briefs.get(todo);
  if (known) return known;
  const { title, status, needsYou, parent } = todo;
  const state = status === "open" && needsYou ? "need" : status;
  const brief: TodoBrief = { title, state, link: todo.doneLink ?? todo.createdLink, parent };
  briefs.set(todo, brief);
  return brief;
}

/** The same object as long as the task is the same; nothing for a number that isn't on the board. */
export function todoBrief(id: string): TodoBrief | undefined {
  const todo = useTodos.getState().byId.get(id);
  return todo && briefOf(todo);
}

/** For a view that is drawn again when the task changes. */
export const useTodoBrief = (id: string | undefined): TodoBrief | undefined =>
  useTodos(({ byId }) => {
    const todo = id === undefined ? undefined : byId.get(id);
    return todo && briefOf(todo);
  });

/** "#3", and for a part of it "#3 › #5". */
export function todoPath(id: string, prefix = "#"): string {
  const parent = todoBrief(id)?.parent;
  return parent ? `${prefix}${parent} › ${prefix}${id}` : `${prefix}${id}`;
}

export const openTodo = (task: string): void => open("todos", { task });
