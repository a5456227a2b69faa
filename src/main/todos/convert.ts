// Boards of earlier versions: tasks made of requests stood in a list "Requests", some of messages that nobody typed, and
// lists with names that say nothing grew.

import type { Todo, TodoBoard } from "../../shared/todos/board";
import { INBOX, isGenericList, resolveList } from "../../shared/todos/lists";
import { isSystemMessage, requestTitle } from "../../shared/todos/requests";
import { removeTodo } from "../../shared/todos/tasks";
import { areaOfFiles } from "./areas";

const REQUESTS = "Requests";

const isRequest = ({ auto, list }: Todo) => auto === true && list === REQUESTS;
const isEcho = ({ auto, createdLink }: Todo) => auto === true && isSystemMessage(createdLink?.excerpt ?? "");
const isUnsorted = ({ list }: Todo) => list !== INBOX && list !== REQUESTS && isGenericList(list);

/** The board in today's form; the same one when there is nothing to change. */
export function converted(board: TodoBoard): TodoBoard {
  if (!board.todos.some((todo) => isRequest(todo) || isEcho(todo) || isUnsorted(todo))) return board;
  const lists = board.lists.filter((list) => list !== INBOX);

  function refiled(todo: Todo): Todo {
    if (isRequest(todo)) {
      const excerpt = todo.createdLink?.excerpt;
      return { ...todo, list: INBOX, ...(excerpt && { title: requestTitle(excerpt) }) };
    }
    if (!isUnsorted(todo)) return todo;
    const area = areaOfFiles(todo.doneFiles ?? []);
    const list = area ? resolveList(lists, area) : INBOX;
    if (list !== INBOX && !lists.includes(list)) lists.push(list);
    return { ...todo, list };
  }

  const typed = board.todos.filter(isEcho).reduce((left, { id }) => removeTodo(left, id), board);
  const todos = typed.todos.map(refiled);
  const used = new Set(todos.map(({ list }) => list));
  return { ...board, lists: [...lists.filter((list) => used.has(list) || !isGenericList(list)), INBOX], todos };
}
