import { mkdirSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { WorkflowStep } from "../../shared/workflows/definition";
import { gitIn } from "../git/fixture";
import { flow, PLAN, tempFolder, testEngine } from "./fixture";
import { createForAgents } from "./forAgents";

function office(given: Parameters<typeof testEngine>[0] = {}) {
  // One level below the temporary folder, so that a test can put files beside the worktree and
  // have them removed as well.
  const cwd = join(tempFolder(), "work");
  mkdirSync(cwd);
  const { engine } = testEngine(given);
  // Of these four messages, only "Paint it" and "Red" should reach the model as the request: the
  // office's own and the empty one are left out, and spaces are trimmed.
  const said: ChatItem[] = ["[Quillmoor] Your plan", " Paint it ", "", "Red"].map((text, at) => ({
    kind: "user",
    id: `${at}`,
    at,
    text,
  }));
  // The same object is returned at each call, so assigning `work.files` in a test changes what the
  // next `end` sees.
  const work = { commits: [], files: [] as string[] };
  const followed: string[] = [];
  const agents = createForAgents({
    workflows: engine,
    byId: () => ({ cwd }) as AgentRecord,
    itemsOf: () => said,
    skills: () => ({}),
    workSince: async () => work,
    followUp: {
      kickChecks: async () => void followed.push("checks"),
      // An async function runs up to its first `await` at once, so these entries are there as soon
      // as the tool returns, without waiting.
      autoAudit: async () => void followed.push("audit"),
    },
    attachCommits: async () => {},
    finishLinked: async (id, todos, summary) => void followed.push(`${id} ${todos} ${summary}`),
    hint: () => "",
  });
  return { engine, agents, cwd, work, followed };
}

test("what an agent is told when it begins a task", () => {
  const { agents, engine } = office();
  expect(agents.begin("ann", "Door", false, "bugs")).toEqual({
    planFirst: true,
    brief: expect.stringContaining('(there is no workflow "bugs", so the project\'s default was used)'),
  });
  // With the plan released and Build refused, the task stays open, so the next `begin` adds to it.
  // The addition wants a plan of its own, and its brief repeats the refusal.
  engine.plans.decide(engine.core.openRun("ann")!.id, "released");
  engine.decisions.declineStep(engine.core.openRun("ann")!.id, "build");
  const added = agents.begin("ann", "Window");
  expect(added).toMatchObject({ added: true, planFirst: true });
  expect(added.brief).toMatch(/^This is item 2 of "Door".*\(build, review\).*The person refused Build earlier/);
  engine.tasks.endRun(engine.core.openRun("ann")!.id, "");
  // With no task open, a follow-up starts a new run. The agent knows the workflow from the task
  // before, so it gets no brief.
  expect(agents.begin("ann", "Again", true)).toEqual({ planFirst: false });
  const none = office({ noWorkflow: () => true, pick: () => undefined });
  expect(none.agents.begin("ann", "Door")).toMatchObject({ none: true, planFirst: false });
  // Version 0 means that not even a beginning was written to the log.
  expect(none.engine.core.version()).toBe(0);
});

test("what follows a commit of its own is a new task, and is explained", () => {
  const { agents, engine } = office({ workflow: flow([{ id: "build", kind: "work" }]) });
  const at = { t: 1, run: "old" };
  // Written to the log directly, since `auto` marks a task that the app began from a commit. Its
  // agent was never told of the workflow, so here even a follow-up gets the full brief.
  engine.core.append({ k: "begin", ...at, agent: "ann", name: "ann", project: "/p", title: "Fix", auto: true });
  engine.core.append({ k: "done", ...at });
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
  // The link's name lies inside the worktree but its target doesn't, so comparing names alone
  // would let it through.
  symlinkSync(join(cwd, "..", "plan.md"), join(cwd, "link.md"));
  for (const path of ["../plan.md", "link.md", join(cwd, "..", "plan.md")]) {
    await expect(agents.submitPlan("ann", path)).rejects.toThrow("The plan must be a file inside your worktree.");
  }
  await expect(agents.submitPlan("ann", ".quillmoor/plan.md")).rejects.toThrow(
    "There is no plan at .quillmoor/plan.md. Write it there first.",
  );
  writeFileSync(join(cwd, "plan.md"), PLAN);
  // An absolute path is fine if it leads into the worktree; it is recorded relative to it, as
  // "plan.md".
  expect(await agents.submitPlan("ann", join(cwd, "plan.md"))).toEqual({ questions: 0, hint: "" });
  expect(engine.core.openRun("ann")?.rounds[0]?.plan).toMatchObject({
    path: "plan.md",
    state: "submitted",
    check: { added: 0 },
  });
  // Its program may know the worktree by the folder that a link leads to.
  const real = join(tempFolder(), "work");
  // From here `cwd` is only a link, and the plan is named by the real folder. Compared as plain
  // text the two share no path, so both are resolved first and the result is "plan.md" again.
  renameSync(cwd, real);
  symlinkSync(real, cwd);
  await agents.submitPlan("ann", join(real, "plan.md"));
  expect(engine.core.openRun("ann")?.rounds[0]?.plan).toMatchObject({ path: "plan.md" });
  expect(asked.slice(0, 1)).toEqual([expect.stringContaining("## Request\nPaint it\n\nRed\n\n## Goal")]);
});

test("whoever commits everything leaves the plan out", async () => {
  const { agents, cwd } = office();
  // `office` makes a plain folder, but hiding a file and asking for the status both need a
  // repository.
  gitIn(cwd, "init", "-q");
  agents.begin("ann", "Door");
  mkdirSync(join(cwd, ".quillmoor"));
  // One plan lies in the plan folder and one outside it; only the first is hidden from git, so
  // `add -A` stages `door.md` alone.
  for (const path of [".quillmoor/plan.md", "door.md"]) {
    writeFileSync(join(cwd, path), PLAN);
    await agents.submitPlan("ann", path);
  }
  gitIn(cwd, "add", "-A");
  expect(gitIn(cwd, "status", "--porcelain").trim()).toBe("A  door.md");
});

test("a task that changed nothing is dropped, one with work only when the person asked", async () => {
  const { agents, engine, work } = office();
  await expect(agents.end("ann", "No need")).rejects.toThrow("No task is open.");
  agents.begin("ann", "Question");
  // The plan of an earlier task still lies there.
  work.files = [".quillmoor/plan.md"];
  expect(await agents.end("ann", "No need")).toEqual({ outcome: "dropped", title: "Question" });
  expect(engine.core.runs()).toEqual([]);
  agents.begin("ann", "Door");
  work.files = ["door.ts"];
  // Without the third argument the end counts as the agent's own wish, and that isn't enough once
  // `door.ts` has changed.
  await expect(agents.end("ann", "No need")).rejects.toThrow("This run has changed work");
  expect(await agents.end("ann", "They said stop", true)).toEqual({ outcome: "ended", title: "Door" });
});

test("after a report the checks run that are due, else the branch is reviewed", () => {
  const steps: WorkflowStep[] = [
    { id: "build", kind: "work" },
    { id: "tidy", kind: "work" },
    { id: "test", kind: "check", run: "npm test" },
  ];
  const { agents, engine, followed } = office({ workflow: flow(steps), todoOf: () => "7" });
  agents.begin("ann", "Door");
  agents.stepDone("ann");
  // After "build" comes "tidy", which is no check, so a review is looked for instead. Reporting
  // "tidy" brings the check up, and that gives the first "checks" below.
  expect(followed.splice(0)).toEqual(["audit"]);
  expect(agents.stepDone("ann")).toMatchObject({ done: "tidy", checking: true });
  agents.done("ann", "Mended");
  expect(followed).toEqual(["checks", "ann 7 Mended", "checks"]);
  expect(engine.core.runs()[0]).toMatchObject({ status: "done", summary: "Mended" });
  // With no open task and no workflow, `done` returns before it touches the log.
  const none = office({ noWorkflow: () => true });
  none.agents.done("ann");
  expect(none.engine.core.version()).toBe(0);
});
