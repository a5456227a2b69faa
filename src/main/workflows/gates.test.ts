/*
 * Leads a test engine through a task's life and asks its gates, after each change, what the agent
 * "fox" may do. Edit and commit gates answer with null or the sentence that the agent reads;
 * isOwnPlan answers with a boolean. Within a test, each expectation rests on the state that the
 * lines above it left, so their order matters.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { flow, PLAN, tempFolder, testEngine } from "./fixture";

const file = (name: string) => join("/work", name);

test("edits wait for the plan; the plan itself never does", () => {
  const { engine } = testEngine();
  const edit = (name = "door.ts") => engine.gates.editBlock("fox", file(name), "/work");
  // No task has begun, so there is no run to hold the agent.
  expect(edit()).toBeNull();

  const run = engine.tasks.begin("fox", "Door");
  expect(edit()).toMatch(/^Not yet: this office wants your plan approved first/);
  expect(edit(".quillmoor/plan.md")).toBeNull();
  // A folder of that name elsewhere is work like any other, wherever the agent stands just now.
  expect(engine.gates.editBlock("fox", ".quillmoor/x.ts", "/work/packages/a")).not.toBeNull();
  // From /work/packages/a this climbs to /work/.quillmoor/plan.md. The path before it ends in
  // /work/packages/a/.quillmoor, outside the agent's own plan folder, and is held.
  expect(engine.gates.editBlock("fox", "../../.quillmoor/plan.md", "/work/packages/a")).toBeNull();

  engine.plans.submitPlan("fox", ".quillmoor/plan.md", PLAN);
  expect(edit()).toBe("Not yet: your plan is waiting for the person to approve it.");
  engine.plans.decide(run, "changes");
  expect(edit()).toBe("Not yet: the person asked for changes to your plan. Revise it and call plan_submit again.");
  engine.plans.submitPlan("fox", ".quillmoor/plan.md", PLAN);
  engine.plans.decide(run, "approved");
  expect(edit()).toBeNull();
});

test("only the plan that the agent was told to write is written without asking, and through no link", () => {
  const cwd = tempFolder();
  const { engine } = testEngine({ cwd: () => cwd });
  const unasked = (path: string, folder = cwd) => engine.gates.isOwnPlan("fox", path, folder);
  // Neither the folder nor the file exists yet. A missing path counts as no link, or the first
  // plan could not be written unasked.
  expect(unasked(".quillmoor/plan.md")).toBe(true);
  mkdirSync(join(cwd, ".quillmoor"));
  writeFileSync(join(cwd, "secret"), "");
  expect([unasked(join(cwd, ".quillmoor/plan.md"), "/"), unasked("../.quillmoor/plan.md", join(cwd, "a"))]).toEqual([
    true,
    true,
  ]);
  expect([".quillmoor/other.md", "plan.md", "a/.quillmoor/plan.md"].map((path) => unasked(path))).toEqual([
    false,
    false,
    false,
  ]);
  // The path is still the right one, but a write would end in the file that the link points to.
  symlinkSync(join(cwd, "secret"), join(cwd, ".quillmoor/plan.md"));
  expect(unasked(".quillmoor/plan.md")).toBe(false);
});

test("a commit waits like an edit of its files, and for its own step", () => {
  const { engine } = testEngine({
    workflow: flow([
      { id: "plan", kind: "plan" },
      { id: "build", kind: "work", name: "Build" },
      { id: "save", kind: "work", name: "Commit it" },
    ]),
  });
  const run = engine.tasks.begin("fox", "Door");
  const commit = (...files: string[]) => engine.gates.commitBlock("fox", "/work", files);
  // Plan files are left out before the rest is judged, so a.ts alone decides the second call. With
  // no files named, the gate answers as for any work.
  expect([commit(".quillmoor/plan.md"), commit(".quillmoor/plan.md", "a.ts"), commit()]).toEqual([
    null,
    expect.stringMatching(/^Not yet: this office/),
    expect.stringMatching(/^Not yet: this office/),
  ]);
  engine.plans.decide(run, "released");
  expect(commit("a.ts")).toBe(
    'Not yet: commits wait for "Commit it"; the task is on "Build". Do only that step\'s work.',
  );
  // Once "build" is done the task is on "save", the very step that the commit was waiting for.
  engine.reports.stepDone("fox", "build");
  expect(commit("a.ts")).toBeNull();
});

test("a step that starts on Run holds the plan, too, and switched off, workflows hold an open task until it ends", () => {
  const prefs = { on: true };
  const { engine } = testEngine({
    workflow: flow([{ id: "build", kind: "work", name: "Build", start: "run" }]),
    enabled: () => prefs.on,
  });
  const run = engine.tasks.begin("fox", "Door");
  const edit = () => engine.gates.editBlock("fox", file(".quillmoor/plan.md"), "/work");
  const isOwnPlan = () => engine.gates.isOwnPlan("fox", ".quillmoor/plan.md", "/work");
  // A step that waits for Run is looked at before the plan file's exemption, so even the plan is
  // held here.
  expect(edit()).toBe('Not yet: the person has not pressed Run on "Build". Wait until you are told to start it.');
  prefs.on = false;
  expect([edit(), isOwnPlan()]).toEqual([expect.stringMatching(/^Not yet/), true]);
  engine.decisions.startStep(run, "build");
  expect(edit()).toBeNull();
  engine.tasks.endRun(run, "");
  // With workflows off and no open run, nothing is left that would let the plan through unasked.
  expect([edit(), isOwnPlan()]).toEqual([null, false]);
});
