// An agent's conversation outlives it: the person finds it again and goes on with it, with the real agent program.
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { until } from "../support/window";
import { claudeHome, installClaude } from "./program";

let home: string;
let model: Model;
let app: RunningApp;
afterEach(async () => {
  await app?.quit();
  await model?.close();
  await removeHome(home);
});

test("an agent is removed, and its conversation found and taken up", async () => {
  home = freshHome();
  const person = join(home, "person");
  const project = join(person, "shop");
  mkdirSync(project, { recursive: true });
  const git = (...args: string[]) => execFileSync("git", ["-C", project, ...args]);
  git("init", "-q", "-b", "main");
  git("-c", "user.name=Ann", "-c", "user.email=ann@example.com", "commit", "-q", "--allow-empty", "-m", "First");
  model = await startModel();
  const env = claudeHome(person, model.url, [home, project]);
  app = await startApp(home, { ...env, QM_CLAUDE_BIN: await installClaude(), QM_NO_SETUP: "1" });
  const { page } = app;
  const said = (text: string) => page.locator(".msg").filter({ hasText: text }).first().waitFor({ timeout: 60_000 });

  await app.ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    const { id } = await qm.addAgent(folder, {}, "ann");
    localStorage.setItem("qm.selected", id);
    await qm.chatSend(id, "say The answer is forty-two.");
  }, project);
  await page.reload();
  await said("The answer is forty-two.");
  await until(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity === "idle"), 30_000, "the turn's end");
  const cwd = await app.ask(async (qm) => (await qm.listAgents())[0]!.cwd);
  writeFileSync(join(cwd, "work.txt"), "1\n");
  git("-C", cwd, "add", "-A");
  git("-C", cwd, "-c", "user.name=Ann", "-c", "user.email=ann@example.com", "commit", "-q", "-m", "Work");
  await app.ask(async (qm) => {
    const [ann] = await qm.listAgents();
    await qm.removeAgent(ann!.id);
  });
  await page.reload();

  await page.getByRole("button", { name: "Or bring back an earlier conversation from this folder" }).click();
  const past = page.getByRole("dialog", { name: "Past conversations" });
  await past.getByRole("searchbox").fill("THE ANSWER");
  await past.getByRole("button", { name: /^say The answer is forty-two/ }).click();
  await past.waitFor({ state: "detached", timeout: 60_000 });
  await said("The answer is forty-two.");
  await page.getByText("The earlier work of this conversation lies on the branch qm/ann.").waitFor();
  await app.ask(async (qm) => {
    const [agent] = await qm.listAgents();
    await qm.chatSend(agent!.id, "say And still here.");
  });
  await said("And still here.");
  expect(model.requests.at(-1)!.body).toContain("The answer is forty-two.");
  expect(model.requests.at(-1)!.body).toContain("lies on the branch qm/ann");
});
