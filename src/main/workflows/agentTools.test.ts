import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import { workflowTools } from "./agentTools";
import { planInstruction } from "./brief";
import { PLAN, tempFolder, testEngine } from "./fixture";
import { createForAgents } from "./forAgents";

function tools() {
  const cwd = tempFolder();
  const { engine } = testEngine();
  const hint = () => " Hint.";
  const forAgents = createForAgents({
    workflows: engine,
    byId: () => ({ cwd }) as AgentRecord,
    itemsOf: () => [],
    skills: () => ({}),
    workSince: async () => ({ commits: [], files: [] }),
    followUp: { kickChecks: async () => {}, autoAudit: async () => {} },
    attachCommits: async () => {},
    finishLinked: async () => {},
    hint,
  });
  const { reopenStep, askSkip } = engine.reports;
  const all = workflowTools({ ...forAgents, reopenStep, askSkip, hint, planInstruction: () => planInstruction("max") });
  /** Calls a tool with input that fits it, as an agent's program does. */
  const call = async (name: keyof typeof all, args: object = {}) => {
    const tool = all[name];
    return tool.run("fox", tool.input.parse(args));
  };
  return { engine, cwd, all, call };
}

test("a task goes through Standard as its agent reports it", async () => {
  const { engine, cwd, all, call } = tools();
  expect(Object.values(all).every(({ alwaysLoad }) => alwaysLoad)).toBe(true);
  expect(await call("task_begin", { title: "Door" })).toMatch(
    /^Task begun: Door\n\nWorkflow: Standard\.[\s\S]*\n\nBefore changing anything, write your plan/,
  );
  mkdirSync(join(cwd, ".quillmoor"));
  writeFileSync(join(cwd, ".quillmoor/plan.md"), PLAN.replace(/none\n$/, "- Which colour?\n"));
  expect(await call("plan_submit")).toBe(
    "Plan handed in; it is waiting for the person (1 open question for them to answer). Do not edit yet: their answer arrives as your next message. Hint.",
  );
  const approve = () => engine.plans.decide(engine.core.openRun("fox")!.id, "approved");
  approve();
  expect(await call("task_begin", { title: "Window" })).toMatch(
    /^Added to the task in progress: Window\n\nThis is item 2/,
  );
  await call("plan_submit");
  approve();
  expect(await call("step_done")).toMatch(/^Step "build" reported done\. Next step: "Review"\./);
  expect(await call("step_done", { step: "build", item: 2 })).toMatch(/^Step "build" reported done\. Next step:/);
  expect(await call("step_reopen", { step: "build", why: "More" })).toBe('Step "Build" is open again.');
  expect(await call("skip_steps", { steps: ["pr"], why: "Nothing to push" })).toBe(
    "Asked the person to skip Pull request. Their answer arrives as your next message; change nothing meanwhile. Hint.",
  );
  await expect(call("task_done", { summary: "Mended" })).rejects.toThrow('Report "');
  await expect(call("step_done", { item: 1 })).rejects.toThrow();
});

test("a task that needed no change ends without a trace", async () => {
  const { call } = tools();
  await call("task_begin", { title: "Question" });
  expect(await call("task_end", { why: "Only a question" })).toBe(
    'Run dropped: "Question" changed nothing, so it needed no workflow.',
  );
  await expect(call("task_done")).rejects.toThrow("No task is open.");
});
