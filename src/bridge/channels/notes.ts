import { ask, type } from "../kinds";

// The notes window.
export const notes = {
  "notes:context": ask("notes.context", type<() => unknown>),
  "notes:list": ask("notes.list", type<(folder?: unknown) => unknown>),
  "notes:read": ask("notes.read", type<(folder?: unknown, id?: unknown) => unknown>),
  "notes:write": ask("notes.write", type<(folder?: unknown, id?: unknown, text?: unknown) => unknown>),
  "notes:create": ask("notes.create", type<(folder?: unknown) => unknown>),
  "notes:remove": ask("notes.remove", type<(folder?: unknown, id?: unknown) => unknown>),
  "notes:tasks": ask("notes.tasks", type<(folder?: unknown, id?: unknown, only?: unknown) => unknown>),
  "notes:agents": ask("notes.agents", type<(folder?: unknown) => unknown>),
  "notes:ask": ask(
    "notes.ask",
    type<(folder?: unknown, todoId?: unknown, agentId?: unknown, mode?: unknown, words?: unknown) => unknown>,
  ),
  "notes:shortcut": ask("notes.shortcut", type<() => unknown>),
  "notes:side": ask("notes.side", type<(extra?: unknown) => unknown>),
  "notes:toggle": ask("notes.toggle", type<() => unknown>),
  "notes:hide": ask("notes.hide", type<() => unknown>),
  "notes:pin": ask("notes.pin", type<(on?: unknown) => unknown>),
  "notes:pinned": ask("notes.pinned", type<() => unknown>),
};
