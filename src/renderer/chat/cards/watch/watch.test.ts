/*
 * Pins down how watches, timetables and wake-ups are read from a tool call and its answer, and how
 * they are worded. The cases share one fixed NOW and a few sample answers, and `run` joins them
 * into the rows that the view functions take. Each view gets the row and a moment, so a case moves
 * time on by adding to NOW instead of waiting. The expected hours and weekdays are local ones,
 * built and read in the same time zone.
 */
import { describe, expect, test } from "vitest";
import { MINUTE } from "../../../../shared/times";
import type { ToolRun } from "../../row";
import { armedOf } from "./armed";
import { cronWords, field, nextCron } from "./cron";
import { dayWord, nextLabel } from "./dueTimes";
import { monitorView } from "./monitor";
import { scheduleView } from "./schedule";
import { jobId } from "./toolAnswers";

/** Wednesday, 30 December 2026, 17:53:12 */
const NOW = new Date(2026, 11, 30, 17, 53, 12).getTime();
/**
 * Months count from 0 here, so `local(2027, 1, 1, 9, 0)` is 1 February at 09:00.
 */
const local = (...parts: [number, number, number, number, number]) => new Date(...parts).getTime();

/**
 * Without `text` the row has no `result` at all, which stands for a call not yet answered. `more`
 * is spread last, so a case can replace the answer itself, as the failed ones do.
 */
const run = (name: string, input: ToolRun["input"], text?: string, more: Partial<ToolRun> = {}): ToolRun => ({
  id: "row",
  at: NOW,
  name,
  input,
  ...(text !== undefined && { result: { text, isError: false } }),
  ...more,
});

// As Claude Code answers.
const WATCHES =
  "Monitor started (task btcktuq9w, expires in 5m unless the source ends first; you get one notice at expiry).";
/**
 * 107 s after 17:53:12 is 17:54:59. `statedTime` rounds to the nearest five seconds, which gives
 * the full 17:55:00 that the cases below expect.
 */
const WAKES =
  "Next wakeup scheduled for 17:55:00 (in 107s). If you owe the user a status update this tick, write it now as ordinary response text; then end the turn — the harness re-invokes you when the wakeup fires or a task-notification arrives.";
/**
 * The stated run is 30 minutes later than the timetable's 9:00. That is within the hour of drift
 * that `timesOf` accepts, so later runs are moved by the same 30 minutes.
 */
const DAILY =
  "Scheduled recurring job 5923e667 (Every day at 9:00 AM). Next run: Dec 31 9:30am. Session-only (not written to disk, dies when Claude exits).";
/**
 * Here the stated time is a minute before the timetable's 18:30, and the stated one wins.
 */
const ONCE = "Scheduled one-shot task 64ec1b7d (30 18 30 12 *). Next run: Dec 30 6:29pm. It will fire once.";

// Day 6 still gets a weekday's name. Day 7 falls on today's own weekday, so from there on a date
// is given, as it is for days gone by.
test("days and times are named from today", () => {
  const at = (day: number) => local(2026, 11, 30 + day, 9, 5);
  expect([0, 1, 2, 6, 7, -1].map((day) => dayWord(at(day), NOW))).toEqual(
    ["Today", "Tomorrow", "Fri", "Tue", "6 Jan", "29 Dec"], // biome-ignore format: one line reads better
  );
  // For tomorrow this label names the weekday, where `dayWord` says "Tomorrow".
  expect([0, 1, 2].map((day) => nextLabel(at(day), NOW))).toEqual(["today 09:05", "Thu 09:05", "Fri 09:05"]);
});

describe("timetables", () => {
  // The words depend on `repeat` too: the same `0 9 3 2 *` is a date when it runs once and is
  // shown raw when it repeats. With four fields instead of five there are no words.
  test.each([
    ["*/15 * * * *", true, "every 15 minutes"],
    ["0 * * * *", true, "every hour at :00"],
    ["5 9 * * *", true, "every day at 09:05"],
    ["30 9 * * 1-5", true, "every weekday at 09:30"],
    ["0 9 * * 7", true, "every Sunday at 09:00"],
    ["0 9 3 2 *", false, "once, 3 Feb at 09:00"],
    ["0 9 3 2 *", true, "cron 0 9 3 2 *"],
    ["0 9 * * mon", true, "cron 0 9 * * mon"],
    ["0 9 * *", true, ""],
  ])("%s reads %s", (cron, repeat, words) => expect(cronWords(cron, repeat)).toBe(words));

  // The range is 0 to 7. So `5/2` starts at 5 and steps to 7, while `5-8` leaves the range and
  // makes the whole field invalid instead of being cut short.
  test.each([
    ["1-3,7", [1, 2, 3, 7]],
    ["*/4", [0, 4]],
    ["5/2", [5, 7]],
    ["5-7", [5, 6, 7]],
    ["5-8", undefined],
    ["3-1", undefined],
    ["*/0", undefined],
    ["mon", undefined],
    ["", undefined],
  ])("the field %s allows %j", (text, allowed) => {
    const values = field(text, 0, 7);
    expect(values && [...values]).toEqual(allowed);
  });

  // The search starts after the running minute: at 17:53:12 the time 17:53 has gone, so `53 17 * *
  // *` moves to the next day. A date that never comes, such as 31 February, must end in undefined
  // and not in an endless search.
  test.each([
    ["* * * * *", local(2026, 11, 30, 17, 54)],
    ["53 17 * * *", local(2026, 11, 31, 17, 53)],
    ["0 9 * * 5-7", local(2027, 0, 1, 9, 0)],
    ["0 9 * * 1-7", local(2026, 11, 31, 9, 0)],
    // Both the day of the month and that of the week.
    ["0 9 1 * 1", local(2027, 1, 1, 9, 0)],
    ["0 0 29 2 *", local(2028, 1, 29, 0, 0)],
    ["0 0 31 2 *", undefined],
    ["0 25 * * *", undefined],
  ])("%s comes next at its minute", (cron, at) => expect(nextCron(cron, NOW)).toBe(at));
});

// JSON keys are tried first, then words like "job" or "one-shot task" before the id. "identical"
// must not pass for "id" followed by a name, and a delay's answer holds no id.
test.each([
  ['{"jobId":"ab12"}', "ab12"],
  [DAILY, "5923e667"],
  [ONCE, "64ec1b7d"],
  ['job id: "x9y8z7"', "x9y8z7"],
  [WAKES, ""],
  ["identical to the last one", ""],
])("the job's id in %s", (text, id) => expect(jobId(text)).toBe(id));

// One firing leaves the watch "watching" or "fired" until its five minutes are up, then it counts
// as expired. An answer that names no limit never runs out, hence the 900 minutes.
describe("a watched command", () => {
  const watch = (more?: Partial<ToolRun>) => run("Monitor", { command: "make" }, WATCHES, more);
  test.each([
    ["starting", run("Monitor", {}), 0],
    ["failed", watch({ result: { text: "No", isError: true } }), 0],
    ["watching", watch(), MINUTE],
    ["fired", watch({ firings: [{ at: NOW, text: "x" }] }), MINUTE],
    ["expired", watch({ firings: [{ at: NOW, text: "x" }] }), 5 * MINUTE],
    ["ended", watch({ ended: NOW + 1 }), 9 * MINUTE],
    ["ended", watch({ lost: true }), MINUTE],
    ["ended", run("Monitor", {}, undefined, { lost: true }), MINUTE],
    ["watching", run("Monitor", {}, "Monitor started (task x)"), 900 * MINUTE],
  ])("is %s", (state, call, later) => expect(monitorView(call, NOW + later).state).toBe(state));

  // The answer came 60 s after the call, so the five minutes end at NOW + 6 min. Two minutes in, 4
  // remain and 1 of 5 has passed: a fill of 0.2.
  test("counts from when the person allowed it", () => {
    expect(monitorView(watch({ sec: 60 }), NOW + 2 * MINUTE)).toMatchObject({
      id: "btcktuq9w",
      remainingMs: 4 * MINUTE,
      fill: 0.2,
    });
  });
});

describe("a schedule", () => {
  // It asks for 60 s but is answered with 107 s, so a view that used the request would be seen to
  // be wrong. The empty reason makes the title fall back to the prompt's first line.
  const delay = (more?: Partial<ToolRun>) =>
    run("Schedule", { inSeconds: 60, reason: "", prompt: "look\nagain" }, WAKES, more);
  const daily = run("Schedule", { cron: "0 9 * * *", repeat: true, prompt: "p" }, DAILY);
  const once = run("Schedule", { cron: "30 18 30 12 *", repeat: false, prompt: "p" }, ONCE);
  // An answer without a time leaves only the requested 60 s, so it is due at 17:54:12.
  const plain = run("Schedule", { inSeconds: 60 }, "ok");
  // At 90 s it is 17:54:42, and 18 s are left until 17:55:00. A day later the repeating one looks
  // for 9:00 after 17:23:12, finds Friday and adds the 30 minutes again. `once` survives a lost
  // program until 18:29, and is lost an hour after NOW, at 18:53.
  test.each<[string, ToolRun, number, object]>([
    ["goes by when the program says it wakes", delay(), 90_000, { title: "look", state: "waiting", left: "18 s" }],
    ["that is due waits for its program", delay(), 5 * MINUTE, { state: "waiting", when: "Due since 17:55", left: "" }],
    ["woke it when it came", delay({ ended: NOW + 2 * MINUTE }), 9 * MINUTE, { state: "ran", when: "Ran at 17:55" }],
    ["went with its program", delay({ lost: true }), MINUTE, { state: "lost", when: "Was: today 17:55" }],
    ["was taken back", delay({ cancelled: true }), MINUTE, { state: "cancelled", when: "Was: today 17:55" }],
    ["was refused", delay({ result: { text: "No", isError: true } }), MINUTE, { state: "failed" }],
    ["of a program that says nothing ran in time", plain, MINUTE, { state: "ran", when: "Ran at 17:54", fill: 1 }],
    ["woke early", run("Schedule", { inSeconds: 60 }, "Cancelled early"), 0, { state: "ran", when: "Woke early" }],
    ["says no time", run("Schedule", {}, "ok"), 0, { state: "waiting", when: "at a time it did not say" }],
    [
      "repeats as late as it said",
      daily,
      0,
      { state: "repeats", when: "Next: Thu 09:30", repeat: "every day at 09:00" },
    ],
    ["repeats so each day", daily, 24 * 60 * MINUTE, { when: "Next: Fri 09:30", left: "15 h 37 m" }],
    ["outlives its program", { ...once, lost: true }, 0, { state: "waiting", when: "Today at 18:29" }],
    ["that nobody woke for is lost", { ...once, lost: true }, 60 * MINUTE, { state: "lost" }],
  ])("%s", (_, call, later, view) => expect(scheduleView(call, NOW + later)).toMatchObject(view));
});

test("only what still waits can be cancelled, by its own name", () => {
  const monitor = run("Monitor", { description: "the build" }, WATCHES, { firings: [{ at: NOW, text: "ok\nmore" }] });
  const daily = run("Schedule", { cron: "0 9 * * *", repeat: true, prompt: "p" }, DAILY);
  const wake = run("Schedule", { inSeconds: 60, prompt: "look" }, WAKES);
  // Five rows go in and three must come out, as the array's length is compared too: the cancelled
  // and the ended one drop out. The wake-up has no id, so its sentence names it by its title
  // alone. Its 108 s are past the 90 that are still said in seconds, and round to 2 min.
  expect(armedOf([monitor, daily, wake, { ...wake, cancelled: true }, { ...monitor, ended: NOW }], NOW)).toMatchObject([
    {
      title: "the build",
      detail: "fired 1× · last: ok",
      when: "5 min left",
      stop: "Please stop the monitor btcktuq9w (the build) with the TaskStop tool, and leave everything else running.",
    },
    {
      detail: "every day at 09:00",
      when: "Thu 09:30",
      stop: "Please cancel the scheduled job 5923e667 (p) with CronDelete.",
    },
    {
      detail: "once",
      when: "in 2 min",
      stop: "Please cancel the pending wake-up (look) by calling ScheduleWakeup with stop set to true.",
    },
  ]);
});
