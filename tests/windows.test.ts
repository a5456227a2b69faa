// What the windows do themselves, in the whole app: folders are chosen, menus drawn, windows opened and closed.
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { exitOf, freshHome, type RunningApp, removeHome, startApp, usable, wholeBrowser } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

let home: string;
let standins: Standins;
let app: RunningApp;
beforeAll(async () => {
  home = freshHome();
  mkdirSync(join(home, "person/work/moor/.git"), { recursive: true });
  mkdirSync(join(home, "person/work/quill"));
  standins = await startStandins();
  app = await startApp(home, { ...wholeBrowser, ...standins.env, QM_NO_SETUP: "1" });
});
afterAll(async () => {
  await removeHome(home);
  await standins.close();
});

test("a folder is chosen by its path, by keys or by pointer", async () => {
  const { page } = app;
  const path = page.getByLabel("Path");

  const typed = app.ask((qm) => qm.pickFolder());
  await path.pressSequentially("work/mo");
  await page.getByRole("button", { name: "Choose “moor”" }).waitFor();
  await path.press("Enter");
  expect(await typed).toBe(join(home, "person/work/moor"));
  await path.waitFor({ state: "detached" });

  const clicked = app.ask((qm) => qm.pickFolder());
  await page.getByRole("option", { name: "work" }).dblclick();
  await page.getByRole("option", { name: "quill" }).click();
  await page.getByRole("button", { name: "Choose “quill”" }).click();
  expect(await clicked).toBe(join(home, "person/work/quill"));

  // Faster than the folders on its way can be listed.
  const hurried = app.ask((qm) => qm.pickFolder());
  await path.press("Control+a");
  await page.keyboard.type("~/work/quill");
  await page.keyboard.press("Enter");
  expect(await hurried).toBe(join(home, "person/work/quill"));

  const pasted = app.ask((qm) => qm.pickFolder());
  await path.evaluate(
    (field, text) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", text);
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
    },
    `${join(home, "person/work/moor")}\n`,
  );
  await path.press("Enter");
  expect(await pasted).toBe(join(home, "person/work/moor"));

  const wrong = app.ask((qm) => qm.pickFolder());
  await path.fill("~/work/nothing");
  await path.press("Enter");
  await page.getByText("There is no such folder.").waitFor();
  // Nor is the folder before chosen for it.
  await path.fill("~/nothing/");
  await page.getByText("There is no such folder.").waitFor();
  await path.press("Enter");
  await page.getByRole("button", { name: "Choose", exact: true, disabled: true }).waitFor();
  await path.press("Escape");
  expect(await wrong).toBeNull();
});

test("a right click in a field offers what it can do, and does it", async () => {
  const { page } = app;
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      '<input id="field" style="position:fixed;top:0;z-index:9" value="words">',
    );
  });
  await page.click("#field", { button: "right" });
  await page.getByRole("menuitem", { name: "Select All" }).click();
  await page.click("#field", { button: "right" });
  await page.getByRole("menuitem", { name: "Cut" }).click();
  await expect.poll(() => page.inputValue("#field")).toBe("");
  await page.click("#field", { button: "right" });
  await page.getByRole("menuitem", { name: "Paste" }).click();
  await expect.poll(() => page.inputValue("#field")).toBe("words");
});

test("what is typed right after the terminals were opened runs whole", async () => {
  const { page } = app;
  const folder = join(home, "person/work/quill");
  await app.ask((qm) => qm.setPrefs({ setup: { done: true, defaultProvider: "" } }));
  await app.ask((qm, folder) => qm.activateWorkspace(folder), folder);
  await page.reload();
  // Until then no key is heard: "Getting ready…" stands over the window.
  await usable(page);
  await page.keyboard.press("Control+`");
  await page.keyboard.type("echo one two | tr ' ' - > typed\n");
  await expect
    .poll(() => existsSync(join(folder, "typed")) && readFileSync(join(folder, "typed"), "utf8"))
    .toBe("one-two\n");
});

test("the app runs until its last window is closed", async () => {
  await app.page.keyboard.press("Control+Shift+N");
  const [first, second] = await app.windows(2);
  await first?.close();
  await app.windows(1);
  expect(app.process.exitCode).toBeNull();
  await second?.close();
  expect(await exitOf(app.process)).toBe(0);
});
