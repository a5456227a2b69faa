// What the person wrote in an agent's folder and hasn't saved or committed yet is kept elsewhere than in this page.
import type { UnsavedEdit } from "../../shared/code";
import { qm } from "../ui/qm";

/** So little of what was typed may be lost with the window. */
const KEEP_MS = 1000;

/** What is to be kept yet, with the clock that it waits for. */
const keeping = new Map<string, { keep: () => void; timer: ReturnType<typeof setTimeout> }>();
const keyOf = (agentId: string, path: string) => `${agentId}/${path}`;

addEventListener("pagehide", () => {
  for (const { keep, timer } of keeping.values()) {
    clearTimeout(timer);
    keep();
  }
});

/** Keeps it as it is by then: the first of it at once, since whoever removes the agent is told. */
export function keepSoon(agentId: string, path: string, edit: () => UnsavedEdit | undefined, isFirst = false): void {
  const key = keyOf(agentId, path);
  if (keeping.has(key)) return;
  const keep = () => {
    keeping.delete(key);
    const now = edit();
    if (now) qm.code.keepUnsaved(agentId, path, now);
  };
  if (isFirst) keep();
  keeping.set(key, { keep, timer: setTimeout(keep, KEEP_MS) });
}

/** It was saved or given up. Kept on, it would come back in a window that is opened later, as an edit of then. */
export function dropKept(agentId: string, path: string): void {
  const key = keyOf(agentId, path);
  clearTimeout(keeping.get(key)?.timer);
  keeping.delete(key);
  qm.code.keepUnsaved(agentId, path, null);
}
