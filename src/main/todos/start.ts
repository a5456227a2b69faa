import { join } from "node:path";
import type { Records } from "../agents/records";
import type { Frame } from "../app/start";
import { slug } from "../git/worktrees";
import { createActors } from "./actors";
import { createBoards } from "./boards";
import { createPersonsTodos } from "./person";
import { todoRequests } from "./requests";

interface Needs extends Frame {
  records: Records;
}

/** Each project's board of tasks, which the person and the agents share. */
export function startTodos(app: Needs) {
  const { home, push, dispatch, quit, records } = app;
  const boards = createBoards({
    dir: join(home, "todos"),
    projectKey: slug,
    onChange: (key) => push("todos-changed", key),
  });
  quit.onEnd(boards.close);
  const actors = createActors(records.all);
  const person = createPersonsTodos(boards, actors);
  dispatch.handle(todoRequests({ boards, person }));
  return { todos: { ...boards, ...person } };
}
