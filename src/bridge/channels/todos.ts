import { ask, type } from "../kinds";

// The todo boards.
export const todos = {
  "todos:get": ask("todos.get", type<(folder?: unknown) => unknown>),
  "todos:add": ask("todos.add", type<(folder?: unknown, i?: unknown) => unknown>),
  "todos:update": ask("todos.update", type<(folder?: unknown, id?: unknown, p?: unknown) => unknown>),
  "todos:ask": ask(
    "todos.ask",
    type<(folder?: unknown, id?: unknown, agentId?: unknown, mode?: unknown, words?: unknown) => unknown>,
  ),
  "todos:tidy-inbox": ask("todos.tidyInbox", type<(folder?: unknown) => unknown>),
  "todos:tidy-plan": ask("todos.tidyPlan", type<(folder?: unknown) => unknown>),
  "todos:tidy-apply": ask("todos.tidyApply", type<(folder?: unknown, plan?: unknown) => unknown>),
  "todos:tidy-cancel": ask("todos.tidyCancel", type<(folder?: unknown) => unknown>),
  "todos:tidy-can-undo": ask("todos.tidyCanUndo", type<(folder?: unknown) => unknown>),
  "todos:tidy-undo": ask("todos.tidyUndo", type<(folder?: unknown) => unknown>),
  "todos:remove": ask("todos.remove", type<(folder?: unknown, id?: unknown) => unknown>),
  "todos:done": ask("todos.done", type<(folder?: unknown, id?: unknown) => unknown>),
  "todos:reopen": ask("todos.reopen", type<(folder?: unknown, id?: unknown) => unknown>),
  "todos:move": ask("todos.move", type<(folder?: unknown, id?: unknown, list?: unknown, index?: unknown) => unknown>),
  "todos:add-list": ask("todos.addList", type<(folder?: unknown, name?: unknown) => unknown>),
  "todos:add-label": ask("todos.addLabel", type<(folder?: unknown, name?: unknown, color?: unknown) => unknown>),
  "todos:rename-label": ask("todos.renameLabel", type<(folder?: unknown, from?: unknown, to?: unknown) => unknown>),
  "todos:recolor-label": ask(
    "todos.recolorLabel",
    type<(folder?: unknown, name?: unknown, color?: unknown) => unknown>,
  ),
  "todos:remove-label": ask("todos.removeLabel", type<(folder?: unknown, name?: unknown) => unknown>),
  "todos:rename-list": ask("todos.renameList", type<(folder?: unknown, from?: unknown, to?: unknown) => unknown>),
  "todos:remove-list": ask("todos.removeList", type<(folder?: unknown, name?: unknown) => unknown>),
  "todos:needs-you": ask("todos.needsYou", type<(folder?: unknown) => unknown>),
  "todos:bulk": ask("todos.bulk", type<(folder?: unknown, ids?: unknown, op?: unknown) => unknown>),
  "todos:pad-get": ask("todos.padGet", type<(folder?: unknown) => unknown>),
  "todos:pad-set": ask("todos.padSet", type<(folder?: unknown, text?: unknown) => unknown>),
  "todos:pad-make": ask("todos.padMake", type<(folder?: unknown) => unknown>),
  "todos:pad-undo": ask("todos.padUndo", type<(folder?: unknown) => unknown>),
};
