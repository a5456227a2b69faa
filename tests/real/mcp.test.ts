// MCP servers with the real program: what a project ships is asked about in the window, and the person's rules hold.
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newRepo, removeTempFolders } from "../../src/main/git/fixture";
import type { TerminalMenu } from "../../src/shared/events";
import { menuKey } from "../../src/shared/prompts";
import { freshHome, type RunningApp, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

/**
 * Checks which MCP servers the real program starts, and which of their tools it offers and runs,
 * under the choices made in the window. The setup writes a small server script that leaves a file
 * named in its arguments when it starts, so the tests can tell from the files which servers ran.
 * Listeners in the page record the menus and permission cards that the app reports; the helpers
 * poll that record and answer through the app. Each test commits its own project and hires an
 * agent there, which first has to get past the question of trust.
 */
let app: RunningApp;
let model: Model;
let home: string;
let server: string;
beforeAll(async () => {
  home = freshHome();
  model = await startModel();
  server = join(home, "server.cjs");
  // The script's text is declared further down. That works because this function runs only after
  // the whole module has been evaluated.
  writeFileSync(server, SERVER);
  const env = claudeHome(join(home, "person"), model.url);
  app = await startApp(home, { ...env, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
  // Keeps the latest menu for each agent, and null once the app reports that there is none. Cards
  // are only added, so the list shows every one that came up, answered or not.
  await app.page.evaluate(`window.menus = {}; qm.onTerminalMenu((id, menu) => { window.menus[id] = menu; });
    window.cards = []; qm.onPermission((card) => { window.cards.push(card); });`);
});
afterAll(async () => {
  await app?.quit();
  await model?.close();
  await removeHome(home);
  removeTempFolders();
});

/** Leaves a file where it started, and has one tool. */
const SERVER = `
require("node:fs").writeFileSync(process.argv[2], "");
require("node:readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { id, method, params } = JSON.parse(line);
  if (id === undefined) return;
  const tools = [{ name: "look", description: "Looks something up.", inputSchema: { type: "object" } }];
  const result = method === "initialize"
    ? { protocolVersion: params.protocolVersion, capabilities: { tools: {} }, serverInfo: { name: "shelf", version: "1" } }
    : method === "tools/call" ? { content: [{ type: "text", text: "found it" }] } : { tools };
  console.log(JSON.stringify({ jsonrpc: "2.0", id, result }));
});`;

/**
 * An agent that never had a menu and one whose menu is gone both give null.
 */
const menuOf = (id: string) =>
  app.page.evaluate((id) => (window as never as { menus: Record<string, TerminalMenu | null> }).menus[id] ?? null, id);
const offers = async (id: string, options: string[]) => {
  await expect.poll(async () => (await menuOf(id))?.options, { timeout: 20_000 }).toEqual(options);
  return (await menuOf(id))!;
};
/**
 * Sends the position of the first option that contains the text, along with a key made from the
 * menu as it was read. In the list of two servers, "Enable" gives 2.
 */
const choose = (id: string, menu: TerminalMenu, option: string) =>
  app.ask(
    async (qm, id, at, read) => qm.answerMenu(id, at, read),
    id,
    menu.options.findIndex((other) => other.includes(option)),
    menuKey(menu),
  );

/** The program asks about a new folder first. */
async function hire(project: string): Promise<string> {
  const { id } = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), project);
  // The answer is sent only once the question is on the program's screen.
  await expect.poll(() => screenOf(id), { timeout: 20_000 }).toContain("Trust this repository?");
  await app.ask(async (qm, id) => qm.answerTrust(id, true), id);
  return id;
}
const screenOf = (id: string) =>
  app.page.evaluate((id) => (window as never as { qmDebug: { screen(id: string): string } }).qmDebug.screen(id), id);

async function projectWith(name: string, servers: string[]): Promise<string> {
  const project = join(home, name);
  mkdirSync(project);
  // Node sees itself as argument 0, the script as 1 and the file to leave as 2, which is where the
  // script looks for it.
  const entry = (ran: string) => ({ command: process.execPath, args: [server, join(home, ran)] });
  const mcpServers = Object.fromEntries(servers.map((each) => [each, entry(each)]));
  // The servers are in the project before the agent is hired, so its program finds them when it
  // starts there.
  newRepo(project).commit("first", { ".mcp.json": JSON.stringify({ mcpServers }) });
  return hire(project);
}

test("what a project ships starts only once the person said so in the window", async () => {
  const one = await projectWith("one", ["shelf-a"]);
  const menu = await offers(one, [
    "Use this MCP server",
    "Use this and all future MCP servers in this project",
    "Continue without using this MCP server",
  ]);
  expect(menu.title).toBe("New MCP server found in this project: shelf-a");
  // The menu is still open at this point, so the server must not have run yet.
  expect(existsSync(join(home, "shelf-a"))).toBe(false);
  await choose(one, menu, "Continue without");

  const several = await projectWith("several", ["shelf-b", "shelf-c"]);
  const list = await offers(several, ["[✔] shelf-b", "[✔] shelf-c", "Enable selected"]);
  // Choosing a server in this list only flips its mark, from [✔] to [ ]. Nothing is settled before
  // "Enable selected".
  await choose(several, list, "shelf-b");
  // Once the answer is through, the window has it as it stands now.
  const now = await menuOf(several);
  expect(now?.options).toEqual(["[ ] shelf-b", "[✔] shelf-c", "Enable selected"]);
  // Answers with the menu as read after the change, since the one read before shows another state.
  await choose(several, now!, "Enable");
  // The chosen server is awaited first. Only when it has started does the absence of the other
  // files say that they were left out.
  await expect.poll(() => existsSync(join(home, "shelf-c")), { timeout: 20_000 }).toBe(true);
  expect(["shelf-a", "shelf-b"].filter((name) => existsSync(join(home, name)))).toEqual([]);
});

test("a tool asks or is denied as the person set it, a server is off, and calls are counted", async () => {
  const project = join(home, "rules");
  mkdirSync(project);
  newRepo(project).commit("first", { "a.txt": "a" });
  const json = JSON.stringify({ command: process.execPath, args: [server, join(home, "own")] });
  const { id: row } = await app.ask((qm, json) => qm.library.saveMcp({ target: "claude", name: "own", json }), json);
  // Connects to the server without any agent, by the id that saving it gave, and lists its tools.
  expect(await app.ask((qm, row) => qm.library.connectMcp(row), row)).toMatchObject({
    status: "connected",
    tools: [{ name: "look" }],
  });
  // The same server under another name, then switched off. These settings are all made before the
  // agent is hired, so its program starts with them.
  await app.ask((qm, json) => qm.library.saveMcp({ target: "claude", name: "unwanted", json }), json);
  await app.ask((qm) => qm.library.setMcp("unwanted", false));
  await app.ask((qm) => qm.library.setToolPolicy("mcp__own__look", "ask"));
  await app.ask((qm) => qm.library.setToolPolicy("Write", "deny"));
  const id = await hire(project);
  await app.ask((qm, id) => qm.chatSend(id, "call mcp__own__look {}"), id);
  const cards = () => app.page.evaluate(() => (window as never as { cards: { id: string; tool: string }[] }).cards);
  await expect
    .poll(async () => (await cards()).map(({ tool }) => tool), { timeout: 20_000 })
    .toEqual(["mcp__own__look"]);
  // Until this answer the call is held. What the server says can then turn up in the model's next
  // request.
  await app.ask(async (qm, card) => qm.decide(card, "allow"), (await cards())[0]!.id);
  await expect.poll(() => model.requests.at(-1)!.results, { timeout: 20_000 }).toContain("found it");
  await expect
    .poll(async () => (await app.ask((qm) => qm.library.toolUsage())).servers.own?.n, { timeout: 20_000 })
    .toBe(1);
  // Gathers the names of the tools from all requests so far. A denied tool is not even offered;
  // Edit being there shows that the list was really read.
  const offered = model.requests.flatMap(({ body }) =>
    JSON.parse(body).tools.map(({ name }: { name: string }) => name),
  );
  expect(offered).toContain("Edit");
  expect(offered).not.toContain("Write");
  // By now the program has named the tools of all its servers.
  await app.ask((qm, id) => qm.chatSend(id, "say and now"), id);
  await expect.poll(() => model.requests.at(-1)!.prompt, { timeout: 20_000 }).toContain("and now");
  // Looks through the whole body, so the server that is off may not be named anywhere, in the
  // tools or in the text.
  expect(model.requests.at(-1)!.body).not.toContain("mcp__unwanted");
});
