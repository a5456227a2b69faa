// What is said to an agent while it works, and what it asks meanwhile, with the real agent program: none of it gets lost.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { ActivityEvent, PermissionCard } from "../../src/shared/events";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openChat, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let id: string;
let cwd: string;

type Heard = { doing: string[]; cards: PermissionCard[]; settled: string[] };
const page = () => app.page;
const soon = (what: () => unknown, timeout = 30_000) => expect.poll(what, { timeout, interval: 20 });
const heard = () => page().evaluate(() => (window as never as { heard: Heard }).heard);
const activity = () => app.ask(async (qm) => (await qm.listAgents())[0]?.activity);
const atRest = () => soon(activity).toBe("idle");
const send = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
const decide = (card: PermissionCard, decision: "allow" | "deny") =>
  app.ask(async (qm, id, decision) => qm.decide(id, decision), card.id, decision);
/** What the program says of a "/clear" may stand before the first one of the new conversation. */
const CLEARED = /^<local-command-caveat>.*<\/local-command-stdout>\s*/s;
const prompts = () => model.requests.filter(({ results }) => !results).map(({ prompt }) => prompt.replace(CLEARED, ""));
const bash = (command: string) => `call Bash ${JSON.stringify({ command, description: "Make it" })}`;
const draft = () => page().locator(".chat:visible .cm-content").getAttribute("data-text");
const rows = () => page().locator(".msg.user:not(.pending)").allInnerTexts();

beforeAll(async () => {
  const shop = await openShop();
  ({ home, model, app } = shop);
  ({ id, cwd } = await openChat(app, shop.project));
  await app.ask((qm, id) => qm.setMode(id, "default"), id);
  await page().evaluate(() => {
    const heard: Heard = { doing: [], cards: [], settled: [] };
    const { qm } = window as never as { qm: import("../../src/bridge/qm").Qm };
    Object.assign(window, { heard });
    qm.onAgentEvent((event) => {
      const { type, activity, subagentId } = event as ActivityEvent;
      if (type === "activity" && !subagentId) heard.doing.push(activity);
    });
    qm.onPermission((card) => void heard.cards.push(card));
    qm.onPermissionSettled((id) => void heard.settled.push(id));
  });
});
afterAll(() => closeShop({ app, model, home }));
const screen = () =>
  page().evaluate((id) => (window as never as { qmDebug: { screen(id: string): string } }).qmDebug.screen(id), id);
afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return;
  console.log(await screen());
  if (process.env.SHOTS) await page().screenshot({ path: join(process.env.SHOTS, "said-failed.png") });
});

test("a message that waits behind a turn goes on without a rest between, in which somebody could end it", async () => {
  await send("wait 2500\nsay one");
  await soon(activity).toBe("thinking");
  await send("wait 2500\nsay two");
  await soon(() => prompts().length).toBe(2);
  const change = () => app.ask((qm, id) => qm.reconfigure(id, { effort: "high" }).then(String, String), id);
  expect(await change()).toContain("Wait until it finishes its turn.");
  await atRest();
  expect((await heard()).doing.filter((word) => word === "idle")).toHaveLength(1);
  expect(prompts()).toHaveLength(2);
});

test("what it asks stays when a message comes", async () => {
  await send(`${bash("touch made.txt")}\nthen\nsay made it`);
  await soon(async () => (await heard()).cards.length).toBe(1);
  const [card] = (await heard()).cards;
  await soon(screen).toContain("esc to cancel");
  await app.ask(async (qm, id) => qm.ptyWrite(id, "\x1b[200~say and this\x1b[201~"), id);
  // The program puts its prompt aside for what is being written.
  await page().waitForTimeout(2000);
  await app.ask(async (qm, id) => qm.ptyWrite(id, "\r"), id);
  await page().waitForTimeout(1500);
  expect([(await heard()).settled, await activity()]).toEqual([[], "permission"]);
  expect(await page().locator(".msg.pending", { hasText: "say and this" }).count()).toBe(1);
  await decide(card!, "allow");
  await atRest();
  expect(existsSync(join(cwd, "made.txt"))).toBe(true);
});

test("a shell command isn't said as words when a prompt comes up under it", async () => {
  const before = (await heard()).cards.length;
  await send(bash("touch asked.txt"));
  await soon(screen).toMatch(/Waiting for permission|Do you want to proceed/);
  const isSent = await send("!touch shell.txt").then(
    () => true,
    () => false,
  );
  await soon(async () => (await heard()).cards.length).toBe(before + 1);
  await decide((await heard()).cards.at(-1)!, "allow");
  await soon(() => existsSync(join(cwd, "asked.txt"))).toBe(true);
  if (isSent) await soon(() => existsSync(join(cwd, "shell.txt"))).toBe(true);
  await atRest();
  expect(model.requests.filter(({ body }) => body.includes("!touch shell"))).toEqual([]);
});

test("a “/clear”, a message and a shell command that a prompt kept out go out again one by one", async () => {
  const before = (await heard()).cards.length;
  await send(bash("touch kept.txt"));
  await soon(async () => (await heard()).cards.length).toBe(before + 1);
  // Just after some keys the prompt shows, but the program still takes messages.
  await soon(screen).toContain("esc to cancel");
  await page().locator(".chat:visible .cm-content").focus();
  for (const text of ["/clear", "say look", "!touch out.txt"]) {
    await page().keyboard.insertText(text);
    await page().keyboard.press("Enter");
  }
  await soon(draft).toBe("/clear\nsay look\n!touch out.txt");
  await decide((await heard()).cards.at(-1)!, "allow");
  await soon(() => existsSync(join(cwd, "kept.txt"))).toBe(true);
  await atRest();
  // An Enter right behind their coming back would have been meant for something else.
  await page().waitForTimeout(600);
  await page().locator(".chat:visible .cm-content").focus();
  await page().keyboard.press("Enter");
  await soon(() => existsSync(join(cwd, "out.txt"))).toBe(true);
  const said = model.requests.findLast(({ prompt }) => prompt.endsWith("say look"))!;
  expect(said.body.includes("touch kept.txt")).toBe(false);
  await atRest();
});

test("it waits for the person as long as one of several questions does", async () => {
  const before = (await heard()).cards.length;
  await send('call Read {"file_path":"/etc/hosts"}\ncall Read {"file_path":"/etc/hostname"}\nthen\nsay read');
  await soon(async () => (await heard()).cards.length).toBe(before + 2);
  const [first, second] = (await heard()).cards.slice(before);
  await decide(first!, "allow");
  await page().waitForTimeout(1000);
  expect(await activity()).toBe("permission");
  await decide(second!, "allow");
  await atRest();
});

test("questions that it asks at once are answered one after the other", async () => {
  const options = ["Red", "Blue"].map((label) => ({ label, description: "" }));
  const ask = (question: string) =>
    `call AskUserQuestion ${JSON.stringify({ questions: [{ question, header: "Colour", multiSelect: false, options }] })}`;
  const questions = ["Which walls?", "Which roof?"];
  await send(`${questions.map(ask).join("\n")}\nthen\nsay painted`);
  for (const question of questions) {
    await page().locator(".inline-need", { hasText: question }).waitFor();
    await app.ask((qm, id) => qm.answerQuestions(id, [{ picks: [1] }]), id);
  }
  await atRest();
  for (const question of questions) expect(model.requests.at(-1)!.results).toContain(`"${question}"="Blue"`);
});

test("equal questions of two subagents are answered one by one, also after a new conversation has begun", async () => {
  const before = (await heard()).cards.length;
  const job = {
    description: "job",
    subagent_type: "general-purpose",
    prompt: `${bash("echo x >> both.txt")}\nthen\nsay ok`,
  };
  await send(`call Agent ${JSON.stringify(job)}\ncall Agent ${JSON.stringify(job)}\nthen\nsay sent`);
  await soon(async () => (await heard()).cards.length).toBe(before + 2);
  const [first, second] = (await heard()).cards.slice(before);
  await decide(first!, "allow");
  await soon(() => existsSync(join(cwd, "both.txt"))).toBe(true);
  await atRest();
  await send("/clear");
  await page().waitForTimeout(1500);
  expect((await heard()).settled).not.toContain(second!.id);
  expect(await page().locator(".inline-need").count()).toBe(1);
  await decide(second!, "allow");
  await soon(() => model.requests.filter(({ results }) => results.includes("no output")).length).toBeGreaterThan(1);
  await atRest();
});

test("a stopped message that had no answer comes back to the box, and goes along with one that is sent now", async () => {
  const say = async (text: string) => {
    await page().locator(".chat:visible .cm-content").focus();
    await page().keyboard.insertText(text);
  };
  await say("wait 5000");
  await page().keyboard.press("Enter");
  await soon(() => prompts().at(-1)).toBe("wait 5000");
  await page().getByRole("button", { name: "Stop" }).click();
  await soon(draft).toBe("wait 5000");
  await atRest();

  // An Enter right behind its coming back would have been meant for what stood there before.
  await page().waitForTimeout(600);
  await page().keyboard.press("Enter");
  await soon(() => prompts().filter((text) => text === "wait 5000").length).toBe(2);
  await say("say both of it");
  await page().getByRole("button", { name: "Send now" }).click();
  await soon(() => prompts().at(-1)).toBe("wait 5000\nsay both of it");
  expect(await draft()).toBe("");
  await soon(rows).toEqual([expect.stringMatching(/wait 5000\s+say both of it/)]);
  await atRest();
});

test("a message that is stopped right behind its Enter comes back, whenever that is, and leaves no row", async () => {
  for (const ms of [0, 60, 150, 300]) {
    // The window has seen that the turn before is over.
    await page().waitForTimeout(300);
    await page().locator(".chat:visible .cm-content").focus();
    await page().keyboard.insertText(`wait 6000 ${ms}`);
    await page().keyboard.press("Enter");
    await page().waitForTimeout(ms);
    await page().keyboard.press("Escape");
    await soon(draft).toBe(`wait 6000 ${ms}`);
    await atRest();
    await page().keyboard.press("Control+a");
    await page().keyboard.press("Delete");
  }
  expect(await page().locator(".msg.user", { hasText: "wait 6000" }).count()).toBe(0);
});

test("a stop that comes when the turn is over leaves no menu of the program's open", async () => {
  await send("say hello");
  for (const ms of [500, 600, 700]) {
    await atRest();
    const began = Date.now();
    await app.ask((qm, id, text) => qm.chatSend(id, text, true), id, `say now ${ms}`);
    await soon(() => prompts().at(-1)).toBe(`say now ${ms}`);
    await page().waitForTimeout(Math.max(0, began + ms - Date.now()));
    await app.ask((qm, id) => qm.chatInterrupt(id), id);
    await page().waitForTimeout(200);
    await send(`say next ${ms}`);
    await soon(() => prompts().at(-1)).toContain(`say next ${ms}`);
  }
  await atRest();
});

test("a message whose turn began just as the program was ended is said again to the next one", async () => {
  const text = "wait 3000\nsay late";
  const heard = () => prompts().filter((prompt) => prompt === text).length;
  await send("wait 1500\nsay first");
  await soon(activity).toBe("thinking");
  await send(text);
  await soon(heard).toBe(1);
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await soon(heard).toBe(2);
  await soon(() => page().locator(".msg.assistant", { hasText: "late" }).count()).toBe(1);
  await soon(async () => (await rows()).filter((row) => row.includes("say late")).length).toBe(1);
  expect(model.requests.at(-1)!.body.split("say late")).toHaveLength(2);
});

test("a compaction that a restart cuts off is done afterwards, before what waited behind it", async () => {
  const asked = () => prompts().filter((text) => text.includes("wait 3001")).length;
  await send("say before it");
  await soon(() => prompts().at(-1)).toBe("say before it");
  await atRest();
  await send("/compact\nwait 3001");
  await soon(asked).toBe(1);
  await send("say behind it");
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await soon(asked).toBe(2);
  await soon(() => prompts().at(-1)).toMatch(/say behind it$/);
  await atRest();
});

test("a shell command from the program's own terminal that still waits when that ends is run by the next one", async () => {
  const type = async (keys: string) => {
    await app.ask(async (qm, id, keys) => qm.ptyWrite(id, keys), id, keys);
    await page().waitForTimeout(200);
  };
  await send("wait 30000");
  await soon(activity).toBe("thinking");
  await type("!");
  await type("touch by-hand.txt");
  // A person sees what they send.
  await soon(screen).toMatch(/!\s*touch by-hand\.txt/);
  await type("\r");
  await soon(screen).toContain("Queued");
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await soon(() => existsSync(join(cwd, "by-hand.txt"))).toBe(true);
  // The program tells the model what came of it, which may be a while later.
  await soon(() => prompts().at(-1)).toMatch(/^<bash-input>touch by-hand/);
  await atRest();
  expect(prompts().filter((text) => text.startsWith("touch by-hand"))).toEqual([]);
});

test("what waits behind a /clear is said in the new conversation, and one stop stops one turn", async () => {
  const before = prompts().length;
  await send("wait 30000");
  await soon(() => prompts().length).toBe(before + 1);
  for (const text of ["/clear", "wait 4000\nsay two", "say three"]) await send(text);
  await app.ask((qm, id) => qm.chatInterrupt(id), id);
  await soon(() => prompts().length).toBe(before + 2);
  // A further key would have stopped it by now.
  await page().waitForTimeout(2500);
  expect(prompts()).toHaveLength(before + 2);
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await soon(() => prompts().at(-1)).toBe("say three");
  await atRest();
});

test("the chat goes on when the agent moves to a worktree of its own", async () => {
  await send("say at first");
  await atRest();
  await send('call EnterWorktree {"name":"side"}\nthen\nsay moved there');
  await page().locator(".msg.assistant", { hasText: "moved there" }).waitFor();
  await send("say still heard");
  await page().locator(".msg.assistant", { hasText: "still heard" }).waitFor();
  expect(await page().locator(".msg.assistant", { hasText: "at first" }).count()).toBe(1);
});
