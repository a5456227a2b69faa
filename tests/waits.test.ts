// Twelve agents that wait for twelve reasons, in two projects and two windows: all who tell of it agree.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { flow, step, submitted, type Told } from "../src/shared/workflows/fixture";
import { freshHome, type RunningApp, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";
import { read } from "./support/window";

const standard = toRunWorkflow(STANDARD);
const approved: Told = { k: "plan", state: "approved" };
const planned = [submitted(), approved];
const built = [...planned, step("build"), step("review")];
const tested: RunWorkflow = { ...flow({ id: "test", kind: "check", run: "npm test" }), scope: "project", hash: "new" };
const unmet: Told = {
  k: "audit",
  head: "h",
  state: "done",
  findings: [{ kind: "goal-unmet", text: "The door is shut." }],
};

/** The agents of both projects by what they wait for. Those without a task are asked by their program or their Preview. */
const PROJECTS: Record<string, Record<string, [RunWorkflow, Told[]] | undefined>> = {
  shop: {
    plan: [standard, [submitted()]],
    check: [tested, []],
    skip: [standard, [...planned, { k: "skipask", steps: ["build"], why: "Done before." }]],
    decision: [standard, [...built, step("pr", "declined")]],
    permission: undefined,
    choice: undefined,
  },
  moor: {
    start: [flow({ id: "a", kind: "work", start: "run" }), []],
    approval: [standard, built],
    review: [flow({ id: "a", kind: "audit" }), [unmet]],
    merge: [flow({ id: "a", kind: "work" }, { id: "go", kind: "merge" }), [step("a")]],
    trust: undefined,
    site: undefined,
  },
};

let home: string;
let standins: Standins;
let app: RunningApp;

beforeAll(async () => {
  home = freshHome();
  const agents = [];
  const events = [];
  for (const [project, reasons] of Object.entries(PROJECTS)) {
    const folder = join(home, project);
    mkdirSync(folder);
    for (const [id, task] of Object.entries(reasons)) {
      agents.push({ id, name: id, sessionId: id, repoPath: folder, cwd: folder });
      const [workflow, told] = task ?? [undefined, []];
      const begin = { k: "begin", agent: id, name: id, project: folder, title: `Task of ${id}`, workflow };
      if (task)
        events.push(...[begin, ...told].map((event, t) => ({ run: id, round: 1, t: Date.now() + t, ...event })));
    }
  }
  writeFileSync(join(home, "agents.json"), JSON.stringify(agents));
  writeFileSync(join(home, "runs.jsonl"), events.map((event) => `${JSON.stringify(event)}\n`).join(""));
  writeFileSync(join(home, "preferences.json"), JSON.stringify({ seenVersion: "99.0.0", setup: { done: true } }));
  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_CLAUDE_PROJECTS: join(home, "person/.claude/projects") });
}, 60_000);
afterAll(async () => {
  await app?.quit();
  await standins?.close();
  await removeHome(home);
});

const soon = <T>(look: () => Promise<T>) => expect.poll(look, { timeout: 20_000 });

/** What each agent of the window's list waits for. */
const rows = async (page: Page) => {
  const names = await page.locator(".roster-row .name").allTextContents();
  const asks = await page
    .locator(".roster-row")
    .evaluateAll((all) => all.map((row) => row.querySelector(".ask")?.textContent));
  return names.map((name, at) => `${name}: ${asks[at]}`);
};

test("all who tell of it agree", async () => {
  const open = async (page: Page, project: string) => {
    await page.evaluate((folder) => window.qm.activateWorkspace(folder), join(home, project));
    // The agent's line stands beside the office.
    await page.evaluate(() => localStorage.removeItem("qm.officeHidden"));
    await page.reload();
  };
  await app.ask((qm) => qm.newWindow());
  const [shop, moor] = (await app.windows(2)) as [Page, Page];
  await open(shop, "shop");
  await open(moor, "moor");

  await app.ask((qm) => qm.wakeAgent("permission"));
  const one = await standins.run(1);
  await app.ask((qm) => qm.wakeAgent("choice"));
  const two = await standins.run(2);
  standins.options.trust = true;
  await app.ask((qm) => qm.wakeAgent("trust"));
  // It loads only once that is answered.
  await app.ask(async (qm) => void qm.loadPreview("site", "http://other.test/"));
  void one.hook("PermissionRequest", { tool_name: "Bash", tool_input: { command: "make" } });
  void two.choose(["Use this server?"], ["Yes", "No"]);

  await soon(() => app.ask((qm) => qm.waits())).toHaveLength(12);
  for (const [page, project] of [
    [shop, "shop"],
    [moor, "moor"],
  ] as const) {
    const reasons = Object.keys(PROJECTS[project]!);
    await soon(() => rows(page)).toEqual(reasons.map((reason) => `${reason}: ${reason}`));
    await page.getByRole("button", { name: "Workflows 4" }).click();
    await page.getByText("4 wait for you").waitFor();
    await page.keyboard.press("Escape");
    await page.getByRole("button", { name: "Grid", exact: true }).click();
    for (const reason of reasons) await page.getByRole("button", { name: `${reason}, ${reason}` }).waitFor();
    await page.getByRole("button", { name: "Grid", exact: true }).click();
    await page.locator(".projects-menu > button").click();
    await soon(() => page.getByTitle("6 waiting for you").count()).toBe(2);
    await page.keyboard.press("Escape");
  }
}, 60_000);

test("they are answered in a row, without looking for the next", async () => {
  const [shop, moor] = (await app.windows(2)) as [Page, Page];
  /** Presses the answer that comes first; a new card takes none at once. */
  const byMouse = async (answer: Locator) => {
    await read(answer.page());
    await answer.click();
  };
  const byKeys = async (answer: Locator) => {
    const { keyboard } = answer.page();
    await read(answer.page());
    for (let i = 0; i < 5 && !(await answer.evaluate((button) => button === document.activeElement)); i++)
      await keyboard.press("Tab");
    await keyboard.press("Enter");
  };
  for (const [page, answer, rounds] of [
    [shop, byMouse, 6],
    [moor, byKeys, 6],
  ] as const) {
    await page.locator(".roster-row").first().click();
    for (let round = 1; round <= rounds; round++) {
      const main = page.locator(".chat-foot .btn.primary:visible").first();
      const name = await page.locator(".agent-name").textContent();
      // Whose branch there is nothing to say of here.
      if (name !== "review" && name !== "merge") {
        const kinds = () =>
          app.ask(async (qm, id) => JSON.stringify((await qm.waits()).filter(({ agentId }) => agentId === id)), name!);
        const asked = await kinds();
        await answer(main);
        await soon(kinds).not.toBe(asked);
      }
      if (round === rounds) break;
      await page.getByRole("button", { name: "others waiting" }).press("Enter");
      await page.locator("[data-waits]:focus").press("Enter");
    }
  }
  const left = await app.ask((qm) => qm.waits());
  expect(left.map(({ agentId }) => agentId)).toEqual(["review", "merge"]);
}, 120_000);

test("an agent that is renamed or removed in one window is so in the other", async () => {
  const [, moor] = (await app.windows(2)) as [Page, Page];
  await app.ask((qm) => qm.renameAgent("start", "sam"));
  await app.ask((qm) => qm.removeAgent("approval"));
  await soon(() => moor.locator(".roster-row .name").allTextContents()).toEqual([
    ..."sam review merge trust site".split(" "),
  ]);
}, 30_000);
