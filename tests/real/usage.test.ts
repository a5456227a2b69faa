// What agents spend reaches the ledger once, whatever becomes of their conversations.
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { allTokens } from "../../src/shared/usage/reports";
import { exitOf, type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { API_KEY } from "./program";
import { closeShop, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let project: string;
let start: () => Promise<RunningApp>;

beforeAll(async () => {
  // What to say next is a request of its own, which comes when it likes.
  const env = { CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1", DISABLE_AUTOUPDATER: "1" };
  const shop = await openShop({ settings: { env, promptSuggestionEnabled: false } });
  ({ home, project, model, app } = shop);
  start = () => startApp(home, shop.env);
});
afterAll(() => closeShop({ app, model, home }));

const activity = (id: string) =>
  app.ask(async (qm, id) => (await qm.listAgents()).find((agent) => agent.id === id)?.activity, id);
async function say(id: string, text: string) {
  // Counted before sending. The agent is still idle until its request goes out, so waiting for
  // idle alone could end before the work began.
  const before = model.requests.length;
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, `say ${text}`);
  await expect.poll(() => model.requests.length, { timeout: 30_000 }).toBeGreaterThan(before);
  await expect.poll(() => activity(id), { timeout: 30_000 }).toBe("idle");
}

/** Another login, on which the key of the tests signs in. */
async function account(): Promise<string> {
  const id = await app.ask((qm) => qm.addAccount("claude", "Studio"));
  const file = join(home, "accounts", id, ".claude.json");
  const customApiKeyResponses = { approved: [API_KEY.slice(-20)], rejected: [] };
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), customApiKeyResponses }));
  return id;
}

/** What the stand-in says of each of its answers. */
const TOKENS = 1200 + 40;

test("each request is counted once, whether its conversation goes on, is cloned, taken up again or moved", async () => {
  const ann = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }, "ann"), project);
  await say(ann.id, "one");
  await say(ann.id, "two");
  await app.ask((qm, id) => qm.sleepAgent(id), ann.id);
  await app.ask((qm, id) => qm.wakeAgent(id), ann.id);
  await say(ann.id, "three");
  const clone = await app.ask((qm, id) => qm.cloneAgent(id, ""), ann.id);
  await say(clone.id, "four");
  await app.ask((qm, id) => qm.removeAgent(id, "keep-worktree"), ann.id);
  // ann is gone from the office by now, but her first session lives on under a new agent, whose
  // requests count for its own id and leave her three alone.
  const again = await app.ask((qm, folder, id) => qm.resumeSession(folder, id), project, ann.sessionId);
  await say(again.id, "five");
  await say(again.id, "six");
  const studio = await account();
  await app.ask((qm, id, account) => qm.setAccount(id, account), again.id, studio);
  await say(again.id, "seven");

  const by = (dimension: "agent" | "account") =>
    app.ask(async (qm, dimension) => (await qm.usageReport(1)).by[dimension], dimension);
  // Added up over the agents, so that a request booked to none of them shows as missing. Seven
  // answers of 1240 tokens make 8680.
  const total = async () => (await by("agent")).reduce((sum, { tokens }) => sum + allTokens(tokens), 0);
  // The program tells of its requests every few seconds.
  const allCounted = () => expect.poll(total, { timeout: 20_000 }).toBe(model.answered() * TOKENS);
  // What is counted before the kill must be on record, so that the total after the restart shows
  // both a loss and a double count.
  await allCounted();
  // Listened for before the kill, so that the exit can't slip by.
  const ended = exitOf(app.process);
  app.process.kill("SIGKILL");
  await ended;
  // Put into the shared variable, since the helpers and afterAll must reach the new process.
  app = await start();
  await app.ask((qm, id) => qm.wakeAgent(id), again.id);
  await say(again.id, "eight");
  await allCounted();

  const counts = async (dimension: "agent" | "account") =>
    Object.fromEntries((await by(dimension)).map(({ key, tokens }) => [key, allTokens(tokens) / TOKENS]));
  const tokens = await counts("agent");
  // ann said one to three, the clone four, and the resumed agent five to eight.
  expect(tokens).toEqual({ [ann.id]: 3, [clone.id]: 1, [again.id]: 4 });
  // Six requests came before the change of login and two, seven and eight, after it; the earlier
  // ones don't move along.
  expect(await counts("account")).toEqual({ "claude/": 6, [`claude/${studio}`]: 2 });
  // The conversation may have told of the last request's tokens before anything told its price.
  const paid = async () => {
    // Takes the mean price of an answer as the unit. While one of eight equal prices is missing,
    // the mean is 7/8 of the true one and ann's share comes out as 3.43 instead of 3, so the poll
    // goes on until the prices are in.
    const costs = await app.ask((qm) => qm.usageReport(1));
    const price = costs.total.usd / model.answered();
    return Object.fromEntries(costs.by.agent.map(({ key, usd }) => [key, Math.round((usd / price) * 100) / 100]));
  };
  await expect.poll(paid, { timeout: 20_000 }).toEqual(tokens);
});

test.each([
  ["", true],
  [", and behind a gateway that takes away the requests' ids", false],
])("the last requests before a clear cost money, too, also where it was said at work%s", async (_where, named) => {
  model.named = named;
  const { id } = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), project);
  const paid = async () => {
    const { by } = await app.ask((qm) => qm.usageReport(1));
    const { usd = 0, tokens } = by.agent.find(({ key }) => key === id) ?? {};
    return { usd, requests: tokens ? allTokens(tokens) / TOKENS : 0 };
  };
  await say(id, "one");
  await expect.poll(async () => (await paid()).usd, { timeout: 20_000 }).toBeGreaterThan(0);
  // The first request alone sets the price by which the later ones are measured.
  const { usd: price } = await paid();
  for (const text of ["two", "three"]) {
    const before = model.requests.length;
    await app.ask((qm, id, text) => qm.chatSend(id, text), id, `wait 1500\nsay ${text}`);
    // The request must have reached the model before the clear, or there would be nothing under
    // way to pay for.
    await expect.poll(() => model.requests.length, { timeout: 30_000 }).toBeGreaterThan(before);
    await app.ask((qm, id) => qm.chatSend(id, "/clear"), id);
    await expect.poll(() => activity(id), { timeout: 30_000 }).toBe("idle");
  }
  await say(id, "four");
  const costs = async () => {
    const { usd, requests } = await paid();
    return [requests, Math.round((usd / price) * 100) / 100];
  };
  await expect.poll(costs, { timeout: 30_000 }).toEqual([4, 4]);
});

test("where its telemetry goes to an organisation, an agent's conversations tell its tokens", async () => {
  // say and activity go by the shared variables, so they point to this shop for a while and then
  // back to the first, which the next test and afterAll need.
  const before = { app, model };
  const env = { CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1", CLAUDE_CODE_ENABLE_TELEMETRY: "1" };
  const shop = await openShop({ settings: { env, promptSuggestionEnabled: false } });
  try {
    ({ app, model } = shop);
    const { id } = await app.ask((qm, at) => qm.addAgent(at, { permissionMode: "manual" }, "ann"), shop.project);
    const ask = { description: "Look", prompt: "say red", subagent_type: "general-purpose" };
    await say(id, "one");
    await app.ask((qm, id) => qm.sleepAgent(id), id);
    await app.ask((qm, id) => qm.wakeAgent(id), id);
    await say(id, `two\ncall Agent ${JSON.stringify(ask)}\nthen\nsay sent`);
    const total = async () => allTokens((await app.ask((qm) => qm.usageReport(1))).total.tokens);
    // With the subagent's own, and what the agent says when it is told that it is done.
    const counted = async () => [model.answered(), (await total()) / TOKENS];
    // One answer to the first message, then the tool call, sent, the subagent's red and the reply
    // to its end: five.
    await expect.poll(counted, { timeout: 30_000 }).toEqual([5, 5]);
  } finally {
    ({ app, model } = before);
    await closeShop(shop);
  }
});

test("asking for the allowances leaves no conversation behind, and runs none of the person's hooks", async () => {
  const config = join(home, "person", ".claude");
  const sessions = () => readdirSync(join(config, "projects"), { recursive: true }).length;
  const ran = join(home, "ran");
  // Would leave a file as its trace if a session were started with the person's settings.
  const hooks = { SessionStart: [{ hooks: [{ type: "command", command: `touch "${ran}"` }] }] };
  const settings = JSON.parse(readFileSync(join(config, "settings.json"), "utf8"));
  writeFileSync(join(config, "settings.json"), JSON.stringify({ ...settings, hooks }));
  const before = sessions();
  // A login with an API key has none.
  expect(await app.ask((qm) => qm.getLimits(true))).toEqual([]);
  expect([sessions(), existsSync(ran)]).toEqual([before, false]);
});
