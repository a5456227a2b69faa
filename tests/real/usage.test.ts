// What agents spend reaches the ledger once, whatever becomes of their conversations.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newRepo, removeTempFolders } from "../../src/main/git/fixture";
import { freshHome, type RunningApp, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

let app: RunningApp;
let model: Model;
let home: string;
let project: string;

beforeAll(async () => {
  home = freshHome();
  model = await startModel();
  const shop = newRepo(join(home, "shop"));
  shop.commit("first", { "a.txt": "a" });
  project = shop.dir;
  const person = claudeHome(join(home, "person"), model.url, [project]);
  app = await startApp(home, { ...person, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
});
afterAll(async () => {
  await app?.quit();
  await model?.close();
  await removeHome(home);
  removeTempFolders();
});

const activity = (id: string) =>
  app.ask(async (qm, id) => (await qm.listAgents()).find((agent) => agent.id === id)?.activity, id);
async function say(id: string, text: string) {
  const before = model.requests.length;
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, `say ${text}`);
  await expect.poll(() => model.requests.length, { timeout: 30_000 }).toBeGreaterThan(before);
  await expect.poll(() => activity(id), { timeout: 30_000 }).toBe("idle");
}

/** What the stand-in says of each of its answers. */
const TOKENS = 1200 + 40;

test("each request is counted once when its conversation goes on, is cloned and taken up again", async () => {
  const ann = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }, "ann"), project);
  await say(ann.id, "one");
  await say(ann.id, "two");
  await app.ask((qm, id) => qm.sleepAgent(id), ann.id);
  await app.ask((qm, id) => qm.wakeAgent(id), ann.id);
  await say(ann.id, "three");
  const clone = await app.ask((qm, id) => qm.cloneAgent(id, ""), ann.id);
  await say(clone.id, "four");
  await app.ask((qm, id) => qm.removeAgent(id, "keep-worktree"), ann.id);
  const again = await app.ask((qm, folder, id) => qm.resumeSession(folder, id), project, ann.sessionId);
  await say(again.id, "five");
  await say(again.id, "six");

  const agents = () => app.ask(async (qm) => (await qm.tokensReport(1)).by.agent);
  const total = async () => (await agents()).reduce((sum, { total }) => sum + total, 0);
  // The program tells of its requests every few seconds.
  await expect.poll(total, { timeout: 20_000 }).toBe(model.answered() * TOKENS);
  const tokens = Object.fromEntries((await agents()).map(({ key, total }) => [key, total / TOKENS]));
  expect(tokens).toEqual({ [ann.id]: 3, [clone.id]: 1, [again.id]: 2 });
  const costs = await app.ask((qm) => qm.usageReport(1));
  const price = costs.total / model.answered();
  const paid = Object.fromEntries(
    costs.by.agent.map(({ key, total }) => [key, Math.round((total / price) * 100) / 100]),
  );
  expect(paid).toEqual(tokens);
});

test("asking for the allowances leaves no conversation behind", async () => {
  const sessions = () => readdirSync(join(home, "person", ".claude", "projects"), { recursive: true }).length;
  const before = sessions();
  // A login with an API key has none.
  expect(await app.ask((qm) => qm.getLimits(true))).toEqual([]);
  expect(sessions()).toBe(before);
});
