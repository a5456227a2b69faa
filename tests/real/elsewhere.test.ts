// The person goes on with an agent's conversation in a terminal of their own, with the real agent program: of two programs
// in one conversation, each would drop what the other one is told.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { exitOf, processesOf, type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { openTerminal, type ProgramTerminal } from "../support/terminal";
import { installClaude } from "./program";
import { closeShop, openChat, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let env: Record<string, string>;
let id: string;
let cwd: string;

const soon = (what: () => unknown, timeout = 30_000) => expect.poll(what, { timeout, interval: 20 });
const ann = () => app.ask(async (qm) => (await qm.listAgents())[0]!);
const activity = async () => (await ann()).activity;
const send = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
/**
 * A refusal is turned into its text instead of failing the test, so both outcomes come back as a
 * string that can be compared: "awake", or the reason why not.
 */
const wake = () => app.ask((qm, id) => qm.wakeAgent(id).then(() => "awake", String), id);
/**
 * Requests that carry results are left out, so a turn in which the agent calls a tool doesn't add
 * entries for what the tool gave back.
 */
const prompts = () => model.requests.filter(({ results }) => !results).map(({ prompt }) => prompt);
const OPEN = "The conversation is still open in a terminal or an editor. Close it there first.";

async function resumeInTerminal(sessionId: string) {
  const terminal = openTerminal(await installClaude(), ["--resume", sessionId], { cwd, env });
  // Nothing may be typed before the program shows its input sign at the end of a line; with the m
  // flag that can be any line on the screen.
  await terminal.until(/❯\s*$/m);
  return terminal;
}

async function sayThere(terminal: ProgramTerminal, text: string) {
  terminal.write(text);
  // The pause keeps the return apart from the text, so that it arrives as a key press of its own.
  await terminal.sleep(300);
  terminal.write("\r");
}

/**
 * SIGKILL leaves the app no chance to tidy up or to stop its agents. What is passed as meanwhile
 * runs after the app is gone and before the next one starts, so it can't ask the app anything. The
 * new app replaces the variable, which the helpers read anew at each call.
 */
async function killAndStart(meanwhile = async () => {}) {
  app.process.kill("SIGKILL");
  await exitOf(app.process);
  await meanwhile();
  app = await startApp(home, env);
}

beforeAll(async () => {
  const shop = await openShop();
  ({ home, model, app, env } = shop);
  ({ id, cwd } = await openChat(app, shop.project));
});
afterAll(() => closeShop({ app, model, home }));

test("a key in its own terminal doesn't take the conversation elsewhere", async () => {
  await send("say before");
  await soon(activity).toBe("idle");
  // With an empty input box the program would go on with it in the background.
  await app.ask(async (qm, id) => qm.ptyWrite(id, "\x1b[D"), id);
  await app.page.waitForTimeout(2_000);
  await send("say behind");
  await soon(activity).toBe("idle");
  // The whole list is compared, so neither message may be lost or sent twice. It also means that
  // this test has to run before the others, whose prompts would be in the list.
  expect(prompts()).toEqual(["say before", "say behind"]);
});

test("it isn't woken beside that terminal, and knows afterwards what was said there", async () => {
  await send("say first");
  await soon(activity).toBe("idle");
  await app.ask((qm, id) => qm.sleepAgent(id), id);
  // The agent's own program has to be gone before the terminal opens the same conversation, or two
  // would be in it already.
  await soon(async () => (await ann()).online).toBe(false);
  const terminal = await resumeInTerminal((await ann()).sessionId);
  await sayThere(terminal, "say it there");
  await soon(() => prompts().at(-1)).toBe("say it there");
  await terminal.until(/^● it there/m);
  expect(await wake()).toContain(OPEN);
  await terminal.close();
  expect(await wake()).toBe("awake");
  await send("say it here");
  await soon(() => prompts().at(-1)).toBe("say it here");
  // The prompt holds only what was said last. What was said in the terminal is part of the earlier
  // conversation, so it is looked for in the whole body of the request.
  expect(model.requests.at(-1)!.body).toContain("say it there");
  await soon(activity).toBe("idle");
});

test("its own program that a killed app left behind doesn't keep it from coming back", async () => {
  // Its end takes its time.
  const file = join(home, "person", ".claude", "settings.json");
  const settings = readFileSync(file, "utf8");
  // The hook sleeps for 20 seconds within its limit of 30, which keeps the agent's program alive
  // well after the app was killed.
  const hooks = { SessionEnd: [{ hooks: [{ type: "command", command: "sleep 20", timeout: 30 }] }] };
  writeFileSync(file, JSON.stringify({ ...JSON.parse(settings), hooks }));
  // The restart makes the program begin with the hook in its settings. Once it has answered, the
  // old settings are written back, so the program that comes after it ends without the delay.
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await send("say with a hook");
  await soon(activity).toBe("idle");
  writeFileSync(file, settings);
  const before = processesOf(home);
  await killAndStart();
  // At least one process from before the kill must still be running, or the test would pass
  // without having met the case it is about.
  expect(processesOf(home).filter((pid) => before.includes(pid))).not.toEqual([]);
  await soon(async () => (await ann()).online).toBe(true);
  await send("say back again");
  await soon(() => prompts().at(-1)).toBe("say back again");
});

test("what waited for it when the app was killed waits until that terminal is closed", async () => {
  await send("wait 60000");
  await soon(() => prompts().at(-1)).toBe("wait 60000");
  // The agent is busy for a minute with the first message, so this one is still waiting when the
  // app is killed.
  await send("say it waited");
  // Read now, because there is no app to ask while the terminal is being opened.
  const { sessionId } = await ann();
  let terminal: ProgramTerminal | undefined;
  await killAndStart(async () => {
    terminal = await resumeInTerminal(sessionId);
    await sayThere(terminal, "wait 2000 there");
    await soon(() => prompts().at(-1)).toBe("wait 2000 there");
    await sayThere(terminal, "say what waited there");
    await soon(() => prompts().at(-1)).toBe("say what waited there");
  });
  // Nothing here has called for a wake yet: the app came to this by itself after its start.
  await soon(async () => (await ann()).lastLine).toBe(OPEN);
  await terminal!.close();
  expect(await wake()).toBe("awake");
  // The message isn't sent a second time here, so it must have outlived the kill and gone out on
  // waking.
  await soon(() => prompts().at(-1)).toBe("say it waited");
});
