import { useState } from "react";
import { listGroups } from "../todoView";

/**
 * Which lists are drawn in full, and which without an open task as tiles. That is judged whenever `moment` changes: in
 * between a list stays where it is, whatever becomes of its tasks under the pointer. Without lists, nothing is judged. It is
 * judged once more when all tasks are there (`isWhole`), and what the person opened by then stays open.
 */
export function useGroups(
  moment: string,
  lists: readonly string[] | undefined,
  openCount: (list: string) => number,
  isWhole: boolean,
) {
  const [judged, setJudged] = useState({
    moment: "",
    isWhole,
    active: new Map<string, boolean>() as ReadonlyMap<string, boolean>,
    /** Opened by the person. */
    expanded: new Set<string>() as ReadonlySet<string>,
  });
  if (judged.moment !== moment || judged.isWhole !== isWhole) {
    const active = lists ? new Map(lists.map((list) => [list, openCount(list) > 0])) : judged.active;
    setJudged({ moment, isWhole, active, expanded: judged.moment === moment ? judged.expanded : new Set() });
  }
  const { active, quiet } = listGroups(lists ?? [], openCount, judged.active);
  return {
    active,
    quiet,
    expanded: judged.expanded,
    expand: (list: string) => setJudged((now) => ({ ...now, expanded: new Set([...now.expanded, list]) })),
    /** For a list that gets a task. */
    activate: (list: string) => setJudged((now) => ({ ...now, active: new Map(now.active).set(list, true) })),
  };
}
