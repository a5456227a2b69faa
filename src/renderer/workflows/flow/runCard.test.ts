/*
 * Checks where the cards of a run stand and what each says and offers. The layout tests send
 * events through `runOf`, then hand the states and lanes read from that one run to `layoutRun`.
 * The others skip the run and pair a hand-made view with a bare step, or give `leftOf` plain
 * numbers.
 */
import { describe, expect, it } from "vitest";
import type { WorkflowStep } from "../../../shared/workflows/definition";
import { flow, runOf, step, type Told } from "../../../shared/workflows/fixture";
import { lanesOf } from "../../../shared/workflows/lanes";
import { type StepView, stepStates } from "../../../shared/workflows/steps";
import { actionOf, layoutRun, leftOf, skipOf, wordOf } from "./runCard";

const ctx = { auditOn: true, approved: true };
const workflow = flow(
  { id: "plan", kind: "plan" },
  { id: "work", kind: "work" },
  { id: "pr", kind: "pr" },
  { id: "land", kind: "merge" },
);
const added: Told = { k: "item", title: "Refunds" };

function layout(...events: Told[]) {
  const run = runOf(workflow, events);
  return layoutRun(stepStates(run, ctx), lanesOf(run, ctx));
}

describe("layoutRun", () => {
  it("makes room for added work before the steps that all share", () => {
    const { nodes, edges } = layout(step("work"), added);
    // Dividing by the row height of 168 turns y into a row number. The lane forks after row 1 and
    // has two steps, while `pr` stood in row 2: 1 + 1 + 2 - 2 = 2 extra rows, so `pr` moves to 4
    // and `land` to 5.
    expect(nodes.map(({ id, x, y }) => [id, x, y / 168])).toEqual([
      ["plan", 0, 0],
      ["work", 0, 1],
      ["pr", 0, 4],
      ["land", 0, 5],
      ["lane2-plan", 320, 2],
      ["lane2-work", 320, 3],
    ]);
    expect(edges.map(({ id }) => id)).toEqual(["work>lane2-plan", "lane2-plan>lane2-work", "lane2-work>pr"]);
  });

  it("starts at the top what was added before anything had begun", () => {
    const { nodes, edges } = layout(added);
    // Without a fork the lane fills rows 0 and 1, above `pr` in row 2, so nothing moves down. No
    // arrow leads into it: one joins its two steps and one goes on to `pr`.
    expect([Math.max(...nodes.map(({ y }) => y / 168)), edges.length]).toEqual([3, 2]);
  });
});

/**
 * The kind stays "work" unless overridden. `wordOf` reads it here, but `actionOf` and `skipOf`
 * take the kind from the step.
 */
const view = (state: StepView["state"], more: Partial<StepView> = {}): StepView => ({
  id: "a",
  kind: "work",
  name: "A",
  state,
  ...more,
});
const of = (kind: WorkflowStep["kind"], more: Partial<WorkflowStep> = {}): WorkflowStep => ({ id: "a", kind, ...more });

it.each<[StepView, WorkflowStep, string | undefined]>([
  [view("waiting", { toRun: true }), of("check"), "Run"],
  [view("failed"), of("work"), "Ask again"],
  [view("failed"), of("check"), undefined],
  [view("waiting", { approved: true }), of("pr"), "Tell the agent to push"],
  [view("waiting"), of("plan"), "Approve plan"],
  [view("waiting", { awaiting: true }), of("pr", { start: "run" }), "Run"],
  [view("waiting"), of("merge"), undefined],
  [view("running"), of("work"), undefined],
])("offers what the step needs", (state, one, label) => {
  expect(actionOf(state, one)?.label).toBe(label);
});

it("offers to skip only what may be skipped and has begun", () => {
  expect(skipOf(view("running"), of("work", { optional: true }))).toBe("step");
  expect(skipOf(view("pending"), of("work", { optional: true }))).toBeUndefined();
  expect(skipOf(view("running"), of("work"))).toBeUndefined();
});

it("counts the failures before a pass", () => {
  expect(wordOf(view("passed", { tries: 2 }))).toBe("done after 2 failures");
  expect(wordOf(view("passed", { tries: 1 }))).toBe("done after 1 failure");
});

// In the last row (560 - 32) / 0.8 = 660 of the chart shows. The card ends at 960 + 250 = 1210, so
// 550 must be hidden, which rounds up to two columns: 640.
it.each([
  ["the task itself", 400, 570, 0, 0],
  ["a lane that has no room beside the task", 400, 570, 320, 320],
  ["the last of three lanes with room for two columns", 560, 1210, 960, 640],
])("in a slim pane the chart begins with a whole column: %s", (_, pane, width, card, first) =>
  expect(leftOf(pane, width, 0.8, card)).toBe(16 - 0.8 * first),
);
