// Twelve agents that wait for twelve reasons, in two projects and two windows: all who tell of it agree.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newRepo, repoAt } from "../src/main/git/fixture";
import type { Wait } from "../src/shared/waits";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { flow, step, submitted, type Told } from "../src/shared/workflows/fixture";
import { freshHome, type RunningApp, removeHome, startApp, wholeBrowser } from "./support/app";
import { type Standins, startStandins } from "./support/standins";
import { read } from "./support/window";

const standard = toRunWorkflow(STANDARD);
const approved: Told = { k: "plan", state: "approved" };
/**
 * Each stage holds the events of the one before, so a run can be stopped at the point where its
 * agent waits.
 */
const planned = [submitted(), approved];
const built = [...planned, step("build"), step("review")];
/**
 * Belongs to the project and runs a command of its own. Its task waits as "check" before any event
 * is told.
 */
const tested: RunWorkflow = { ...flow({ id: "test", kind: "check", run: "npm test" }), scope: "project", hash: "new" };
/** What the review of that commit found. */
const reviewed = (head: string): Told[] => [
  { k: "commit", sha: head, subject: "Paint the door" },
  { k: "audit", head, state: "done", findings: [{ kind: "goal-unmet", text: "The door is shut." }] },
];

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
    // First: whoever works in a project answers for its folder.
    trust: undefined,
    start: [flow({ id: "a", kind: "work", start: "run" }), []],
    approval: [standard, built],
    review: [flow({ id: "a", kind: "audit" }, { id: "go", kind: "merge" }), planned],
    merge: [flow({ id: "a", kind: "work" }, { id: "go", kind: "merge" }), [step("a")]],
    site: undefined,
  },
};

/** These have branches of their own, which are merged. */
const BRANCHES = ["review", "merge"];

/**
 * All tests here share one home and one app and need their order: the second answers what the
 * first has raised, and the later ones rename and remove agents that were answered by then.
 */
let home: string;
let standins: Standins;
let app: RunningApp;

beforeAll(async () => {
  home = freshHome();
  const agents = [];
  const events = [];
  // Everything is written to disk before the app starts. The key of an entry is the agent's id,
  // name and session at once, and also the word its row must show while it waits.
  for (const [project, reasons] of Object.entries(PROJECTS)) {
    const folder = join(home, project);
    const repo = newRepo(folder);
    repo.commit("Begin");
    for (const [id, task] of Object.entries(reasons)) {
      // False for agents without a branch, and spreading false adds nothing, so they keep the
      // project's folder. For the others cwd is replaced by a folder of their own.
      const own = BRANCHES.includes(id) && { cwd: join(home, id), branch: id, base: "main" };
      agents.push({ id, name: id, sessionId: id, repoPath: folder, cwd: folder, ...own });
      if (own) repo.git("worktree", "add", "-q", "-b", id, own.cwd);
      // The commit puts the branch ahead of main, so there is something to review and to merge.
      const head = own && repoAt(own.cwd).commit("Paint the door", { [id]: "red" });
      const [workflow, before] = task ?? [undefined, []];
      // The review's events must name the commit that git has just made, so they can't be written
      // down beforehand like the others.
      const told = head && id === "review" ? [...before, ...reviewed(head)] : before;
      const begin = { k: "begin", agent: id, name: id, project: folder, title: `Task of ${id}`, workflow };
      // Adding the index keeps the events apart and in order even within one millisecond: a begin
      // and two more get +0, +1 and +2. Agents without a task write none.
      if (task)
        events.push(...[begin, ...told].map((event, t) => ({ run: id, round: 1, t: Date.now() + t, ...event })));
    }
  }
  const preferences = { seenVersion: "99.0.0", setup: { done: true }, workflows: { enabled: true } };
  writeFileSync(join(home, "agents.json"), JSON.stringify(agents));
  writeFileSync(join(home, "runs.jsonl"), events.map((event) => `${JSON.stringify(event)}\n`).join(""));
  writeFileSync(join(home, "preferences.json"), JSON.stringify(preferences));
  standins = await startStandins();
  app = await startApp(home, {
    ...wholeBrowser,
    ...standins.env,
    QM_CLAUDE_PROJECTS: join(home, "person/.claude/projects"),
  });
});
afterAll(async () => {
  // Either may be unset when the setup failed halfway. The home is removed even so.
  await app?.quit();
  await standins?.close();
  await removeHome(home);
});

const soon = <T>(look: () => Promise<T>) => expect.poll(look);

/** What each agent of the window's list waits for. */
const rows = async (page: Page) => {
  const names = await page.locator(".roster-row .name").allTextContents();
  const asks = await page
    .locator(".roster-row")
    .evaluateAll((all) => all.map((row) => row.querySelector(".ask")?.textContent));
  // Names and asks are read separately and joined by their place in the list. A row that asks for
  // nothing gives "name: undefined", which fails the comparison.
  return names.map((name, at) => `${name}: ${asks[at]}`);
};

test("all who tell of it agree", async () => {
  const open = async (page: Page, project: string) => {
    // The reload makes the window show the project it was just given.
    await page.evaluate((folder) => window.qm.activateWorkspace(folder), join(home, project));
    await page.reload();
  };
  await app.ask((qm) => qm.newWindow());
  const [shop, moor] = (await app.windows(2)) as [Page, Page];
  await open(shop, "shop");
  await open(moor, "moor");

  await app.ask((qm) => qm.wakeAgent("permission"));
  // Programs are known by the order in which they start, so each is awaited before the next agent
  // is woken. Otherwise one and two could be swapped.
  const one = await standins.run(1);
  await app.ask((qm) => qm.wakeAgent("choice"));
  const two = await standins.run(2);
  standins.options.trust = true;
  await app.ask((qm) => qm.wakeAgent("trust"));
  // The switch goes back to false once this program runs. Turned off sooner, it might not have
  // been seen yet.
  await standins.run(3);
  // Those that wake with their answer ask for nothing more.
  standins.options.trust = false;
  // It loads only once that is answered.
  await app.ask(async (qm) => void qm.loadPreview("site", "http://other.test/"));
  // Neither of these two is awaited, as nobody answers them in this test.
  void one.hook("PermissionRequest", { tool_name: "Bash", tool_input: { command: "make" } });
  void two.choose(["Use this server?"], ["Yes", "No"]);

  // Six agents in each of the two projects.
  await soon(() => app.ask((qm) => qm.waits())).toHaveLength(12);
  for (const [page, project] of [
    [shop, "shop"],
    [moor, "moor"],
  ] as const) {
    const reasons = Object.keys(PROJECTS[project]!);
    await soon(() => rows(page)).toEqual(reasons.map((reason) => `${reason}: ${reason}`));
    // Four of the six have a task: plan, check, skip and decision in shop; start, approval, review
    // and merge in moor. The other two wait without a workflow.
    await page.getByRole("button", { name: "Workflows 4" }).click();
    await page.getByText("4 wait for you").waitFor();
    await page.keyboard.press("Escape");
    await page.getByRole("button", { name: "Grid", exact: true }).click();
    for (const reason of reasons) await page.getByRole("button", { name: `${reason}, ${reason}` }).waitFor();
    // The same button leads back out of the grid, so the projects menu is opened from the usual
    // view.
    await page.getByRole("button", { name: "Grid", exact: true }).click();
    await page.locator(".projects-menu > button").click();
    // Both projects are listed in both windows, each with its own six, so the title is found
    // twice.
    await soon(() => page.getByTitle("6 waiting for you").count()).toBe(2);
    await page.keyboard.press("Escape");
  }
});

test("they are answered in a row, without looking for the next", async () => {
  const [shop, moor] = (await app.windows(2)) as [Page, Page];
  // Asks the main process and not the window, so a card that just vanishes from view doesn't count
  // as answered. Id and name are still the same for these agents.
  const left = (ids: string[]) =>
    app.ask(async (qm, ids) => (await qm.waits()).filter(({ agentId }) => ids.includes(agentId)), ids);
  /** Answers whoever is selected, or goes on to the next, until nobody of the project waits. */
  const answerAll = async (
    page: Page,
    project: string,
    answer: (name: string, wait: Wait) => Promise<void>,
    next: () => Promise<void>,
  ) => {
    const ids = Object.keys(PROJECTS[project]!);
    await page.locator(".roster-row").first().click();
    while ((await left(ids)).length > 0) {
      // The window itself says who is selected. If that agent waits for nothing, next() has to
      // move on, and the loop reads the name again.
      const name = (await page.locator(".agent-name").textContent())!;
      const [wait] = await left([name]);
      if (wait) {
        // A new card takes no answer at once.
        await read(page);
        await answer(name, wait);
        // A card that said something new right then takes no answer: whoever sees it still there presses once more.
        const isLeft = async () => (await left([name])).some(({ kind }) => kind === wait.kind);
        // Looks for up to five seconds, 50 times 100 ms. If the wait is still there, the outer
        // loop comes round and answers it again.
        for (let looks = 0; looks < 50 && (await isLeft()); looks++) await page.waitForTimeout(100);
      } else await next();
    }
  };

  await answerAll(
    shop,
    "shop",
    () => shop.locator(".chat-foot .btn.primary:visible").first().click(),
    async () => {
      // The button opens a list and puts the keyboard on an entry. Clicking that focused entry
      // leads to the next agent without choosing one by name.
      await shop.getByRole("button", { name: "others waiting" }).click();
      await shop.locator("[data-waits]:focus").click();
    },
  );

  const { keyboard } = moor;
  await answerAll(
    moor,
    "moor",
    async (name, { kind }) => {
      // A merge is answered in another view and asked twice, first by "Merge into main" and then
      // by "Merge". The second needs exact, as its name is also part of the first.
      if (kind === "land") {
        await keyboard.press("Control+Alt+3");
        await moor.getByRole("button", { name: "Merge into main" }).press("Enter");
        await moor.getByRole("button", { name: "Merge", exact: true }).press("Enter");
        // The merge must be through before the view changes back, or the loop could find the agent
        // still waiting.
        await soon(() => left([name])).toEqual([]);
        await keyboard.press("Control+Alt+1");
        return;
      }
      if (kind === "audit") {
        // In the conversation a card comes once git was asked, and doesn't take the keyboard by itself.
        await moor.getByRole("button", { name: "All seen, fine" }).waitFor();
        await read(moor);
        // Here the shortcut moves the keyboard into the card of the selected agent, so that the
        // keys below reach it.
        await keyboard.press("Control+j");
      }
      // The number picks the first answer and Enter gives it.
      await keyboard.press("1");
      await keyboard.press("Enter");
    },
    () => keyboard.press("Control+j"),
  );
});

test("an agent that is renamed or removed in one window is so in the other", async () => {
  const [, moor] = (await app.windows(2)) as [Page, Page];
  await app.ask((qm) => qm.renameAgent("start", "sam"));
  await app.ask((qm) => qm.removeAgent("approval"));
  // The renamed agent keeps its place, second after trust, and the removed one leaves no gap.
  await soon(() => moor.locator(".roster-row .name").allTextContents()).toEqual([
    ..."trust sam review merge site".split(" "),
  ]);
});

test("what an agent committed last stands in its task, though the agent is removed before its turn ends", async () => {
  // Committed straight in the agent's folder, without a word to the app, so the removal itself has
  // to notice it.
  repoAt(join(home, "review")).commit("Oil the hinges", { hinges: "oiled" });
  expect(await app.ask((qm) => qm.removeAgent("review", "discard"))).toEqual({ ok: true });
  const { runs } = (await app.ask((qm) => qm.workflows.summary()))!;
  // The agent is gone but its run is still in the summary. The commits of all its rounds are put
  // in one row.
  const commits = runs.flatMap(({ agent, rounds }) =>
    agent === "review" ? rounds.flatMap((round) => round.commits) : [],
  );
  // The first was told in the events written before the start, the second was found on removal.
  // Each stands there once, oldest first.
  expect(commits.map(({ subject }) => subject)).toEqual(["Paint the door", "Oil the hinges"]);
});
