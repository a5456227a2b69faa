// The app is killed while a message comes back from the real agent program: the person has it afterwards, or the agent.
import { afterAll, beforeAll, expect, test } from "vitest";
import { exitOf, processesOf, type RunningApp, startApp, usable } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openChat, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let env: Record<string, string>;
let id: string;

/**
 * Looked up on each call, since killAndStart puts another app into `app`; a page kept in a
 * variable would belong to the killed one.
 */
const page = () => app.page;
/**
 * Asks again every 20 ms, so the step after it follows closely on the change it waited for.
 */
const soon = (what: () => unknown, timeout = 30_000) => expect.poll(what, { timeout, interval: 20 });
/**
 * Requests that carry tool results are left out, so the last entry is the last thing that was said
 * and not a later step of the same turn.
 */
const prompts = () => model.requests.filter(({ results }) => !results).map(({ prompt }) => prompt);
const draft = () => page().locator(".chat:visible .cm-content").getAttribute("data-text");
const activity = () => app.ask(async (qm) => (await qm.listAgents())[0]?.activity);

/**
 * Selecting everything first means the text replaces whatever stands in the box, a message that
 * came back included. Whoever wants to know what came back has to read the draft before calling
 * this.
 */
async function say(text: string, how = "Enter") {
  await page().locator(".chat:visible .cm-content").focus();
  await page().keyboard.press("Control+a");
  await page().keyboard.insertText(text);
  if (how === "Enter") await page().keyboard.press("Enter");
  else await page().getByRole("button", { name: how }).click();
}

/** What is said next waits behind it: said sooner, it may begin the same turn. */
async function turnOf(text: string) {
  await say(text);
  await soon(() => prompts().at(-1)).toBe(text);
}

/**
 * SIGKILL leaves the app no moment to save anything, so what is found afterwards had been stored
 * before. The exit is awaited so that two apps don't work in the same home. The model is not
 * started anew: its requests go on counting, and `env` still leads to it.
 */
async function killAndStart() {
  app.process.kill("SIGKILL");
  await exitOf(app.process);
  app = await startApp(home, env);
  page().setDefaultTimeout(15_000);
  await usable(page());
  // The new window has to be led back to the chat: first to the floor of the project, past the
  // button that is marked `new`, then to ann.
  await page().locator("button.floor:not(.new)").first().click();
  await openAnn();
}

async function openAnn() {
  await page()
    .getByRole("button", { name: /^ann\b/ })
    .first()
    .click();
  // The agent is woken before the wait for the box, so that what follows can be said to it at
  // once.
  await app.ask((qm, id) => qm.wakeAgent(id), id);
  await page().locator(".chat:visible .cm-content").waitFor();
}

beforeAll(async () => {
  const shop = await openShop();
  ({ home, model, app, env } = shop);
  ({ id } = await openChat(app, shop.project));
});
afterAll(() => closeShop({ app, model, home }));

/** What the person has in their box, and what the agent knows. */
async function whereIs(text: string): Promise<string[]> {
  // Read before the question below is typed, because `say` overwrites the box.
  const inBox = (await draft())!.includes(text);
  await say(`say after ${text}`);
  await soon(() => prompts().at(-1)).toContain(`say after ${text}`);
  await soon(activity).toBe("idle");
  // The question itself contains the text, so it is cut out first. For “stopped”, `say after
  // stopped` becomes `say `, and what still matches can come only from an earlier message. Without
  // the cut, every text would count as known.
  const known = model.requests.at(-1)!.body.replaceAll(`after ${text}`, "").includes(text);
  return [...(inBox ? ["box"] : []), ...(known ? ["conversation"] : [])];
}

test("a message that came back to the box is nowhere else after the app was killed", async () => {
  // The window hears that it works, and a moment late that it doesn't any more.
  await say("wait 700\nsay hello");
  await soon(activity).toBe("idle");
  await say("wait 20000 stopped");
  // Escape comes after the model has the request, so it stops a turn that is truly under way and
  // not one still on its way.
  await soon(() => prompts().at(-1)).toBe("wait 20000 stopped");
  await page().keyboard.press("Escape");
  await soon(draft).toBe("wait 20000 stopped");
  await page().waitForTimeout(100);
  await killAndStart();
  expect(await whereIs("wait 20000 stopped")).toEqual(["box"]);
});

// The number is the time between the click and the kill, so the kill falls at different moments of
// the way back.
test.each([
  ["Stop", 100],
  ["Stop", 600],
  ["Stop", 900],
  ["Send now", 400],
  ["Take back", 300],
])("what is behind a “%s” isn't lost when the app is killed %i ms later", async (how, ms) => {
  const text = `wait 20000 ${how} ${ms}`;
  // To be taken back, a message must still be waiting, so another turn is kept busy for 20 seconds
  // in front of it. In the other cases the message is itself the turn that runs.
  if (how === "Take back") await turnOf("wait 20000");
  await say(text);
  await page().waitForTimeout(how === "Take back" ? 1_000 : 300);
  if (how === "Send now") await say("say this", how);
  else await page().getByRole("button", { name: how }).last().click();
  await page().waitForTimeout(ms);
  await killAndStart();
  // The box or the conversation will do, depending on how far it got. A length of 0 would mean it
  // was lost, 2 that it is in both places.
  expect(await whereIs(text)).toHaveLength(1);
});

test("what waits behind a shell command isn't lost when the app is killed", async () => {
  await say("!sleep 15");
  await page().waitForTimeout(500);
  await say("say behind it");
  // By then the window takes it for recorded.
  await page().waitForTimeout(4_000);
  await killAndStart();
  // Nobody types it again: the restarted app has to send it by itself. The kill came about 4.5
  // seconds into a command of 15, so the message was still waiting.
  await soon(() => prompts().at(-1)).toBe("say behind it");
  await soon(activity).toBe("idle");
});

test("a shell command comes back to the box when all programs break down while it runs", async () => {
  await say("!sleep 15");
  await page().waitForTimeout(1_000);
  // Here the programs that belong to this home are killed first, so none of them is left to finish
  // the command or to report on it.
  for (const pid of processesOf(home)) process.kill(pid, "SIGKILL");
  await killAndStart();
  await soon(draft).toBe("!sleep 15");
});

test("what a rewind in the terminal took out isn't said again by the next program, nor does it come back", async () => {
  // Types straight into the agent's terminal and waits until the screen shows the result, so a key
  // doesn't reach a menu that isn't drawn yet. Non-breaking spaces become plain ones, or the
  // expected texts wouldn't match.
  const press = async (keys: string, shows: string) => {
    await app.ask(async (qm, id, keys) => qm.ptyWrite(id, keys), id, keys);
    const screen = async () => (await app.ask((qm, id) => qm.peek([id]), id))[id]!.join("\n").replaceAll("\xa0", " ");
    await soon(screen).toContain(shows);
  };
  await turnOf("say stays");
  await soon(activity).toBe("idle");
  await turnOf("say taken out");
  await soon(activity).toBe("idle");
  const before = model.requests.length;
  await say("!echo out, too");
  await soon(() => model.requests.length).toBe(before + 1);
  await soon(activity).toBe("idle");
  await press("/rewind", "/rewind");
  await press("\r", "enter to continue");
  // Each Up goes one message back: first to the shell command, then to the message before it,
  // which is where the rewind cuts.
  for (const at of ["❯ ! echo out, too", "❯ say taken out"]) await press("\x1b[A", at);
  await press("\r", "enter to confirm");
  await press("\r", "❯ say taken out");
  // The rewind puts the old message back into the terminal's input line; Ctrl+U empties it.
  await press("\x15", "accept edits on");
  await turnOf("say instead");
  await soon(activity).toBe("idle");
  // Whatever the next program says by itself would appear after this position, in front of `say
  // goes on`. The second of waiting after the restart gives it time to do so.
  const count = prompts().length;
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await page().waitForTimeout(1_000);
  await turnOf("say goes on");
  await soon(activity).toBe("idle");
  expect(prompts().slice(count)).toEqual(["say goes on"]);
  expect(await draft()).toBe("");
});

test.each([
  ["Stop", 0],
  ["Stop", 700],
  ["Take back", 0],
  ["Take back", 700],
])("a “%s” brings its message to the box of a window that is loaded anew %i ms later", async (how, ms) => {
  const text = `wait 20000 ${how}, loaded ${ms}`;
  if (how === "Take back") await turnOf("wait 30000");
  await say(text);
  await page().waitForTimeout(how === "Take back" ? 1_000 : 300);
  await page().getByRole("button", { name: how }).last().click();
  await page().waitForTimeout(ms);
  await page().reload();
  await usable(page());
  await openAnn();
  await soon(draft, 10_000).toContain(text);
  if (how === "Take back") {
    // The turn in front still runs. Stopping it brings its own text to the box as well, and leaves
    // the agent free for the question in whereIs.
    await app.ask((qm, id) => qm.chatInterrupt(id), id);
    await soon(draft).toContain("wait 30000");
  }
  expect(await whereIs(text)).toEqual(["box"]);
});

test("what was answered before a “/clear” isn't in the box after the app was killed", async () => {
  const session = () => app.ask(async (qm) => (await qm.listAgents())[0]?.sessionId);
  const before = await session();
  await turnOf("say answered");
  await soon(activity).toBe("idle");
  await say("/clear");
  // A new session id is the sign that the clearing is through; a kill before that would test
  // something else.
  await soon(session).not.toBe(before);
  await killAndStart();
  expect(await draft()).toBe("");
});
