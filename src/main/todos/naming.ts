// A small model names finished requests for what was done, and puts them into the list of their area.

import type { Todo, TodoBoard } from "../../shared/todos/board";
import { areaLists, listIfAllowed, resolveList } from "../../shared/todos/lists";
import { updateTodo } from "../../shared/todos/tasks";
import { APP, isYou } from "./actors";
import { areaOfFiles } from "./areas";
import type { Boards } from "./boards";
import { type Naming, parseTidy, tidyPrompt } from "./model/askNames";

/** So many tasks are named at one press of the button. */
const INBOX_MAX = 30;

interface NamingDeps {
  boards: Pick<Boards, "board" | "change">;
  ask(folder: string, prompt: string): Promise<string>;
  /** So many lists may be made; 0 is no limit. */
  maxLists(): number;
}

/** It still has the words of the message that it was made from. */
const isUnnamed = ({ auto, named }: Todo): boolean => !!auto && !named;

export function createNaming({ boards, ask, maxLists }: NamingDeps) {
  const unnamed = async (folder: string, id: string) =>
    (await boards.board(folder)).todos.find((todo) => todo.id === id && isUnnamed(todo));

  async function answerFor(folder: string, todo: Todo): Promise<Naming | undefined> {
    const prompt = tidyPrompt({
      request: todo.createdLink?.excerpt ?? todo.title,
      reply: todo.doneLink?.excerpt || (todo.doneNote ?? ""),
      commits: (todo.doneCommits ?? []).map(({ subject }) => subject),
      lists: areaLists(await boards.board(folder)),
      area: areaOfFiles(todo.doneFiles ?? []),
    });
    try {
      return parseTidy(await ask(folder, prompt));
    } catch (error) {
      console.error("todos: the name of a task:", error);
      return undefined;
    }
  }

  /** The list for a finished request; undefined where it stays. */
  function listOf(board: TodoBoard, { history, doneFiles = [] }: Todo, named?: string): string | undefined {
    // The person knows better.
    if (history.some(({ what, by }) => what === "moved" && isYou(by))) return undefined;
    const area = areaOfFiles(doneFiles);
    if (area) {
      const list = resolveList(board.lists, area);
      const limit = maxLists();
      return board.lists.includes(list) || limit === 0 || areaLists(board).length < limit ? list : undefined;
    }
    return listIfAllowed(board, named, maxLists());
  }

  /** Gives a finished request a title and a list; false when it didn't. */
  async function tidyOne(folder: string, id: string): Promise<boolean> {
    const todo = await unnamed(folder, id);
    const answer = todo && (await answerFor(folder, todo));
    // Somebody may have named it meanwhile.
    if (!answer || !(await unnamed(folder, id))) return false;
    await boards.change(folder, (board) => {
      const now = board.todos.find((each) => each.id === id);
      if (!now || !isUnnamed(now)) return { board };
      const patch = { title: answer.title, list: listOf(board, now, answer.list) };
      return { board: updateTodo(board, id, patch, APP, Date.now()) };
    });
    return true;
  }

  return {
    tidyOne,
    /** Names what is left unnamed on a board, one after another; gives how many it named. */
    async nameAll(folder: string): Promise<number> {
      const { todos } = await boards.board(folder);
      let named = 0;
      for (const { id } of todos.filter(isUnnamed).slice(0, INBOX_MAX)) if (await tidyOne(folder, id)) named += 1;
      return named;
    },
  };
}
