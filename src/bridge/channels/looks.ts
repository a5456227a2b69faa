import type { Series } from "../../shared/looks/look";
import type { ChatModState, Feeds } from "../../shared/looks/state";
import { ask, texts, type } from "../kinds";

// Chat looks and their widgets. What the person decides of a draft names the one that they saw.
export const looks = {
  "chatmod:state": ask("chatModState", type<() => ChatModState>),
  "chatmod:keep": ask("chatModKeep", texts<(draftId: string) => void>),
  "chatmod:undo": ask("chatModUndo", texts<(draftId: string) => void>),
  "chatmod:loadData": ask("chatModLoadData", texts<(draftId: string) => void>),
  "chatmod:show": ask("chatModShow", type<(which: "current" | "draft") => void>),
  "chatmod:switch": ask("chatModSwitch", type<(to: "system" | number) => boolean>),
  "chatmod:rename": ask("chatModRename", type<(n: number, name: string) => boolean>),
  "chatmod:remove": ask("chatModRemove", type<(n: number) => boolean>),
  "readings:series": ask("readingSeries", type<(agentId: string, series: Series[]) => Record<string, number | null>>),
  "widgetfeeds:get": ask("widgetFeeds", type<() => Feeds>),
  "shot:answer": ask("answerShot", type<(id: string, allowed: boolean) => void>),
};
