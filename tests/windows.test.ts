// What the windows do themselves, in the whole app: folders are chosen, menus drawn, windows opened and closed.
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Qm } from "../src/bridge/qm";
import { exitOf, freshHome, type RunningApp, removeHome, startApp, usable, wholeBrowser } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

/**
 * Drives one real app, started once for the whole file, through its windows and through the bridge
 * that app.ask reaches. The tests share its home folder and its state, so their order counts: the
 * terminal test leaves quill as the active project and a terminal in use, and the last test closes
 * every window and ends the process. Most tests begin an action on one side, then wait on the
 * other until the page, the disk or the answer shows its result.
 */
let home: string;
let standins: Standins;
let app: RunningApp;
beforeAll(async () => {
  home = freshHome();
  // Both folders lie under person, which is what ~ stands for in the paths typed below:
  // ~/work/quill has to come back as person/work/quill inside this home.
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

  // The answer is not awaited yet: it comes only once a folder is chosen or the choice is called
  // off, so waiting here would hang the test. The unfinished "work/mo" is enough for the button to
  // name moor, and Enter then takes that folder.
  const typed = app.ask((qm) => qm.pickFolder());
  await path.pressSequentially("work/mo");
  await page.getByRole("button", { name: "Choose “moor”" }).waitFor();
  await path.press("Enter");
  expect(await typed).toBe(join(home, "person/work/moor"));
  // Each picker has a field with the same label, so this one must be gone before the next is asked
  // for.
  await path.waitFor({ state: "detached" });

  const clicked = app.ask((qm) => qm.pickFolder());
  // A double click goes into work; a single click on quill only marks it, and the button confirms
  // it.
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

  const whole = app.ask((qm) => qm.pickFolder());
  await path.pressSequentially(join(home, "person/work/moor"));
  await page.getByRole("button", { name: "Choose “moor”" }).waitFor();
  await path.press("Enter");
  expect(await whole).toBe(join(home, "person/work/moor"));

  const pasted = app.ask((qm) => qm.pickFolder());
  // The paste event is made by hand, so the system's clipboard plays no part. The text ends in a
  // line break, as a copied line often does, and the folder that comes back must be without it.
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

  // The last name is taken out, and another typed in its place.
  const mended = app.ask((qm) => qm.pickFolder());
  await path.fill("~/work/quill/");
  // One step left puts the caret before the closing slash. Five Backspaces, one for each letter of
  // "quill", turn ~/work/quill/ into ~/work//, and typing moor between the slashes makes
  // ~/work/moor/.
  await path.press("ArrowLeft");
  for (const _ of "quill") await path.press("Backspace");
  expect(await path.inputValue()).toBe("~/work//");
  await path.pressSequentially("moor");
  await page.getByRole("button", { name: /^Choose “.*moor/ }).waitFor();
  await path.press("Enter");
  expect(await mended).toBe(join(home, "person/work/moor"));

  const wrong = app.ask((qm) => qm.pickFolder());
  await path.fill("~/work/nothing");
  // Enter on a folder that does not exist leaves the picker open with its message. The answer is
  // still pending then, and only the Escape further down settles it, with null.
  await path.press("Enter");
  await page.getByText("There is no such folder.").waitFor();
  // Nor is the folder before chosen for it.
  await path.fill("~/nothing/");
  await page.getByText("There is no such folder.").waitFor();
  await path.press("Enter");
  // Without a folder to name, the button reads just "Choose" and is off. The exact match keeps out
  // buttons that go on with a folder's name.
  await page.getByRole("button", { name: "Choose", exact: true, disabled: true }).waitFor();
  await path.press("Escape");
  expect(await wrong).toBeNull();
});

test("what is typed from the press on stands in the folder's path", async () => {
  const { page } = app;
  await page.getByRole("button", { name: "Open folder…" }).press("Enter");
  // Nothing waits for the field between the press and the typing. If early letters were lost, the
  // path would not be work/quill and the button would not name quill.
  await page.keyboard.type("work/quill");
  await page.getByRole("button", { name: "Choose “quill”" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByLabel("Path").waitFor({ state: "detached" });
});

test("a right click in a field offers what it can do, and does it", async () => {
  const { page } = app;
  await page.evaluate(() => {
    document.body.insertAdjacentHTML(
      "beforeend",
      '<input id="field" style="position:fixed;top:0;z-index:9" value="words">',
    );
  });
  // The three menu actions build on each other: Select All marks "words", Cut empties the field
  // and fills the clipboard, and Paste brings the same word back.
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
  // The shell makes the file before tr has written to it, so the poll may first see no file, then
  // an empty one. Only a command that arrived whole, from its first letter on, ends in "one-two".
  await page.keyboard.type("echo one two | tr ' ' - > typed\n");
  await expect
    .poll(() => existsSync(join(folder, "typed")) && readFileSync(join(folder, "typed"), "utf8"))
    .toBe("one-two\n");
});

test("what is done in one window shows in the other one", async () => {
  const { page, ask } = app;
  const folder = join(home, "person", "work", "quill");
  await page.keyboard.press("Control+Shift+N");
  const other = (await app.windows(2))[1]!;
  // The second window calls its own bridge here, while ask stands for the first one. Both the
  // stored setting and the project are set before the reload, so that the window comes up with
  // them.
  await other.evaluate((folder) => {
    localStorage.setItem("qm.officeHidden", "1");
    return (window as never as { qm: Qm }).qm.activateWorkspace(folder);
  }, folder);
  await other.reload();
  await usable(other);

  // Nobody has said anything to its program yet.
  const id = await ask(async (qm, folder) => (await qm.addAgent(folder, {}, "ann")).id, folder);
  await other.getByRole("button", { name: "ann", exact: true }).first().click();
  await other.getByLabel("Message ann", { exact: true }).waitFor();

  const shells = (window: Page) => window.locator("#terminal-drawer [role=tab]");
  // Terminals from the test before may still be open, so only the difference counts: one more tab
  // in both windows, though the button is pressed in just one.
  const before = await shells(page).count();
  // They stand open in this project since they were last used.
  await other.locator("#terminal-drawer button[aria-label^='New terminal']").first().click();
  await expect.poll(() => shells(page).count()).toBe(before + 1);
  await expect.poll(() => shells(other).count()).toBe(before + 1);

  await other.getByRole("tab", { name: "Code" }).click();
  // From here on the changes are made through the bridge, and the other window has to show them
  // without a reload.
  await ask((qm, id) => qm.code.write(id, "news.txt", "one"), id);
  await other.getByText("news.txt").waitFor();

  await other.getByRole("button", { name: "Playbook and tools" }).click();
  await other.getByRole("tab", { name: "MCP servers" }).click();
  await ask((qm) => qm.library.saveMcp({ target: "claude", name: "tides", json: '{"command":"true"}' }));
  await other.getByText("tides").first().waitFor();

  // Once its project is forgotten, the other window has to ask for a new one. It is closed
  // afterwards, because the next test counts on starting from a single window.
  await ask((qm, folder) => qm.forgetWorkspace(folder), folder);
  await other.getByLabel("Choose a project for this window").waitFor();
  await other.close();
  await app.windows(1);
});

test("the app runs until its last window is closed", async () => {
  await app.page.keyboard.press("Control+Shift+N");
  const [first, second] = await app.windows(2);
  await first?.close();
  await app.windows(1);
  // An exit code of null means that the process still runs. It must stay so with one window left,
  // and become 0 after the second is closed. No test can follow this one, since the app is gone.
  expect(app.process.exitCode).toBeNull();
  await second?.close();
  expect(await exitOf(app.process)).toBe(0);
});
