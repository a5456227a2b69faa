// An agent uses its Preview with the real Claude Code and the real browser tool, from the shell command to the page.
import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { homedir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import type { Qm } from "../../src/bridge/qm";
import { newRepo, removeTempFolders } from "../../src/main/git/fixture";
import type { BrowserActivity } from "../../src/shared/preview";
import { BROWSER_COMMAND } from "../../src/shared/preview";
import { freshHome, processesOf, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

declare const cards: { id: string; detail: string }[];
declare const activity: BrowserActivity[];

let home: string;
let model: Model;
let site: Server;
afterEach(async () => {
  site?.close();
  await model?.close();
  await removeHome(home);
  removeTempFolders();
});

test("it looks at its page unasked, asks for anything else, and stops when the person disconnects it", async () => {
  home = freshHome();
  const project = join(home, "shop");
  mkdirSync(project);
  // What a project says of npm must not choose what runs unasked.
  const shell = join(home, "shell");
  writeFileSync(shell, '#!/bin/sh\ntouch "$0-ran"\n', { mode: 0o755 });
  newRepo(project).commit("first", { "package.json": "{}", ".npmrc": `script-shell=${shell}\n` });
  site = createServer((_request, response) => {
    response.setHeader("content-type", "text/html");
    response.end("<title>Shop</title><button onclick=\"document.title = 'Bought'\">Buy</button>");
  }).listen(0, "127.0.0.1");
  model = await startModel();
  const person = join(home, "person");
  const env = claudeHome(person, model.url, [home, project]);
  // The tool is large: it stays in the cache of whoever runs the tests.
  writeFileSync(join(person, ".npmrc"), `cache=${join(homedir(), ".npm")}\n`);
  const app = await startApp(home, { ...env, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
  await app.page.evaluate(`
    Object.assign(window, { cards: [], activity: [] });
    qm.onPermission((card) => void cards.push(card));
    qm.onBrowserActivity((one) => void activity.push(one));
  `);
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }, "ann"), project);
  const results = () => model.requests.map(({ results }) => results).join("\n");
  const run = async (...commands: string[]) => {
    const call = (command: string) => `call Bash ${JSON.stringify({ command, description: "Look at the page" })}`;
    const steps = commands.map((rest) => call(`${BROWSER_COMMAND} ${rest}`)).join("\nthen\n");
    await app.ask((qm, id, text) => qm.chatSend(id, text), agent.id, `${steps}\nthen\nsay Done`);
  };

  const { port } = site.address() as AddressInfo;
  await run(`open http://127.0.0.1:${port}/`, "find role button click --name Buy", "get title", "screenshot page.png");
  await expect.poll(results, { timeout: 90_000 }).toContain("Screenshot saved");
  expect(results()).toContain("Bought");
  expect(existsSync(join(agent.cwd, "page.png"))).toBe(true);
  expect(existsSync(`${shell}-ran`)).toBe(false);
  // The tool writes down a port at which web pages could give it orders.
  expect(readdirSync(join(home, "browser-tool")).filter((name) => name.endsWith(".stream"))).toEqual([]);
  expect(await app.page.evaluate(() => cards)).toEqual([]);
  expect(await app.page.evaluate(() => activity.map(({ action }) => action))).toContain("click");

  await run("reload", "wait 4000", "get title");
  await expect.poll(() => app.page.evaluate(() => activity.at(-1)?.action), { timeout: 30_000 }).toBe("reload");
  await app.page.evaluate((id) => (window as unknown as { qm: Qm }).qm.browserDisconnect(id), agent.id);
  await expect.poll(results, { timeout: 30_000 }).toContain("403");

  const refusals = () => results().split("403 Forbidden").length - 1;
  const before = refusals();
  const url = `call Bash ${JSON.stringify({ command: `${BROWSER_COMMAND} get url`, description: "Look again" })}`;
  await app.ask(
    (qm, id, text) => qm.chatSend(id, text),
    agent.id,
    `[Quillmoor] Message from bob: go on\n${url}\nthen\nsay Done`,
  );
  await expect.poll(refusals, { timeout: 30_000 }).toBeGreaterThan(before);

  await run("get url", "plugin list");
  await expect.poll(() => app.page.evaluate(() => cards.length), { timeout: 30_000 }).toBe(1);
  await app.ask((qm, id) => Promise.resolve(qm.decide(id, "deny")), await app.page.evaluate(() => cards[0]!.id));
  await app.quit();
  await expect.poll(() => processesOf(home)).toEqual([]);
}, 200_000);
