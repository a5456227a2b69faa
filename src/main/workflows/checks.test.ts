/*
 * Follows checks from the reported build to their outcome, on a test engine whose commands only
 * pretend to run. Each test sets how the next command ends, calls runChecks with an invented head
 * such as "a1", and then looks at what it gave back, at the commands that ran and at where the
 * steps stand. The person's answers (skip, rerun, decline, approve) go in between, and their order
 * decides what is due at the next call.
 */
import { expect, test } from "vitest";
import type { WorkflowStep } from "../../shared/workflows/definition";
import type { CommandResult } from "./core";
import { flow, standing, testEngine } from "./fixture";

const BUILD: WorkflowStep = { id: "build", kind: "work" };
/**
 * One retry makes two tries in all, which is why the messages below say "of 2".
 */
const TEST: WorkflowStep = { id: "test", kind: "check", name: "Tests", run: "npm test", gate: "pass", retries: 1 };

/** A task whose build is reported, with commands that end as the test says. */
function checked(steps: WorkflowStep[] = [TEST], scope?: "project") {
  // Hashes that count as approved. A test may add or clear them at any time, as the engine asks
  // anew.
  const approved = new Set<string>();
  const ran: string[] = [];
  // Read when a command runs, so a test can change it between calls. `meanwhile` is called before
  // the result is handed back, and stands for what happens while the command is still going.
  const next = { exit: 0, meanwhile: () => {} };
  const made = testEngine({
    workflow: flow([BUILD, ...steps], { scope, hash: "v1" }),
    // Only a workflow of scope "project" needs an approval here; without a scope the commands may
    // run at once.
    approved: (workflow) => workflow.scope !== "project" || approved.has(workflow.hash!),
    async run(command): Promise<CommandResult> {
      ran.push(command);
      next.meanwhile();
      return { exit: next.exit, timedOut: false, tail: "said", ms: 850 };
    },
  });
  const run = made.engine.tasks.begin("fox", "Door");
  made.engine.reports.stepDone("fox");
  return {
    ...made,
    run,
    ran,
    next,
    approved,
    // Looks the run up by its id each time, so that it shows what was logged since.
    now: () => standing(made.engine.core.states(made.engine.core.byId(run)!)),
  };
}

test("due checks run one after another, and each commit once", async () => {
  const { engine, ran, next } = checked([TEST, { id: "lint", kind: "check", run: "npm run lint" }]);
  next.exit = 1;
  expect(await engine.checks.runChecks("fox", "a1")).toMatchObject({
    ran: 1,
    sendBack: expect.stringMatching(/^The check "Tests" failed \(try 1 of 2\): `npm test` exited with 1\./),
  });
  // The same head again: its result is there already, so nothing runs and the agent is not told
  // twice.
  expect(await engine.checks.runChecks("fox", "a1")).toEqual({ ran: 0, passed: [] });
  next.exit = 0;
  const passed = [
    { name: "Tests", run: "npm test", ms: 850 },
    { name: "Check", run: "npm run lint", ms: 850 },
  ];
  // At a new head "Tests" passes, and the same call goes on to the lint step. With the failed run
  // at a1 that makes three commands.
  expect(await engine.checks.runChecks("fox", "a2")).toEqual({ ran: 2, passed });
  expect(ran).toEqual(["npm test", "npm test", "npm run lint"]);
});

test("a check that was asked for again runs once, also after the clock was set back", async () => {
  const { engine, run, ran, next, clock } = checked([{ ...TEST, gate: "approve" }]);
  engine.commits.commit("fox", "a1", "door");
  await engine.checks.runChecks("fox", "a1");
  // A minute back, so that by the clock the changes asked for next come before the result they
  // answer.
  clock.now -= 60_000;
  engine.decisions.approveStep(run, "test", "changes");
  engine.commits.commit("fox", "a2", "more");
  next.meanwhile = () => {
    // After a pass runChecks loops and looks for what is due. If the step stayed due it would
    // never return, so the third command throws.
    if (ran.length > 2) throw new Error("It runs without end.");
  };
  await engine.checks.runChecks("fox", "a2");
  expect(ran).toHaveLength(2);
});

test("the last try gives up, and the person gives all tries back", async () => {
  const { engine, run, next, now } = checked();
  next.exit = 1;
  await engine.checks.runChecks("fox", "a1");
  // The task is called done between the two failures, to see that the second one opens it again.
  engine.tasks.finish(run);
  expect(await engine.checks.runChecks("fox", "a2")).toMatchObject({
    gaveUp: expect.stringContaining("after 2 tries"),
  });
  // What was called done isn't.
  expect(engine.core.byId(run)?.status).toBe("open");
  expect(now()).toBe("build passed, test failed");
  // The head stays a2, which has a result already. The command runs again all the same, and the
  // count starts over at try 1.
  engine.checks.rerunCheck(run, "test");
  expect(await engine.checks.runChecks("fox", "a2")).toMatchObject({ sendBack: expect.stringContaining("try 1 of 2") });
  engine.checks.skipCheck(run, "test");
  expect(now()).toBe("build passed, test skipped");
  expect(() => engine.checks.skipCheck(run, "build")).toThrow("That is not a check.");
});

test("a project's commands run only once they are approved", async () => {
  const { engine, run, ran, approved, now } = checked([TEST], "project");
  expect(await engine.checks.runChecks("fox", "a1")).toEqual({ ran: 0, passed: [], waitingApproval: "Tests" });
  // Declining shows the step as failed and holds the merge, though no command ever ran.
  engine.checks.declineCommands(run);
  expect(now()).toBe("build passed, test failed");
  expect(engine.landing.mergeCheck("fox", "a1")?.blocking).toEqual(['"Tests" did not run: you declined its commands.']);
  approved.add("v1");
  // The approval alone would leave the check declined; this is what asks for it again.
  engine.checks.commandsApproved(run);
  expect(await engine.checks.runChecks("fox", "a1")).toMatchObject({ ran: 1 });
  expect(() => engine.checks.skipCheck(run, "test")).toThrow("That check already passed.");
  // An approval that is lost stops what was running, too.
  approved.clear();
  // The pass was at a1, so at a2 the check is due once more, and the approval is asked for before
  // its command.
  expect(await engine.checks.runChecks("fox", "a2")).toMatchObject({ ran: 0, waitingApproval: "Tests" });
  expect(ran).toHaveLength(1);
});

test("one that starts on Run waits for it, one that asks for an approval isn't run again", async () => {
  const { engine, ran, now } = checked([{ ...TEST, start: "run", gate: "approve" }]);
  expect(await engine.checks.runChecks("fox", "a1")).toEqual({ ran: 0, passed: [] });
  // `only` stands for the person's press on Run; without it the call above left the step alone.
  expect(await engine.checks.runChecks("fox", "a1", { only: "test" })).toMatchObject({ ran: 1 });
  expect(now()).toBe("build passed, test waiting awaiting");
  // The command passed, but the step now awaits the person, and that ends the call before anything
  // runs.
  expect(await engine.checks.runChecks("fox", "a1")).toEqual({ ran: 0, passed: [] });
  expect(ran).toHaveLength(1);
});

test("what the person decides while a command runs counts, and it never runs twice at once", async () => {
  const { engine, run, next, ran } = checked();
  next.exit = 1;
  // The command still ends with 1, but by then the step is skipped, so nothing is sent back to the
  // agent.
  next.meanwhile = () => engine.checks.skipCheck(run, "test");
  // Both calls are for the same agent and head, and just one of them may count a command.
  const both = await Promise.all([engine.checks.runChecks("fox", "a1"), engine.checks.runChecks("fox", "a1")]);
  expect(both).toEqual([
    { ran: 1, passed: [] },
    { ran: 0, passed: [] },
  ]);
  expect(ran).toHaveLength(1);
});
