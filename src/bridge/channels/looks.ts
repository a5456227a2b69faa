import { ask, type } from "../kinds";

// Chat looks and their widgets.
export const looks = {
  "chatmod:state": ask("chatModState", type<() => unknown>),
  "chatmod:keep": ask("chatModKeep", type<() => unknown>),
  "chatmod:undo": ask("chatModUndo", type<() => unknown>),
  "chatmod:switch": ask("chatModSwitch", type<(to?: unknown) => unknown>),
  "chatmod:rename": ask("chatModRename", type<(n?: unknown, name?: unknown) => unknown>),
  "chatmod:remove": ask("chatModRemove", type<(n?: unknown) => unknown>),
  "chatmod:loadData": ask("chatModLoadData", type<() => unknown>),
  "readings:series": ask("readingSeries", type<(agentId?: unknown, series?: unknown) => unknown>),
  "widgetfeeds:get": ask("widgetFeeds", type<() => unknown>),
};
