// The road of a new person through the window, with the real agent program: from the first steps to an answered plan.
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp, wholeBrowser } from "../support/app";
import { type Model, startModel } from "../support/model";
import { read } from "../support/window";
import { claudeHome, installClaude } from "./program";

let home: string;
let model: Model;
let app: RunningApp;
afterEach(async () => {
  // startNew may have failed halfway, so app and model can be unset. The app quits before its home
  // is removed from under it.
  await app?.quit();
  await model?.close();
  await removeHome(home);
});

const LONG = { timeout: 60_000 };

async function startNew(): Promise<void> {
  home = freshHome();
  const project = join(home, "person", "My App");
  mkdirSync(project, { recursive: true });
  const git = (...args: string[]) => execFileSync("git", ["-C", project, ...args]);
  git("init", "-q", "-b", "main");
  // The commit carries its own name and address, so it works on a machine where git knows no user;
  // the folder holds no files, hence the empty commit.
  git("-c", "user.name=Ann", "-c", "user.email=ann@example.com", "commit", "-q", "--allow-empty", "-m", "First");
  // The model comes first, since the program's settings need its url.
  model = await startModel();
  const env = claudeHome(join(home, "person"), model.url);
  app = await startApp(home, { ...wholeBrowser, ...env, QM_CLAUDE_BIN: await installClaude() });
}

const say = (text: string) =>
  app.ask(async (qm, text) => {
    const [agent] = await qm.listAgents();
    await qm.chatSend(agent!.id, text);
  }, text);

const questions = [
  {
    question: "Which database?",
    header: "Database",
    multiSelect: false,
    options: ["SQLite", "Postgres"].map((label) => ({ label, description: "" })),
  },
  {
    question: "Which parts get tests?",
    header: "Tests",
    multiSelect: true,
    options: ["Carts", "Orders", "Bills"].map((label) => ({ label, description: "" })),
  },
];

test("a new person sets up, hires, and answers trust, a command, questions and a plan", async () => {
  await startNew();
  const { page } = app;
  const { keyboard } = page;
  const prompt = async (name: string | RegExp) => {
    const panel = page.getByRole("region", { name, exact: true });
    await panel.waitFor(LONG);
    // It takes no answer before that.
    await read(page);
    return panel;
  };

  // By keyboard alone until somebody is hired.
  const steps = page.getByRole("region", { name: "Set up" });
  await steps.getByRole("button", { name: "Open folder…" }).waitFor(LONG);
  await keyboard.press("Enter");
  // It goes on at once, here and below: whatever comes late has it all.
  await keyboard.type(join(home, "person", "My"));
  // Enter takes the selected entry, so the path typed halfway must have found its folder first.
  await page.getByRole("option", { name: "My App", selected: true }).waitFor();
  await keyboard.press("Enter");
  await steps.getByRole("textbox", { name: "Name" }).waitFor();
  await keyboard.type("ann");
  await keyboard.press("Tab");
  await keyboard.press("ArrowDown");
  expect(await steps.getByRole("radio", { name: "Ask for everything" }).isChecked()).toBe(true);
  await keyboard.press("Enter");
  await keyboard.type("say Hello");

  const trust = await prompt(/^(TRUST\?|ASKS YOU)$/);
  // The prompt came up while the message was being typed. The rest still goes into the message,
  // and Enter sends it without answering the prompt; Control+j then hands the keyboard to the
  // card.
  await keyboard.type(" you");
  await keyboard.press("Enter");
  await keyboard.press("Control+j");
  // The next cards have the keyboard already.
  const answer = async (number: string) => {
    await keyboard.press(number);
    await keyboard.press("Enter");
  };
  expect(await trust.getByRole("button").first().innerText()).toMatch(/^(Trust folder|Yes, I trust)/);
  await answer("1");
  await trust.waitFor({ state: "detached", ...LONG });
  await expect.poll(() => model.requests.at(-1)?.prompt, LONG).toBe("say Hello you");

  await say('call Bash {"command":"touch made.txt && echo made","description":"Make a file"}\nthen\nsay RESULT');
  const command = await prompt("ALLOW?");
  expect(await command.innerText()).toContain("touch made.txt && echo made");
  await answer("1");
  await expect.poll(() => model.requests.at(-1)?.results, LONG).toContain("made");

  await say(`call AskUserQuestion ${JSON.stringify({ questions })}\nthen\nsay RESULT`);
  await prompt("QUESTION");
  // 2 picks Postgres and goes on to the second question by itself; 1 and 3 tick Carts and Bills,
  // and the arrow and Enter hand the answers in.
  for (const key of ["2", "1", "3", "ArrowRight", "Enter"]) await keyboard.press(key);
  await expect.poll(() => model.requests.at(-1)?.results, LONG).toMatch(/Postgres.*Carts, Bills/s);

  await app.ask(async (qm) => qm.setMode((await qm.listAgents())[0]!.id, "plan"));
  const plan = JSON.stringify({ file_path: "PLANFILE", content: "# Two steps\n\n1. Begin\n2. End\n" });
  await say(`call Write ${plan}\nthen\ncall ExitPlanMode {}\nthen\nsay RESULT`);
  const card = await prompt("PLAN");
  await card.getByText("Two steps").waitFor();
  // The words go along with the answer: the agent reads them as the result of its ExitPlanMode
  // call.
  await card.getByRole("textbox", { name: "Plan feedback" }).fill("use two files");
  await keyboard.press("Enter");
  await expect.poll(() => model.requests.at(-1)?.results, LONG).toContain("use two files");
});
