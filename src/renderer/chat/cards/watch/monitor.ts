// How far a watched command has got.
import type { ToolRun } from "../../row";
import { answeredAt, monitorTask } from "./toolAnswers";

export const STATE = {
  starting: "Starting",
  watching: "Watching",
  fired: "Fired",
  ended: "Ended",
  expired: "Expired",
  failed: "Not started",
} as const;

export interface MonitorView {
  /** The task's id, or empty. */
  id: string;
  remainingMs: number;
  /** 0 when the watch has no end of its own. */
  totalMs: number;
  /** The share of its time that is gone. */
  fill: number;
  state: keyof typeof STATE;
}

export const share = (part: number, whole: number): number => (whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 0);

function stateOf({ result, ended, firings, lost }: ToolRun, isOver: boolean): MonitorView["state"] {
  if (result?.isError) return "failed";
  if (ended !== undefined) return "ended";
  if (!result) return lost ? "ended" : "starting";
  if (isOver) return "expired";
  if (lost) return "ended";
  return firings?.length ? "fired" : "watching";
}

export function monitorView(run: ToolRun, now: number): MonitorView {
  const { id, ms } = monitorTask(run.result?.text ?? "");
  const given = run.input.timeout_ms;
  const totalMs = ms || (typeof given === "number" ? given : 0);
  const remainingMs = Math.max(0, (run.at ? answeredAt(run) : now) + totalMs - now);
  const gone = totalMs - remainingMs;
  return { id, remainingMs, totalMs, fill: share(gone, totalMs), state: stateOf(run, totalMs > 0 && !remainingMs) };
}
