import { expect, test } from "vitest";
import { STANDARD, type WorkflowDef, type WorkflowStep } from "./definition";
import { diffSummary, fieldChanges, workflowDiff } from "./diff";
import { previewOf, reviewSummary, stopsLine } from "./preview";

const steps = STANDARD.steps;
const standard = (change: Partial<WorkflowDef>): WorkflowDef => ({ ...STANDARD, ...change });
const long = "x".repeat(61);

test("without a saved workflow all steps are new", () => {
  const diff = workflowDiff(undefined, STANDARD);
  expect(diff).toMatchObject({ isNew: true, same: false, removed: [], changed: [], unchanged: [], reordered: false });
  expect(diff.added.map(({ after }) => after)).toEqual([undefined, "Plan", "Build", "Review"]);
  expect(diffSummary(diff)).toBe("created with 4 steps");
  expect(diffSummary(workflowDiff(undefined, standard({ steps: steps.slice(0, 1) })))).toBe("created with 1 step");
});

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
  expect(diff.same).toBe(summary === "no change");
});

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

test("the preview says where the person is asked, and the review counts it", () => {
  const rows = previewOf(STANDARD);
  expect(rows.map(({ stops, says }) => [stops, says])).toEqual([
    [true, "you approve the plan before any edit"],
    [false, "no stop"],
    [false, "no stop"],
    [true, "you press Run, then the agent pushes the branch and opens the pull request"],
  ]);
  expect(stopsLine(rows)).toBe("You stop at 2 of 4 steps.");
  const row = (step: Partial<WorkflowStep>) => previewOf(standard({ steps: [{ id: "a", kind: "work", ...step }] }))[0];
  expect(row({ kind: "check", gate: "pass" })).toMatchObject({
    stops: true,
    says: "the app runs `` (you approve the command once), up to 3 tries, and it must pass",
  });
  expect(row({ by: "person", start: "run" })?.says).toBe(
    "the agent does what it says and reports it, then you say how it went",
  );
  expect(row({ kind: "audit", optional: true })?.says).toBe("you look at the findings (optional: you can skip it)");
  expect(stopsLine([rows[0]!])).toBe("You stop at 1 step.");

  const changed = standard({
    name: "Mine",
    steps: [{ ...steps[0]!, gate: "auto" }, ...steps.slice(2), { id: "x", kind: "merge" }],
  });
  const view = {
    workflow: changed,
    diff: workflowDiff(STANDARD, changed),
    stale: true,
    skills: {},
    commands: [],
    at: 1,
  };
  expect(reviewSummary(view, previewOf(changed))).toEqual({
    ...{ changes: 4, stops: 2, notes: 1, marks: { plan: "changed", x: "new" } },
  });
  const fresh = { ...view, diff: workflowDiff(undefined, changed), stale: false, skills: { tdd: "granted" as const } };
  expect(reviewSummary(fresh, [])).toEqual({ changes: 0, stops: 0, notes: 1, marks: {} });
});
