/*
 * Takes the workflow engine through the life of a task: begun, planned, reported step by step,
 * added to, followed up, and finished, dropped or ended early. Each test builds its own engine
 * with testEngine, passing a workflow or replacements for what the engine asks of the app. Agents
 * act by their own id, such as "ann", while the person's decisions name the run id that begin
 * returned. The outcome is read back from engine.core. Where a test needs a state that the calls
 * don't lead to directly, such as a push that is over, it appends the event to the log itself.
 */
import { describe, expect, test } from "vitest";
import { flow, PLAN, standing, testEngine } from "./fixture";

const plan = { id: "plan", kind: "plan" } as const;
/**
 * The name is the id unless more says otherwise, which is why refusals below quote "build" in
 * small letters. What is in more comes last and so wins.
 */
const work = (id: string, more = {}) => ({ id, kind: "work", name: id, ...more }) as const;
/**
 * With start "run" the step waits until the person presses Run.
 */
const pr = { id: "pr", kind: "pr", name: "PR", start: "run" } as const;

test("a task from its plan to its end", () => {
  const { engine, file } = testEngine();
  const id = engine.tasks.begin("ann", "Door");
  expect(engine.tasks.planWanted("ann")).toBe(true);
  // The refusal names "Build", the step that a report without an id would be for; it leaves the
  // run as it was, so the plan can still be handed in.
  expect(() => engine.reports.stepDone("ann")).toThrow('"Plan" comes before "Build": it is not met yet.');
  engine.plans.submitPlan("ann", "plan.md", PLAN);
  engine.plans.decide(id, "approved");
  expect(engine.tasks.currentStep("ann")).toEqual({ id: "build", name: "Build" });
  // Without an id the report counts for the current step, here build; the answer tells the agent
  // what follows.
  expect(engine.reports.stepDone("ann").next).toMatchObject({ id: "review" });
  // A required step that was never reported keeps the task open, so the same call succeeds once
  // review is in.
  expect(() => engine.tasks.done("ann")).toThrow('Report "Review" first: it was never done.');
  engine.reports.stepDone("ann", "review");
  engine.tasks.done("ann", "Mended");
  expect(engine.core.byId(id)).toMatchObject({ status: "done", summary: "Mended" });
  // Killed and started again, the app knows the same.
  const again = testEngine({ file }).engine;
  // A second engine on the same file has to arrive at equal runs from what was stored alone.
  expect(again.core.runs()).toEqual(engine.core.runs());
  // The run is done although its pr step still waits: that one is the person's to start and
  // doesn't hold the agent back.
  expect(standing(again.core.states(again.core.byId(id)!))).toBe(
    "plan passed, build passed, review passed, pr waiting awaiting",
  );
});

describe("a request while a task is open", () => {
  test("is added to it, with steps of its own", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("polish", { optional: true }), pr]) });
    engine.tasks.begin("ann", "Door");
    engine.reports.stepDone("ann");
    // The first request counts as item 1, so Window becomes item 2.
    expect(engine.tasks.addition("ann", "Window")).toMatchObject({ items: [{ title: "Window" }] });
    // The current step goes back to build, for item 2. That build was reported for item 1 doesn't
    // count here, as the refusal below shows.
    expect(engine.tasks.currentStep("ann")).toMatchObject({ id: "build", item: 2, title: "Window" });
    expect(() => engine.tasks.done("ann")).toThrow('Report "build" for item 2 first: it was never done.');
    expect(engine.reports.stepDone("ann", undefined, { item: 2 })).toMatchObject({ done: "build" });
    expect(engine.tasks.currentStep("ann")).toMatchObject({ id: "polish", item: 2 });
    // Polish is optional, so it doesn't stop the task from ending. It is recorded as skipped, and
    // implicit tells this from a skip that somebody reported.
    engine.tasks.done("ann");
    expect(engine.core.mine("ann")[0]?.rounds[0]?.steps.at(-1)).toMatchObject({
      step: "polish",
      state: "skipped",
      implicit: true,
    });
  });

  test("is a task of its own where nothing is left to do, or its push is over", () => {
    const { engine } = testEngine({ workflow: flow([work("build")]) });
    const id = engine.tasks.begin("ann", "Door");
    engine.reports.stepDone("ann");
    // The only step is reported, so there is nothing to add to: undefined tells the caller to
    // begin a task instead.
    expect(engine.tasks.addition("ann", "Window")).toBeUndefined();
    const next = engine.tasks.begin("ann", "Window");
    // The first run ends up done although the agent never said so itself.
    expect([engine.core.byId(id)?.status, engine.core.openRun("ann")?.id]).toEqual(["done", next]);
    // The merge goes straight into the log. From then on the run takes no addition, though its
    // build was never reported.
    engine.core.append({ k: "merge", t: engine.core.deps.now(), run: next, head: "h", how: "checked", held: [] });
    expect(engine.tasks.addition("ann", "Roof")).toBeUndefined();
    // More work on a pushed task hasn't landed yet.
    engine.reports.stepDone("ann");
    engine.tasks.done("ann");
    engine.tasks.begin("ann", "Roof", { followUp: true });
    // The follow-up opened new work after the push, so a request can join it again.
    expect(engine.tasks.addition("ann", "Chimney")).toBeDefined();
  });
});

describe("a follow-up", () => {
  test("goes on in the same run, with the file as it is now", () => {
    const picked = [flow([work("build")], { hash: "old" }), flow([work("mend")], { hash: "new" })];
    // The first call takes the old workflow out of the list; later calls get the new one, which
    // stays. This plays a file that was edited between the two rounds.
    const { engine } = testEngine({ pick: () => (picked.length > 1 ? picked.shift() : picked[0]) });
    const id = engine.tasks.begin("ann", "Door");
    engine.tasks.endRun(id, "");
    // The id stays the same: a follow-up adds round 2 to the run, and the workflow picked at that
    // moment replaces the earlier one.
    expect(engine.tasks.begin("ann", "Door again", { followUp: true })).toBe(id);
    expect(engine.core.byId(id)).toMatchObject({
      status: "open",
      rounds: [{ n: 1 }, { n: 2 }],
      workflow: { hash: "new" },
    });
  });

  test("to what the app began from a commit is a new task", () => {
    const { engine } = testEngine();
    const at = { t: 1, run: "old" };
    // This run is marked auto and has no workflow, so there are no steps that a follow-up could go
    // on with.
    engine.core.append({ k: "begin", ...at, agent: "ann", name: "ann", project: "/p", title: "Fix", auto: true });
    engine.core.append({ k: "done", ...at });
    const id = engine.tasks.begin("ann", "More", { followUp: true });
    // The new id, in place of "old", shows that a separate run was begun, and with a workflow.
    expect(engine.core.byId(id)).toMatchObject({ id: "run1", workflow: { id: "standard" } });
  });
});

test("of two open tasks the newest is meant", () => {
  const { engine } = testEngine({
    workflow: flow([work("build", { skills: ["doors"] }), work("ok", { by: "person", gate: "approve" })]),
  });
  const old = engine.tasks.begin("ann", "Door");
  engine.reports.stepDone("ann");
  engine.reports.stepDone("ann");
  engine.tasks.done("ann");
  const next = engine.tasks.begin("ann", "Window");
  // Asking for changes opens the finished run again, so ann now has two open tasks.
  engine.decisions.approveStep(old, "ok", "changes", { note: "Again" });
  // Sorted, so that the check doesn't rest on the order in which the runs were opened.
  expect([...engine.core.open()].sort()).toEqual([old, next]);
  engine.reports.stepDone("ann");
  engine.reports.stepDone("ann");
  engine.tasks.done("ann");
  // The reports and the done named no run, and went to the one begun last; the reopened one is
  // untouched.
  expect([engine.core.byId(old)?.status, engine.core.byId(next)?.status]).toEqual(["open", "done"]);
});

test("a task whose last steps wait for the person isn't over", () => {
  const { engine } = testEngine({ workflow: flow([plan, work("build"), work("deploy", { start: "run" })]) });
  const id = engine.tasks.begin("ann", "Door");
  // Released lets the work go on without a plan having been submitted.
  engine.plans.decide(id, "released");
  engine.reports.stepDone("ann");
  // Build is reported, but deploy still waits for the person, so the agent may not call the task
  // finished. Once the person declines the step, done goes through.
  expect(() => engine.tasks.done("ann")).toThrow('The person has not pressed Run on "deploy" yet: nothing is finished');
  engine.decisions.declineStep(id, "deploy");
  engine.tasks.done("ann");
  expect(engine.core.byId(id)?.status).toBe("done");
});

test("the push has ended the task before its agent does", () => {
  const { engine } = testEngine({ workflow: flow([work("build"), pr]) });
  const id = engine.tasks.begin("ann", "Door");
  engine.core.append({ k: "merge", t: engine.core.deps.now(), run: id, head: "h", how: "checked", held: [] });
  engine.tasks.finish(id);
  // Build was never reported, yet the work was pushed: finish records it as done and marks it
  // implicit.
  expect(engine.core.byId(id)?.rounds[0]?.steps).toMatchObject([{ step: "build", state: "done", implicit: true }]);
  // The run is over by now, and its agent's own done is still taken without an error. Bob never
  // had a task, so he is refused.
  engine.tasks.done("ann");
  expect(() => engine.tasks.done("bob")).toThrow("No task is open.");
});

describe("a task is ended early", () => {
  test("by its agent: dropped without a change, else only when the person asked", () => {
    const { engine } = testEngine();
    const end = (why: string, changed: boolean, asked: boolean) =>
      engine.tasks.endByAgent("ann", why, { changed, asked });
    engine.tasks.begin("ann", "Question");
    // Nothing was changed, so the agent needs no leave from the person, and the run disappears
    // altogether instead of staying as stopped.
    expect(end("Only a question", false, false)).toEqual({ outcome: "dropped", title: "Question" });
    expect(engine.core.runs()).toEqual([]);
    const id = engine.tasks.begin("ann", "Door");
    // With changed work the person must have asked for it. Even then a blank reason is refused, as
    // the next call shows.
    expect(() => end("Enough", true, false)).toThrow("This run has changed work");
    expect(() => end(" ", true, true)).toThrow("Say why in a few words");
    expect(end("Enough", true, true).outcome).toBe("ended");
    expect(engine.core.byId(id)).toMatchObject({ status: "stopped" });
    // Ending closes the round with a record for each of the four steps, including those that were
    // never reached.
    expect(engine.core.byId(id)?.rounds[0]?.steps).toHaveLength(4);
  });

  test("by the person, whose answer to a question it is, too", () => {
    const left: unknown[] = [];
    const { engine } = testEngine({
      workflow: flow([work("build", { skippable: true })]),
      todoOf: () => "7",
      letGo: (...todos) => void left.push(todos),
    });
    // The next task goes on with the todo of the first.
    const before = engine.tasks.begin("ann", "Hinges");
    const id = engine.tasks.begin("ann", "Door");
    engine.tasks.endRun(before, "");
    engine.reports.askSkip("ann", ["build"], "Nothing to do");
    // The answer lists the steps whose skip was still being asked for, so that the caller knows
    // the question is settled.
    expect(engine.tasks.endRun(id, "")).toEqual(["build"]);
    expect(left).toEqual([
      ["ann", []],
      ["ann", ["7"]],
    ]);
    expect(engine.core.byId(id)).not.toHaveProperty("skipAsk");
    // The person gave no note, so a standard one stands in for it.
    expect(engine.core.byId(id)?.rounds[0]?.steps[0]).toMatchObject({ note: "The person ended this run." });
    // Its agent may be at work, and begin the same anew.
    expect(() => engine.reports.stepDone("ann")).toThrow('No task is open: "Door" was ended, so stop work on it.');
    expect(() => engine.tasks.endRun(id, "")).toThrow("This run is already ended.");
    expect(() => engine.tasks.endRun("x", "")).toThrow("No such run.");
  });

  test("and with it what the agent had asked: a follow-up begins without it", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("tidy", { skippable: true })]) });
    const id = engine.tasks.begin("ann", "Door");
    engine.reports.askSkip("ann", ["tidy"], "Nothing to do");
    // This ends the run while the question about tidy is still open. The follow-up returns to the
    // same run id, so a question left behind would turn up again there.
    engine.tasks.stopAll();
    engine.tasks.begin("ann", "Door again", { followUp: true });
    expect(() => engine.decisions.answerSkip(id, true)).toThrow("Nothing waits to be skipped.");
    expect(engine.reports.askSkip("ann", ["tidy"], "Again")).toEqual(["tidy"]);
  });

  test("only one without recorded work can be dropped", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("rest")]) });
    const id = engine.tasks.begin("ann", "Door");
    engine.reports.stepDone("ann");
    // A drop would lose the reported build, so the run has to be ended, which keeps it.
    expect(() => engine.tasks.dropRun(id)).toThrow("This run has work recorded: end it instead.");
    engine.tasks.begin("bob", "Window");
    engine.tasks.stopAll();
    expect(engine.core.open().size).toBe(0);
  });
});

test("the tasks of an agent that was removed wait for nobody", () => {
  const { engine } = testEngine({ workflow: flow([work("build"), { id: "land", kind: "merge" }]) });
  const [left, landed, other] = [
    engine.tasks.begin("ann", "Door"),
    engine.tasks.begin("ann", "Window"),
    engine.tasks.begin("bob", "Roof"),
  ];
  // The landing names no run and goes to Window, the newest of ann's at that point. With anyway it
  // goes through although build wasn't reported.
  engine.landing.landing("ann", "a1", { anyway: true });
  const open = engine.tasks.begin("ann", "Floor");
  engine.tasks.agentGone("ann");
  const status = (id: string) => engine.core.byId(id)?.status;
  // What has landed counts as done, ann's other two are stopped, and bob's task stays open.
  expect([left, landed, open, other].map(status)).toEqual(["stopped", "done", "stopped", "open"]);
});

test("refusals leave the log as it was", () => {
  const { engine } = testEngine({
    who: (id) => (id === "ann" ? { name: id, project: "/p" } : undefined),
    noWorkflow: () => true,
    pick: () => undefined,
  });
  expect(() => engine.tasks.begin("bob", "x")).toThrow("Unknown agent.");
  expect(() => testEngine({ enabled: () => false }).engine.tasks.begin("ann", "x")).toThrow("Workflows are off.");
  // No workflow can be picked, so none applies, not even when one is asked for by name.
  expect(engine.tasks.applies("ann")).toBe(false);
  expect(engine.tasks.applies("ann", "flow")).toBe(false);
  // Version 0 means that the log has no event: a refused begin must not leave half a run behind.
  expect(engine.core.version()).toBe(0);
});

test("a failed command is kept once, with the step it belongs to", () => {
  const { engine, clock } = testEngine({ workflow: flow([work("build"), { id: "pr", kind: "pr" }]) });
  const trouble = { label: "tests" as const, command: "npm test", error: "1 failed" };
  // No task is open yet, so this one is neither an error nor kept for the run that follows.
  engine.tasks.trouble("ann", trouble);
  const id = engine.tasks.begin("ann", "Door");
  engine.tasks.trouble("ann", trouble);
  engine.tasks.trouble("ann", trouble);
  // The same failure twice at the same moment counts once, and goes to build, the current step.
  expect(engine.core.byId(id)?.troubles).toMatchObject([{ ...trouble, step: "build" }]);
  // Five seconds on, the same failure is news again and gets an entry of its own.
  clock.now += 5_000;
  engine.tasks.trouble("ann", trouble);
  expect(engine.core.byId(id)?.troubles).toHaveLength(2);
  engine.reports.stepDone("ann", "build");
  engine.tasks.done("ann");
  // The task is done, but a failure while pushing still goes to its run, under pr, the step that
  // is left.
  engine.tasks.trouble("ann", { label: "network", command: "git push", error: "no route" });
  expect(engine.core.byId(id)?.troubles.at(-1)).toMatchObject({ step: "pr", label: "network" });
});
