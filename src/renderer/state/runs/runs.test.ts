/*
 * Builds runs from short lists of events and checks what the views derive from them: gate tiles
 * and groups, time bars and medians, the week, the story, and the tallies of steps. The events
 * shared at the top are combined into histories, in the order in which they happened. Where time
 * matters, a test places events by the minute through `timed` or sets the start and end on the
 * finished run. The set of waiting runs comes from `waitingOf`, except in the week's test, which
 * names it by hand.
 */
import { expect, test } from "vitest";
import { DAY, MINUTE } from "../../../shared/times";
import { STANDARD, toRunWorkflow } from "../../../shared/workflows/definition";
import { flow, runOf, step, submitted, type Told } from "../../../shared/workflows/fixture";
import type { Run } from "../../../shared/workflows/run";
import type { StepCtx } from "../../../shared/workflows/steps";
import { waitsOf } from "../../../shared/workflows/waits";
import { landing, timelineOf } from "./story";
import { dayOutcomes, invocations, stepCounts, stepLines, stepSummary, troubleByWorkflow } from "./tallies";
import { GROUP_STANDS, gateTiles, groupKeyOf, groupRuns, runsWithin, runVerdict } from "./tiles";
import { ledgerRow, ledgerTotals, runBar } from "./time";
import { headline, needsLook, weekDays } from "./week";

/**
 * One context serves all runs, so two results differ because of the runs and not because of the
 * context.
 */
const ctx: StepCtx = { auditOn: true, approved: true };
const ctxFor = () => ctx;
const standard = toRunWorkflow(STANDARD);
/**
 * Has a check that runs a command, for the cases where one fails, is tried again or is skipped.
 */
const legacy = flow(
  { id: "plan", kind: "plan" },
  { id: "build", kind: "work" },
  { id: "check", kind: "check", run: "npm test" },
  { id: "merge", kind: "merge" },
);

const approved: Told = { k: "plan", state: "approved" };
const landed: Told = { k: "merge", head: "a1", how: "checked", held: [] };
const finish: Told = { k: "done" };
/**
 * `more` is spread last, so a case can replace a default, as the overlap case does with a check of
 * three minutes.
 */
const check = (ok: boolean, more: object = {}): Told => ({
  k: "check",
  step: "check",
  ok,
  head: "a1",
  attempt: 1,
  exit: ok ? 0 : 1,
  timedOut: false,
  ms: 1,
  tail: "",
  ...more,
});
/**
 * Cut by position below: `slice(0, 4)` drops the finish and `slice(1)` the first submission. An
 * event inserted here shifts those cases.
 */
const through = [submitted(), approved, step("build"), step("review"), finish];
/**
 * There are five tiles to a run. In the cases below the first follows the plan, the second the
 * check and the fourth the push or landing; the fifth is bad only for the run that began from a
 * commit.
 */
const kinds = (run: Run) =>
  gateTiles(run, ctx)
    .map(({ kind }) => kind)
    .join(" ");
const waitingOf = (runs: Run[]) => new Set(runs.filter((run) => waitsOf(run, ctx).length > 0).map(({ id }) => id));
/**
 * The group depends on more than the tiles, so the run and its waiting state go in as well.
 */
const stands = (run: Run) => GROUP_STANDS[groupKeyOf(run, gateTiles(run, ctx), waitingOf([run]))];

// A wait tile alone doesn't mean that the person is asked: the first two cases have the same
// tiles, but only the submitted plan needs you. Likewise, approving the push changes the group and
// no tile. A check that passes on a later try keeps its trouble tile and still lands clean; one
// that was skipped and landed past does not.
test.each<[string, Run, string, string]>([
  ["its plan is still to come", runOf(standard, []), "wait na na na ok", "still open"],
  ["its plan waits", runOf(standard, [submitted()]), "wait na na na ok", "needs you"],
  ["it is being built", runOf(standard, [submitted(), approved]), "ok na na na ok", "still open"],
  ["it is done but not pushed", runOf(standard, through), "ok na na wait ok", "needs you"],
  ["its push was approved", runOf(standard, [...through, step("pr", "approved")]), "ok na na wait ok", "still open"],
  ["it is pushed", runOf(standard, [...through, landed]), "ok na na ok ok", "landed clean"],
  [
    "its push was skipped",
    runOf(standard, [...through.slice(0, 4), step("pr", "skipped"), finish]),
    "ok na na na ok",
    "landed clean",
  ],
  [
    "a follow-up to the pushed task isn't pushed yet",
    runOf(standard, [...through, landed, { k: "round", round: 2 }, { k: "done", round: 2 }]),
    "ok na na wait ok",
    "still open",
  ],
  [
    "it landed past a failed check",
    runOf(legacy, [
      submitted(),
      approved,
      step("build"),
      step("check", "skipped"),
      finish,
      { ...landed, how: "anyway" },
    ]),
    "ok bad na bad ok",
    "landed with trouble",
  ],
  [
    "the check passed on a later try",
    runOf(legacy, [submitted(), approved, step("build"), check(false), check(true), finish, landed]),
    "ok trouble na ok ok",
    "landed clean",
  ],
  ["the person ended it", runOf(standard, [submitted(), { k: "stop" }]), "na na na na ok", "ended by you"],
  ["it began from a commit", runOf(undefined, [finish], { auto: true }), "na na na na bad", "not announced"],
])("when %s", (_, run, tiles, group) => {
  expect([kinds(run), stands(run)]).toEqual([tiles, group]);
});

test("the groups stand in their order, the newest run first, with a note on second tries", () => {
  // The plan is sent back once and then approved, which is the second try that the note counts.
  const again: Told[] = [submitted(), { k: "plan", state: "changes" }, submitted(), ...through.slice(1), landed];
  const runs = [
    runOf(standard, [...through, landed], { run: "old" }),
    { ...runOf(standard, again, { run: "new" }), startedAt: 5 },
    runOf(standard, [submitted()], { run: "asks" }),
  ];
  // Groups without runs are left out. "new" comes before "old" by its start, though it was given
  // after it.
  expect(
    groupRuns(runs, ctxFor, waitingOf(runs)).map(({ title, note, runs: own }) => [
      title,
      note,
      own.map(({ id }) => id),
    ]),
  ).toEqual([
    ["Needs you", "", ["asks"]],
    ["Landed clean", "1 needed a second try", ["new", "old"]],
  ]);
});

/** A run whose events came at these minutes. */
function timed(workflow: Run["workflow"], events: [number, Told][], begun: object = {}): Run {
  // An event's own fields are spread after `t`, and `begun` after the start at zero, so either can
  // set another time.
  return runOf(
    workflow,
    events.map(([minute, event]) => ({ t: minute * MINUTE, ...event })),
    { t: 0, ...begun },
  );
}

test("the time bar leaves pauses between rounds out, and shared time goes to what began first", () => {
  // The total is 10 minutes in each round, without the hour from 10 to 70. The person's waits are
  // 2 to 5 and 6 to 8, together 5 minutes; drawn as one stretch ending at 8, they leave 3 minutes
  // of work before and 2 + 10 after.
  const plans = timed(standard, [
    [2, submitted()],
    [5, { k: "plan", state: "changes" }],
    [6, submitted()],
    [8, approved],
    [10, finish],
    [70, { k: "round", round: 2 }],
    [80, { k: "done", round: 2 }],
  ]);
  // Five minutes in two waits are one stretch that ends at the approval.
  expect(runBar(plans, 0)).toEqual({
    totalMs: 20 * MINUTE,
    segments: [
      { kind: "work", ms: 3 * MINUTE },
      { kind: "you", ms: 5 * MINUTE },
      { kind: "work", ms: 12 * MINUTE },
    ],
  });
  // The check ended at 6 and took 3 minutes, so it began at 3, before the plan's wait at 4. The
  // minutes from 4 to 6 therefore go to the check, and the wait keeps 6 to 10.
  const overlap = timed(legacy, [
    [4, submitted()],
    [6, check(false, { ms: 3 * MINUTE })],
  ]);
  expect(runBar(overlap, 10 * MINUTE)?.segments).toEqual([
    { kind: "work", ms: 3 * MINUTE },
    { kind: "fail", ms: 3 * MINUTE },
    { kind: "you", ms: 4 * MINUTE },
  ]);
  // A run that began from a commit has no wall time: null, not zero, so that it can't pass for a
  // very short run.
  const fromCommit = runOf(undefined, [finish], { auto: true });
  expect(ledgerRow(fromCommit, runBar(fromCommit, 9))).toMatchObject({ wallMs: null, youMs: 0 });
});

test("the median is of finished runs", () => {
  const row = (minutes: number, finished = true) => ({ finished, wallMs: minutes * MINUTE, youMs: 1, commits: 0 });
  // The finished runs sort to 1, 2, 3 and 10, and the middle pair gives 2.5. The unfinished 99
  // stays out of the median, but its time still counts in `youMs`.
  expect(ledgerTotals([row(10), row(1), row(3), row(2), row(99, false)])).toEqual({
    medianWallMs: 2.5 * MINUTE,
    youMs: 5,
  });
  expect(ledgerTotals([row(1, false)]).medianWallMs).toBeNull();
});

test("the week takes in what was open in it", () => {
  // A Wednesday.
  const now = new Date(2026, 11, 30, 12).getTime();
  const at = (days: number, run: Run, over?: number): Run => {
    // The end that the fixture gave is dropped, so a run is open unless `over` is passed.
    const { endedAt: _, ...rest } = run;
    return { ...rest, startedAt: now - days * DAY, ...(over !== undefined && { endedAt: now - over * DAY }) };
  };
  const runs = [
    at(4, runOf(standard, [submitted()], { run: "open since Saturday" })),
    at(4, runOf(standard, [...through, landed], { run: "over on Sunday" }), 3),
    at(1, runOf(standard, [...through, landed], { run: "Tuesday" }), 1),
    at(0, runOf(standard, [submitted(), approved], { run: "today" })),
  ];
  const days = weekDays(runs, ctxFor, new Set(["open since Saturday", "today"]), now);
  // The week begins on Monday. The run open since Saturday is put on that first day, and the one
  // that ended on Sunday is gone.
  expect(days.map((day) => day.runs.map(({ id }) => id).join())).toEqual([
    "open since Saturday",
    "Tuesday",
    "today",
    ...["", "", "", ""],
  ]);
  expect(days.findIndex(({ today }) => today)).toBe(2);
  // With room for one, the newer run is shown and the other is only counted.
  expect(needsLook(days, 1)).toMatchObject({ shown: [{ id: "today", label: "Wed", kind: "wait" }], more: 1 });
  // What waits for the agent alone wants no look.
  expect(needsLook(weekDays(runs, ctxFor, new Set(), now))).toEqual({ shown: [], more: 0 });
  expect(headline(runs, ctxFor)).toEqual({ finished: 2, metEvery: 2 });
  // An open run stays in however long ago it began; the one that ended three days ago falls out of
  // the two days.
  expect(runsWithin(runs, 2, now).map(({ id }) => id)).toEqual(["open since Saturday", "Tuesday", "today"]);
  expect(runVerdict(gateTiles(runs[2]!, ctx))).toBe("ok");
});

test("the story tells what happened, in its order", () => {
  const run = timed(legacy, [
    [1, submitted()],
    [3, { k: "plan", state: "changes" }],
    [4, submitted()],
    [5, approved],
    [6, step("build")],
    [6, { k: "commit", sha: "0123456789", subject: "x".repeat(71), flagged: true }],
    [7, check(false)],
    [8, check(false)],
    [9, check(true)],
    [10, { k: "item", title: "A second door" }],
    [11, { k: "trouble", step: "merge", label: "hook", command: "git push origin", error: "no" }],
    [12, { k: "skipask", steps: ["merge"], why: "Nothing changed." }],
  ]);
  const lines = timelineOf(run, 0).map(({ at, kind, text, sub }) =>
    [at / MINUTE, kind, text, ...(sub ? [sub] : [])].join(" | "),
  );
  // Twelve events make eight lines, the beginning included: the four about the plan fold into one,
  // and so do the three checks. The 3m are the waits from 1 to 3 and from 4 to 5, without the
  // minute of rewriting between them. Each check says attempt 1, so the tries are counted from the
  // events.
  expect(lines).toEqual([
    "0 | ok | Began by the agent · Flow",
    "5 | trouble | Plan approved after 3m, sent back once",
    "6 | ok | Build done",
    `6 | trouble | Commit 0123456: ${"x".repeat(69)}… | Made with no open task.`,
    "9 | trouble | Check failed 2 times, passed on try 3",
    "10 | add | Added: A second door | The run was at Check.",
    "11 | bad | Push failed",
    "12 | wait | Asked to skip Land | Nothing changed.",
  ]);
});

test("a landing says what it went past", () => {
  const run = runOf(standard, through);
  const held = ["The review has not run for this branch yet.", "Pushed without the hold: git push --no-verify."];
  // The line about the hold isn't an unmet step, so it gets a sentence of its own after the
  // others.
  expect(landing(run, { t: 1, head: "a", how: "anyway", held }).text).toBe(
    "Pushed anyway. Not met: the review has not run for this branch yet. The hold itself was skipped: git push --no-verify.",
  );
  const unapproved = ['"Pull request" has not been approved.'];
  // `merged` turns "Pushed" into "Landed".
  expect(landing(run, { t: 1, head: "a", how: "anyway", held: unapproved, merged: true }).text).toBe(
    'Landed anyway. Not met: "Pull request" has not been approved.',
  );
});

test("steps are counted where they came to an end, and the worst stand first", () => {
  const skipped = (run: string, why: string) =>
    runOf(standard, [submitted(), approved, step("build"), step("review", "skipped", { note: why })], { run });
  const runs = [
    skipped("a", "Too small"),
    skipped("b", "In a hurry"),
    skipped("c", "Too small"),
    runOf(standard, [submitted(), approved, step("build"), step("review"), step("pr", "declined")], { run: "d" }),
    runOf(standard, [submitted()], { run: "e" }),
    runOf(undefined, [finish], { run: "f", auto: true }),
  ].map((run, at) => ({ ...run, startedAt: at }));
  // Run e never got as far as the review, so it counts neither as met nor as skipped.
  expect(stepCounts(runs, ctxFor).find(({ name }) => name === "Review")).toMatchObject({ met: 1, skipped: 3 });
  expect(stepSummary(stepLines(runs[3]!, ctx))).toEqual({
    text: "3 of 4 met · Pull request failed",
    tone: "bad",
  });
  const [only] = troubleByWorkflow(runs, ctxFor);
  // Runs a, b and c met 2 of 3 steps each and d met 3 of 4; e is still at its plan and adds
  // nothing. That makes 9 of 13. The run from a commit has no workflow to count under.
  expect(only).toMatchObject({ name: "Standard", runs: 5, met: 9, of: 13, clean: ["Plan", "Build"] });
  // One failure stands ahead of three skips. The reason is the one given most often, and the card
  // leads to the latest run that gave it.
  expect(only!.cards).toMatchObject([
    { step: "Pull request", failed: 1, runId: "d" },
    { step: "Review", skipped: 3, reason: "Too small", runId: "c" },
  ]);
  // Out of sight of the ticks, a card still leads somewhere.
  expect(troubleByWorkflow(runs, ctxFor, 2)[0]!.cards[1]).toMatchObject({ reason: "", runId: "a" });
  expect(invocations(runs)).toEqual({ byWorkflow: [{ name: "Standard", runs: 5 }], total: 5, fromCommit: 1 });
  // The five open runs began long before the two days asked for, so they count on the first. Each
  // counts once: a, b and c skipped a review but wait for the person, so with e they make the 4
  // under `needs`.
  expect(dayOutcomes(runs, 2, 40 * DAY, ctxFor, waitingOf(runs))).toEqual([
    { ok: 0, needs: 4, failed: 1, skipped: 0 },
    { ok: 0, needs: 0, failed: 0, skipped: 0 },
  ]);
});
