// A morning on the todo board with the whole app: by mouse, and after the app was killed by keyboard alone.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { exitOf, freshHome, openProject, type RunningApp, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

let home: string;
let folder: string;
let app: RunningApp;
let page: Page;
let standins: Standins;

async function open(): Promise<void> {
  app = await startApp(home, standins.env);
  page = app.page;
  await app.ask((qm) => qm.setPrefs({ setup: { done: true, defaultProvider: "" } }));
  await openProject(app, folder);
}
async function killed(): Promise<void> {
  // SIGKILL can't be caught, so the app gets no chance to save on its way out. Its exit is awaited
  // before another app starts on the same home. Afterwards app and page are new objects, and a
  // locator made from the old page is of no more use.
  app.process.kill("SIGKILL");
  await exitOf(app.process);
  await open();
}
beforeEach(async () => {
  home = freshHome();
  folder = join(home, "shop");
  mkdirSync(folder);
  // These have to run before the app does, because open() hands their env to it.
  standins = await startStandins();
  await open();
});
afterEach(async () => {
  await app.quit();
  await standins.close();
  await removeHome(home);
});

/** The board as the main process has it: "Cart: Gift cards, Totals ✓". */
async function board(): Promise<string[]> {
  const answer = await app.ask((qm, folder) => qm.todos.get(folder), folder);
  // An answer can come without a board. Reading on would fail less clearly, so it stops here.
  if (!("board" in answer)) throw new Error("Only what changed.");
  const { lists, todos } = answer.board;
  return lists.map((list) => {
    // Tasks inside another task are left out, so a subtask never shows in the expected lines. The
    // order field decides the place, not the place in the array.
    const rows = todos.filter((todo) => todo.list === list && !todo.parent).sort((a, b) => a.order - b.order);
    return `${list}: ${rows.map(({ title, status }) => (status === "done" ? `${title} ✓` : title)).join(", ")}`;
  });
}
/**
 * Compares the whole board, so a list too many or in the wrong place fails as well. It polls
 * because a change reaches the main process some time after the key or click.
 */
const becomes = (...lists: string[]) => expect.poll(board).toEqual(lists);
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Without exact, a name also matches as part of a longer one: "Undo" would find "Undo last".
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const row = (title: string) => button(`Open ${title}`);
/**
 * Rows carry a label such as "Open Vouchers". Tabs and the like may have none and are known by
 * their text.
 */
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
const onRow = (title: string) => expect.poll(focused).toBe(`Open ${title}`);

async function addList(name: string, ...titles: string[]): Promise<void> {
  await button("New list").click();
  await page.keyboard.type(name);
  await press("Enter");
  // No click in between: after the name's Enter the keyboard must already be in the new list's
  // task field.
  await typeTasks(...titles);
}

async function addTasks(name: string, ...titles: string[]): Promise<void> {
  await page.getByRole("listitem", { name }).getByRole("button", { name: "Add a task" }).click();
  await typeTasks(...titles);
}

/** One after another, as fast as they come to mind. */
async function typeTasks(...titles: string[]): Promise<void> {
  for (const title of titles) {
    await page.keyboard.type(title);
    await press("Enter");
  }
  // Rows are awaited after all the typing, so a title typed while the one before is still being
  // saved must not get lost.
  for (const title of titles) await row(title).waitFor();
  await press("Escape");
}

test("a morning on the board", async () => {
  await button("Todos").click();
  await addList("Cart", "Gift cards", "Totals");
  await addTasks("Cart", "Vouchers");
  await addList("Mail", "Refund");
  await becomes("Cart: Gift cards, Totals, Vouchers", "Mail: Refund");

  // Dragged rows end where they are dropped.
  await row("Vouchers").dragTo(row("Gift cards"));
  await becomes("Cart: Vouchers, Gift cards, Totals", "Mail: Refund");
  await row("Gift cards").dragTo(row("Refund"));
  await becomes("Cart: Vouchers, Totals", "Mail: Gift cards, Refund");

  // Many at once
  await row("Vouchers").click({ modifiers: ["Control"] });
  // Shift extends the choice from Vouchers across the end of its list: Vouchers, Totals, Gift
  // cards and Refund make 4.
  await row("Refund").click({ modifiers: ["Shift"] });
  const bar = page.getByRole("toolbar", { name: "Selected tasks" });
  expect(await bar.textContent()).toContain("4 selected");
  await bar.getByRole("button", { name: "Needs you" }).click();
  await page.getByText("4 need you.").waitFor();

  // What was typed is saved, also when the detail goes with the keyboard in it.
  await row("Totals").click();
  await page.getByLabel("Task notes").fill("Off by a cent");
  await press("Escape");
  await page.getByRole("complementary", { name: "Task detail" }).waitFor({ state: "detached" });
  await row("Totals").click();
  await expect.poll(() => page.getByLabel("Task notes").inputValue()).toBe("Off by a cent");

  // Somebody else changes them while the person types: neither text goes unasked.
  await page.getByLabel("Task notes").fill("Mine");
  // Totals was the second task made, hence "2". The change goes through the main process and not
  // through the open field.
  await app.ask((qm, folder) => qm.todos.update(folder, "2", { notes: "Theirs" }), folder);
  // That nothing happens can't be polled for, so the change gets time to arrive before the field
  // is read.
  await page.waitForTimeout(300);
  expect(await page.getByLabel("Task notes").inputValue()).toBe("Mine");
  // Leaving the field is what tries to save, and so what raises the question.
  await press("Tab");
  const question = page.getByRole("alertdialog", { name: "Save your notes over the new one?" });
  expect(await question.innerText()).toMatch(/“Theirs”.*“Mine”/s);
  await question.getByRole("button", { name: "Cancel" }).click();
  // Cancel gives up the person's own text, and the field takes the new one.
  await expect.poll(() => page.getByLabel("Task notes").inputValue()).toBe("Theirs");

  // Esc closes the list of a field, and not the task around it.
  await page.getByLabel("Part of").press("ArrowDown");
  // The detail has to survive this Escape, or the label button on the next line would be gone.
  await press("ArrowDown", "Escape");
  await button("+ label").click();
  await press("Tab");
  await page.getByRole("menu", { name: "Add a label" }).waitFor({ state: "detached" });
  await button("+ label").click();
  await page.keyboard.type("bug");
  await press("Enter");
  await page.getByRole("button", { name: "Take off bug" }).waitFor();
  await button("Mark done").click();
  await becomes("Cart: Vouchers, Totals ✓", "Mail: Gift cards, Refund");

  // What is half written is there again after a look elsewhere, and when the app was killed.
  const words = "Is it the rounding?";
  await app.ask((qm, folder) => qm.addAgent(folder, {}, "mira"), folder);
  await page.getByRole("tab", { name: "Ask" }).last().click();
  await page.getByLabel("What to say").fill(words);
  await page.getByRole("tab", { name: "Overview" }).click();
  await page.getByLabel("Task notes").fill("By the printer");
  const openTotals = async () => {
    await button("Todos 3").click();
    await page.getByRole("listitem", { name: "Cart" }).getByRole("button", { name: /^Done/ }).click();
    await row("Totals").click();
  };
  // The app hears of one after the other.
  await app.ask((qm) => qm.getPrefs());
  await killed();
  await openTotals();
  // Made after the restart, from the new page. It looks the field up at each use, so it also
  // outlives the reloads below.
  const notes = page.getByLabel("Task notes");
  await expect.poll(() => notes.inputValue()).toBe("By the printer");
  await page.getByRole("tab", { name: "Ask" }).last().click();
  expect(await page.getByLabel("What to say").inputValue()).toBe(words);

  // A window that just goes leaves it to the board, unless the person has to decide.
  await page.getByRole("tab", { name: "Overview" }).click();
  await notes.fill("By the printer, twice");
  // The field still has the keyboard, so no blur has saved the text yet.
  await page.reload();
  const told = () => app.ask(async (qm, folder) => JSON.stringify(await qm.todos.get(folder)), folder);
  await expect.poll(told).toContain("By the printer, twice");
  await openTotals();
  await notes.fill("By the printer, thrice");
  const id = await page.getByText(/^todo#\d+ · Cart/).textContent();
  const change = { notes: "Elsewhere", needsYou: true };
  await app.ask((qm, ...given) => qm.todos.update(...given), folder, id!.match(/\d+/)![0], change);
  // The tick box shows that the other change has reached this window. The field can't show it, as
  // it keeps the person's text. Reloading earlier could miss the conflict.
  await expect.poll(() => page.getByLabel(/^Needs you/).isChecked()).toBe(true);
  await page.reload();
  await openTotals();
  expect(await notes.inputValue()).toBe("By the printer, thrice");
  // Going elsewhere leaves the field and brings up the open decision, which "Save mine" then
  // settles.
  await page.getByRole("button", { name: "Scratch pad" }).click();
  await button("Save mine").click();
  await expect.poll(told).toContain("By the printer, thrice");

  // The app ends while somebody types without a pause.
  await page.getByRole("button", { name: "Everyone" }).click();
  await page.getByRole("button", { name: "Scratch pad" }).click();
  await page.getByLabel("New pad task").and(page.locator(":focus")).waitFor();
  // Not awaited, so that the app can be killed meanwhile: 2,100 characters at 50 ms each take
  // about 105 seconds. The page goes away under the typing, and the catch takes the error from
  // that.
  const typing = page.keyboard.type("on and ".repeat(300), { delay: 50 }).catch(() => {});
  const pad = () => app.ask((qm, folder) => qm.todos.padGet(folder), folder);
  // The main process must have some of the text while the keys still come, so saving can't wait
  // for a pause.
  await expect.poll(pad).toContain("on and on");
  await killed();
  await typing;
  expect(await pad()).toContain("on and on");
  await becomes("Cart: Vouchers, Totals ✓", "Mail: Gift cards, Refund");

  // By keyboard alone
  await button("Todos 3").focus();
  await press("Enter");
  await page.getByRole("dialog", { name: "Todos" }).waitFor();
  // Thirty presses at most, so a row that can't be reached fails the test instead of looping
  // forever.
  for (let i = 0; i < 30 && (await focused()) !== "Open Vouchers"; i++) await press("Tab");
  // Right goes from Vouchers to Gift cards, the first row of Mail, and down goes to Refund.
  await press("ArrowRight", "ArrowDown");
  await onRow("Refund");
  await press("Alt+ArrowUp");
  await becomes("Cart: Vouchers, Totals ✓", "Mail: Refund, Gift cards");
  await onRow("Refund");
  // Refund leads its own list by now and lands at the same place in Cart, ahead of Vouchers.
  await press("Alt+ArrowLeft");
  await becomes("Cart: Refund, Vouchers, Totals ✓", "Mail: Gift cards");
  await onRow("Refund");
  // A list that gets another name keeps the keyboard.
  await button("Menu for Mail").press("Enter");
  // Enter takes the menu's first entry, the renaming. What is typed replaces the old name, so the
  // list is "Post" and not "MailPost".
  await press("Enter");
  await page.keyboard.type("Post");
  await press("Enter");
  await onRow("Gift cards");
  await press("ArrowLeft");
  await onRow("Refund");
  // Its tick box; after that the keyboard is on the row that took its place.
  await press("Shift+Tab", "Space");
  await becomes("Cart: Refund ✓, Vouchers, Totals ✓", "Post: Gift cards");
  await onRow("Vouchers");
  await press("Enter");
  await page.getByRole("complementary", { name: "Task detail" }).waitFor();
  expect(await focused()).toBe("Overview");
  // From the tabs on: right and Enter open the next one, and Tab goes to its field, where a
  // subtask can be typed.
  await press("ArrowRight", "Enter", "Tab");
  await page.keyboard.type("Ask the printer");
  await press("Enter");
  await page.getByRole("button", { name: "Open Ask the printer" }).waitFor();
  // Each Escape closes one layer, first the detail and then the board, and in between the keyboard
  // is back on the row it came from.
  await press("Escape");
  await onRow("Vouchers");
  await press("Escape");
  await page.getByRole("dialog", { name: "Todos" }).waitFor({ state: "detached" });
});
