/*
 * Checks the sentences shown for each step, the line that counts the stops, and the review's
 * numbers. The cases are built from the standard workflow with small changes.
 */
import { expect, test } from "vitest";
import { STANDARD, type WorkflowDef, type WorkflowStep } from "../../../shared/workflows/definition";
import { workflowDiff } from "../../../shared/workflows/diff";
import { previewOf, reviewSummary, stopsLine } from "./askPreview";

const steps = STANDARD.steps;
const standard = (change: Partial<WorkflowDef>): WorkflowDef => ({ ...STANDARD, ...change });

test("the preview says where the person is asked, and the review counts it", () => {
  const rows = previewOf(STANDARD);
  expect(rows.map(({ stops, says }) => [stops, says])).toEqual([
    [true, "you approve the plan before any edit"],
    [false, "no stop"],
    [false, "no stop"],
    [true, "you press Run, then the agent pushes the branch and opens the pull request"],
  ]);
  expect(stopsLine(rows)).toBe("You stop at 2 of 4 steps.");
  // Makes a workflow of one step and returns its row; the kind is "work" unless the case overrides
  // it.
  const row = (step: Partial<WorkflowStep>) => previewOf(standard({ steps: [{ id: "a", kind: "work", ...step }] }))[0];
  // No command is given, hence the empty backticks, and the default of 2 retries makes 3 tries.
  expect(row({ kind: "check", gate: "pass" })).toMatchObject({
    stops: true,
    says: "the app runs `` (you approve the command once), up to 3 tries, and it must pass",
  });
  expect(row({ by: "person", start: "run" })?.says).toBe(
    "the agent does what it says and reports it, then you say how it went",
  );
  expect(row({ kind: "audit", optional: true })?.says).toBe("you look at the findings (optional: you can skip it)");
  expect(stopsLine([rows[0]!])).toBe("You stop at 1 step.");

  // Four edits: a new name, a plan that no longer waits, the second step left out and a merge
  // added. The pull request and the merge remain as the 2 stops.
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
  // With nothing to compare against, changes and marks stay empty. The granted skill is now the
  // one note, where before it was the stale draft.
  const fresh = { ...view, diff: workflowDiff(undefined, changed), stale: false, skills: { tdd: "granted" as const } };
  expect(reviewSummary(fresh, [])).toEqual({ changes: 0, stops: 0, notes: 1, marks: {} });
});
