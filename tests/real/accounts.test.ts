// Agents that move from one login to another and back, with the real program.
import { execFileSync } from "node:child_process";
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SwitchReport } from "../../src/shared/accounts";
import type { RunningApp } from "../support/app";
import type { Model, ModelRequest } from "../support/model";
import { API_KEY } from "./program";
import { closeShop, openShop } from "./shop";

/**
 * All tests here share one home, one model and one app, and run in order: the first creates the
 * accounts and the agents, and each later one starts from where the agents were left.
 */
let home: string;
let project: string;
let model: Model;
let app: RunningApp;
/** The agents' ids, by their names. */
const ids: Record<string, string> = {};

beforeAll(async () => {
  ({ home, project, model, app } = await openShop({ settings: { skipDangerousModePermissionPrompt: true } }));
  // Runs in the page. `asked` collects whatever would have been put to the person, so that tests
  // can expect it to be empty. While `stopAfter` names a state, the first report of that state
  // stops the move; unset or empty, it stops nothing.
  await app.page.evaluate(`
    window.asked = [];
    window.reports = [];
    for (const name of ["onPermission", "onTrustPrompt", "onTerminalMenu", "onQuestionMenu"])
      qm[name]((...args) => window.asked.push([name, ...args]));
    qm.onAccountsSwitch((report) => {
      window.reports.push(report);
      if (window.stopAfter && report.state === window.stopAfter) qm.stopSwitch();
    });
  `);
});
afterAll(() => closeShop({ app, model, home }));

const LONG = { timeout: 60_000 };
const send = (name: string, text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), ids[name]!, text);
/**
 * The account of each agent, in the order of the list. An empty string is the login of this
 * computer.
 */
const accounts = async () => (await app.ask((qm) => qm.accountAgents())).map(({ account }) => account);
/**
 * Gives null for an agent that is asleep, and undefined if no agent has that name.
 */
const activity = async (name: string) =>
  (await app.ask((qm) => qm.accountAgents())).find((agent) => agent.name === name)?.activity;
const rest = (name: string) => expect.poll(() => activity(name), LONG).toBe("idle");
/**
 * Waits until the model has been sent a prompt with this text, and returns the latest such
 * request. The text should be new to the test, or an earlier request would end the wait at once.
 */
async function heard(text: string): Promise<ModelRequest> {
  const found = () => model.requests.findLast(({ prompt }) => prompt.includes(text));
  await expect.poll(found, LONG).toBeDefined();
  return found()!;
}
const move = (account: string) => app.ask((qm, account) => qm.switchAllAgents(account, true), account);
/**
 * An error takes the place of the state, so a failed move shows its reason in the comparison.
 */
const states = (reports: SwitchReport[]) => reports.map(({ state, error }) => error ?? state);

/** One of the program's own. */
async function subagent(name: string, prompt: string) {
  // The message is a script for the model: call the tool with this task, then say something. The
  // prompt of the task is itself such a script.
  const task = { description: "look", subagent_type: "general-purpose", prompt };
  await send(name, `call Agent ${JSON.stringify(task)}\nthen\nsay sent`);
  await heard(prompt);
  await rest(name);
}

/**
 * Exact, because the names of some buttons are contained in others.
 */
const press = (name: string) => app.page.getByRole("button", { name, exact: true }).click();

/** An account on which the key of the tests signs in. */
async function account(name: string): Promise<string> {
  await app.page.getByLabel("Name of the new account").fill(name);
  await press("Add account");
  await app.page.getByRole("button", { name: `Rename ${name}` }).waitFor();
  const { id } = (await app.ask((qm) => qm.listAccounts())).find((row) => row.name === name)!;
  const file = join(home, "accounts", id, ".claude.json");
  const config = JSON.parse(readFileSync(file, "utf8"));
  expect(config.hasCompletedOnboarding).toBe(true);
  const customApiKeyResponses = { approved: [API_KEY.slice(-20)], rejected: [] };
  writeFileSync(file, JSON.stringify({ ...config, customApiKeyResponses }));
  return id;
}

test("five agents move at once, are stopped halfway, and go on where they were", async () => {
  await press("Settings");
  await press("Accounts");
  // The two are awaited one after the other, as both are typed into the same form.
  const [work, spare] = [await account("Work"), await account("Spare")];
  for (const name of ["ann", "bob", "cy", "dee", "eve"]) {
    const agent = await app.ask(
      (qm, folder, name) => qm.addAgent(folder, { permissionMode: "bypassPermissions" }, name),
      project,
      name,
    );
    ids[name] = agent.id;
    // These words are the mark of each conversation: later requests must still carry them after
    // every move.
    await send(name, `say I am ${name}`);
  }
  for (const name of Object.keys(ids)) await rest(name);
  // One subagent runs before any move and another, for eve, on the first account. The lists at the
  // end show whether both came along.
  await subagent("cy", "say seen at home");

  // One is asked a moment ago, one runs a command and has a message in its queue.
  await send("dee", `call Bash ${JSON.stringify({ command: "sleep 3217", description: "Wait" })}`);
  await expect.poll(() => activity("dee"), LONG).toBe("running");
  // The command is still running, so this message has to wait in the queue.
  await send("dee", "say from the queue");
  await send("ann", "wait 900000\nsay hardly begun");
  await heard("hardly begun");

  // Requests from here on belong to the move or come after it.
  const asked = model.requests.length;
  await app.page.evaluate("window.stopAfter = 'starting'");
  // The stop comes when the first agents are starting on the new account. Three have been moved by
  // then, of which the two that were busy had to be continued, and two stay where they were.
  // Sorted, since the order isn't what counts.
  expect(states(await move(work)).sort()).toEqual(["continued", "continued", "left", "left", "moved"]);
  // Otherwise the next move would be stopped as well.
  await app.page.evaluate("window.stopAfter = ''");
  // Nothing that was said is lost, and the command isn't left running.
  const said = () => model.requests.slice(asked).map(({ prompt }) => prompt);
  // Each interrupted agent is told once to continue, and the queued message is sent once. A
  // message lost or sent twice would change this list.
  await expect.poll(() => said().sort(), LONG).toEqual(["continue", "continue", "say from the queue"]);
  for (const name of ["ann", "dee"]) await rest(name);
  const goesOn = model.requests
    .slice(asked)
    .filter(({ prompt }) => prompt === "continue")
    .map(({ body }) => body);
  for (const text of ["hardly begun", "sleep 3217"]) expect(goesOn.some((body) => body.includes(text))).toBe(true);
  // `pgrep` exits with an error when it finds nothing, which makes `execFileSync` throw. The
  // anchor leaves out processes that merely mention the command among their arguments.
  expect(() => execFileSync("pgrep", ["-f", "^sleep 3217"])).toThrow();

  // Just the two left behind are reported: agents already on the account aren't moved again.
  expect(states(await move(work))).toEqual(["moved", "moved"]);
  expect(await accounts()).toEqual([work, work, work, work, work]);
  await subagent("eve", "say seen at work");
  expect(states(await move(spare))).toEqual(Array(5).fill("moved"));
  await press("Move agents…");
  await app.page.locator(".move-agents select").selectOption({ label: "This computer" });
  await press("Move 5 agents");
  await app.page.getByText("5 of 5 moved").waitFor(LONG);
  await press("Done");
  expect(await accounts()).toEqual(["", "", "", "", ""]);

  for (const name of Object.keys(ids)) {
    await send(name, `say ${name} is back`);
    // By now the conversation has gone from this computer over both accounts and back, and the
    // model must still be sent its beginning.
    expect((await heard(`${name} is back`)).body).toContain(`I am ${name}`);
  }
  for (const name of ["cy", "eve"]) {
    expect(await app.ask((qm, id) => qm.subagents(id), ids[name]!)).toMatchObject([
      { description: "look", done: true },
    ]);
  }
  expect(await app.page.evaluate("window.asked")).toEqual([]);
}, 300_000);

test("who works for an agent moves with it, and still answers it", async () => {
  const request = { provider: "claude", worktree: false, background: true, task: "wait 900000\nsay never" };
  await send("ann", `call mcp__quillmoor__spawn_subagent ${JSON.stringify(request)}\nthen\nsay it works`);
  // The task must stand on a line of its own, as in the helper's prompt. In ann's message it is
  // inside JSON, where the line break is written as `\n`, so that one doesn't match.
  const begun = () => model.requests.some(({ prompt }) => /^say never$/m.test(prompt));
  await expect.poll(begun, LONG).toBe(true);
  await rest("ann");
  const helpers = () => app.ask((qm, id) => qm.subagents(id), ids.ann!);
  expect(await helpers()).toMatchObject([{ done: false, stopped: false }]);
  const reports = await app.ask((qm) => qm.switchAllAgents("work", true));
  // Six reports for five named agents: the helper moves too. It was in the middle of its task and
  // is continued, while the others were idle.
  expect(states(reports)).toEqual(["continued", ...Array(5).fill("moved")]);
  await expect
    .poll(helpers, LONG)
    .toMatchObject([{ done: true, result: expect.stringContaining("from the stand-in model") }]);
  // The latest request that knows the task is a "continue", so the helper took up its conversation
  // again instead of being given the task anew.
  expect(model.requests.findLast(({ body }) => body.includes("say never"))?.prompt).toBe("continue");
  expect(await app.page.evaluate("window.asked")).toEqual([]);
}, 200_000);

test("who moves while it asks something isn't told that the person refused", async () => {
  const options = ["Red", "Blue"].map((label) => ({ label, description: label }));
  const questions = [{ question: "Which colour?", header: "Colour", multiSelect: false, options }];
  await send("dee", `call AskUserQuestion ${JSON.stringify({ questions })}`);
  await expect.poll(() => activity("dee"), LONG).toBe("permission");
  const asked = model.requests.length;
  const spare = (await app.ask((qm) => qm.listAccounts())).find(({ name }) => name === "Spare")!;
  // The list of ids limits the move to dee, so one report comes back.
  const reports = await app.ask((qm, to, id) => qm.switchAllAgents(to, true, [id]), spare.id, ids.dee!);
  expect(states(reports)).toEqual(["continued"]);
  await expect.poll(() => model.requests.length, LONG).toBe(asked + 1);
  // The question was cut off by the move, not answered. The model is told that its outcome is
  // unknown, which leaves it free to ask again.
  expect(model.requests.at(-1)).toMatchObject({
    prompt: "continue",
    body: expect.stringContaining("outcome is unknown"),
  });
  await rest("dee");
  // The question of this test was meant for the person and may be recorded. Cleared, so that the
  // last test can expect an empty list.
  await app.page.evaluate("window.asked = []");
}, 100_000);

test("an agent keeps its conversation when the folder of its account loses it", async () => {
  expect((await accounts())[1]).toBe("work");
  await app.ask((qm, id) => qm.sleepAgent(id), ids.bob!);
  // Bob has to be asleep before the folder goes, so that his program neither writes to it nor goes
  // on from what it has in memory.
  await expect.poll(() => activity("bob"), LONG).toBeNull();
  rmSync(join(home, "accounts", "work", "projects"), { recursive: true });
  await app.ask((qm, id) => qm.wakeAgent(id), ids.bob!);
  await send("bob", "say bob is whole");
  // What bob said in the first test can't come from the deleted folder, so it must have been kept
  // elsewhere and put back.
  expect((await heard("bob is whole")).body).toContain("I am bob");
}, 100_000);

test("a login whose folder is deleted while an agent runs there still takes others in", async () => {
  const folder = join(home, "accounts", "work");
  // Cy sleeps while bob stays awake on the same account: one has to go on without the folder, the
  // other has to start in what takes its place.
  await app.ask((qm, id) => qm.sleepAgent(id), ids.cy!);
  await expect.poll(() => activity("cy"), LONG).toBeNull();
  // The others' programs go on writing there: one that is still being emptied would fill again.
  renameSync(folder, `${folder}-gone`);
  rmSync(`${folder}-gone`, { recursive: true });
  await send("bob", "say bob goes on");
  await heard("bob goes on");
  const file = join(folder, ".claude.json");
  await expect.poll(() => existsSync(file), LONG).toBe(true);
  // Bob's turn ends before the config is read and written back, so that his program is less likely
  // to change it in between.
  await rest("bob");
  // The approval of the key went with the old folder. Without it cy's program would stop to ask on
  // waking.
  const customApiKeyResponses = { approved: [API_KEY.slice(-20)], rejected: [] };
  const config = JSON.parse(readFileSync(file, "utf8"));
  writeFileSync(file, JSON.stringify({ ...config, customApiKeyResponses }));
  await app.ask((qm, id) => qm.wakeAgent(id), ids.cy!);
  await send("cy", "say cy is in");
  await heard("cy is in");
  expect(await app.page.evaluate("window.asked")).toEqual([]);
}, 100_000);
