// What the person does on a board.

import { type AskMode, askMessage } from "../../shared/todos/askMessage";
import type { BulkOp, NewTodo, Todo, TodoBoard, TodoPatch } from "../../shared/todos/board";
import { findTodo } from "../../shared/todos/find";
import { addLabel, recolorLabel, removeLabel, renameLabel } from "../../shared/todos/labels";
import { addList, removeList, renameList, resolveList } from "../../shared/todos/lists";
import { askedTodo, assignTodo, doneTodo, reopenTodo } from "../../shared/todos/progress";
import { addTodo, moveTodo, needsYou, removeTodo, updateTodo } from "../../shared/todos/tasks";
import { type Actors, YOU } from "./actors";
import type { Boards } from "./boards";

/**
 * Taken from what the factory returns, so a method added there is known to the request handlers
 * without a second declaration.
 */
export type PersonsTodos = ReturnType<typeof createPersonsTodos>;

/** `works` tells whether an agent is in the middle of a turn. */
export function createPersonsTodos(
  { board, change }: Pick<Boards, "board" | "change">,
  actors: Actors,
  works: (agentId: string) => boolean,
) {
  /** A change that gives nothing but the next board. */
  const edit = async (folder: string, operation: (board: TodoBoard, at: number) => TodoBoard): Promise<void> => {
    // The clock is read inside the operation, so a task bears the time at which the change is
    // made, not the time at which it was asked for.
    await change(folder, (board) => ({ board: operation(board, Date.now()) }));
  };

  return {
    needsYou: async (folder: string) => needsYou(await board(folder)),

    addList: (folder: string, name: string) => edit(folder, (board) => addList(board, name)),
    renameList: (folder: string, from: string, to: string) => edit(folder, (board) => renameList(board, from, to)),
    removeList: (folder: string, name: string) => edit(folder, (board) => removeList(board, name)),

    addLabelByPerson: (folder: string, name: string, color?: string) =>
      edit(folder, (board) => addLabel(board, name, color)),
    renameLabelByPerson: (folder: string, from: string, to: string) =>
      edit(folder, (board) => renameLabel(board, from, to)),
    recolorLabelByPerson: (folder: string, name: string, color: string) =>
      edit(folder, (board) => recolorLabel(board, name, color)),
    removeLabelByPerson: (folder: string, name: string) => edit(folder, (board) => removeLabel(board, name)),

    async addByPerson(folder: string, todo: NewTodo): Promise<Todo> {
      // The result of the operation comes back through `change` whole, which is how the new task
      // gets out beside the board.
      return (await change(folder, (board) => addTodo(board, todo, YOU, Date.now()))).todo;
    },
    updateByPerson: (folder: string, id: string, patch: TodoPatch) =>
      edit(folder, (board, at) => updateTodo(board, id, patch, YOU, at)),
    removeByPerson: (folder: string, id: string) => edit(folder, (board) => removeTodo(board, id)),
    doneByPerson: (folder: string, id: string, note = "") =>
      edit(folder, (board, at) => doneTodo(board, id, YOU, note, at)),
    reopenByPerson: (folder: string, id: string) => edit(folder, (board, at) => reopenTodo(board, id, YOU, at)),
    moveByPerson: (folder: string, id: string, list: string, index: number) =>
      edit(folder, (board, at) => moveTodo(board, id, list, index, YOU, at)),

    /** One edit of many tasks; gives how many it changed. */
    async bulkByPerson(folder: string, ids: readonly string[], op: BulkOp): Promise<number> {
      // Read once, so that all tasks of one bulk edit bear the same time.
      const at = Date.now();
      const { changed } = await change(folder, (board) => {
        // Each edit builds on the board that the one before it left. Starting from `board` each
        // time would keep only the last edit.
        let next = board;
        let changed = 0;
        // A repeated id is taken once: of "a", "a", "b" at most two tasks can change.
        for (const id of new Set(ids)) {
          // Looked up in `next` rather than in `board`, so a task that an earlier edit of this run
          // took away is passed over and not counted.
          const todo = next.todos.find((each) => each.id === id);
          const edited = todo && bulkEdit(next, todo, op, at);
          if (!edited) continue;
          next = edited;
          changed += 1;
        }
        // Where no edit applied, `next` is still the very board that came in, and the count is 0.
        return { board: next, changed };
      });
      return changed;
    },

    /** Puts an agent on a task, or asks it about one; gives what the agent is to be told. */
    async askAgent(folder: string, id: string, agentId: string, how: string, words: string): Promise<string> {
      // Any word but "work" is taken as a question, the mode that assigns nothing.
      const mode: AskMode = how === "work" ? "work" : "ask";
      const { actor } = actors.known(agentId);
      const { board } = await change(folder, (board) => {
        // Handing over work first releases the task from whoever has it, and `works` decides
        // whether that may be done. A question skips this: it leaves the task with its holder.
        const at = Date.now();
        // Only from one that is at work just now can they not take it.
        if (mode === "work") return { board: assignTodo(actors.released(board, id, works), id, actor, YOU, at) };
        // Words of nothing but spaces are noted on the board as "a question", while the message
        // below gets them as they were typed.
        return { board: askedTodo(board, id, actor, YOU, at, words.trim() || "a question") };
      });
      // Built from the board that the change gave back, so the agent reads the task with the
      // assignment or the question already in it.
      return askMessage(findTodo(board, id), mode, words);
    },
  };
}

/** Undefined for a task to which the edit doesn't apply. */
function bulkEdit(board: TodoBoard, { id, status, needsYou, list }: Todo, edit: BulkOp, at: number) {
  // Returning undefined keeps a task out of the count. Marking three tasks as done, one of which
  // is done already, therefore gives 2, and the finished one keeps its first finisher and time.
  switch (edit.op) {
    case "done":
      return status === "done" ? undefined : doneTodo(board, id, YOU, "", at);
    case "reopen":
      return status === "done" ? reopenTodo(board, id, YOU, at) : undefined;
    case "needsYou":
      return needsYou === edit.on ? undefined : updateTodo(board, id, { needsYou: edit.on }, YOU, at);
    case "move": {
      const asked = edit.list.trim();
      // A blank name is no list, and a move to the list that the task is in would only shift its
      // place there.
      if (!asked || asked === list) return undefined;
      // No position is beyond infinity, so this asks for the end of the list. `resolveList` picks
      // the list's name from those on the board.
      return moveTodo(board, id, resolveList(board.lists, asked), Number.POSITIVE_INFINITY, YOU, at);
    }
    case "remove":
      // Applies whatever the task's status is; the caller has already made sure that it exists.
      return removeTodo(board, id);
  }
}
