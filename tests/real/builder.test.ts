// A workflow is made with the real agent program: described, changed by both sides, saved, and followed by the next agent.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { TestRepo } from "../../src/main/git/fixture";
import { setStep } from "../../src/renderer/workflows/flow/stepEdit";
import type { AgentRecord } from "../../src/shared/agents";
import type { WorkflowDef } from "../../src/shared/workflows/definition";
import { exitOf, type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let home: string;
let model: Model;
let app: RunningApp;
let env: Record<string, string>;
let project: TestRepo;
/**
 * The first test sets this id. `draft` and `edit` read it when they are called, so they work only
 * after that.
 */
let builder: string;

const SOON = { timeout: 60_000 };
/**
 * Gives one line that has the model call a tool of the app: `office("step_done")` is `call
 * mcp__quillmoor__step_done {}`.
 */
const office = (tool: string, args: object = {}) => `call mcp__quillmoor__${tool} ${JSON.stringify(args)}`;
/**
 * The tool takes the workflow as a string, so it is turned into JSON twice: once by itself and
 * once within the arguments.
 */
const propose = (file: object) => office("workflow_propose", { file: JSON.stringify(file) });
/**
 * Looks the agent up by id, because a second one joins the builder later on.
 */
const isAtRest = (id: string) =>
  expect
    .poll(() => app.ask(async (qm, id) => (await qm.listAgents()).find((agent) => agent.id === id)?.activity, id), SOON)
    .toBe("idle");
const draft = () => app.ask((qm, id, folder) => qm.workflows.proposal(id, folder), builder, project.dir);
/**
 * `at` comes from the draft that the change was based on, so callers read the draft first and hand
 * its `at` back.
 */
const edit = (workflow: WorkflowDef, at: number) =>
  app.ask(
    (qm, id, folder, flow, at) => qm.workflows.editProposal(id, folder, flow, at),
    builder,
    project.dir,
    workflow,
    at,
  );
/** Has the agent do that, and gives what its tools answered. */
async function does(id: string, ...steps: string[]): Promise<string> {
  const before = model.requests.length;
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, steps.join("\nthen\n"));
  // Each step's result brings one more request after the first, so four steps make five. Waiting
  // for rest alone could end too early, while the agent is still idle from before.
  await expect.poll(() => model.requests.length, SOON).toBeGreaterThanOrEqual(before + steps.length + 1);
  await isAtRest(id);
  return model.requests
    .slice(before)
    .map(({ results }) => results)
    .join("\n");
}

/**
 * The merge step has no name, which is why lists of step names below end in `undefined`.
 */
const tidy: WorkflowDef = {
  version: 1,
  id: "tidy",
  name: "Tidy",
  when: "A small clean-up.",
  steps: [
    { id: "tidy", kind: "work", name: "Tidy up" },
    { id: "land", kind: "merge" },
  ],
};

beforeAll(async () => {
  // The tools are allowed beforehand, so no permission card holds up a turn. The folder is left
  // untrusted, for the first test to be asked about.
  const settings = { permissions: { allow: ["Bash", "Write", "Edit"] } };
  ({ home, repo: project, model, env, app } = await openShop({ settings, trusted: false }));
  await app.ask((qm) => qm.setPrefs({ workflows: { enabled: true } } as never));
  await app.page.evaluate(`
    window.heard = {};
    for (const name of ["onTrustPrompt", "onQuestionMenu"]) qm[name]((id, what) => { window.heard[name] = what; });
  `);
});
afterAll(() => closeShop({ app, model, home }));
/**
 * Only the latest value of each event is kept here, so this compares with the last thing heard and
 * can't count.
 */
const hears = (name: string, what: unknown) =>
  expect
    .poll(() => app.page.evaluate((name) => (window as never as { heard: object }).heard[name as never], name), SOON)
    .toBe(what);

test("in a project that no agent has seen the builder asks, and hands in a draft", async () => {
  const options = ["Yes", "No"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Does it land?", header: "Landing", multiSelect: false, options }];
  const first = [
    `call AskUserQuestion ${JSON.stringify({ questions })}`,
    office("workflow_list"),
    propose(tidy),
    "say Done.",
  ];
  const opened = await app.ask(
    (qm, folder, text) => qm.workflows.builder(folder, text),
    project.dir,
    first.join("\nthen\n"),
  );
  // The cast is needed because the same call can also answer with an unsaved draft, as the last
  // test shows.
  builder = (opened as AgentRecord).id;
  await hears("onTrustPrompt", project.dir);
  await app.ask(async (qm, id) => qm.answerTrust(id, true), builder);
  await hears("onQuestionMenu", true);
  await app.ask((qm, id) => qm.answerQuestions(id, [{ picks: [0] }]), builder);
  // There is no draft until the agent reaches its third step, so the poll has to accept a missing
  // one.
  await expect.poll(async () => (await draft())?.workflow, SOON).toEqual(tidy);
  await isAtRest(builder);

  // Its first words found its tools there, and none that writes.
  const { tools } = JSON.parse(model.requests[0]!.body) as { tools: { name: string }[] };
  const names = tools.map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(["Read", "mcp__quillmoor__workflow_propose"]));
  for (const name of ["Edit", "Write", "NotebookEdit", "EnterPlanMode", "mcp__quillmoor__task_begin"]) {
    expect(names).not.toContain(name);
  }
  expect(model.requests[0]!.body).toContain("You are the workflow builder of this project.");
  // The list of workflows comes back as a tool result in a later request than the first, so all of
  // them are searched.
  expect(model.requests.map(({ results }) => results).join("\n")).toContain("- standard (built in): Standard.");
});

test("what the person changed in the draft is kept when more is asked of the builder", async () => {
  const { workflow, at } = (await draft())!;
  const mine = setStep(workflow, 0, { name: "Tidy my way" });
  expect(await edit(mine, at)).toMatchObject({ edited: 1 });
  // Puts "Test" between the person's renamed step and the merge.
  const more = {
    ...mine,
    steps: [...mine.steps.slice(0, 1), { id: "test", kind: "work", name: "Test" }, mine.steps[1]],
  };
  // The first proposal starts from the old `tidy` and is turned down with the draft as the person
  // left it. The second builds on `mine` and is taken.
  const told = await does(builder, propose({ ...tidy, name: "Tidy and test" }), propose(more));
  expect(told).toMatch(/isn't as you last saw it[\s\S]*Tidy my way[\s\S]*Proposed "Tidy"/);
  expect((await draft())?.workflow.steps.map(({ name }) => name)).toEqual(["Tidy my way", "Test", undefined]);
});

test("a draft outlives an app that is killed, and the next agent's task follows it once it is saved", async () => {
  const before = (await draft())!;
  const { workflow } = await edit({ ...before.workflow, name: "Tidy and test" }, before.at);
  // SIGKILL leaves the app no moment to save anything, so the draft must already have been stored.
  app.process.kill("SIGKILL");
  // The old process has to be gone before another one starts on the same home. Assigning `app`
  // anew also makes `afterAll` close the one that runs.
  await exitOf(app.process);
  app = await startApp(home, env);
  // `at` is kept out of the comparison and used for saving. `edited` is 1 although the person has
  // now changed the draft twice, since the builder's proposal came in between.
  const { at, ...view } = (await draft())!;
  expect(view).toMatchObject({ workflow, edited: 1 });
  await app.ask((qm, id, folder, at) => qm.workflows.saveProposal(id, folder, "project", at), builder, project.dir, at);
  // The file is named after the workflow's id, not after its new name "Tidy and test".
  expect(existsSync(join(project.dir, ".quillmoor/workflows/tidy.json"))).toBe(true);

  const { id } = await app.ask(
    (qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, "fox"),
    project.dir,
  );
  const work = 'echo 2 > door.ts && git commit -qam "Tidy the door"';
  // The workflow has two steps before its merge, so `step_done` is called twice. The answer to the
  // first names "Test" as the next step.
  const told = await does(
    id,
    office("task_begin", { title: "Tidy the door", workflow: "tidy" }),
    `call Bash ${JSON.stringify({ command: work, description: "Tidy" })}`,
    office("step_done"),
    office("step_done"),
  );
  expect(told).toMatch(/Workflow: Tidy and test\.[\s\S]*Next step: "Test"/);
  // The workflow lies uncommitted in the person's checkout, and holds nobody up.
  await app.ask((qm, id) => qm.finishRun(id), id);
  // Git lists the newest commit first, so the agent's commit now stands on main above the one that
  // the repository began with.
  expect(project.git("log", "--format=%s", "main", "--", "door.ts")).toBe("Tidy the door\nfirst\n");
  const summary = await app.ask((qm) => qm.workflows.summary());
  expect(summary?.runs.at(-1)).toMatchObject({ workflow: { id: "tidy" }, landed: { how: "checked" } });
});

test("opened for a saved workflow the builder begins afresh, and knows which one it is", async () => {
  // `drop` is the `at` of an unsaved draft that may be thrown away.
  const open = (first: string, id: string, drop?: number) =>
    app.ask((qm, folder, ...rest) => qm.workflows.builder(folder, ...rest), project.dir, first, id, drop);
  await open("say Looking.", "tidy");
  await expect.poll(() => model.requests.at(-1)!.prompt, SOON).toBe("say Looking.");
  await isAtRest(builder);
  const { body } = model.requests.at(-1)!;
  expect(body).toContain('The person is changing the saved workflow \\"tidy\\".');
  // The question of the first test is missing from the request, so this is a new conversation.
  expect(body).not.toContain("Does it land?");

  const { workflow, at } = (await draft())!;
  const edited = await edit({ ...workflow, name: "Not yet" }, at);
  // A draft with unsaved changes isn't replaced. The call reports its name and its `at`, and only
  // the next call, which passes that `at` on, opens the other workflow.
  expect(await open("", "standard")).toEqual({ unsaved: { name: "Not yet", at: edited.at } });
  await open("say Hello.", "standard", edited.at);
  expect((await draft())?.workflow.id).toBe("standard");
  await expect.poll(() => model.requests.at(-1)!.prompt, SOON).toBe("say Hello.");
  expect(model.requests.at(-1)!.body).not.toContain("say Looking.");
});
