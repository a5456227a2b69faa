/*
 * Runs each edit on small workflows and compares the order of ids, the fields of a step or the
 * identity of the whole object. The first table covers edits that change something, the second
 * those that can't be made and must hand back the object they were given. The remaining tests look
 * at single steps: how a copy is named, and which fields outlive a change of kind, doer or value.
 */
import { expect, test } from "vitest";
import type { StepKind, WorkflowDef, WorkflowStep } from "../../../shared/workflows/definition";
import {
  addStep,
  asKind,
  duplicateStep,
  insertStepAt,
  moveAfter,
  moveStep,
  moveStepTo,
  removeStep,
  setStep,
  whoCan,
  withBy,
  withRole,
  withWho,
} from "./stepEdit";

/**
 * A bare kind also serves as the step's id, so a kind that occurs twice has to be given as objects
 * with ids of their own.
 */
const flow = (...steps: (StepKind | WorkflowStep)[]): WorkflowDef => ({
  version: 1,
  id: "flow",
  name: "Flow",
  steps: steps.map((step) => (typeof step === "string" ? { id: step, kind: step } : step)),
});
const ids = ({ steps }: WorkflowDef) => steps.map(({ id }) => id).join(" ");

const three = flow("plan", "work", "pr");
/**
 * Twelve steps, `s0` to `s11`, are as many as a workflow takes, so adding, inserting and copying
 * all have to fail on it.
 */
const full = flow(...Array.from({ length: 12 }, (_, at): WorkflowStep => ({ id: `s${at}`, kind: "work" })));

// A target is the place in the finished order, counted after the step was taken out. So `plan` put
// after `pr` from above goes to 2, the place of `pr` itself, but `pr` put after `plan` from below
// goes to 0 + 1.
test.each<[string, WorkflowDef, string]>([
  ["a new step goes before the landing", addStep(three, "work"), "plan work work-2 pr"],
  ["a second landing goes to the end", addStep(three, "merge"), "plan work pr merge"],
  ["a place past the end is the end", insertStepAt(three, 99, "work"), "plan work pr work-2"],
  ["one before the start is the start", insertStepAt(three, -3, "merge"), "merge plan work pr"],
  ["up", moveStep(three, 2, -1), "plan pr work"],
  ["to a place", moveStepTo(flow("plan", "work", "pr", "merge"), 0, 2), "work pr plan merge"],
  ["past the end", moveStepTo(three, 0, 9), "work pr plan"],
  ["after one below", moveAfter(three, "pr", "plan"), "work pr plan"],
  ["after one above", moveAfter(three, "plan", "pr"), "plan pr work"],
  ["away", removeStep(three, 1), "plan pr"],
])("%s", (_, changed, order) => expect(ids(changed)).toBe(order));

// `toBe` compares identity, so an equal copy would fail. The edits are functions here so that the
// result can be held against the very workflow that went in.
test.each<[string, WorkflowDef, (workflow: WorkflowDef) => WorkflowDef]>([
  ["a 13th step", full, (workflow) => addStep(workflow, "work")],
  ["a 13th step inside", full, (workflow) => insertStepAt(workflow, 0, "plan")],
  ["a 13th step as a copy", full, (workflow) => duplicateStep(workflow, 0)],
  ["the first step up", full, (workflow) => moveStep(workflow, 0, -1)],
  ["the last step down", full, (workflow) => moveStep(workflow, 11, 1)],
  ["a step where it is", full, (workflow) => moveAfter(workflow, "s0", "s1")],
  ["a step after itself", full, (workflow) => moveAfter(workflow, "s0", "s0")],
  ["a step that isn't there", full, (workflow) => moveAfter(workflow, "s0", "gone")],
  ["the only step away", flow("plan"), (workflow) => removeStep(workflow, 0)],
  ["the person as who finishes a plan", three, (workflow) => withBy(workflow, 0, "person")],
  ["work as a landing of the agent's", three, (workflow) => withRole(workflow, 1, "land")],
])("gives the same workflow back for %s", (_, workflow, edit) => expect(edit(workflow)).toBe(workflow));

test("a copy has a name and an id of its own, and both are valid", () => {
  const long = { id: "write-a-failing-regression-te", kind: "work", name: "x".repeat(38) } as const;
  const copied = duplicateStep(flow({ id: "build", kind: "work", name: "Build" }, { id: "build-2", kind: "work" }), 0);
  expect(copied.steps[1]).toEqual({ id: "build-3", kind: "work", name: "Build copy" });
  expect(duplicateStep(flow("work"), 0).steps[1]).toEqual({ id: "work-2", kind: "work" });
  // The id has 29 characters and "-2" would make it 31, so it loses its last letter to end at 30.
  // The name would be 38 + 5 = 43 long and is cut at 40, in the middle of " copy".
  expect(duplicateStep(flow(long), 0).steps[1]).toEqual({
    id: "write-a-failing-regression-t-2",
    kind: "work",
    name: `${"x".repeat(38)} c`,
  });
});

test("a step keeps what its new kind or its new doer can have", () => {
  // Has fields that no single kind may keep together, so that each conversion below has something
  // to drop.
  const rich: WorkflowStep = {
    ...({ id: "a", kind: "work", name: "A", brief: "Do", gate: "approve", start: "run", optional: true } as const),
    ...({ skippable: false, by: "person", confirm: "Yes", reject: "No", skills: ["tdd"] } as const),
  };
  expect(asKind(rich, "plan")).toEqual({
    ...{ id: "a", kind: "plan", name: "A", brief: "Do", gate: "approve", start: "run", skills: ["tdd"] },
  });
  // `rich` has no command, yet a check gets an empty `run` rather than none.
  expect(asKind(rich, "check")).toMatchObject({ run: "", optional: true, skippable: false });
  expect(withWho(flow("work"), 0, "you").steps[0]?.kind).toBe("approve");
  expect(withRole(flow("merge"), 0, "none").steps[0]?.kind).toBe("approve");
  // `start` goes because `withBy` patches it with undefined, which `setStep` takes as a removal.
  expect(withBy(flow({ id: "a", kind: "work", start: "run" }), 0, "person").steps[0]).toEqual({
    ...{ id: "a", kind: "work", by: "person" },
  });
  expect(withBy(flow(rich), 0, "agent").steps[0]).not.toHaveProperty("confirm");
  // `kindFor` finds a kind for all four, but the ones for command, reviewer and you don't come
  // back from `modernStep` as the same kind.
  expect((["agent", "command", "reviewer", "you"] as const).filter((doer) => whoCan(doer, "none"))).toEqual(["agent"]);
  expect(whoCan("you", "land")).toBe(true);
});

test("an emptied field goes, and a plain no stays", () => {
  const step = flow({ id: "a", kind: "pr", name: "A", skills: ["tdd"], start: "run" });
  const patch = { name: "", skills: [], skippable: false };
  // `start` isn't in the patch and stays. Of the patched fields only `false` survives, since it
  // doesn't count as empty.
  expect(setStep(step, 0, patch).steps[0]).toEqual({ id: "a", kind: "pr", start: "run", skippable: false });
});
