import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import { flow, PLAN, tempFolder, testEngine } from "./fixture";
import { createForAgents } from "./forAgents";

function office(given: Parameters<typeof testEngine>[0] = {}) {
  const cwd = join(tempFolder(), "work");
  mkdirSync(cwd);
  const { engine } = testEngine(given);
  const said: ChatItem[] = ["[Quillmoor] Your plan", " Paint it ", "", "Red"].map((text, at) => ({
    kind: "user",
    id: `${at}`,
    at,
    text,
  }));
  const agents = createForAgents({
    workflows: engine,
    byId: () => ({ cwd }) as AgentRecord,
    itemsOf: () => said,
    skills: () => ({}),
    hint: () => "",
  });
  return { engine, agents, cwd };
}

test("what an agent is told when it begins a task", () => {
  const { agents, engine } = office();
  expect(agents.begin("ann", "Door", false, "bugs")).toEqual({
    planFirst: true,
    brief: expect.stringContaining('(there is no workflow "bugs", so the project\'s default was used)'),
  });
  engine.decide(engine.openRun("ann")!.id, "released");
  engine.declineStep(engine.openRun("ann")!.id, "build");
  const added = agents.begin("ann", "Window");
  expect(added).toMatchObject({ added: true, planFirst: true });
  expect(added.brief).toMatch(/^This is item 2 of "Door".*\(build, review\).*The person refused Build earlier/);
  engine.endRun(engine.openRun("ann")!.id, "");
  expect(agents.begin("ann", "Again", true)).toEqual({ planFirst: false });
  const none = office({ noWorkflow: () => true, pick: () => undefined });
  expect(none.agents.begin("ann", "Door")).toMatchObject({ none: true, planFirst: false });
  expect(none.engine.version()).toBe(0);
});

test("what follows a commit of its own is a new task, and is explained", () => {
  const { agents, engine } = office({ workflow: flow([{ id: "build", kind: "work" }]) });
  const at = { t: 1, run: "old" };
  engine.append({ k: "begin", ...at, agent: "ann", name: "ann", project: "/p", title: "Fix", auto: true });
  engine.append({ k: "done", ...at });
  expect(agents.begin("ann", "More", true).brief).toMatch(/^Workflow: Flow/);
});

test("a plan is read in the agent's worktree, and nowhere else", async () => {
  const asked: string[] = [];
  const { agents, engine, cwd } = office({
    dial: () => "max",
    ask: async (_, prompt) => {
      asked.push(prompt);
      return { text: '{"gaps":[]}' };
    },
  });
  agents.begin("ann", "Door");
  writeFileSync(join(cwd, "..", "plan.md"), PLAN);
  symlinkSync(join(cwd, "..", "plan.md"), join(cwd, "link.md"));
  for (const path of ["../plan.md", "link.md", join(cwd, "..", "plan.md")]) {
    await expect(agents.submitPlan("ann", path)).rejects.toThrow("The plan must be a file inside your worktree.");
  }
  await expect(agents.submitPlan("ann", ".quillmoor/plan.md")).rejects.toThrow(
    "There is no plan at .quillmoor/plan.md. Write it there first.",
  );
  writeFileSync(join(cwd, "plan.md"), PLAN);
  expect(await agents.submitPlan("ann", join(cwd, "plan.md"))).toEqual({ questions: 0, hint: "" });
  expect(engine.openRun("ann")?.rounds[0]?.plan).toMatchObject({
    path: "plan.md",
    state: "submitted",
    check: { added: 0 },
  });
  expect(asked).toEqual([expect.stringContaining("## Request\nPaint it\n\nRed\n\n## Goal")]);
});
