// An agent uses its Preview with the real Claude Code and the real browser tool, from the shell command to the page.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import type { Qm } from "../../src/bridge/qm";
import { newRepo, removeTempFolders } from "../../src/main/git/fixture";
import type { BrowserActivity } from "../../src/shared/preview";
import { BROWSER_COMMAND } from "../../src/shared/preview";
import { freshHome, processesOf, removeHome, startApp, wholeBrowser } from "../support/app";
import { type Model, type ModelRequest, startModel } from "../support/model";
import { coloursIn } from "../support/picture";
import { claudeHome, installClaude } from "./program";

declare const cards: { id: string; detail: string }[];
declare const activity: BrowserActivity[];

let home: string;
let model: Model;
afterEach(async () => {
  await model?.close();
  await removeHome(home);
  removeTempFolders();
});

const SERVER = `import { readFileSync } from "node:fs";
import { createServer } from "node:http";
createServer((request, response) => {
  response.setHeader("content-type", "text/html");
  if (request.method === "POST") response.writeHead(303, { location: "/", "set-cookie": "who=kim; HttpOnly" });
  response.end(readFileSync(request.headers.cookie ? "shop.html" : "sign-in.html"));
}).listen(0, "127.0.0.1", function () { console.log("Ready: http://127.0.0.1:" + this.address().port) });`;
const SIGN_IN = `<form method="post"><input aria-label="Password" type="password" required><button>Sign in</button></form>`;
/** On a phone its button lies outside. */
const SHOP = `<!doctype html><meta name="viewport" content="width=device-width"><title>Shop</title>
<p style="width: 900px; text-align: right"><button style="background: rgb(0, 160, 60); border: 0; height: 40px">Buy</button>`;

const call = (tool: string, input: object) => `call ${tool} ${JSON.stringify(input)}`;
const browse = (rest: string) =>
  call("Bash", { command: `${BROWSER_COMMAND} ${rest}`, description: "Look at the page" });

/** What the model makes of the task: each step follows from the answers before it, and pictures decide. */
async function* develop(
  folder: string,
  seesButton: (picture: string) => Promise<boolean>,
): AsyncGenerator<string, string, ModelRequest> {
  const start = { command: "node server.mjs", description: "Start the server", run_in_background: true };
  let got: ModelRequest = yield call("Bash", start);
  const log = /\S+\.output/.exec(got.results)?.[0];
  while (!got.results.includes("Ready: ")) got = yield `wait 300\n${call("Read", { file_path: log })}`;
  yield browse(`open ${/http:\S+\d/.exec(got.results)?.[0]}`);
  const { results } = yield browse("snapshot -i");
  const refOf = (name: string) => `@${new RegExp(`"${name}".*ref=(e\\d+)`).exec(results)?.[1]}`;
  yield browse(`fill ${refOf("Password")} "tea time"`);
  yield browse(`click ${refOf("Sign in")}`);
  yield browse("set viewport 390 844");
  for (let look = 1; ; look++) {
    yield browse("screenshot phone.png");
    const { pictures } = yield call("Read", { file_path: join(folder, "phone.png") });
    if (await seesButton(pictures[0]!)) return "say Everybody can buy now.";
    if (look > 1) return "say Nothing helps.";
    const file_path = join(folder, "shop.html");
    yield `say On a phone the button is missing.\n${call("Read", { file_path })}`;
    yield call("Edit", { file_path, old_string: "width: 900px", new_string: "max-width: 900px" });
    yield browse("reload");
  }
}

/** Runs in the window: where the person is in it, each time that this changes. */
function followPerson(): string[] {
  const places: string[] = [];
  setInterval(() => {
    const place = [
      document.activeElement?.getAttribute("aria-label"),
      getSelection()?.anchorOffset,
      document.querySelector("[aria-label='Conversation with bob']")?.scrollTop,
      document.querySelector("[role=tab][aria-selected=true]")?.getAttribute("aria-label"),
    ].join();
    if (places.at(-1) !== place) places.push(place);
  }, 20);
  return places;
}

test("it finds a fault in its page and mends it while the person writes to another, and stops when it is disconnected", async () => {
  home = freshHome();
  const project = join(home, "shop");
  mkdirSync(project);
  // What a project says of npm must not choose what runs unasked.
  const shell = join(home, "shell");
  writeFileSync(shell, '#!/bin/sh\ntouch "$0-ran"\n', { mode: 0o755 });
  newRepo(project).commit("first", {
    ...{ "server.mjs": SERVER, "sign-in.html": SIGN_IN, "shop.html": SHOP },
    ...{ "package.json": "{}", ".npmrc": `script-shell=${shell}\n` },
  });
  let work: AsyncGenerator<string, string, ModelRequest>;
  const steps: string[] = [];
  model = await startModel(undefined, async (request) => {
    if (request.prompt !== "Can everybody buy?") return undefined;
    steps[request.answers] ??= (await work.next(request)).value;
    return steps[request.answers];
  });
  const person = join(home, "person");
  const env = claudeHome(person, model.url, [home, project]);
  // The tool is large: it stays in the cache of whoever runs the tests.
  writeFileSync(join(person, ".npmrc"), `cache=${join(homedir(), ".npm")}\n`);
  const app = await startApp(home, { ...wholeBrowser, ...env, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
  const { page } = app;
  const [agent, other] = await app.ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    await qm.setPrefs({ agentBrowser: false });
    const both = ["ann", "bob"].map((name) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, name));
    localStorage.setItem("qm.selected", (await both[1]!).id);
    return Promise.all(both);
  }, project);
  await page.reload();
  // The switch holds at once, for agents that run as well.
  await app.ask((qm) => qm.setPrefs({ agentBrowser: true }));
  await page.evaluate(`
    Object.assign(window, { cards: [], activity: [] });
    qm.onPermission((card) => void cards.push(card));
    qm.onBrowserActivity((one) => void activity.push(one));
  `);
  const say = (id: string, text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
  const results = () => model.requests.map(({ results }) => results).join("\n");
  const run = (...commands: string[]) => say(agent!.id, [...commands.map(browse), "say Done"].join("\nthen\n"));
  const asked = () => page.evaluate(() => cards.map(({ detail }) => detail));

  await say(other!.id, Array.from({ length: 40 }, (_, at) => `say Line ${at}.`).join("\n"));
  const log = page.getByRole("log", { name: "Conversation with bob" });
  await expect.poll(() => log.evaluate((all) => all.scrollTop), { timeout: 60_000 }).toBeGreaterThan(500);
  await log.hover();
  await page.mouse.wheel(0, -300);
  const box = page.getByRole("textbox", { name: "Message bob" });
  await box.click();
  await page.keyboard.insertText("Check the  again");
  for (let back = 0; back < 6; back++) await page.keyboard.press("ArrowLeft");
  await page.waitForTimeout(500);
  const places = await page.evaluateHandle(followPerson);

  work = develop(agent!.cwd, async (picture) => "0,160,60" in (await coloursIn(page, picture)).colors);
  await say(agent!.id, "Can everybody buy?");
  await expect.poll(asked, { timeout: 60_000 }).toEqual(["node server.mjs"]);
  await app.ask((qm, id) => Promise.resolve(qm.decide(id, "allow")), await page.evaluate(() => cards[0]!.id));
  await expect.poll(() => steps.at(-1), { timeout: 120_000 }).not.toContain("call ");
  expect(steps.at(-1)).toBe("say Everybody can buy now.");
  expect(steps.filter((step) => step.startsWith("call Edit"))).toHaveLength(1);
  expect(readFileSync(join(agent!.cwd, "shop.html"), "utf8")).toContain("max-width");
  expect(await places.jsonValue()).toEqual([expect.stringMatching(/^Message bob,10,[1-9][\d.]*,Chat$/)]);
  await page.keyboard.type("sum");
  expect(await box.innerText()).toBe("Check the sum again");
  expect(await asked()).toHaveLength(1);
  expect(existsSync(`${shell}-ran`)).toBe(false);
  // The tool writes down a port at which web pages could give it orders.
  expect(readdirSync(join(home, "browser-tool")).filter((name) => name.endsWith(".stream"))).toEqual([]);

  await page.evaluate(() => void activity.splice(0));
  await run("reload", "wait 4000", "get title");
  const actions = () => page.evaluate(() => activity.map(({ action }) => action));
  await expect.poll(actions, { timeout: 30_000 }).toContain("reloads");
  await page.evaluate((id) => (window as unknown as { qm: Qm }).qm.browserDisconnect(id), agent!.id);
  await expect.poll(results, { timeout: 30_000 }).toContain("403");

  const refusals = () => results().split("403 Forbidden").length - 1;
  const before = refusals();
  await say(agent!.id, `[Quillmoor] Message from bob: go on\n${browse("get url")}\nthen\nsay Done`);
  await expect.poll(refusals, { timeout: 30_000 }).toBeGreaterThan(before);

  await run("get url", "plugin list");
  await expect.poll(async () => (await asked()).length, { timeout: 30_000 }).toBe(2);
  await app.ask((qm, id) => Promise.resolve(qm.decide(id, "deny")), await page.evaluate(() => cards[1]!.id));
  await app.quit();
  await expect.poll(() => processesOf(home)).toEqual([]);
}, 200_000);
