// What an agent still watches and waits for.
import { inWords } from "../../../../shared/times";
import type { ToolRun } from "../../row";
import { textOf } from "../tools/readCall";
import { monitorView } from "./monitor";
import { rhythmOf, scheduleView } from "./schedule";
import { jobId } from "./toolAnswers";

/**
 * One line of the list of pending things. It holds finished text, so the list needs to know
 * nothing of monitors or schedules beyond the kind.
 */
export interface ArmedItem {
  /** The row of its card. */
  key: string;
  kind: "monitor" | "schedule";
  title: string;
  detail: string;
  when: string;
  /** The message that asks the agent to cancel it. */
  stop: string;
}

export const monitorTitle = ({ input }: ToolRun): string => textOf(input, "description") || "Watching a command";

function armedMonitor(run: ToolRun, now: number): ArmedItem[] {
  const view = monitorView(run, now);
  // A call still "starting" is left out: without an answer there is no task id to put into the
  // stop message.
  if (view.state !== "watching" && view.state !== "fired") return [];
  const title = monitorTitle(run);
  const lines = run.firings ?? [];
  // A firing can span lines; only the first is quoted. Two firings ending in "ok\nmore" give
  // "fired 2× · last: ok".
  const last = lines.at(-1)?.text.split("\n")[0];
  return [
    {
      key: run.id,
      kind: "monitor",
      title,
      detail: lines.length ? `fired ${lines.length}×${last ? ` · last: ${last}` : ""}` : "nothing yet",
      when: view.totalMs ? `${inWords(view.remainingMs)} left` : "until it is stopped",
      stop: `Please stop the monitor ${view.id} (${title}) with the TaskStop tool, and leave everything else running.`,
    },
  ];
}

function armedSchedule(run: ToolRun, now: number): ArmedItem[] {
  const view = scheduleView(run, now);
  // The check for a result also guards the read of its text below.
  if (!run.result || (view.state !== "waiting" && view.state !== "repeats")) return [];
  const { title, when, left, state } = view;
  const id = jobId(run.result.text);
  // An answer without a job id is taken as a wake-up, which is cancelled by another tool. For a
  // repeating schedule the "Next: " in front is cut.
  return [
    {
      key: run.id,
      kind: "schedule",
      title,
      detail: rhythmOf(run, view),
      when: state === "repeats" ? when.replace(/^Next: /, "") : left ? `in ${left}` : when,
      stop: id
        ? `Please cancel the scheduled job ${id} (${title}) with CronDelete.`
        : `Please cancel the pending wake-up (${title}) by calling ScheduleWakeup with stop set to true.`,
    },
  ];
}

/**
 * Callers of armedOf must filter with this first, since it treats every run not named "Monitor" as
 * a schedule.
 */
export const isWatch = ({ name }: ToolRun): boolean => name === "Monitor" || name === "Schedule";

/** In the order of the calls. */
export const armedOf = (runs: readonly ToolRun[], now: number): ArmedItem[] =>
  runs.flatMap((run) => (run.name === "Monitor" ? armedMonitor(run, now) : armedSchedule(run, now)));
