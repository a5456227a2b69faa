/*
 * Pins the wording and the flags that the history of a workflow relies on. Most cases change a
 * copy of the standard workflow, diff it against the original and compare the one-line summary;
 * the last table feeds pairs of single steps straight to the field comparison. The expected texts
 * also depend on the step names in the standard workflow.
 */
import { expect, test } from "vitest";
import { STANDARD, type WorkflowDef, type WorkflowStep } from "./definition";
import { diffSummary, fieldChanges, workflowDiff } from "./diff";

const steps = STANDARD.steps;
const standard = (change: Partial<WorkflowDef>): WorkflowDef => ({ ...STANDARD, ...change });
/**
 * One character over the limit of 60, so a name this long counts as rewritten instead of being
 * printed in full.
 */
const long = "x".repeat(61);

test("without a saved workflow all steps are new", () => {
  const diff = workflowDiff(undefined, STANDARD);
  expect(diff).toMatchObject({ isNew: true, same: false, removed: [], changed: [], unchanged: [], reordered: false });
  // The first step has no predecessor, so its `after` is left out and reads as undefined.
  expect(diff.added.map(({ after }) => after)).toEqual([undefined, "Plan", "Build", "Review"]);
  expect(diffSummary(diff)).toBe("created with 4 steps");
  expect(diffSummary(workflowDiff(undefined, standard({ steps: steps.slice(0, 1) })))).toBe("created with 1 step");
});

// In the swap, the new step is left out of both id lists before their order is compared, so only
// the swapped steps count as reordered; an appended step alone doesn't. A changed id gives one
// added and one removed step, even with the same name.
test.each<[string, Partial<WorkflowDef>, string]>([
  ["nothing", {}, "no change"],
  [
    "a name and a gate",
    { name: "Quick fix", steps: steps.map((step) => (step.id === "plan" ? { ...step, gate: "approve" } : step)) },
    'renamed to "Quick fix"; changed Plan (gate none → approve)',
  ],
  [
    "a swap and a new step",
    { steps: [steps[1]!, { id: "x", kind: "merge" }, steps[0]!, steps[2]!, steps[3]!] },
    "added Land; steps reordered",
  ],
  ["a step at the end", { steps: [...steps, { id: "x", kind: "merge" }] }, "added Land"],
  [
    "another id",
    { steps: steps.map((step) => (step.id === "pr" ? { ...step, id: "push" } : step)) },
    "added Pull request; removed Pull request",
  ],
  ["the sentence", { when: undefined }, '"when" reworded'],
])("tells in a line that %s changed", (_, change, summary) => {
  const diff = workflowDiff(STANDARD, standard(change));
  expect(diffSummary(diff)).toBe(summary);
  // The flag comes from a count and the summary from its own list of parts, so this keeps the two
  // in agreement.
  expect(diff.same).toBe(summary === "no change");
});

// Both sides are compared as text, so two separate but equal skill lists give no change. A brief
// is never quoted, however short.
test.each<[Partial<WorkflowStep>, Partial<WorkflowStep>, string[]]>([
  [{ brief: "Do it" }, { brief: "Do it now" }, ["brief rewritten"]],
  [{ name: long }, { name: `${long}y` }, ["name rewritten"]],
  [{ name: "Fix" }, { name: "Fix it" }, ["name Fix → Fix it"]],
  [{}, { optional: true }, ["optional none → true"]],
  [{ skills: ["tdd", "lint"] }, {}, ["skills tdd, lint → none"]],
  [{ skills: ["tdd"] }, { skills: ["tdd"] }, []],
])("words what changed in a step", (before, after, texts) => {
  expect(fieldChanges({ id: "a", kind: "work", ...before }, { id: "a", kind: "work", ...after })).toEqual(texts);
});
