/*
 * Drives the audits of an engine whose model is a stub, from the first request to the landing that
 * the findings hold up. Each test builds its own engine with planned(), reports the build step
 * where the review has to be due, and then runs audits for made-up heads such as a1 and a2. The
 * prompts that reach the stub are collected, which shows both how often a model was asked and what
 * it was told.
 */
import { expect, test } from "vitest";
import { flow, PLAN, testEngine } from "./fixture";

/**
 * The order matters, as the tests name findings by position: 0 may go into the plan, 1 may not.
 */
const findings = [
  { kind: "out-of-scope", text: "It paints the door." },
  { kind: "goal-unmet", text: "The door is still broken." },
];

/**
 * Begins a run with its plan approved, so that the build step alone still stands before the audit.
 */
function planned(reply: () => Promise<{ text: string }> = async () => ({ text: JSON.stringify({ findings }) })) {
  const asked: string[] = [];
  const dial = { now: "balanced" as "balanced" | "economy" };
  const workflow = flow([
    { id: "build", kind: "work" },
    { id: "audit", kind: "audit", brief: "Look at the hinges." },
    { id: "merge", kind: "merge" },
  ]);
  const { engine } = testEngine({
    workflow,
    // Read at each call, so a test can change the dial in the middle of a run.
    dial: () => dial.now,
    ask: (_, prompt) => {
      asked.push(prompt);
      return reply();
    },
  });
  const run = engine.tasks.begin("fox", "Door");
  engine.plans.submitPlan("fox", "plan.md", PLAN);
  engine.plans.decide(run, "approved");
  const state = (head: string) => engine.audits.auditState(engine.core.byId(run)!, head, true);
  return { engine, run, asked, dial, state };
}

test("a head is reviewed once, by itself as soon as all before the review is done", async () => {
  const { engine, asked, state, dial } = planned();
  expect([engine.audits.auditDue("fox", "a1"), state("a1").state]).toEqual([false, "not-run"]);
  engine.reports.stepDone("fox");
  expect(engine.audits.auditDue("fox", "a1")).toBe(true);
  // The second call comes while the first is still under way, and waits for the same answer
  // instead of asking again.
  const both = [engine.audits.runAudit("fox", "a1", "diff"), engine.audits.runAudit("fox", "a1", "diff")];
  expect(state("a1").state).toBe("running");
  await Promise.all(both);
  expect(state("a1")).toMatchObject({ state: "done", findings: [{ seen: false }, { seen: false }] });
  await engine.audits.runAudit("fox", "a1", "diff");
  expect(asked).toEqual([
    expect.stringMatching(/## Goal\nMend the door\.[\s\S]*look at as well\nLook at the hinges\./),
  ]);
  // A new head has no review yet, but none is due: the one of a1 already counts for this round.
  expect([engine.audits.auditDue("fox", "a2"), state("a2").state]).toEqual([false, "not-run"]);
  dial.now = "economy";
  await engine.audits.runAudit("fox", "a2", "diff");
  expect([asked.length, state("a2")]).toEqual([1, { state: "off", reason: "economy" }]);
});

test("its findings hold the landing until the person has dealt with them", async () => {
  const { engine, asked } = planned();
  engine.reports.stepDone("fox");
  await engine.audits.runAudit("fox", "a1", "diff");
  expect(engine.landing.landingHold("fox", "a1")).toEqual(["2 audit findings have not been seen."]);
  expect(() => engine.audits.addToPlan("fox", "a1", [0, 1])).toThrow(
    "Only out-of-scope work can be added to the plan.",
  );
  // The head is compared before any finding is picked, so position 0 is refused too.
  expect(() => engine.audits.addToPlan("fox", "a2", [0])).toThrow("That audit is not the latest.");
  // The doubled position adds one piece of work to the plan and marks finding 0 as seen, which
  // leaves one of two.
  engine.audits.addToPlan("fox", "a1", [0, 0]);
  expect(engine.landing.landingHold("fox", "a1")).toEqual(["1 audit finding has not been seen."]);
  engine.audits.asideAudit("fox", "a1");
  expect(engine.landing.landingHold("fox", "a1")).toBeNull();
  // Undoing brings the review back into force, so finding 1 has to be seen before the hold goes.
  engine.audits.undoAsideAudit("fox", "a1");
  engine.audits.seen("fox", "a1", [1]);
  expect(engine.landing.landingHold("fox", "a1")).toBeNull();
  await engine.audits.runAudit("fox", "a2", "diff");
  expect(asked[1]).toContain("by the person: in scope\n- It paints the door.\n");
});

test("a review that fails says why, and can be asked for again", async () => {
  const replies = [
    () => Promise.reject(new Error("claude did not answer within 120 seconds.")),
    async () => ({ text: "All is well." }),
    async () => ({ text: '{"findings": []}' }),
  ];
  // One reply is used up by each call. A failed review does not count as done, so the same head is
  // asked about again.
  const { engine, state } = planned(() => replies.shift()!());
  const reasons = [];
  for (const _ of [1, 2, 3]) {
    await engine.audits.runAudit("fox", "a1", "diff");
    reasons.push(state("a1"));
  }
  expect(reasons).toEqual([
    { state: "failed", reason: "claude did not answer within 120 seconds." },
    { state: "failed", reason: "The reply was not a list of findings." },
    expect.objectContaining({ state: "done", findings: [] }),
  ]);
});
