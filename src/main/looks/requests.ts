/*
 * Maps the names of requests to calls on the look store and the shots, leaving out who asked.
 */
import type { Handlers } from "../../bridge/table";
import type { Shots } from "./shots";
import type { LookStore } from "./store";

/**
 * A number that isn't whole gives false, and the store isn't called. For show, whatever isn't
 * "draft" means current; only true itself allows a shot.
 */
export const lookRequests = (looks: LookStore, shots: Shots): Handlers => ({
  "chatmod:state": looks.state,
  "chatmod:keep": (_asker, draftId) => looks.keep(draftId),
  "chatmod:undo": (_asker, draftId) => looks.undo(draftId),
  "chatmod:loadData": (_asker, draftId) => looks.loadData(draftId),
  "chatmod:show": (_asker, which) => looks.show(which === "draft" ? "draft" : "current"),
  "chatmod:switch": (_asker, to) => (to === "system" || Number.isInteger(to)) && looks.switchTo(to),
  "chatmod:rename": (_asker, n, name) => Number.isInteger(n) && typeof name === "string" && looks.rename(n, name),
  "chatmod:remove": (_asker, n) => Number.isInteger(n) && looks.remove(n),
  "shot:answer": (_asker, id, allowed) => shots.answer(String(id), allowed === true),
});
