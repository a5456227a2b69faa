/*
 * Takes one agent of the app through its life with the real agent program, from hiring to sleep,
 * while a local model stands in for the service. The tests share the app, the model and the agent,
 * so they run in order and build on the conversation, files and events that earlier ones left.
 * Texts go in through `send`, and prompts such as `say`, `wait` and `call` tell the model what to
 * do. Results are read from `model.requests`, from the events gathered in `window.heard`, and from
 * the agent's folder. `atRest` keeps a step from starting while the last turn still runs.
 */
import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { newRepo, removeTempFolders } from "../../src/main/git/fixture";
import type { ActivityEvent } from "../../src/shared/events";
import { freshHome, type RunningApp, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

let app: RunningApp;
let model: Model;
let home: string;
/**
 * `id` and `cwd` are filled in by the first test, so a later test can't run by itself.
 */
let id: string;
let cwd: string;

// The model starts first because its address goes into the environment that the app is started
// with. The listeners are in place before an agent exists, so event counts begin at zero.
beforeAll(async () => {
  home = freshHome();
  model = await startModel();
  const person = join(home, "person");
  const env = claudeHome(person, model.url);
  app = await startApp(home, { ...env, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
  // Everything the window hears, by the name it hears it under.
  await app.page.evaluate(`
    window.heard = [];
    for (const name of Object.keys(qm).filter((name) => /^on[A-Z]/.test(name)))
      qm[name]((...args) => window.heard.push([name, ...args]));
  `);
});
afterAll(async () => {
  // `app` and `model` are still undefined when the setup failed halfway, and the folders must be
  // removed even then.
  await app?.quit();
  await model?.close();
  await removeHome(home);
  removeTempFolders();
});

// A failure is nothing without the program's own screen.
afterEach(({ task }) => {
  if (task.result?.state !== "fail") return;
  // The promise is returned so that the screen is printed before the next test changes it.
  return app.page
    .evaluate((id) => (window as never as { qmDebug: { screen(id: string): string } }).qmDebug.screen(id), id)
    .then(console.log);
});

type Heard = [name: string, ...args: never[]][];
/**
 * The function runs inside the page, so `wanted` has to be passed as an argument. Each entry keeps
 * its event's name at index 0, unlike what `hears` gives.
 */
const heard = (name: string) =>
  app.page.evaluate((wanted) => (window as unknown as { heard: Heard }).heard.filter(([n]) => n === wanted), name);
/**
 * `count` is a total since the app started, not since this call. A test that can't know the total
 * reads it first and waits for one more. The list is read again after the wait, so it may hold
 * more than `count` entries.
 */
const hears = async (name: string, count: number) => {
  await expect.poll(async () => (await heard(name)).length, { timeout: 20_000 }).toBeGreaterThanOrEqual(count);
  return (await heard(name)).map(([, ...args]) => args as unknown[]);
};
/** What came back to the message boxes, each with an id of its own. */
const back = async (count: number) => (await hears("onComposerPrefill", count)).map((args) => args.slice(0, 3));
const send = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
/**
 * Requests that carry tool results are follow-ups within a turn. Without them, a turn that calls
 * one tool makes two requests but counts as one prompt.
 */
const prompts = () => model.requests.filter(({ results }) => !results).map(({ prompt }) => prompt);
const atRest = () =>
  expect.poll(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity), { timeout: 30_000 }).toBe("idle");

test("an agent is hired into a folder that it doesn't trust yet, and hears what was said before it could", async () => {
  const project = join(home, "My App");
  mkdirSync(project);
  newRepo(project).commit("first", { "a.txt": "a" });
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), project);
  // These are the file's own variables, and the parentheses keep the line from being read as a
  // block.
  ({ id, cwd } = agent);
  // A small window, where the program's prompts wrap and scroll.
  await app.ask(async (qm, id) => qm.ptyResize(id, 57, 16), id);
  // This isn't awaited yet: the message waits for the trust that is given two steps further on.
  const sent = send("say hello there");
  expect(await hears("onTrustPrompt", 1)).toEqual([[id, project]]);
  await app.ask(async (qm, id) => qm.answerTrust(id, true), id);
  await sent;
  await expect.poll(prompts, { timeout: 20_000 }).toEqual(["say hello there"]);
  await atRest();
});

test("what the box takes in its own way is said all the same", async () => {
  await send("\u202asay into C:\\temp\\");
  await expect.poll(prompts, { timeout: 20_000 }).toHaveLength(2);
  await atRest();
  // A prefix with nothing after it is refused, and adds no prompt.
  for (const half of ["!", "/"]) await expect(send(half)).rejects.toThrow("Write the");
  await send("!touch shell.txt");
  await expect.poll(() => existsSync(join(cwd, "shell.txt")), { timeout: 20_000 }).toBe(true);
  await atRest();
});

test("one command is allowed, another is not", async () => {
  for (const [n, name, decision] of [
    [1, "made.txt", "allow"],
    [2, "never.txt", "deny"],
  ] as const) {
    await send(`call Bash {"command":"touch ${name}","description":"Make a file"}`);
    // `n` counts the cards since the start. In the second round `hears` waits for two, so it can't
    // take the first card, already answered, for the new one.
    const [card] = (await hears("onPermission", n)).at(-1) as [{ id: string; detail: string }];
    expect(card.detail).toBe(`touch ${name}`);
    await app.ask(async (qm, id, decision) => qm.decide(id, decision), card.id, decision);
    await atRest();
  }
  // Both turns have ended by now, so a missing `never.txt` means that the command was refused and
  // not that it is late.
  expect([existsSync(join(cwd, "made.txt")), existsSync(join(cwd, "never.txt"))]).toEqual([true, false]);
});

test("two questions are answered, one with several choices and words, whatever of them fits the terminal", async () => {
  // For "Red" the description is 11 + 5 × 25 = 136 characters, which takes at least three rows at
  // the 57 columns set in the first test.
  const option = (label: string) => ({
    label,
    description: `it is ${label}, ${"as many have said before ".repeat(5)}`,
  });
  const questions = [
    { question: "Which colour?", header: "Colour", multiSelect: false, options: ["Red", "Blue"].map(option) },
    { question: "Which parts?", header: "Parts", multiSelect: true, options: ["Doors", "Walls", "Roof"].map(option) },
  ];
  await send(`call AskUserQuestion ${JSON.stringify({ questions })}`);
  expect((await hears("onQuestionMenu", 1))[0]).toMatchObject([id, true, questions]);
  // Picks are counted from zero: `[1]` is Blue, `[0, 2]` are Doors and Roof, and "Cellar" is the
  // answer in the person's own words.
  await app.ask((qm, id) => qm.answerQuestions(id, [{ picks: [1] }, { picks: [0, 2], other: "Cellar" }]), id);
  await atRest();
  expect(model.requests.at(-1)!.results).toMatch(/Blue[\s\S]*Doors[\s\S]*Roof[\s\S]*Cellar/);
});

test("a plan is sent back with words, and then approved", async () => {
  await app.ask((qm, id) => qm.setMode(id, "plan"), id);
  await send(
    'call Write {"file_path":"PLANFILE","content":"# Plan\\n\\n1. Make a file\\n"}\nthen\ncall ExitPlanMode {}',
  );
  const [, open, options] = (await hears("onPlanMenu", 1))[0]!;
  expect([open, options]).toEqual([true, expect.arrayContaining([expect.stringContaining("manually approve edits")])]);
  // The words given with this choice have to reach the model as the result of its tool call.
  await app.ask((qm, id) => qm.answerPlan(id, 2, "1. make it two files"), id);
  await atRest();
  expect(model.requests.at(-1)!.results).toContain("1. make it two files");

  await send("call ExitPlanMode {}");
  // The event's name is still in front here, so index 2 is the flag that was second in the
  // arguments above.
  await expect.poll(async () => (await heard("onPlanMenu")).at(-1)?.[2], { timeout: 20_000 }).toBe(true);
  // `read` is the plan as the person saw it. A text that differs from the current plan is refused,
  // so nobody approves a plan that has changed meanwhile.
  const approve = (read: string) => app.ask((qm, id, read) => qm.answerPlan(id, 1, undefined, read), id, read);
  await expect(approve("# An older plan")).rejects.toThrow("That plan is gone");
  await approve("# Plan\n\n1. Make a file\n");
  await atRest();
  expect(model.requests.at(-1)!.body).toMatch(/approved your plan/i);
  // The later tests need an agent that is out of plan mode.
  await app.ask((qm, id) => qm.setMode(id, "default"), id);
});

test("queued messages are taken back, and a stopped turn gives way to another", async () => {
  const before = prompts().length;
  await send("wait 6000");
  // Once the model has the prompt the turn is running, so the next two messages are queued behind
  // it.
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 1);
  await send("say queued one\nwith a second line");
  await send("say queued two");
  const taken = ["say queued one\nwith a second line", "say queued two"];
  expect(await app.ask((qm, id) => qm.chatUnqueue(id), id)).toEqual(taken);
  await atRest();

  await send("wait 60000");
  // Two prompts more, not four: the messages taken back never reached the model.
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 2);
  // Clicked twice, it must neither lose the prompt nor stop more.
  await app.ask((qm, id) => Promise.all([qm.chatInterrupt(id, "wait 60000"), qm.chatInterrupt(id, "wait 60000")]), id);
  await send("say something else");
  await expect
    .poll(() => prompts().slice(before), { timeout: 20_000 })
    .toEqual(["wait 6000", "wait 60000", "say something else"]);
  // This compares every prefill since the app started. Two interrupts gave one "stop", and an
  // earlier test that filled the box would break this list.
  expect(await back(3)).toEqual([...taken.map((text) => [id, text, "queue"]), [id, "wait 60000", "stop"]]);
  await atRest();
});

test("the windows hear which turns the person stopped", async () => {
  // One entry for each time the agent came to rest, where a missing `cutOff` counts as false. A
  // stopped turn adds true, a finished one false.
  const ends = async () =>
    (await hears("onAgentEvent", 1))
      .map(([event]) => event as ActivityEvent)
      .filter(({ activity }) => activity === "idle")
      .map(({ cutOff = false }) => cutOff);
  const before = prompts().length;
  const ended = await ends();
  await send("wait 60000");
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 1);
  await app.ask((qm, id) => qm.chatInterrupt(id, "wait 60000"), id);
  await expect.poll(ends, { timeout: 20_000 }).toEqual([...ended, true]);
  await send("say done");
  await expect.poll(ends, { timeout: 20_000 }).toEqual([...ended, true, false]);
});

test("messages that began a turn together come back together when it is stopped", async () => {
  const before = prompts().length;
  // This turn ends by itself after both messages are queued. They then open the next turn as one
  // prompt, which is why the count below rises to `before + 2` and not to 3.
  await send("wait 3000");
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 1);
  await send("wait 60000");
  await send("say both");
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 2);
  const texts = (await heard("onComposerPrefill")).length;
  // Only the last of the two texts is named, yet both come back, joined by a line break.
  await app.ask((qm, id) => qm.chatInterrupt(id, "say both"), id);
  expect((await back(texts + 1)).at(-1)).toEqual([id, "wait 60000\nsay both", "stop"]);
  await atRest();
});

test("what waits in a working agent's queue is said after its restart, once", async () => {
  const before = prompts().length;
  await send("wait 60000");
  await expect.poll(() => prompts().length, { timeout: 20_000 }).toBe(before + 1);
  await send("say left over\nwith a second line");
  await send("say left too");
  await app.ask((qm, id) => qm.restartAgent(id), id);
  await send("say newest");
  // Messages may arrive joined or in another order, so their lines are compared sorted. The slice
  // skips "wait 60000" itself, which must not be said again after the restart.
  const heardSince = () =>
    prompts()
      .slice(before + 1)
      .flatMap((text) => text.split("\n"))
      .filter(Boolean)
      .sort();
  // Turns as short as these end while the next message is typed: the program may take up a later one first.
  const all = ["say left over", "say left too", "say newest", "with a second line"];
  await expect.poll(heardSince, { timeout: 30_000 }).toEqual(all);
  await atRest();
  // Checked once more at rest, to catch a message that is repeated late.
  expect(heardSince()).toEqual(all);
});

test("the conversation goes back to before a message, and from there to before another", async () => {
  const file = join(cwd, "a.txt");
  const withFile = `@"${file}"\nsay two\nsay lines`;
  for (const text of [withFile, "say again", "say again", "say again"]) {
    await send(text);
    await atRest();
  }
  // `place` counts from zero among the person's messages with the same text, since "say again" is
  // said three times. The menu's choice is found by its label.
  const confirm = async (text: string, place: number, wanted: RegExp) => {
    const menus = (await heard("onTerminalMenu")).length;
    const said = async () => {
      const { items } = await app.ask((qm, id) => qm.chatGet(id), id);
      return items.filter((item) => item.kind === "user" && item.text === text)[place]?.id;
    };
    await expect.poll(said, { timeout: 20_000 }).toBeTruthy();
    await app.ask((qm, id, text, message) => qm.rewindTo(id, text, message), id, text, await said());
    const [, menu] = (await hears("onTerminalMenu", menus + 1)).at(-1) as [string, { options: string[] }];
    const option = menu.options.findIndex((option) => wanted.test(option));
    await app.ask((qm, id, option) => qm.answerMenu(id, option), id, option);
  };
  const goBack = async (text: string, place: number) => {
    const texts = (await heard("onComposerPrefill")).length;
    await confirm(text, place, /^Restore conversation/);
    expect((await back(texts + 1)).at(-1)).toEqual([id, text, "rewind"]);
  };
  // Who thinks better of it finds the message box, not the list again.
  await confirm("say again", 1, /^Never mind/);
  await atRest();
  // Going back to before the third and then the second "say again" leaves only the first.
  await goBack("say again", 2);
  await goBack("say again", 1);
  await send("say after");
  await atRest();
  const { body } = model.requests.at(-1)!;
  // The quotes in the pattern count only whole strings, so "say again" must occur exactly once.
  expect([body.includes("say something else"), body.match(/"say again"/g)?.length]).toEqual([true, 1]);
  await goBack(withFile, 0);
  await send("say last");
  await atRest();
  expect(model.requests.at(-1)!.body).not.toContain("say again");
});

test("a command's menu is left again, and a message closes the side question in its way", async () => {
  const menus = (await heard("onTerminalMenu")).length;
  await app.ask((qm, id) => qm.runCommand(id, "model"), id);
  expect((await hears("onTerminalMenu", menus + 1)).at(-1)).toMatchObject([id, { title: "Select model" }]);
  // While a menu is open a message is refused, not typed into it.
  await expect(send("say not now")).rejects.toThrow("Claude is showing a menu.");
  await app.ask((qm, id) => qm.cancelMenu(id), id);
  // A closed menu is announced as null, which makes two events for one menu.
  expect((await hears("onTerminalMenu", menus + 2)).at(-1)).toEqual([id, null]);

  await send("/btw what is this");
  await expect
    .poll(async () => (await heard("onBtw")).at(-1), { timeout: 20_000 })
    .toMatchObject(["onBtw", id, { question: "what is this" }]);
  await send("1. say numbered\nsay list");
  await expect.poll(() => prompts().at(-1), { timeout: 20_000 }).toMatch(/^1\. say numbered\nsay list$/m);
  await atRest();
  await expect.poll(async () => (await heard("onBtw")).at(-1)).toEqual(["onBtw", id, null]);
});

test("it sleeps, wakes, and goes on with the same conversation", async () => {
  await app.ask((qm, id) => qm.sleepAgent(id), id);
  await expect.poll(() => app.ask(async (qm) => (await qm.listAgents())[0]!.online)).toBe(false);
  await app.ask((qm, id) => qm.wakeAgent(id), id);
  await send("say awake");
  await expect.poll(() => prompts().at(-1), { timeout: 30_000 }).toBe("say awake");
  // The first test's message is still in the request, so the agent took up its old conversation.
  expect(model.requests.at(-1)!.body).toContain("say hello there");
  // Every word went where it was meant to, and nowhere else.
  expect(prompts().filter((prompt) => /\x1b|\[200~/.test(prompt))).toEqual([]);
});
