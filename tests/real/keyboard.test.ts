// A day by keyboard alone, with the real agent program: in the window, in a small one, and in the grid.
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { read } from "../support/window";
import { claudeHome, installClaude } from "./program";

/**
 * Lives through the same routine of key presses three times, in a wide window, a small one and the
 * grid, with a real agent program behind it. The setup builds a small repository, starts the model
 * server and then the app, hires two agents and reloads the page with the first one selected. What
 * the agents are told are scripted steps such as a Bash call or a wait, so what a key led to can
 * be read from the model's requests or from files in the project. Each round begins and ends with
 * the keyboard in an empty message box, and the next round depends on that.
 */
let home: string;
let project: string;
let model: Model;
let app: RunningApp;
// The optional calls matter when the setup stopped halfway: app or model may be unset then. The
// app goes before the model that it talks to, and the folder goes last.
afterEach(async () => {
  await app?.quit();
  await model?.close();
  await removeHome(home);
});

const LONG = { timeout: 60_000 };

async function startWithTwo(): Promise<void> {
  home = freshHome();
  project = join(home, "person", "shop");
  mkdirSync(project);
  // A git command that fails throws, which stops the setup there.
  const git = (...args: string[]) => execFileSync("git", args, { cwd: project });
  git("init", "-q", "-b", "main");
  git("config", "user.name", "Kim");
  git("config", "user.email", "kim@example.com");
  writeFileSync(join(project, "total.ts"), "export const total = 1;\n");
  git("add", ".");
  git("commit", "-q", "-m", "Start");
  model = await startModel();
  const env = claudeHome(join(home, "person"), model.url, [home, project]);
  app = await startApp(home, { ...env, QM_CLAUDE_BIN: await installClaude() });
  const first = await app.ask(async (qm, folder) => {
    await qm.setPrefs({ setup: { done: true, defaultProvider: "" } });
    const { id } = await qm.addAgent(folder, { permissionMode: "manual" }, "ann");
    await qm.addAgent(folder, { permissionMode: "manual" }, "bo");
    await qm.activateWorkspace(folder);
    return id;
  }, project);
  // The choice is stored first and the page reloaded after, so that the page starts with the first
  // agent, ann.
  await app.page.evaluate((id) => localStorage.setItem("qm.selected", id), first);
  await app.page.reload();
}

test("a day by keyboard alone", async () => {
  await startWithTwo();
  const { page } = app;
  const { keyboard } = page;
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  // Waits for an element that matches and has the focus, so a key that led elsewhere ends in a
  // timeout.
  const has = (what: string) => page.locator(`${what}:focus`).waitFor();
  const box = ".composer .cm-content";
  const written = () => page.locator(`${box}:focus`).innerText();
  const card = page.locator(".need-panel:visible");
  const command = (file: string) =>
    `call Bash ${JSON.stringify({ command: `echo made ${file} | tee ${file}`, description: "Make it" })}`;
  // The command prints what it writes: for "wide-1" the results must hold "made wide-1", which
  // shows that the answer let it run and its output went back to the model.
  const answered = (file: string) => expect.poll(() => model.requests.at(-1)?.results, LONG).toContain(`made ${file}`);

  const day = async (name: string, first = false) => {
    // What it asks takes the keyboard from the empty box.
    await has(box);
    await keyboard.type(command(`${name}-1`));
    await press("Enter");
    await card.waitFor(LONG);
    await read(page);
    await press("1", "Enter");
    await answered(`${name}-1`);

    // From half a message one key leads there, and the rest of it is written after the answer.
    await keyboard.type("wait 2000");
    // Keeps both steps in one message; the wait leaves time to type the next half message before
    // the card comes up.
    await press("Shift+Enter");
    await keyboard.type(command(`${name}-2`));
    await press("Enter");
    // This text holds a 1, the key that picks an answer on the card. It has to stay text here.
    await keyboard.type("Then 1. look");
    await card.waitFor(LONG);
    await read(page);
    await press("Control+j", "1", "Enter");
    await answered(`${name}-2`);
    // Typing goes on only once the card is gone, so that these keys belong to the message box.
    await card.waitFor({ state: "detached" });
    await keyboard.type(" at it");
    expect(await written()).toBe("Then 1. look at it");
    await press("Control+a", "Backspace");

    await press("Control+Alt+b");
    if (first) {
      await has('button:text-is("New list")');
      await press("Enter");
      await keyboard.type("Cart");
      await press("Enter");
      await keyboard.type("Gift cards\nWhole totals\n");
      await page.getByRole("button", { name: "Open Whole totals" }).waitFor();
      // Only the first round makes the list. After these keys the shortcut has to land on a row
      // rather than on the button, as it does in the later rounds.
      await press("Escape", "Escape", "Control+Alt+b");
    }
    await has(".list-row");
    await press("Enter");
    await page.getByRole("complementary", { name: "Task detail" }).waitFor();
    await press("Escape", "Escape");
    await has(box);

    await press("Control+Alt+3");
    await has(".changes .pick");
    await press("Enter");
    await page.locator(".diff :focus").waitFor();
    await press("Control+Alt+1");
    await has(box);

    // What is typed at once belongs to what was opened.
    await press("Control+`");
    await keyboard.type(`echo one ${name} | tr ' ' - > typed-${name}\n`);
    const typed = join(project, `typed-${name}`);
    // The shell creates the file before anything is in it, so the content is compared and not just
    // its presence. For "wide", the line typed gives "one-wide".
    await expect.poll(() => existsSync(typed) && readFileSync(typed, "utf8"), LONG).toBe(`one-${name}\n`);
    await press("Control+`");
    await has(box);
    await press("Control+Tab");
    await keyboard.type("for the other");
    await expect.poll(written).toBe("for the other");
    // Empties the other agent's box before going back; with two agents the second press returns to
    // the first.
    await press("Control+a", "Backspace", "Control+Tab");
    await has(box);
  };

  await day("wide", true);
  await page.setViewportSize({ width: 817, height: 533 });
  await day("small");

  await page.setViewportSize({ width: 1200, height: 750 });
  // The bar across the top, then the grid, and back from there to its own bar: each bar is one stop.
  for (let i = 0; i < 5 && !(await page.locator("header[role=toolbar] :focus").count()); i++) await press("Tab");
  // Both loops stop at the focus they look for and are bounded, so a bar that can't be reached
  // fails at a later wait instead of looping on.
  for (let i = 0; i < 9 && !(await page.locator("[aria-label=Grid]:focus").count()); i++) await press("ArrowRight");
  await press("Enter", "Shift+Tab", "ArrowRight", "Enter", "ArrowRight", "Enter");
  // Counting starts at zero, so this waits for a second visible pane.
  await page.locator(".pane:visible").nth(1).waitFor();
  await press("Control+Tab");
  await day("grid");
});
