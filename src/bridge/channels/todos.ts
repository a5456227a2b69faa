import type { BoardAnswer, BulkOp, NewTodo, TodoPatch } from "../../shared/todos/board";
import type { TidyPlan, TidyResult } from "../../shared/todos/cleanup";
import { ask, texts, type } from "../kinds";

// The todo boards.
export const todos = {
  // With the version that the page holds, only what changed since.
  "todos:get": ask("todos.get", texts<(folder: string, since?: string) => BoardAnswer>),
  "todos:add": ask("todos.add", type<(folder: string, todo: NewTodo) => void>),
  "todos:update": ask("todos.update", type<(folder: string, id: string, patch: TodoPatch) => void>),
  // Answers the message that the page then sends to the agent.
  "todos:ask": ask(
    "todos.ask",
    texts<(folder: string, id: string, agentId: string, mode: string, words: string) => string>,
  ),
  "todos:tidy-inbox": ask("todos.tidyInbox", texts<(folder: string) => number>),
  // Reads every title and changes nothing; how far it is comes as a push.
  "todos:tidy-plan": ask("todos.tidyPlan", texts<(folder: string) => TidyPlan>),
  "todos:tidy-apply": ask("todos.tidyApply", type<(folder: string, plan: TidyPlan) => TidyResult>),
  "todos:tidy-cancel": ask("todos.tidyCancel", texts<(folder: string) => void>),
  "todos:tidy-can-undo": ask("todos.tidyCanUndo", texts<(folder: string) => boolean>),
  "todos:tidy-undo": ask("todos.tidyUndo", texts<(folder: string) => void>),
  "todos:remove": ask("todos.remove", texts<(folder: string, id: string) => void>),
  "todos:done": ask("todos.done", texts<(folder: string, id: string) => void>),
  "todos:reopen": ask("todos.reopen", texts<(folder: string, id: string) => void>),
  // `index` counts all other tasks of the list: finished ones and parts, too.
  "todos:move": ask("todos.move", type<(folder: string, id: string, list: string, index: number) => void>),
  "todos:add-list": ask("todos.addList", texts<(folder: string, name: string) => void>),
  "todos:add-label": ask("todos.addLabel", texts<(folder: string, name: string, color?: string) => void>),
  "todos:rename-label": ask("todos.renameLabel", texts<(folder: string, from: string, to: string) => void>),
  "todos:recolor-label": ask("todos.recolorLabel", texts<(folder: string, name: string, color: string) => void>),
  "todos:remove-label": ask("todos.removeLabel", texts<(folder: string, name: string) => void>),
  "todos:rename-list": ask("todos.renameList", texts<(folder: string, from: string, to: string) => void>),
  "todos:remove-list": ask("todos.removeList", texts<(folder: string, name: string) => void>),
  "todos:needs-you": ask("todos.needsYou", texts<(folder: string) => number>),
  // Answers how many tasks it changed.
  "todos:bulk": ask("todos.bulk", type<(folder: string, ids: string[], op: BulkOp) => number>),
  "todos:pad-get": ask("todos.padGet", texts<(folder: string) => string>),
  // With the pad that the page knew before, what others wrote there since stays. Answers the pad as it is now.
  "todos:pad-set": ask("todos.padSet", texts<(folder: string, text: string, before?: string) => string>, "pads"),
  // Both answer a number of tasks: those made, and those taken back.
  "todos:pad-make": ask("todos.padMake", texts<(folder: string) => number>, "pads"),
  "todos:pad-undo": ask("todos.padUndo", texts<(folder: string) => number>, "pads"),
};
