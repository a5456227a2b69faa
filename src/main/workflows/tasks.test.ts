import { describe, expect, test } from "vitest";
import { flow, PLAN, standing, testEngine } from "./fixture";

const plan = { id: "plan", kind: "plan" } as const;
const work = (id: string, more = {}) => ({ id, kind: "work", name: id, ...more }) as const;
const pr = { id: "pr", kind: "pr", name: "PR", start: "run" } as const;

test("a task from its plan to its end", () => {
  const { engine, file } = testEngine();
  const id = engine.begin("ann", "Door");
  expect(engine.planWanted("ann")).toBe(true);
  expect(() => engine.stepDone("ann")).toThrow('"Plan" comes before "Build": it is not met yet.');
  engine.submitPlan("ann", "plan.md", PLAN);
  engine.decide(id, "approved");
  expect(engine.currentStep("ann")).toEqual({ id: "build", name: "Build" });
  expect(engine.stepDone("ann").next).toMatchObject({ id: "review" });
  expect(() => engine.done("ann")).toThrow('Report "Review" first: it was never done.');
  engine.stepDone("ann", "review");
  engine.done("ann", "Mended");
  expect(engine.byId(id)).toMatchObject({ status: "done", summary: "Mended" });
  // Killed and started again, the app knows the same.
  const again = testEngine({ file }).engine;
  expect(again.runs()).toEqual(engine.runs());
  expect(standing(again.states(again.byId(id)!))).toBe("plan passed, build passed, review passed, pr waiting awaiting");
});

describe("a request while a task is open", () => {
  test("is added to it, with steps of its own", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("polish", { optional: true }), pr]) });
    engine.begin("ann", "Door");
    engine.stepDone("ann");
    expect(engine.addition("ann", "Window")).toMatchObject({ items: [{ title: "Window" }] });
    expect(engine.currentStep("ann")).toMatchObject({ id: "build", item: 2, title: "Window" });
    expect(() => engine.done("ann")).toThrow('Report "build" for item 2 first: it was never done.');
    expect(engine.stepDone("ann", undefined, { item: 2 })).toMatchObject({ done: "build" });
    expect(engine.currentStep("ann")).toMatchObject({ id: "polish", item: 2 });
    engine.done("ann");
    expect(engine.mine("ann")[0]?.rounds[0]?.steps.at(-1)).toMatchObject({
      step: "polish",
      state: "skipped",
      implicit: true,
    });
  });

  test("is a task of its own where nothing is left to do, or its push is over", () => {
    const { engine } = testEngine({ workflow: flow([work("build")]) });
    const id = engine.begin("ann", "Door");
    engine.stepDone("ann");
    expect(engine.addition("ann", "Window")).toBeUndefined();
    const next = engine.begin("ann", "Window");
    expect([engine.byId(id)?.status, engine.openRun("ann")?.id]).toEqual(["done", next]);
    engine.append({ k: "merge", t: engine.deps.now(), run: next, head: "h", how: "checked", held: [] });
    expect(engine.addition("ann", "Roof")).toBeUndefined();
    // More work on a pushed task hasn't landed yet.
    engine.stepDone("ann");
    engine.done("ann");
    engine.begin("ann", "Roof", { followUp: true });
    expect(engine.addition("ann", "Chimney")).toBeDefined();
  });
});

describe("a follow-up", () => {
  test("goes on in the same run, with the file as it is now", () => {
    const picked = [flow([work("build")], { hash: "old" }), flow([work("mend")], { hash: "new" })];
    const { engine } = testEngine({ pick: () => (picked.length > 1 ? picked.shift() : picked[0]) });
    const id = engine.begin("ann", "Door");
    engine.endRun(id, "");
    expect(engine.begin("ann", "Door again", { followUp: true })).toBe(id);
    expect(engine.byId(id)).toMatchObject({ status: "open", rounds: [{ n: 1 }, { n: 2 }], workflow: { hash: "new" } });
  });

  test("to what the app began from a commit is a new task", () => {
    const { engine } = testEngine();
    const at = { t: 1, run: "old" };
    engine.append({ k: "begin", ...at, agent: "ann", name: "ann", project: "/p", title: "Fix", auto: true });
    engine.append({ k: "done", ...at });
    const id = engine.begin("ann", "More", { followUp: true });
    expect(engine.byId(id)).toMatchObject({ id: "run1", workflow: { id: "standard" } });
  });
});

test("of two open tasks the newest is meant", () => {
  const { engine } = testEngine({
    workflow: flow([work("build", { skills: ["doors"] }), work("ok", { by: "person", gate: "approve" })]),
  });
  const old = engine.begin("ann", "Door");
  engine.stepDone("ann");
  engine.stepDone("ann");
  engine.done("ann");
  const next = engine.begin("ann", "Window");
  engine.approveStep(old, "ok", "changes", { note: "Again" });
  expect([...engine.open()].sort()).toEqual([old, next]);
  engine.stepDone("ann");
  engine.stepDone("ann");
  engine.done("ann");
  expect([engine.byId(old)?.status, engine.byId(next)?.status]).toEqual(["open", "done"]);
});

test("a task whose last steps wait for the person isn't over", () => {
  const { engine } = testEngine({ workflow: flow([plan, work("build"), work("deploy", { start: "run" })]) });
  const id = engine.begin("ann", "Door");
  engine.decide(id, "released");
  engine.stepDone("ann");
  expect(() => engine.done("ann")).toThrow('The person has not pressed Run on "deploy" yet: nothing is finished');
  engine.declineStep(id, "deploy");
  engine.done("ann");
  expect(engine.byId(id)?.status).toBe("done");
});

test("the push has ended the task before its agent does", () => {
  const { engine } = testEngine({ workflow: flow([work("build"), pr]) });
  const id = engine.begin("ann", "Door");
  engine.append({ k: "merge", t: engine.deps.now(), run: id, head: "h", how: "checked", held: [] });
  engine.finish(id);
  expect(engine.byId(id)?.rounds[0]?.steps).toMatchObject([{ step: "build", state: "done", implicit: true }]);
  engine.done("ann");
  expect(() => engine.done("bob")).toThrow("No task is open.");
});

describe("a task is ended early", () => {
  test("by its agent: dropped without a change, else only when the person asked", () => {
    const { engine } = testEngine();
    const end = (why: string, changed: boolean, asked: boolean) => engine.endByAgent("ann", why, { changed, asked });
    engine.begin("ann", "Question");
    expect(end("Only a question", false, false)).toEqual({ outcome: "dropped", title: "Question" });
    expect(engine.runs()).toEqual([]);
    const id = engine.begin("ann", "Door");
    expect(() => end("Enough", true, false)).toThrow("This run has changed work");
    expect(() => end(" ", true, true)).toThrow("Say why in a few words");
    expect(end("Enough", true, true).outcome).toBe("ended");
    expect(engine.byId(id)).toMatchObject({ status: "stopped" });
    expect(engine.byId(id)?.rounds[0]?.steps).toHaveLength(4);
  });

  test("by the person, whose answer to a question it is, too", () => {
    const left: unknown[] = [];
    const { engine } = testEngine({
      workflow: flow([work("build", { skippable: true })]),
      todoOf: () => "7",
      letGo: (...todos) => void left.push(todos),
    });
    // The next task goes on with the todo of the first.
    const before = engine.begin("ann", "Hinges");
    const id = engine.begin("ann", "Door");
    engine.endRun(before, "");
    engine.askSkip("ann", ["build"], "Nothing to do");
    expect(engine.endRun(id, "")).toEqual(["build"]);
    expect(left).toEqual([
      ["ann", []],
      ["ann", ["7"]],
    ]);
    expect(engine.byId(id)).not.toHaveProperty("skipAsk");
    expect(engine.byId(id)?.rounds[0]?.steps[0]).toMatchObject({ note: "The person ended this run." });
    expect(() => engine.endRun(id, "")).toThrow("This run is already ended.");
    expect(() => engine.endRun("x", "")).toThrow("No such run.");
  });

  test("and with it what the agent had asked: a follow-up begins without it", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("tidy", { skippable: true })]) });
    const id = engine.begin("ann", "Door");
    engine.askSkip("ann", ["tidy"], "Nothing to do");
    engine.stopAll();
    engine.begin("ann", "Door again", { followUp: true });
    expect(() => engine.answerSkip(id, true)).toThrow("Nothing waits to be skipped.");
    expect(engine.askSkip("ann", ["tidy"], "Again")).toEqual(["tidy"]);
  });

  test("only one without recorded work can be dropped", () => {
    const { engine } = testEngine({ workflow: flow([work("build"), work("rest")]) });
    const id = engine.begin("ann", "Door");
    engine.stepDone("ann");
    expect(() => engine.dropRun(id)).toThrow("This run has work recorded: end it instead.");
    engine.begin("bob", "Window");
    engine.stopAll();
    expect(engine.open().size).toBe(0);
  });
});

test("the tasks of an agent that was removed wait for nobody", () => {
  const { engine } = testEngine({ workflow: flow([work("build"), { id: "land", kind: "merge" }]) });
  const [left, landed, other] = [
    engine.begin("ann", "Door"),
    engine.begin("ann", "Window"),
    engine.begin("bob", "Roof"),
  ];
  engine.landing("ann", "a1", { anyway: true });
  const open = engine.begin("ann", "Floor");
  engine.agentGone("ann");
  const status = (id: string) => engine.byId(id)?.status;
  expect([left, landed, open, other].map(status)).toEqual(["stopped", "done", "stopped", "open"]);
});

test("refusals leave the log as it was", () => {
  const { engine } = testEngine({
    who: (id) => (id === "ann" ? { name: id, project: "/p" } : undefined),
    noWorkflow: () => true,
    pick: () => undefined,
  });
  expect(() => engine.begin("bob", "x")).toThrow("Unknown agent.");
  expect(() => testEngine({ enabled: () => false }).engine.begin("ann", "x")).toThrow("Workflows are off.");
  expect(engine.applies("ann")).toBe(false);
  expect(engine.applies("ann", "flow")).toBe(false);
  expect(engine.version()).toBe(0);
});

test("a failed command is kept once, with the step it belongs to", () => {
  const { engine, clock } = testEngine({ workflow: flow([work("build")]) });
  const trouble = { label: "tests" as const, command: "npm test", error: "1 failed" };
  engine.trouble("ann", trouble);
  const id = engine.begin("ann", "Door");
  engine.trouble("ann", trouble);
  engine.trouble("ann", trouble);
  expect(engine.byId(id)?.troubles).toMatchObject([{ ...trouble, step: "build" }]);
  clock.now += 5_000;
  engine.trouble("ann", trouble);
  expect(engine.byId(id)?.troubles).toHaveLength(2);
});
