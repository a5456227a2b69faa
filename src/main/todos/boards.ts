// The boards of all projects. A change is a line in a journal beside the board's file, written before anybody hears of
// the change; the file itself follows within a second and takes the journal in.
import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../shared/clean";
import type { BoardAnswer, BoardChanges, BoardPart, Todo, TodoBoard } from "../../shared/todos/board";
import { changesBetween, withChanges } from "../../shared/todos/changes";
import { isUnfinished } from "../../shared/todos/find";
import { emptyBoard } from "../../shared/todos/tasks";
import { holds, jsonLog, writeKept } from "../base/files";
import { keepDamaged } from "../base/kept";
import { logReader } from "../base/logReader";
import { inPieces } from "../base/pieces";
import { boardFile } from "./boardFile";
import { converted } from "./convert";
import { todoIn } from "./fields";

/** How long a change may stand in the journal alone. */
const WRITE_MS = 500;
/** A disk that was full is tried again. */
const RETRY_MS = 10_000;
/** A page that is further behind gets the whole board. */
const STATES_KEPT = 50;
/** So many tasks with long messages are sent at once without keeping anybody waiting. */
const PART = 50;
/** Files without it were written by an earlier version. */
export const FORMAT = 2;

interface BoardsDeps {
  /** Where the boards lie. */
  dir: string;
  /** Names a project in file names and pushes. */
  projectKey(folder: string): string;
  /** A board was changed. */
  onChange(key: string): void;
}

export type Boards = ReturnType<typeof createBoards>;

/** A board as it was; pages name it by its version. */
interface State {
  name: string;
  board: TodoBoard;
}

type Kept = Awaited<ReturnType<typeof openBoard>>;

export function createBoards({ dir, projectKey, onChange }: BoardsDeps) {
  const opened = new Map<string, Promise<Kept>>();
  const ready = new Map<string, Kept>();

  /** Where another file of the project lies beside its board. */
  const beside = (folder: string, ending: string) =>
    join(dir, `${projectKey(folder).replace(/[^A-Za-z0-9._-]/g, "_")}${ending}`);

  function kept(folder: string): Promise<Kept> {
    const key = projectKey(folder);
    const known = opened.get(key);
    if (known) return known;
    const opening = openBoard(beside(folder, ".json"), key);
    opened.set(key, opening);
    opening.then(
      (board) => ready.set(key, board),
      // The next one who asks may have better luck.
      () => opened.delete(key),
    );
    return opening;
  }

  return {
    board: async (folder: string) => (await kept(folder)).board(),
    /** The board as it stands now; undefined until it was asked for once. */
    boardNow: (folder: string) => ready.get(projectKey(folder))?.board(),
    /**
     * Every change of a board: `operation` gets it as it is now and gives the next one. What it throws, and a change that
     * can't be kept, leaves the board as it was.
     */
    async change<Result extends { board: TodoBoard }>(folder: string, operation: (board: TodoBoard) => Result) {
      const its = await kept(folder);
      const result = operation(its.board());
      its.replace(result.board);
      onChange(projectKey(folder));
      return result;
    },
    /** The board; with a version that a page has, what changed since. A page without one says "", and gets it in parts. */
    answer: async (folder: string, since?: string) => (await kept(folder)).answer(since),
    beside,
    close: async () => void (await Promise.all([...ready.values()].map((board) => board.close()))),
  };
}

const isChanges = (entry: unknown): entry is BoardChanges =>
  isRecord(entry) && Array.isArray(entry.todos) && Array.isArray(entry.removed);

async function openBoard(path: string, key: string) {
  const file = boardFile(path);
  const journalPath = path.replace(/json$/, "journal.jsonl");
  const journal = jsonLog(journalPath);
  /** What the file doesn't hold yet. */
  let unsaved = [...(await logReader(journalPath, (entry) => (isChanges(entry) ? entry : undefined)).read())];
  /** Tells its versions from those of another run. */
  const run = randomUUID().slice(0, 8);
  let version = 0;
  let states: State[] = [];
  let timer: NodeJS.Timeout | undefined;
  let writing: Promise<void> | undefined;

  let { board, isOld } = await load();
  for (const changes of unsaved) board = withChanges(board, changes);
  // Of a task that got lost with the file the journal has only what changed last.
  if (unsaved.length > 0) board = { ...board, todos: board.todos.filter(({ createdAt }) => createdAt !== undefined) };
  if (isOld || unsaved.length > 0) writeSoon(WRITE_MS);

  async function load(): Promise<{ board: TodoBoard; isOld: boolean }> {
    try {
      const stored = await file.read();
      if (stored === undefined) return { board: emptyBoard, isOld: false };
      if (isBoard(stored)) {
        const { format, ...found } = { ...stored, todos: await tasksIn(stored.todos) };
        const board = format === undefined ? converted(found) : found;
        return { board, isOld: board !== found };
      }
    } catch (error) {
      keepDamaged(path, error);
      console.error("todos:", error);
      return { board: emptyBoard, isOld: false };
    }
    keepDamaged(path);
    return { board: emptyBoard, isOld: false };
  }

  /** A damaged task costs none of the others. */
  async function tasksIn(stored: readonly unknown[]): Promise<Todo[]> {
    const todos: Todo[] = [];
    let whole = true;
    await inPieces(stored, (value) => {
      const todo = todoIn(value);
      if (todo) todos.push(todo);
      whole &&= todo === value || holds(todo, value);
    });
    if (!whole) keepDamaged(path);
    return todos;
  }

  function writeSoon(ms: number) {
    timer ??= setTimeout(() => {
      timer = undefined;
      void write();
    }, ms).unref();
  }

  function write(): Promise<void> {
    writing ??= writeNow()
      .catch((error) => {
        // The journal has it all.
        console.error("todos:", error);
        writeSoon(RETRY_MS);
      })
      .finally(() => {
        writing = undefined;
      });
    return writing;
  }

  async function writeNow() {
    const held = unsaved.length;
    await file.write(board, { format: FORMAT });
    unsaved = unsaved.slice(held);
    if (unsaved.length === 0) return rmSync(journalPath, { force: true });
    writeKept(journalPath, unsaved.map((changes) => `${JSON.stringify(changes)}\n`).join(""));
    writeSoon(WRITE_MS);
  }

  return {
    board: () => board,
    replace(next: TodoBoard): void {
      if (next === board) return;
      const changes = changesBetween(board, next);
      journal.append(changes);
      unsaved.push(changes);
      states = [...states, { name: `${run}.${version}`, board }].slice(-STATES_KEPT);
      version += 1;
      board = next;
      writeSoon(WRITE_MS);
    },
    answer(since?: string): BoardAnswer {
      const now: State = { name: `${run}.${version}`, board };
      if (since === undefined) return { key, version: now.name, board };
      const [name, count] = since.split("+");
      const state = name === now.name ? now : states.find((each) => each.name === name);
      if (state && count === undefined) {
        return { key, version: now.name, changes: changesBetween(state.board, board) };
      }
      return { key, ...partOf(state ?? now, state ? Number(count) : 0, now.name) };
    },
    async close(): Promise<void> {
      await writing;
      clearTimeout(timer);
      if (unsaved.length > 0) await write();
    },
  };
}

/**
 * A large board comes in parts: "NAME+50" is the version of a page that has 50 tasks of a state. What is left to do comes
 * first, since the page shows it at once.
 */
function partOf({ name, board }: State, from: number, now: string): BoardPart {
  const to = from + PART;
  const version = to < board.todos.length ? `${name}+${to}` : name;
  const left = board.todos.filter(isUnfinished);
  const done = board.todos.filter((todo) => !isUnfinished(todo));
  const chosen = new Set([...left, ...done].slice(from, to));
  const part = { ...board, todos: board.todos.filter((todo) => chosen.has(todo)) };
  return {
    version,
    ...(version !== now && { more: true }),
    ...(from === 0 ? { board: part } : { changes: { ...part, removed: [] } }),
  } as BoardPart;
}

const isBoard = (stored: unknown): stored is TodoBoard & { format?: number } =>
  isRecord(stored) && Array.isArray(stored.lists) && Array.isArray(stored.todos) && typeof stored.next === "number";
