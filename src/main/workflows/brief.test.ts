/*
 * Checks the texts that agents get about workflows: the brief at the start of a task, the list of
 * other workflows, and the reminder with each message. All of them are built from plain values,
 * without an engine. Some expectations compare whole sentences and others just the beginnings, so
 * a change of wording in the brief can break a test here.
 */
import { expect, test } from "vitest";
import { STANDARD, toRunWorkflow, type WorkflowStep } from "../../shared/workflows/definition";
import { planInstruction, workflowBrief, workflowList, workflowRemind } from "./brief";

const flow = (...steps: WorkflowStep[]) => toRunWorkflow({ version: 1, id: "flow", name: "Flow", steps });

test("the brief of Standard", () => {
  // Without planFirst the plan step would get no line at all.
  const lines = workflowBrief(toRunWorkflow(STANDARD), { planFirst: true, fellBackFrom: "bugs" }).split("\n");
  expect(lines.slice(0, 4)).toEqual([
    'Workflow: Standard (there is no workflow "bugs", so the project\'s default was used). Its steps, in order:',
    '- plan "Plan": the person approves your plan before you edit.',
    '- build "Build":',
    expect.stringMatching(/^- review "Review": Read your own branch/),
  ]);
  expect(lines.slice(4).map((line) => line.slice(0, 24))).toEqual([
    "Work and commit only on ",
    "Do not push or open a pu",
    "Report each step you do,",
  ]);
});

test("what a brief says of a step", () => {
  const workflow = flow(
    { id: "a", kind: "work", skills: ["doors", "paint"], optional: true, brief: "Mend it." },
    { id: "b", kind: "pr", skills: ["git"] },
    { id: "c", kind: "merge" },
  );
  // The first line is the heading. The merge step gets no line, so nothing is picked out for it.
  const [, work, push] = workflowBrief(workflow, { skills: { doors: "granted", paint: "gone", git: "ready" } }).split(
    "\n",
  );
  expect(work).toBe(
    '- a "Build" (read with library_get: doors; there is no skill paint in the library, so skip it; optional: the person may skip it): Mend it.',
  );
  // A pull request step has a line only if it has a brief or skills; here the skills alone are
  // enough.
  expect(push).toBe('- b "Pull request" (read with library_get: git): when you open the pull request.');
});

test("an agent hears of the other workflows, five at most, and only where there is a choice", () => {
  const entries = ["standard", "a", "b", "c", "d", "e", "f"].map((id) => ({
    id,
    scope: "global" as const,
    workflow: { ...STANDARD, id, name: id.toUpperCase(), when: id === "a" ? "For a." : undefined },
  }));
  // With the default b left out six remain, and the limit of five drops f.
  expect(workflowList(entries, "b").split("\n").slice(1)).toEqual(["- standard", "- a: For a.", "- c", "- d", "- e"]);
  // There is no b here, so standard is taken as the default and no other is left to offer.
  expect(workflowList(entries.slice(0, 1), "b")).toBe("");
});

test("the reminder names the step, and the work that it belongs to", () => {
  const on = { enabled: true, subagent: false, builder: false, open: true };
  const step = { id: "build", name: "Build", item: 2, title: "Window", skills: ["doors"] };
  expect(workflowRemind({ ...on, step })).toContain(
    'You are on the step "Build" of item 2 ("Window"): do only its work, and when it is finished report it with step_done("build", item: 2) and wait',
  );
  // No skill states are given, so the ids are listed as they are, without saying whether the
  // library has them.
  expect(workflowRemind({ ...on, step })).toMatch(/ Its skills \(skill: doors\)$/);
  expect(workflowRemind({ ...on, step: { id: "pr", name: "Pull request", waits: true } })).toMatch(
    /The step "Pull request" waits for the person: do not begin it/,
  );
  // A builder gets nothing, even with a run open.
  expect(workflowRemind({ ...on, builder: true })).toBe("");
  // The economy text goes in front of the usual instruction, whose first letter is made small to
  // carry on the sentence.
  expect(planInstruction("economy")).toContain("Otherwise: before changing anything,");
});
