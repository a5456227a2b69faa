// The todo board of the open project: the page's one copy, for every view that shows tasks.
import { create } from "zustand";
import { errText } from "../../bridge/errors";
import type { MessageLink, Todo, TodoBoard } from "../../shared/todos/board";
import { withChanges } from "../../shared/todos/changes";
import { emptyBoard, needsYou } from "../../shared/todos/tasks";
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
  /** Undefined until all of the board is there. */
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

/** Draws a state of the open project's board. Without a version there is more to come. */
function show(next: TodoBoard, version?: string): void {
  useTodos.setState(({ board: before, parts }) => {
    const board = { ...next, lists: kept(before?.lists, next.lists)!, labels: kept(before?.labels, next.labels) };
    return {
      version,
      board,
      byId: new Map(board.todos.map((todo) => [todo.id, todo])),
      parts: grouped(board.todos, ({ parent }) => parent, parts),
      needs: needsYou(board),
      error: "",
    };
  });
}

interface Whole {
  version: string;
  board: TodoBoard;
}

/** Brings a board up to date. Much comes in parts; `onPart` gets what is there by then. */
async function latest(folder: string, held: Partial<Whole>, onPart = (_board: TodoBoard) => {}): Promise<Whole> {
  let { version = "", board = emptyBoard } = held;
  for (;;) {
    const answer = await qm.todos.get(folder, version);
    board = "board" in answer ? answer.board : withChanges(board, answer.changes);
    version = answer.version;
    if (!answer.more) return { version, board };
    onPart(board);
  }
}

/** The boards that are on their way. */
const coming = new Map<string, Promise<Whole>>();

/** A board that the page doesn't have yet shows as it comes: drawn again each time that twice as much is there. */
function firstLook(folder: string): Promise<Whole> {
  const known = coming.get(folder);
  if (known) return known;
  let shown = 0;
  const loading = latest(folder, {}, (board) => {
    const now = useTodos.getState();
    if (now.folder !== folder || now.version !== undefined || board.todos.length < 2 * shown) return;
    shown = board.todos.length;
    show(board);
  }).finally(() => coming.delete(folder));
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
    const { version, board } = await (held.version === undefined ? firstLook(folder) : latest(folder, held));
    const now = useTodos.getState();
    if (now.folder !== folder) return;
    // What changed fits only over the version that it was asked for.
    if (now.version !== held.version) return await loadTodos(folder);
    if (version !== held.version) show(board, version);
    else if (held.error) useTodos.setState({ error: "" });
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
