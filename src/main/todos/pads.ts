// The scratch pads: a project's pad is a Markdown file, and its bullets become tasks when the person says so.
import { readFileSync, rmSync } from "node:fs";
import type { Todo, TodoBoard } from "../../shared/todos/board";
import { findTodo } from "../../shared/todos/find";
import { INBOX } from "../../shared/todos/lists";
import { type PadTask, padPlan, padWith, withOthersRows } from "../../shared/todos/pad";
import { doneTodo } from "../../shared/todos/progress";
import { addTodo, removeTodo } from "../../shared/todos/tasks";
import { readJson, writeJson, writeKept } from "../base/files";
import { setAside } from "../base/kept";
import { YOU } from "./actors";
import type { Boards } from "./boards";

/** The last time that a pad was made into tasks. */
interface PadUndo {
  before: string;
  after: string;
  items: { id: string; raw: string; list?: string }[];
}

/** What follows a change of the board. It is written down before: the app may end in between. */
interface Step {
  /** The change was made if this task is there, or is gone. */
  task: Pick<Todo, "id" | "createdAt">;
  there: boolean;
  pad: string;
  undo?: PadUndo;
}

export type Pads = ReturnType<typeof createPads>;

export function createPads({ board, change, beside }: Pick<Boards, "board" | "change" | "beside">) {
  const padOf = (folder: string) => beside(folder, ".pad.md");
  const undoOf = (folder: string) => beside(folder, ".pad-undo.json");
  const stepOf = (folder: string) => beside(folder, ".pad-step.json");

  function read(folder: string): string {
    const file = padOf(folder);
    try {
      return readFileSync(file, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
        console.error(`The scratch pad ${file} can't be read. It lies in ${setAside(file, error)} now.`, error);
      }
      return "";
    }
  }

  function finish(folder: string, { pad, undo }: Step): void {
    writeKept(padOf(folder), pad);
    if (undo) writeJson(undoOf(folder), undo);
    else rmSync(undoOf(folder), { force: true });
    rmSync(stepOf(folder), { force: true });
  }

  /** Does what the last change left to do. */
  async function settle(folder: string): Promise<void> {
    const { todos } = await board(folder);
    const step = readJson(stepOf(folder)) as Step | undefined;
    if (!step) return;
    const there = todos.some(({ id, createdAt }) => id === step.task.id && createdAt === step.task.createdAt);
    if (there === step.there) finish(folder, step);
    else rmSync(stepOf(folder), { force: true });
  }

  async function changeWithPad<Result extends { board: TodoBoard; step?: Step }>(
    folder: string,
    operation: (board: TodoBoard, pad: string) => Result,
  ): Promise<Result> {
    await settle(folder);
    const result = await change(folder, (now) => {
      const next = operation(now, read(folder));
      if (next.step) writeJson(stepOf(folder), next.step);
      return next;
    });
    if (result.step) finish(folder, result.step);
    return result;
  }

  return {
    async pad(folder: string): Promise<string> {
      await settle(folder);
      return read(folder);
    },

    /** `before` is the pad that the change was made from. Gives it as it is now. */
    async setPad(folder: string, text: string, before?: string): Promise<string> {
      await settle(folder);
      const pad = before === undefined ? text : withOthersRows(text, before, read(folder));
      writeKept(padOf(folder), pad);
      return pad;
    },

    /** Makes the pad's tasks and takes their lines out of it. */
    async padToTasks(folder: string): Promise<Todo[]> {
      const { made } = await changeWithPad(folder, (now, pad) => {
        const { tasks, left } = padPlan(pad, now.lists);
        const { board, made } = withTasks(now, tasks);
        if (made.length === 0) return { board, made };
        const items = tasks.map(({ raw, list }, at) => ({ id: made[at]!.id, raw, list }));
        const undo = { before: pad, after: left, items };
        return { board, made, step: { task: made[0]!, there: true, pad: left, undo } };
      });
      return made;
    },

    /** Takes back the tasks of the last time that nobody has touched since; gives how many. */
    async undoPad(folder: string): Promise<number> {
      await settle(folder);
      const undo = readJson(undoOf(folder)) as PadUndo | undefined;
      if (!Array.isArray(undo?.items)) return 0;
      const { back } = await changeWithPad(folder, (now, pad) => {
        const back = undo.items.filter(({ id }) => isUntouched(now, id));
        const board = back.reduce((left, { id }) => removeTodo(left, id), now);
        if (back.length === 0) return { board, back };
        const whole = back.length === undo.items.length && pad === undo.after;
        const task = findTodo(now, back[0]!.id);
        return { board, back, step: { task, there: false, pad: whole ? undo.before : padWith(back, pad) } };
      });
      rmSync(undoOf(folder), { force: true });
      return back.length;
    },
  };
}

function withTasks(before: TodoBoard, tasks: readonly PadTask[]): { board: TodoBoard; made: Todo[] } {
  const at = Date.now();
  let board = before;
  const ids = tasks.map(({ title, notes, list = INBOX, done }) => {
    const added = addTodo(board, { title, list, notes }, YOU, at);
    board = done ? doneTodo(added.board, added.todo.id, YOU, "", at) : added.board;
    return added.todo.id;
  });
  return { board, made: ids.map((id) => findTodo(board, id)) };
}

/** All that is known of it happened when it was made. */
function isUntouched({ todos }: TodoBoard, id: string): boolean {
  const todo = todos.find((each) => each.id === id);
  return !!todo && todo.history.every(({ at }) => at === todo.createdAt) && !todos.some(({ parent }) => parent === id);
}
