// A task's way through the window, with the real agent program: its plan, a refused push, and its end.
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { gitIn } from "../../src/main/git/fixture";
import { messageIn, partsOf } from "../../src/shared/pasted";
import { type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { read } from "../support/window";
import { closeShop, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let project: string;
let origin: string;
let env: Record<string, string>;
/**
 * The helpers read this when they are called. The last test puts another agent, bob, in it, and
 * from then on say, plans and asks work with that one.
 */
let ann: { id: string; cwd: string };

beforeAll(async () => {
  const shop = await openShop({ settings: { permissions: { allow: ["Bash"] } } });
  ({ home, project, model, env, app } = shop);
  // A bare clone on disk serves as the remote, so a push needs no network and the tests can look
  // into it to see what has arrived.
  origin = join(home, "origin.git");
  gitIn(home, "clone", "-q", "--bare", project, origin);
  shop.repo.git("remote", "add", "origin", origin);
});
afterAll(() => closeShop({ app, model, home }));

/**
 * The limit for a single wait. A test has many of them in a row, which is why each test sets a
 * limit of 240 seconds for itself.
 */
const LONG = { timeout: 60_000 };
const call = (tool: string, input: object = {}) => `call mcp__quillmoor__${tool} ${JSON.stringify(input)}`;
const shell = (command: string) => `call Bash ${JSON.stringify({ command, description: "Work" })}`;
/** Hands in a plan with these questions. */
const plans = (questions = "none") => {
  // The text stands at the left edge because indents would become part of the plan file. An open
  // question is a list item, and its indented items are the answers offered: "Before tax" and
  // "After tax" become radio buttons on the card.
  const content = `## Goal
A gift card pays for an order.
## Assumptions
- [guessed] In full only.
## Out of scope
none
## Open questions
${questions}
`;
  const file = { file_path: join(ann.cwd, ".quillmoor/plan.md"), content };
  // Two steps, to be spread into say: the file has to be written before it is handed in. The path
  // is built from ann.cwd, so ann must be set before this is called.
  return [`call Write ${JSON.stringify(file)}`, call("plan_submit")];
};

/** Has ann do that, one step after the other. */
const say = (...steps: string[]) =>
  app.ask((qm, id, text) => qm.chatSend(id, text), ann.id, [...steps, "say RESULT"].join("\nthen\n"));

const button = (name: string) => app.page.getByRole("button", { name, exact: true });

/** The card of that name, once it can have been read: nothing is answered before. */
async function card(name: string) {
  const shown = app.page.getByRole("region", { name, exact: true });
  await shown.waitFor(LONG);
  await read(app.page);
  return shown;
}
/** The agent was told so, and is done with it: what is said now isn't added to that. */
async function heard(words: string): Promise<void> {
  // The order matters: the agent may still be idle from before, so idle counts only once the words
  // have reached the model.
  await expect.poll(() => model.requests.at(-1)!.prompt, LONG).toContain(words);
  await expect.poll(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity), LONG).toBe("idle");
}
const receipt = (words: string) => app.page.locator(".receipt", { hasText: words }).waitFor(LONG);

/** Goes there as the keyboard does. */
async function reach(words: string): Promise<void> {
  const { keyboard } = app.page;
  // The focus is looked at before each Tab, so nothing is pressed if it is there already. An
  // aria-label goes before the text, and the whole name must match: "Run" doesn't stop at "End
  // run…". After 60 tries it gives up, so a focus that goes round in circles can't hang the test.
  for (let i = 0; i < 60; i++) {
    const at = await app.page.evaluate(() => {
      const { activeElement: element } = document;
      return element?.getAttribute("aria-label") ?? element?.textContent;
    });
    if (at === words) return;
    await keyboard.press("Tab");
  }
  throw new Error(`The keyboard doesn't reach "${words}".`);
}

async function open(): Promise<void> {
  // The reload makes the window start again with this project as the active one, and with the
  // agents added since.
  await app.ask((qm, folder) => qm.activateWorkspace(folder), project);
  await app.page.reload();
}

test("a plan is sent back, answered after a restart and approved; a push is refused, and the task ends", async () => {
  await open();
  await button("Settings").click(LONG);
  await app.page.getByRole("switch", { name: "Workflows" }).click();
  // The switch only shows the wish. The stored setting is waited for, since the task that follows
  // needs workflows to be on.
  await expect.poll(() => app.ask(async (qm) => (await qm.getPrefs()).workflows.enabled), LONG).toBe(true);
  await button("Close").click();

  // In acceptEdits the plan file is written without a permission question, so the plan's own card
  // is the first thing that waits for the person.
  ann = await app.ask((qm, at) => qm.addAgent(at, { permissionMode: "acceptEdits" }, "ann"), project);
  await open();
  await app.page.getByRole("navigation", { name: "Agents" }).locator(".roster-row", { hasText: "ann" }).click(LONG);

  // By keyboard alone.
  const questions = "- Before or after tax?\n  - Before tax\n  - After tax";
  await say(call("task_begin", { title: "Gift cards" }), ...plans(questions));
  await card("Plan from ann");
  const { keyboard } = app.page;
  await app.page.getByRole("textbox", { name: /Message/ }).focus();
  await reach("Request changes");
  await keyboard.press("Enter");
  // Each line break in the typed text is a press of Enter, so the field must take it as a new line
  // and not send. The last one puts the pasted log on a line of its own.
  await keyboard.type("In part, too.\nAnd refunds.\n");
  const log = ["a log", "that was", "found", "somewhere"].join("\n");
  // The browser inserts nothing for a paste event made by a script. The event lets the page's own
  // handlers see the text as pasted, and insertText then puts it into the field.
  await app.page.evaluate((text) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    document.activeElement!.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    document.execCommand("insertText", false, text);
  }, log);
  await keyboard.press("Tab");
  await keyboard.press("Enter");
  await receipt("Plan sent back");
  // The model may hear of the log alone that others wrote it.
  const { prompt } = model.requests.findLast(({ prompt }) => prompt.includes("And refunds."))!;
  const pasted = partsOf(messageIn(prompt)).filter(({ typed }) => !typed);
  // Exactly one part may count as not typed, and it is the four lines of the log. "In part, too."
  // and "And refunds." must not be in it.
  expect(pasted.map(({ text }) => text.trim())).toEqual([log]);

  // The file is handed in again as it was, without a new Write: this is about a plan that is still
  // open when the app quits.
  await say(call("plan_submit"));
  await card("Plan from ann");
  await app.quit();
  app = await startApp(home, env);
  await open();
  const plan = await card("Plan from ann");
  // An open question holds the approval back until one of its answers is picked.
  expect(await plan.getByRole("button", { name: "Approve plan" }).isDisabled()).toBe(true);
  await plan.getByRole("radio", { name: "After tax" }).click();
  await plan.getByRole("button", { name: "Approve plan" }).click();
  await plan.waitFor({ state: "detached", ...LONG });
  await receipt("Plan approved");
  // All prompts are joined, because the answer needn't be in the latest one.
  const told = () => model.requests.map(({ prompt }) => prompt).join("\n");
  await expect.poll(told, LONG).toContain("Before or after tax? After tax");

  await say(call("step_done", { step: "build" }), call("step_done", { step: "review" }));
  await (await card("Step from ann")).getByRole("button", { name: "Not now" }).click();
  await receipt("Refused Pull request");
  await (await card("Pull request was refused for ann")).getByRole("button", { name: "Stop here" }).click();
  await receipt("Ended this run");
  expect(await app.page.locator("[data-user-msg]", { hasText: "[Quillmoor]" }).count()).toBe(0);
  // Looked at once, after the receipt, over every prompt so far: ending the run from the card must
  // not have been told to the agent by then.
  expect(told()).not.toContain("The person ended your task");
}, 240_000);

test("a push waits for Run, which the run bar leads to by keyboard, and a follow-up has its bar until it is ended", async () => {
  await say(call("task_begin", { title: "Refunds" }), ...plans());
  await (await card("Plan from ann")).getByRole("button", { name: "Approve plan" }).click();
  await heard("Your plan was approved.");

  const push = shell("git push -q origin HEAD");
  // With -a the commit takes only files that git tracks already, so door.ts has to be one of the
  // shop's files. The message is what the remote's log is compared with later.
  const work = shell("echo b > door.ts; git commit -qam 'Refund onto the card'");
  await say(work, call("step_done"), call("step_done"), push);
  await card("Step from ann");
  const bar = app.page.getByRole("region", { name: "Refunds: where ann is" });
  // One card asks for what git held the push for.
  await expect.poll(() => app.ask(async (qm) => (await qm.landingHolds()).length), LONG).toBe(1);
  await bar.getByText("needs your approval").waitFor(LONG);
  expect(await app.page.getByText("Push held").count()).toBe(0);
  // The clone began with main alone, so this shows that the held push has left nothing in the
  // remote.
  expect(gitIn(origin, "branch").trim()).toBe("* main");

  const { keyboard } = app.page;
  // The button in the bar is pressed by keyboard and Run is then reached with Tab, so the focus
  // has to land before it in the tab order.
  await bar.getByRole("button", { name: 'What "Pull request" needs' }).focus();
  await keyboard.press("Enter");
  await reach("Run");
  await keyboard.press("Enter");
  await receipt("Push approved");
  await heard("The person approved the push of qm/ann");
  // The agent is told of the approval and then pushes again itself; the wait before it makes sure
  // that this second push isn't the one that is held.
  await say(push);
  await bar.waitFor({ state: "detached", ...LONG });
  expect(gitIn(origin, "log", "--format=%s", "-1", "qm/ann").trim()).toBe("Refund onto the card");

  const why = "It goes out with the next one.";
  // The same title with follow_up goes on with the task as its second round, so the bar keeps the
  // name it was found by and the locator from above still works.
  await say(call("task_begin", { title: "Refunds", follow_up: true }), call("skip_steps", { steps: ["pr"], why }));
  await bar.getByText("round 2").waitFor(LONG);
  await (await card("Skip steps for ann")).getByRole("button", { name: "Skip it" }).click();
  await receipt("Skipped Pull request");
  await bar.getByRole("button", { name: 'What "Build" needs' }).click();
  await read(app.page);
  // The button isn't inside the bar's region but beside it, so the search starts from the parent.
  await bar.locator("..").getByRole("button", { name: "End run…" }).click();
  await read(app.page);
  await app.page.getByRole("alertdialog", { name: "End this run" }).getByRole("button", { name: "End run" }).click();
  await bar.waitFor({ state: "detached", ...LONG });
}, 240_000);

test("where an agent asks first, its plan costs one answer; other files, and the person's own rules, still ask", async () => {
  ann = await app.ask((qm, at) => qm.addAgent(at, { permissionMode: "default" }, "bob"), project);
  // Found by id, because ann from the tests before is in the list, too.
  const activity = () => app.ask(async (qm, id) => (await qm.listAgents()).find((a) => a.id === id)?.activity, ann.id);
  // The interrupt takes back the permission question and brings the agent to rest. Otherwise it
  // would still be waiting there when the next step is said.
  const asks = async (file: string) => {
    await say(`call Write ${JSON.stringify({ file_path: join(ann.cwd, file), content: "Mine.\n" })}`);
    await expect.poll(activity, LONG).toBe("permission");
    await app.ask((qm, id) => qm.chatInterrupt(id), ann.id);
    await expect.poll(activity, LONG).toBe("idle");
  };
  await say(call("task_begin", { title: "Vouchers" }), ...plans());
  const plan = async () => (await app.ask((qm) => qm.workflows.summary()))!.runs.at(-1)!;
  // The state can only be reached if the Write of the plan wasn't held at a permission question,
  // as nothing here would answer one.
  await expect.poll(async () => (await plan()).rounds[0]?.plan?.state, LONG).toBe("submitted");
  await app.ask((qm, run) => qm.workflows.decide(run, "approved"), (await plan()).id);
  await heard("Your plan was approved.");
  await asks("door.ts");
  await app.ask((qm) => qm.library.setToolPolicy("Write", "ask"));
  // The restart comes after the policy is set, so the program begins under it. The plan file went
  // through unasked before and must now ask like any other.
  await app.ask((qm, id) => qm.restartAgent(id), ann.id);
  await asks(".quillmoor/plan.md");
}, 240_000);
