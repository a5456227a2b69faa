import type { Handlers } from "../../bridge/table";
import type { LookStore } from "./store";

export const lookRequests = ({ state, keep, undo, loadData, switchTo, rename, remove }: LookStore): Handlers => ({
  "chatmod:state": state,
  "chatmod:keep": (_asker, draftId) => keep(String(draftId)),
  "chatmod:undo": (_asker, draftId) => undo(String(draftId)),
  "chatmod:loadData": (_asker, draftId) => loadData(String(draftId)),
  "chatmod:switch": (_asker, to) => (to === "system" || Number.isInteger(to)) && switchTo(to),
  "chatmod:rename": (_asker, n, name) => Number.isInteger(n) && typeof name === "string" && rename(n, name),
  "chatmod:remove": (_asker, n) => Number.isInteger(n) && remove(n),
});
