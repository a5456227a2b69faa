// When an agent is woken, and whether it was.
import { inWords } from "../../../../shared/times";
import type { ToolRun } from "../../row";
import { textOf } from "../tools/readCall";
import { cronWords, nextCron } from "./cron";
import { dayWord, nextLabel, timeOfDay } from "./dueTimes";
import { share } from "./monitor";
import { scheduledFor, statedTime } from "./toolAnswers";

export const SCHEDULE_STATE = {
  waiting: "Waiting",
  repeats: "Repeats",
  ran: "Woke it",
  cancelled: "Cancelled",
  lost: "Lost",
  failed: "Not scheduled",
} as const;

export interface ScheduleView {
  title: string;
  /** The timetable in words, or empty. */
  repeat: string;
  target?: number;
  state: keyof typeof SCHEDULE_STATE;
  when: string;
  /** The time left, or empty. */
  left: string;
  fill: number;
}

/** The program may run a timetable some minutes off, and by the same each time. */
const MOST_DRIFT_MS = 3_600_000;

/** When it wakes first, and for a timetable when it does next. */
function timesOf(run: ToolRun, at: number, now: number): { target?: number; next?: number } {
  const cron = textOf(run.input, "cron");
  const stated = statedTime(run);
  if (!cron) {
    const { inSeconds } = run.input;
    const asked = typeof inSeconds === "number" && inSeconds ? at + inSeconds * 1000 : undefined;
    return { target: stated ?? scheduledFor(run.result?.text ?? "") ?? asked };
  }
  const first = nextCron(cron, at);
  const target = stated ?? first;
  if (run.input.repeat !== true || (target !== undefined && target > now)) return { target, next: target };
  const drift = first === undefined || stated === undefined ? 0 : stated - first;
  const off = Math.abs(drift) <= MOST_DRIFT_MS ? drift : 0;
  const next = nextCron(cron, now - off);
  return { target, next: next === undefined ? target : next + off };
}

/** What the agent is told then. */
export function promptOf({ input }: ToolRun): string {
  const prompt = textOf(input, "prompt").trim();
  // The program's own mark for going on with what it repeats.
  return prompt.startsWith("<<") ? "carry on with the loop" : prompt;
}

export function scheduleView(run: ToolRun, now: number): ScheduleView {
  const { input, result, cancelled, lost, ended } = run;
  const cron = textOf(input, "cron");
  const repeats = cron !== "" && input.repeat === true;
  const at = run.at || now;
  const { target, next } = timesOf(run, at, now);
  const base = {
    title: textOf(input, "reason").trim() || promptOf(run).split("\n")[0]!.trim() || "Scheduled task",
    repeat: cron && cronWords(cron, repeats),
    target,
    left: "",
    fill: 0,
  };
  const was = (other: string) => (target === undefined ? other : `Was: ${nextLabel(target, now)}`);

  if (result?.isError) return { ...base, state: "failed", when: "" };
  if (!cancelled && /cancelled early|early-termination/i.test(result?.text ?? "")) {
    return { ...base, state: "ran", when: "Woke early", fill: 1 };
  }
  if (cancelled) return { ...base, state: "cancelled", when: was("Cancelled") };
  if (repeats) {
    if (next === undefined) return { ...base, state: "repeats", when: base.repeat };
    const when = `Next: ${nextLabel(next, now)}`;
    return { ...base, state: "repeats", when, left: inWords(next - now), fill: share(now - at, next - at) };
  }
  if (ended !== undefined) return { ...base, state: "ran", when: `Ran at ${timeOfDay(ended)}`, fill: 1 };
  // A timetable comes back with the conversation, but what its time went by without is over.
  if (lost && (!cron || (target !== undefined && now >= target))) return { ...base, state: "lost", when: was("Lost") };
  if (target === undefined) return { ...base, state: "waiting", when: "at a time it did not say" };
  if (now >= target) {
    const time = timeOfDay(target);
    // Its program still has something else to do.
    if (statedTime(run) !== undefined) return { ...base, state: "waiting", when: `Due since ${time}`, fill: 1 };
    return { ...base, state: "ran", when: `Ran at ${time}`, fill: 1 };
  }
  const when = `${dayWord(target, now)} at ${timeOfDay(target)}`;
  return { ...base, state: "waiting", when, left: inWords(target - now), fill: share(now - at, target - at) };
}

/** How a schedule's card and its line in a list call its rhythm. */
export const rhythmOf = ({ input }: ToolRun, { repeat }: ScheduleView): string =>
  repeat || (input.noop === true ? "a pause" : "once");
