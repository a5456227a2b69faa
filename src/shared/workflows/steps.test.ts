/*
 * Pins down how the events of a run become the states of its steps, and what is derived from those
 * states. The long table turns a list of events into a run with runOf, passes it to stepStates and
 * compares the result as one line of text. The tests behind it use the same events for earlier
 * rounds, for work added to an open run, and for what is asked of the person. The order of events
 * is part of each case: the same commit means something else before an approval than after it.
 */
import { describe, expect, test } from "vitest";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "./definition";
import { flow, runOf, step, submitted, type Told } from "./fixture";
import { lanesOf, openLane } from "./lanes";
import { auditSetAside, pendingPlans, readyForAudit, refusedAsk, skipsEverything, toRunSteps } from "./questions";
import { type StepCtx, type StepView, stepStates } from "./steps";

const standard = toRunWorkflow(STANDARD);

/**
 * Has no `head`, and a check recorded for "h" counts as it is. Only the case that sets `head` to
 * "i" makes that result one for another commit.
 */
const ctx: StepCtx = { auditOn: true, approved: true };
/**
 * Their order here is their order in the expected texts. "approved" is the flag of a step, not the
 * field of the same name in ctx.
 */
const flags = ["toRun", "awaiting", "approved", "gated"] as const;
/** "plan running, pr pending gated" */
const told = (states: StepView[]) =>
  states
    .map((step) => [step.id, step.state, step.tries, ...flags.filter((flag) => step[flag])].filter(Boolean).join(" "))
    .join(", ");

/**
 * The plan is handed in before it is approved, as in a real log; `built` goes on from there to
 * where only the push is left.
 */
const planned = [submitted(), { k: "plan", state: "approved" }] as const;
const built = [...planned, step("build"), step("review")];
const commit = (sha: string): Told => ({ k: "commit", sha, subject: "s" });
const landed = { k: "merge", head: "h", how: "checked", held: [] } as const;
/**
 * The default head is the one that `audit` and `landed` name as well, so all three speak of the
 * same commit.
 */
const check = (ok: boolean, head = "h"): Told => ({ k: "check", step: "test", ok, head });

/**
 * With this gate a check that passes isn't through yet: it waits until the person approves it.
 */
const tested = flow({ id: "build", kind: "work" }, { id: "test", kind: "check", run: "npm test", gate: "approve" });
/**
 * After one failure the step still runs, with 1 try counted; after these three it has failed. A
 * "rerun" behind them sets it running again, and the count is gone from the text.
 */
const failures = [step("build"), check(false), check(false), check(false)];
/**
 * The person comes in three times here: to press Run, to see the findings, and to approve. The
 * cases below stop at each of these.
 */
const audited = flow({ id: "build", kind: "work" }, { id: "audit", kind: "audit", gate: "approve", start: "run" });
const finding = { kind: "out-of-scope", text: "x" };
const audit: Told = { k: "audit", head: "h", state: "done", findings: [finding] };
/**
 * Sending "ok" back sets that step running while "build" stays passed; when "build" is reported
 * once more, "ok" waits again.
 */
const asked = flow({ id: "build", kind: "work" }, { id: "ok", kind: "approve" }, { id: "go", kind: "merge" });
/**
 * "a" waits for Run before the agent begins, "b" for the person after the agent has reported it.
 */
const onRun = flow({ id: "a", kind: "work", start: "run" }, { id: "b", kind: "work", by: "person", gate: "approve" });

// Each row has a name, a workflow, the events, the expected text and, where needed, changes to
// ctx. Several rows differ from a neighbour by one event, so that the difference shows what the
// event does: a commit behind an approved push makes it wait and be gated again. The row with
// "constructor" guards the lookup of pressed Runs by step id: in an ordinary object that name
// finds an inherited value, and the step would seem started though nobody pressed Run.
test.each<[string, RunWorkflow | undefined, Told[], string, Partial<StepCtx>?]>([
  ["no workflow", undefined, [], ""],
  ["a task begins", standard, [], "plan running, build pending, review pending, pr pending gated"],
  ["the plan waits", standard, [submitted()], "plan waiting, build pending, review pending, pr pending gated"],
  ["the plan is approved", standard, [...planned], "plan passed, build running, review pending, pr pending gated"],
  [
    "the hold was lifted",
    standard,
    [{ k: "plan", state: "released" }],
    "plan passed, build running, review pending, pr pending gated",
  ],
  [
    "work was reported without a plan",
    standard,
    [step("build")],
    "plan skipped, build passed, review running, pr pending gated",
  ],
  [
    "with the least care a plan may be left out",
    standard,
    [],
    "plan skipped, build running, review pending, pr pending gated",
    { auditOn: false },
  ],
  [
    "one that is handed in is read",
    standard,
    [submitted()],
    "plan waiting, build pending, review pending, pr pending gated",
    { auditOn: false },
  ],
  ["the push waits", standard, built, "plan passed, build passed, review passed, pr waiting awaiting gated"],
  [
    "it is approved",
    standard,
    [...built, step("pr", "approved")],
    "plan passed, build passed, review passed, pr waiting approved",
  ],
  [
    "a commit takes that back",
    standard,
    [...built, step("pr", "approved"), commit("a")],
    "plan passed, build passed, review passed, pr waiting awaiting gated",
  ],
  [
    "refused after all, and asked for again",
    standard,
    [...built, step("pr", "approved"), step("pr", "declined"), step("pr", "reopen")],
    "plan passed, build passed, review passed, pr waiting awaiting gated",
  ],
  ["pushed", standard, [...built, landed], "plan passed, build passed, review passed, pr passed"],
  [
    "more work on it: its landing is still to come",
    standard,
    [...built, landed, { k: "done" }, { k: "round" }],
    "plan skipped, build running, review pending, pr pending gated",
  ],
  [
    "a step put back",
    standard,
    [...built, step("build", "reopen")],
    "plan passed, build running, review passed, pr pending gated",
  ],
  [
    "a step refused",
    standard,
    [...planned, step("build", "declined"), step("review")],
    "plan passed, build failed, review passed, pr pending gated",
  ],
  ["a step on Run", onRun, [], "a waiting toRun, b pending"],
  ["after Run", onRun, [{ k: "start", step: "a" }], "a running, b pending"],
  [
    "a step named as what every object has",
    flow({ id: "a", kind: "work", start: "run" }, { id: "constructor", kind: "work", start: "run" }),
    [{ k: "start", step: "a" }, step("a")],
    "a passed, constructor waiting toRun",
  ],
  ["the person has the last word", onRun, [{ k: "start", step: "a" }, step("a"), step("b")], "a passed, b waiting"],
  [
    "a push that was sent back is the agent's again",
    standard,
    [...built, step("pr", "changes")],
    "plan passed, build passed, review passed, pr running gated",
  ],
  [
    "with a commit it is asked about again",
    standard,
    [...built, step("pr", "changes"), commit("a")],
    "plan passed, build passed, review passed, pr waiting awaiting gated",
  ],
  [
    "and when the agent's turn is over",
    standard,
    [...built, step("pr", "changes"), step("pr", "rerun")],
    "plan passed, build passed, review passed, pr waiting awaiting gated",
  ],
  [
    "a review that was sent back",
    audited,
    [step("build"), audit, { k: "seen", head: "h", which: [0] }, step("audit", "changes")],
    "build passed, audit running",
  ],
  ["sent back", onRun, [{ k: "start", step: "a" }, step("a"), step("b"), step("b", "changes")], "a passed, b running"],
  ["an approval is reached", asked, [step("build")], "build passed, ok waiting, go pending"],
  [
    "the work before it is sent back",
    asked,
    [step("build"), step("ok", "changes")],
    "build passed, ok running, go pending",
  ],
  [
    "and done again",
    asked,
    [step("build"), step("ok", "changes"), step("build")],
    "build passed, ok waiting, go pending",
  ],
  ["a check is due", tested, [step("build")], "build passed, test running"],
  ["its command isn't approved", tested, [step("build")], "build passed, test waiting", { approved: false }],
  ["it failed once", tested, [step("build"), check(false)], "build passed, test running 1"],
  ["it failed for good", tested, failures, "build passed, test failed 3"],
  ["asked for again", tested, [...failures, step("test", "rerun")], "build passed, test running"],
  ["its command was declined", tested, [step("build"), step("test", "declined")], "build passed, test failed"],
  ["it passed", tested, [step("build"), check(true)], "build passed, test waiting awaiting"],
  [
    "it passed and is approved",
    tested,
    [step("build"), check(true), step("test", "approved")],
    "build passed, test passed",
  ],
  ["it passed for another commit", tested, [step("build"), check(true)], "build passed, test running", { head: "i" }],
  ["an audit on Run", audited, [step("build")], "build passed, audit waiting toRun"],
  ["its findings aren't seen", audited, [step("build"), audit], "build passed, audit waiting"],
  [
    "they are",
    audited,
    [step("build"), audit, { k: "seen", head: "h", which: [0] }],
    "build passed, audit waiting awaiting",
  ],
  ["no audits are asked for", audited, [step("build")], "build passed, audit skipped", { auditOn: false }],
  [
    "entries of added work don't count",
    standard,
    [...planned, step("build", "done", { item: 2 })],
    "plan passed, build running, review pending, pr pending gated",
  ],
])("%s", (_, workflow, events, expected, more) => {
  // What a row sets wins over the shared ctx; a row without changes spreads undefined, which adds
  // nothing.
  expect(told(stepStates(runOf(workflow, events), { ...ctx, ...more }))).toBe(expected);
});

// The third argument is the number of a round. The second round begins anew, yet the first keeps
// its passed steps and its landing; the run has two, so 3 finds nothing.
test("an earlier round can be asked for, one that isn't there has no steps", () => {
  const run = runOf(standard, [...built, landed, { k: "done" }, { k: "round" }]);
  expect(told(stepStates(run, ctx, 1))).toBe("plan passed, build passed, review passed, pr passed");
  expect(stepStates(run, ctx, 3)).toEqual([]);
});

describe("work added to an open task", () => {
  const item = (title: string): Told => ({ k: "item", title });
  // Written as number, title, the step that was begun when the work was added, the step where it
  // joins the rest, and its own states. "2 Window build>pr" was added when build had begun, and
  // joins at pr.
  const lanes = (events: Told[]) =>
    lanesOf(runOf(standard, events), ctx).map(
      ({ item, title, fork, join, steps }) => `${item} ${title} ${fork}>${join}: ${told(steps)}`,
    );

  test("goes through the steps before the push by itself", () => {
    // Both are added after the plan and the first build, so neither takes these as its own. Only
    // Window has a build reported under its number, 2, which passes its build and marks its plan
    // as skipped; Roof still begins with a plan.
    const events = [...planned, step("build"), item("Window"), item("Roof"), step("build", "done", { item: 2 })];
    expect(lanes(events)).toEqual([
      "2 Window build>pr: plan skipped, build passed, review running",
      "3 Roof build>pr: plan running, build pending, review pending",
    ]);
    // openLane looks at the newest work first, so Roof is found before Window. It names the first
    // open step of kind "work", which is build, although Roof's plan is what runs.
    expect(openLane(runOf(standard, events), ctx)).toMatchObject({ item: 3, step: { id: "build" } });
    // This plan is handed in after Roof was added, so it belongs to that lane, unlike the one in
    // `planned`.
    expect(lanes([...events, submitted()])[1]).toContain("plan waiting");
  });

  // The skip names no item, but a check is of the whole branch, so it counts in the lane, too. The
  // first build has no item either and doesn't count there: build passes only through the entry
  // for item 2.
  test("isn't held by a check that the person passed over", () => {
    const events = [step("build"), { k: "item", title: "Window" } as Told, step("test", "skipped")];
    const plain = flow({ id: "build", kind: "work" }, { id: "test", kind: "check" }, { id: "tidy", kind: "work" });
    const [lane] = lanesOf(runOf(plain, [...events, step("build", "done", { item: 2 })]), ctx);
    expect(told(lane!.steps)).toBe("build passed, test skipped, tidy running");
  });

  // Window was added before the second round began and is left out. Roof is still number 3, since
  // numbers go by the place among all the items of the run, not of the round.
  test("belongs to its round: a follow-up doesn't bring it back", () => {
    const later = [...planned, item("Window"), { k: "done" }, { k: "round" }, item("Roof")] as Told[];
    expect(lanes(later).map((lane) => lane.slice(0, 6))).toEqual(["3 Roof"]);
  });
});

// A second refusal with the note "later" is the person's answer, so the question is gone though
// the step stays refused. In a stopped run there is nothing left to go on with. `rest` has names,
// not ids, and only of steps behind the refused one.
test("a refused step asks how to go on, until the person said so", () => {
  const refused = [...planned, step("build", "declined")];
  const ask = (events: Told[]) => refusedAsk(runOf(standard, events), ctx);
  expect(ask(refused)).toEqual({ id: "build", name: "Build", skippable: false, rest: ["Review", "Pull request"] });
  expect(ask([...refused, step("build", "declined", { note: "later" })])).toBeUndefined();
  expect(ask([...refused, { k: "stop" }])).toBeUndefined();
});

// In the last case the plan of the first round was never decided, but only the latest round is
// looked at, and that has no plan yet.
test("a plan waits only where it can still be decided", () => {
  const waits = (events: Told[]) => pendingPlans([runOf(standard, events)]).length;
  expect(waits([submitted()])).toBe(1);
  expect(waits([submitted(), { k: "stop" }])).toBe(0);
  expect(waits([submitted(), { k: "done" }, { k: "round" }])).toBe(0);
});

test("what the office asks of a run", () => {
  // Build still stands before the audit here; once it is reported, nothing does, even though the
  // audit itself waits for Run.
  expect(readyForAudit(runOf(audited, []), ctx)).toBe(false);
  expect(readyForAudit(runOf(audited, [step("build")]), ctx)).toBe(true);
  // Without a workflow the entry is looked up under "audit". Standard has no step with that id, so
  // there the same entry says nothing.
  expect(auditSetAside(runOf(undefined, [step("audit", "skipped")]))).toBe(true);
  expect(auditSetAside(runOf(standard, [step("audit", "skipped")]))).toBe(false);
  // The same workflow twice, once stopped: only the open run gives a step, and of its two only "a"
  // waits for Run.
  const waiting = [runOf(onRun, []), runOf(onRun, [{ k: "stop" }])];
  expect(toRunSteps(waiting, () => ctx).map(({ step }) => step.id)).toEqual(["a"]);
  // The plan isn't among them and needn't be: skipsEverything asks only for the steps that aren't
  // plans or optional. One commit is enough to turn the answer, because then there is work to
  // lose.
  const question: Told = { k: "skipask", steps: ["build", "review", "pr"], why: "w" };
  expect(skipsEverything(runOf(standard, [question]))).toBe(true);
  expect(skipsEverything(runOf(standard, [question, commit("a")]))).toBe(false);
});
