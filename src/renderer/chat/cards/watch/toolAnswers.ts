// What the answers to watching a command and to scheduling a wake-up say.
import { recordIn } from "../../../../shared/clean";
import type { ToolRun } from "../../row";
import { MONTHS } from "./dueTimes";

/** The watched task's id, empty when the answer names none, and for how many ms it is watched. */
export function monitorTask(text: string): { id: string; ms: number } {
  const id = /task\s+([\w-]+)/.exec(text)?.[1] ?? "";
  const [, count, unit] = /expires in (\d+)\s*([smh])\b/.exec(text) ?? [];
  if (count) return { id, ms: Number(count) * { s: 1000, m: 60_000, h: 3_600_000 }[unit as "s" | "m" | "h"] };
  return { id, ms: Number(/timeout\s+(\d+)\s*ms/.exec(text)?.[1] ?? 0) };
}

/** The id that a schedule was answered with, or empty. */
export function jobId(text: string): string {
  const answer = recordIn(text);
  const id = answer.id ?? answer.jobId ?? answer.job_id;
  if (typeof id === "string" && id) return id;
  return /\b(?:job(?:\s+id)?|one-shot task|id)\b\s*[:=]?\s*["']?([\w-]{4,})/i.exec(text)?.[1] ?? "";
}

/** Waiting for the person's leave is no part of a watch or a delay. */
export const answeredAt = ({ at, sec = 0 }: ToolRun): number => at + sec * 1000;

/** A delay, of which the program keeps one at a time: the next takes its place. */
export const isOnlyWakeup = ({ result }: ToolRun): boolean => /^Next wakeup scheduled/.test(result?.text ?? "");

/**
 * When the program says that it will wake, which may be later than it was asked to. One that says so also tells when it
 * did wake.
 */
export function statedTime(run: ToolRun): number | undefined {
  const text = run.result?.text ?? "";
  const seconds = /\(in (\d+)s\)/.exec(text)?.[1];
  // It wakes on a full minute, which whole seconds from here may just miss.
  if (seconds) return Math.round((answeredAt(run) / 1000 + Number(seconds)) / 5) * 5000;
  const [, month = "", date, hour, minute, half] =
    /Next run: (\w{3}) (\d{1,2}) (\d{1,2}):(\d{2})\s*([ap])m/i.exec(text) ?? [];
  const place = MONTHS.indexOf(month);
  if (place < 0) return undefined;
  const day = new Date(answeredAt(run));
  const hours = (Number(hour) % 12) + (half!.toLowerCase() === "p" ? 12 : 0);
  // It leaves the year out.
  const year = day.getFullYear() + (place < day.getMonth() ? 1 : 0);
  return new Date(year, place, Number(date), hours, Number(minute)).getTime();
}

/** When an answer in JSON says that it will wake. */
export function scheduledFor(text: string): number | undefined {
  const { scheduledFor: at } = recordIn(text);
  return typeof at === "number" ? at : undefined;
}
