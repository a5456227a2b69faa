/*
 * Tries out what follows an agent's report, with a real git repository and the test engine but
 * with made-up command results and model answers. `branch` sets up one agent, "fox", with an
 * approved plan, and collects the prompts, notes and push requests in arrays that the tests then
 * read. The tests drive the follow-up directly and answer as the person through the request
 * handlers. They cover approval of commands, resuming after a cut, and the review that holds back
 * a landing.
 */
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { RunWorkflow } from "../../shared/workflows/definition";
import { newRepo, removeTempFolders } from "../git/fixture";
import { createApprovals } from "./approvals";
import { auditRequests } from "./auditRequests";
import { checkRequests } from "./checkRequests";
import type { WorkflowsDeps } from "./core";
import { createDecisionNotes } from "./decisionNotes";
import { flow, PLAN, tempFolder, testAnswers, testEngine } from "./fixture";
import { createFollowUp } from "./followUp";

// Four minutes for each test, since they run real git commands, whose speed depends on the
// machine.
vi.setConfig({ testTimeout: 240_000 });
afterEach(removeTempFolders);

/** An agent on a branch with a commit, whose task stands before its checks. */
function branch(workflow: RunWorkflow, run?: WorkflowsDeps["run"]) {
  const repo = newRepo();
  // `main` keeps "1" and the branch turns it into "2", which is where the "-1" and "+2" in the
  // review's prompt come from.
  repo.commit("Start", { "door.ts": "1\n" });
  repo.git("switch", "-q", "-c", "qm/fox");
  const head = repo.commit("Mend the door", { "door.ts": "2\n" });
  const agent = { id: "fox", cwd: repo.dir, repoPath: repo.dir, branch: "qm/fox", base: "main" } as AgentRecord;
  const approvals = createApprovals(join(tempFolder(), "approvals.json"));
  const asked: string[] = [];
  const { engine } = testEngine({
    ...{ workflow, ...(run && { run }) },
    cwd: () => repo.dir,
    // Only a workflow of scope "project" needs its hash approved; with any other scope its
    // commands may run at once.
    approved: ({ scope, hash }) => scope !== "project" || approvals.has(hash),
    async ask(_, prompt) {
      asked.push(prompt);
      // Each review yields this one finding, so a landing is held until the person has seen it.
      return { text: '{"findings": [{"kind": "out-of-scope", "text": "Paint"}]}' };
    },
  });
  const task = engine.tasks.begin("fox", "Door");
  engine.plans.submitPlan("fox", "plan.md", PLAN);
  engine.plans.decide(task, "approved");
  const notes: string[] = [];
  const pushes: string[] = [];
  const byId = (id: string) => (id === "fox" ? agent : undefined);
  const askForPr = async () => void pushes.push("asked");
  const tell = (_: string, note: string) => void notes.push(note);
  const followUp = createFollowUp({
    workflows: engine,
    byId,
    tell,
    changed: () => {},
    askForPr,
  });
  const shared = { workflows: engine, byId, ...followUp };
  const requests = {
    ...checkRequests({
      ...shared,
      approvals,
      list: () => [],
      changed: () => {},
      notes: createDecisionNotes({ workflows: engine, push() {}, tell, wake() {}, hint: () => "" }),
    }),
    ...auditRequests({ ...shared, answers: testAnswers(engine, { askForPr }) }),
  };
  // The handlers take an event first, which these don't need, so `undefined` goes in its place.
  const ask = async (channel: keyof typeof requests, ...args: unknown[]) =>
    (requests[channel] as (...all: unknown[]) => unknown)(undefined, ...args);
  return { engine, repo, head, run: task, asked, notes, pushes, followUp, ask, approvals };
}

test("the agent hears once that a check waits, and of its pass when the person let it run", async () => {
  const steps = [{ id: "test", kind: "check", name: "Tests", run: "npm test" } as const];
  const { followUp, notes, ask, run, approvals } = branch(flow(steps, { scope: "project", hash: "v2" }));
  // Approves an older version only: "v2" still has to wait, and the request below has something to
  // compare it with.
  approvals.approve("v1", { id: "flow", commands: ["npm run old"], at: 5 });
  // A fresh look says nothing and doesn't remember having been silent, so the second call does
  // tell the agent. It stores the key "Tests|v2", and the third call finds the same key and stays
  // quiet.
  await followUp.kickChecks("fox", { fresh: true });
  await followUp.kickChecks("fox");
  await followUp.kickChecks("fox");
  // `splice(0)` empties the array as it reads it, so the later expectation sees only new notes.
  expect(notes.splice(0)).toEqual([
    'The check "Tests" waits for the person to approve its commands; their answer arrives as your next message.',
  ]);
  expect(await ask("workflows:check-approval", run)).toEqual({
    workflow: "Flow",
    file: "",
    hash: "v2",
    commands: ["npm test"],
    before: {
      hash: "v1",
      at: 5,
      diff: [
        { change: "added", text: "npm test" },
        { change: "removed", text: "npm run old" },
      ],
    },
  });
  // The approval has to name the version that is waiting, so that nobody approves commands other
  // than those they were shown.
  await expect(ask("workflows:check-approve", run, "v1")).rejects.toThrow("another version");
  await ask("workflows:check-approve", run, "v2");
  // Polled, because the checks may still be running when the approval settles. A pass is told here
  // only because the person has just answered.
  await expect.poll(() => notes).toEqual([expect.stringContaining('the check "Tests" passed (`npm test`, 1 ms).')]);
  await expect(ask("workflows:check-skip", run, "test")).rejects.toThrow("That check already passed.");
});

test("a check that the app's end cut off runs again, and one that failed waits for the agent's next report", async () => {
  const steps = [{ id: "build", kind: "work" } as const, { id: "test", kind: "check", run: "npm test" } as const];
  // Read anew at each run of the command, so setting it to 0 later makes the next try pass.
  let exit = 1;
  const { followUp, engine, notes, repo } = branch(flow(steps), async () => ({
    exit,
    timedOut: false,
    tail: "",
    ms: 1,
  }));
  const results = () => engine.core.mine("fox")[0]!.rounds[0]!.checks.map(({ ok }) => ok);
  await followUp.resume("fox");
  // The build step hasn't been reported yet, so the check isn't due and resuming runs nothing.
  expect(results()).toEqual([]);
  engine.reports.stepDone("fox");
  await followUp.resume("fox");
  expect(notes).toEqual([expect.stringContaining("failed (try 1 of 3)")]);
  // A new commit and a command that would now pass aren't enough: without another report from the
  // agent, the list of results stays at the one failure.
  repo.commit("Half of it", { "door.ts": "3\n" });
  exit = 0;
  await followUp.resume("fox");
  expect(results()).toEqual([false]);
  engine.reports.stepDone("fox");
  await followUp.resume("fox");
  expect(results()).toEqual([false, true]);
});

test("a branch is reviewed when its turn comes, and the push goes on after the person's answer", async () => {
  const { followUp, asked, ask, engine, head, pushes } = branch(
    flow([
      { id: "build", kind: "work" },
      { id: "audit", kind: "audit" },
      { id: "merge", kind: "merge" },
    ]),
  );
  // The build step still stands before the audit, so no model is asked.
  await followUp.autoAudit("fox");
  expect(asked).toEqual([]);
  engine.reports.stepDone("fox");
  await followUp.autoAudit("fox");
  await followUp.autoAudit("fox");
  // Two calls after the report, but one prompt: the second finds the same head reviewed already.
  expect(asked).toEqual([expect.stringContaining("\n-1\n+2")]);
  expect(engine.landing.landingHold("fox", head)).toEqual(["1 audit finding has not been seen."]);
  await expect(ask("finish:seen", "fox", [0], "another")).rejects.toThrow("That audit is not the latest.");
  // The list also holds a negative number and a string; the request goes through all the same, and
  // index 0 clears the only finding.
  await ask("finish:seen", "fox", [-1, "0", 0], head);
  expect(engine.landing.landingHold("fox", head)).toBeNull();
  // Asked once when the findings arrived, which the hold then kept back, and once more after the
  // person had seen them.
  expect(pushes).toEqual(["asked", "asked"]);
  await expect(ask("finish:audit", "owl")).rejects.toThrow("Unknown agent.");
});
