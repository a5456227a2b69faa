/*
 * Checks the engine's rules for what an agent reports and what its person decides: the order of
 * steps, skips, work sent back, refused steps and plans. `begun` gives an engine where "ann" has
 * one open task with the steps of the test. The tests call the engine directly, with no cards or
 * messages between, and read the outcome from the return value, from the exact words of a refusal,
 * or from `standing`, which writes the state of the steps as one line. The calls in a test build
 * on each other.
 */
import { describe, expect, test } from "vitest";
import { Refusal } from "../../shared/refusal";
import { flow, PLAN, standing, testEngine } from "./fixture";
import type { StepReports } from "./reports";

/**
 * `as const` keeps the kind as the literal "work", which the step type asks for, instead of any
 * string. What is passed in `more` comes last and can add a name, a gate or a start.
 */
const work = (id: string, more = {}) => ({ id, kind: "work", ...more }) as const;
const pr = { id: "pr", kind: "pr", start: "run" } as const;

/** An engine whose agent "ann" has begun a task. */
function begun(...steps: Parameters<typeof flow>[0]) {
  const { engine } = testEngine({ workflow: flow(steps) });
  return { engine, id: engine.tasks.begin("ann", "Door") };
}

describe("a report that can't be taken says what to do", () => {
  // The main work counts as item 1, so the addition "Window" is item 2. It goes only through
  // "build" and "test", not through "ship" or the pull request.
  function withItem() {
    const task = begun(
      work("build", { name: "Build" }),
      work("test", { name: "Test", optional: true }),
      work("ship", { name: "Ship", start: "run" }),
      pr,
    );
    task.engine.tasks.addition("ann", "Window");
    return task;
  }
  const all = "build, test, ship, pr";

  // Each row holds the title, the arguments for `stepDone` and the full sentence of the refusal.
  // The agent acts on that sentence, so it must say what to do next.
  test.each<[string, Parameters<StepReports["stepDone"]>, string]>([
    ["nobody's task", ["bob"], "No task is open. Call task_begin first."],
    ["an unknown step", ["ann", "x"], `This workflow has no step "x". Its steps: ${all}.`],
    ["a step that isn't the agent's", ["ann", "pr"], '"pr" is not a step you report: the app or the person does it.'],
    ["one before its Run", ["ann", "ship"], 'The person has not pressed Run on "Ship" yet.'],
    [
      "one out of order",
      ["ann", "test"],
      '"Build" comes before "Test": report it, or skip it with step_done("build", skipped, "<why>"): a step is never passed over without saying so.',
    ],
    [
      "a skip of needed work",
      ["ann", "build", { skipped: true, why: "x" }],
      '"Build" is not optional: do it, or ask the person.',
    ],
    ["an item that isn't there", ["ann", "build", { item: 5 }], 'This task has no item 5. Added work: 2 "Window".'],
    [
      "an item's step that isn't one",
      ["ann", "pr", { item: 2 }],
      '"pr" is not a step of item 2: its steps are build, test.',
    ],
    [
      "an item's step out of order",
      ["ann", "test", { item: 2 }],
      '"Build" comes before "Test" for item 2: report it, or skip it with step_done("build", skipped, "<why>").',
    ],
  ])("%s", (_, args, sentence) => {
    const { engine } = withItem();
    const before = engine.core.version();
    // An error object compares the whole message, where a plain string would accept any part of
    // it.
    expect(() => engine.reports.stepDone(...args)).toThrow(new Refusal(sentence));
    // A refused report leaves no event behind: the version stays as it was.
    expect(engine.core.version()).toBe(before);
  });

  test("a skip needs a reason, and only its start is kept", () => {
    const { engine, id } = withItem();
    engine.reports.stepDone("ann");
    // A reason of blanks counts as none, even for an optional step.
    expect(() => engine.reports.stepDone("ann", "test", { skipped: true, why: "  " })).toThrow(
      "a skipped step needs a reason",
    );
    // The long reason is accepted and cut: of 300 characters the step keeps 200.
    expect(engine.reports.stepDone("ann", "test", { skipped: true, why: "x".repeat(300) })).toMatchObject({
      skipped: true,
      next: { id: "ship", start: true },
    });
    expect(engine.core.byId(id)?.rounds[0]?.steps.at(-1)?.note).toHaveLength(200);
  });
});

test("reports that name no item go to added work once the main line has them", () => {
  const { engine } = begun(work("build"), work("test"), pr);
  engine.reports.stepDone("ann");
  engine.tasks.addition("ann", "Window");
  engine.tasks.addition("ann", "Roof");
  // The main line has "build" already, so this report goes to "Window", the first addition.
  engine.reports.stepDone("ann", "build");
  expect(engine.reports.stepDone("ann").done).toBe("test");
  engine.reports.stepDone("ann");
  const lanes = engine.core.lanes(engine.core.openRun("ann")!).map(({ steps }) => standing(steps));
  // The lanes are those of the added work only: "Window" is through, "Roof" is at its first step.
  // Two steps for the main line and two additions make six reports in all, and the next one finds
  // nothing left.
  expect(lanes).toEqual(["build passed, test passed", "build running, test pending"]);
  engine.reports.stepDone("ann");
  engine.reports.stepDone("ann");
  expect(() => engine.reports.stepDone("ann")).toThrow("Every step you do is already reported done.");
  expect(() => engine.reports.stepDone("ann", "build")).toThrow('"build" is already done.');
});

describe("work that was sent back", () => {
  test("by the person is reported again", () => {
    const { engine, id } = begun(work("build"), { id: "ok", kind: "approve" }, work("tidy"));
    expect(engine.reports.stepDone("ann")).toEqual({
      done: "build",
      next: expect.anything(),
      waiting: "Your approval",
    });
    // Sending back an approval puts the work before it back too, so the next report without an id
    // is for "build" again.
    engine.decisions.approveStep(id, "ok", "changes", { note: "Higher" });
    expect(engine.reports.stepDone("ann")).toMatchObject({ done: "build", waiting: "Your approval" });
    // The steps have no names of their own, and a work step then shows as "Build". The one meant
    // here is "tidy", which comes after the approval.
    expect(() => engine.reports.stepDone("ann")).toThrow('"Your approval" comes before "Build": it is not met yet.');
  });

  test("by a check, also after the agent called it done", () => {
    const { engine, id } = begun(work("draft"), work("build"), { id: "test", kind: "check", run: "x" });
    engine.reports.stepDone("ann");
    // The last work before the check is reported, so the check is due now. The agent may call the
    // task done while the result is still out.
    expect(engine.reports.stepDone("ann").checking).toBe(true);
    engine.tasks.done("ann");
    const result = { head: "h", attempt: 1, ok: false, exit: 1, timedOut: false, ms: 1, tail: "" };
    // The failed result is appended by hand, as no command runs in this test.
    engine.core.append({ k: "check", t: engine.core.deps.now(), run: id, round: 1, step: "test", ...result });
    // The fix belongs to "build", the work right before the check. "draft" lies further back and
    // stays done.
    expect(() => engine.reports.stepDone("ann", "draft")).toThrow(
      '"draft" is already done. A check was sent back: report the fix with step_done("build"), or with no id.',
    );
    // The failed check has opened the task again, without the agent doing anything for it.
    expect(engine.core.byId(id)?.status).toBe("open");
    expect(engine.reports.stepDone("ann").done).toBe("build");
  });
});

test("added work whose plan waits isn't called done", () => {
  const { engine, id } = begun({ id: "plan", kind: "plan" }, work("build", { name: "Build" }));
  // Releasing works though no plan was handed in. It covers the main line only: the addition below
  // needs a plan of its own.
  engine.plans.decide(id, "released");
  engine.tasks.addition("ann", "Window");
  engine.reports.stepDone("ann");
  // The main line is through, so a report without an id falls to item 2, which is still before its
  // plan.
  expect(() => engine.reports.stepDone("ann")).toThrow("the plan is submitted with plan_submit");
  engine.plans.submitPlan("ann", "p", PLAN);
  const waits = '"Plan" comes before "Build" for item 2: it is not met yet.';
  // Handing the plan in is not enough, the person has to decide it. Naming the item or leaving it
  // out gives the same refusal.
  expect(() => engine.reports.stepDone("ann")).toThrow(waits);
  expect(() => engine.reports.stepDone("ann", undefined, { item: 2 })).toThrow(waits);
});

test("a step is put back, and with it a task that was done", () => {
  const { engine, id } = begun({ id: "plan", kind: "plan" }, work("build"), work("test"), pr);
  const reopen = (step: string, why = "More work") => engine.reports.reopenStep("ann", step, why);
  // A plan is not put back by the agent: a new hand-in takes its place.
  expect(() => reopen("plan")).toThrow("submit it again with plan_submit");
  expect(() => reopen("build")).toThrow('"Build" has not been reported yet');
  engine.plans.decide(id, "released");
  engine.reports.stepDone("ann");
  engine.reports.stepDone("ann");
  engine.tasks.done("ann");
  expect(() => reopen("build", " ")).toThrow("Say why in a few words");
  expect(reopen("build")).toBe("Build");
  // The task was done and is open again. Only "build" goes back; "test" after it keeps its pass.
  expect(standing(engine.core.states(engine.core.openRun("ann")!))).toBe(
    "plan passed, build running, test passed, pr pending",
  );
  // Once a merge is on record, the pull request step can't be taken back.
  engine.core.append({ k: "merge", t: engine.core.deps.now(), run: id, head: "h", how: "checked", held: [] });
  expect(() => reopen("pr")).toThrow('"Pull request" already happened: the branch was pushed.');
  // The end of a run is final for the agent, unlike its own `done`, which a reopened step undoes.
  engine.tasks.endRun(id, "");
  expect(() => reopen("build")).toThrow("No task is open.");
});

test("the agent asks to skip steps, all in one question", () => {
  const { engine, id } = begun(
    work("build"),
    work("commit", { skippable: true }),
    work("notes", { optional: true }),
    pr,
  );
  const ask = (...steps: string[]) => engine.reports.askSkip("ann", steps, " Nothing changed ");
  expect(() => ask()).toThrow("Name the steps to skip, by their ids.");
  // One required step refuses the whole request, so no question is left waiting and the next call
  // can ask.
  expect(() => ask("pr", "build")).toThrow('"Build" is required: it cannot be skipped. Do it.');
  // The names come in the order of the workflow and without the repeated "pr". "Build" is the
  // "commit" step, which has no name of its own.
  expect(ask("pr", "commit", "pr")).toEqual(["Build", "Pull request"]);
  expect(() => ask("notes")).toThrow("A question to skip steps is already waiting for the person");
  // The open question does not stop the agent: it can report the steps meanwhile, even "commit",
  // which it had asked to skip.
  engine.reports.stepDone("ann");
  engine.reports.stepDone("ann", "commit");
  expect(engine.decisions.answerSkip(id, true)).toEqual({
    names: ["Build", "Pull request"],
    why: "Nothing changed",
  });
  // What they skipped isn't waited for.
  expect(engine.reports.stepDone("ann", "notes")).toEqual({ done: "notes" });
  // What was done meanwhile stays done.
  expect(standing(engine.core.states(engine.core.byId(id)!))).toBe(
    "build passed, commit passed, notes passed, pr skipped",
  );
  // The question is used up by its first answer.
  expect(() => engine.decisions.answerSkip(id, true)).toThrow("Nothing waits to be skipped.");
});

describe("the person decides about steps", () => {
  test("that wait for their Run", () => {
    const { engine, id } = begun(work("build", { name: "Build" }), work("ship", { name: "Ship", start: "run" }));
    // The two refusals differ: "build" has no Run at all, while "ship" has one whose turn has not
    // come.
    expect(() => engine.decisions.startStep(id, "build")).toThrow("That step does not wait for Run.");
    expect(() => engine.decisions.startStep(id, "ship")).toThrow("That step is not waiting for Run.");
    expect(() => engine.decisions.closeStep(id, "ship")).toThrow('The run is on "Build", not "Ship".');
    // The person can close a step that they did themselves, and the run moves on as if the agent
    // had reported it. Only the current step can be closed, and one that waits for Run has to be
    // started first.
    expect(engine.decisions.closeStep(id, "build")).toMatchObject({ name: "Build", next: { id: "ship" } });
    expect(() => engine.decisions.closeStep(id, "ship")).toThrow('"Ship" has not started: press Run on it first.');
    expect(() => engine.decisions.approveStep(id, "ship", "approved")).toThrow(
      "Nothing is waiting for approval there.",
    );
    expect(engine.decisions.waitingStep("ann")).toMatchObject({ step: "ship", toRun: true });
    expect(engine.decisions.startStep(id, "ship")).toBe("Ship");
    expect(engine.reports.stepDone("ann").done).toBe("ship");
  });

  test("that they refuse: skipped, put off or asked for again", () => {
    const { engine, id } = begun(
      work("build"),
      work("ship", { name: "Ship", start: "run" }),
      work("notes", { optional: true }),
    );
    engine.reports.stepDone("ann");
    // Refusing is for steps that the run can't simply pass over. An optional one is skipped at
    // once, with no further question.
    expect(() => engine.decisions.declineStep(id, "notes")).toThrow("That step is optional: skip it instead.");
    expect(() => engine.decisions.askAgain(id, "ship")).toThrow("That step was not refused.");
    engine.decisions.declineStep(id, "ship");
    // `rest` names what would still be to do after a skip: "notes", shown as "Build" for want of a
    // name.
    expect(engine.decisions.refusedFor("ann")).toEqual({
      run: id,
      id: "ship",
      name: "Ship",
      skippable: true,
      rest: ["Build"],
    });
    engine.decisions.deferRefused(id, "ship");
    // Putting it off ends the question but not the refusal: the step stays among the refused ones
    // until it is asked for again.
    expect([engine.decisions.refusedFor("ann"), engine.decisions.refusedSteps("ann")]).toEqual([undefined, ["Ship"]]);
    engine.decisions.askAgain(id, "ship");
    expect(engine.decisions.waitingStep("ann")).toMatchObject({ step: "ship", toRun: true });
    engine.decisions.declineStep(id, "ship");
    engine.decisions.skipRefused(id, "ship");
    expect(standing(engine.core.states(engine.core.byId(id)!))).toBe("build passed, ship skipped, notes running");
    engine.reports.stepDone("ann");
    engine.tasks.done("ann");
    // Even a step that was done, in a task that was done, can be refused afterwards.
    engine.decisions.declineStep(id, "build");
    expect(engine.decisions.refusedFor("ann")).toMatchObject({ id: "build" });
    // "ship" could be skipped above, but "build" is plain required work, so only asking later or
    // stopping is left.
    expect(() => engine.decisions.skipRefused(id, "build")).toThrow(
      '"Build" cannot be skipped: ask again later, or stop here.',
    );
  });
});

describe("a plan", () => {
  // Swaps the "none" at the very end of `PLAN` for one question with the single option "Red".
  const asks = (question: string) => PLAN.replace(/none\n$/, `- ${question}\n  - Red\n`);

  test("is refused with all its problems", () => {
    const { engine } = begun({ id: "plan", kind: "plan" });
    // Two things are broken at once, and the refusal lists both, so the agent can mend them in one
    // go.
    expect(() =>
      engine.plans.submitPlan("ann", "p", PLAN.replace("[given]", "").replace("Mend the door.", "")),
    ).toThrow(
      'The plan\'s read-back block needs fixing:\n- Goal is empty: write the goal in one line under "## Goal".\n- Assumption "It is broken." starts with neither [given] nor [guessed].',
    );
    expect(() => engine.plans.submitPlan("bob", "p", PLAN)).toThrow("No task is open.");
  });

  test("is decided as the person read it", () => {
    const { engine, id } = begun({ id: "plan", kind: "plan" });
    expect(() => engine.plans.decide(id, "approved")).toThrow("No plan is waiting.");
    engine.plans.submitPlan("ann", "p", PLAN);
    const { submittedAt } = engine.core.byId(id)!.rounds[0]!.plan!;
    engine.plans.submitPlan("ann", "p", PLAN);
    // The time belongs to the first hand-in. The second has the same text but its own time, so an
    // approval of the first does not count for it.
    expect(() => engine.plans.decide(id, "approved", { submittedAt })).toThrow(
      "The agent has handed in another plan since.",
    );
    engine.plans.decide(id, "approved", { submittedAt: engine.core.byId(id)!.rounds[0]!.plan!.submittedAt });
    expect(() => engine.plans.decide(id, "changes")).toThrow("No plan is waiting.");
  });

  test("gets the questions that a model found missing, only at the most careful setting", async () => {
    // The reply has prose and a code fence around its JSON, a question that the plan already asks
    // in other letter case, and a blank option.
    const reply = {
      text: 'Sure:\n```json\n{"gaps":[{"question":" which COLOUR? "},{"question":"How high?","options":["1 m"," "]}]}\n```',
      cost: 0.01,
    };
    // The engine calls `answer` through a function, so giving it a new value later changes what
    // the same engine gets.
    let answer = async (): Promise<typeof reply> => reply;
    const { engine } = testEngine({ dial: () => "max", ask: () => answer() });
    const id = engine.tasks.begin("ann", "Door");
    const check = await engine.plans.intentCheck("ann", asks("Which colour?"), "Paint it");
    // One question is the plan's own and one is added: the repeated "which COLOUR?" is dropped,
    // and so is the blank option of "How high?".
    expect(engine.plans.submitPlan("ann", "p", asks("Which colour?"), check)).toEqual({ questions: 2 });
    const { plan } = engine.core.byId(id)!.rounds[0]!;
    expect(plan?.readback.questions).toEqual([
      { text: "Which colour?", options: ["Red"] },
      { text: "How high?", options: ["1 m"], source: "check" },
    ]);
    expect(plan?.check).toEqual({ added: 1, cost: 0.01 });
    answer = async () => {
      throw new Error("No model is ready to ask.");
    };
    // The failure comes back as a value with its reason; nothing is thrown at the caller.
    expect(await engine.plans.intentCheck("ann", PLAN, "x")).toEqual({ failed: "No model is ready to ask." });
    expect(await testEngine().engine.plans.intentCheck("ann", PLAN, "x")).toBeUndefined();
  });
});
