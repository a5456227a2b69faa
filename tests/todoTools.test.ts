// The scratch pad and the tidy of a todo board, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const button = (name: string | RegExp) => page.getByRole("button", { name });
/**
 * The text of the latest save is the second argument of that call. Before the first save this
 * gives the word "undefined", which matches none of the expected texts, so a poll goes on looking.
 */
const saved = async () => String((await askedOf(page, "todos:pad-set")).at(-1)?.[1]);
const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);

const REST = "## Delivery\n- [ ] Remember the delivery address";

test("a checklist is typed, pasted and sorted without the mouse, and kept as it grows", async () => {
  page = await stage.open("todo-tools/pad");
  await page.getByLabel("Pad task 1").focus();
  // The first two keys empty the row and Backspace takes it away. The next task moves up, so the
  // keyboard is still on row 1.
  await press("Control+A", "Delete", "Backspace");
  expect(await focused()).toBe("Pad task 1");
  // The first Enter opens an empty row 2. The second finds that row still empty and adds no other,
  // so "Call Bob" becomes row 2.
  await press("Enter", "Enter");
  await page.keyboard.type("Call Bob");
  await expect.poll(saved).toContain("- [ ] Call Bob\n");
  await press("Enter");
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    // Three ways to write a task, with blank lines between and after. They fill rows 3, 4 and 5,
    // and the keyboard ends on the last. The event is made by hand, so the system's clipboard
    // plays no part.
    clipboardData.setData("text/plain", "- [ ] Buy milk\n\n* Water plants\nSleep\n");
    document.activeElement!.dispatchEvent(
      new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }),
    );
  });
  expect(await focused()).toBe("Pad task 5");
  // Up from "Sleep" to "Water plants", back to its tick box, and tick it.
  await press("ArrowUp", "Shift+Tab", "Space");
  await button("List for Sleep: Inbox").press("Enter");
  await press("ArrowDown", "Enter");
  await button("List for Buy milk: Inbox").press("Enter");
  await press("End", "Enter");
  await page.keyboard.type("Shop");
  // Escape gives up the name but not the menu: the keyboard returns to "New list…", so Enter can
  // open the field again.
  await press("Escape");
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe("New list…");
  await press("Enter");
  await page.keyboard.type("Shopping");
  await press("Enter");
  const start = "- [ ] Try the new pictures on an old phone\n- [ ] Call Bob\n## Shopping\n- [ ] Buy milk\n";
  // Rows keep their order and a heading is written wherever the list changes. "Buy milk" now
  // stands under Shopping, so "Water plants" after it needs an Inbox heading of its own.
  await expect.poll(saved).toContain(`${start}## Inbox\n- [x] Water plants\n## Checkout\n- [ ] Sleep\n- [ ] Say why`);
  // A task's note is an indented line below it and has to survive the sorting around it.
  expect(await saved()).toContain("\n  the bank's own words are too long\n");
  expect(await saved()).toContain(REST);
});

test("what was typed a moment ago is saved before it becomes tasks, and without leaving the pad", async () => {
  page = await stage.open("todo-tools/pad");
  await page.getByLabel("New pad task").fill("Call Bob");
  // The click follows the typing at once, with no wait for a save in between.
  await button("Make 6 tasks").click();
  await expect.poll(() => page.getByRole("status").textContent()).toBe("Made 5 tasks. They are on the board.");
  // No poll is needed: the status already tells of the tasks, and the save has to come before
  // them. Without the m flag, $ means the end of the whole text, so "Call Bob" is its last line.
  expect(await saved()).toMatch(/- \[ \] Call Bob\n$/);
  expect(await focused()).toBe("New pad task");
  await button("Undo last").click();
  await expect.poll(() => page.getByRole("status").textContent()).toContain("Took back 5 tasks");
  await page.getByLabel("New pad task").fill("Call Ann");
  await expect.poll(saved).toContain("Call Ann");
});

test("what another window wrote into the pad stays there while the person types on", async () => {
  page = await stage.open("todo-tools/pad-shared");
  const saves = async () => (await askedOf(page, "todos:pad-set")).length;
  await page.getByLabel("New pad task").fill("Call Bob");
  // The first save has to be out before the row changes again, so that the edit below makes a save
  // of its own.
  await expect.poll(saves).toBe(1);
  await page.getByLabel("Pad task 6").fill("Call Bob today");
  await expect.poll(() => page.getByLabel("Pad task 7").inputValue()).toBe("Typed in another window");
  // Asks the main process's side directly, since the window could show both texts while one of
  // them was lost in the saved pad.
  const pad = await page.evaluate(() => (window as unknown as { stage: Stage }).stage.line.ask("todos:pad-get", []));
  expect(pad).toMatch(/Inbox\n- \[ \] Call Bob today\n## Delivery\n- \[ \] Typed in another window\n$/);
});

test("a tidy changes nothing before it is applied, and is undone once", async () => {
  page = await stage.open("todo-tools/tidy-preview");
  const dialog = page.getByRole("dialog");
  expect(await dialog.textContent()).toContain("12,345 todos read");
  const removed = page.getByRole("region", { name: "Remove echoes and chores" });
  // Six items with "and 3 more" among them fit the 8 removed below: five that are named, and three
  // in the last.
  expect([await removed.getByRole("listitem").count(), await removed.textContent()]).toEqual([
    6,
    expect.stringContaining("and 3 more"),
  ]);
  expect(await askedOf(page, "todos:tidy-apply")).toEqual([]);
  await button("Apply").click();
  await expect.poll(() => dialog.textContent()).toContain("Tidied. Removed 8, nested 3, labelled 1,204, moved 2.");
  await button("Undo").click();
  await expect.poll(() => dialog.textContent()).toContain("Undone. The board is as it was before the tidy.");
  expect(await button("Undo").count()).toBe(0);
  // Applying and undoing must not count as stopping: a cancel belongs to a tidy that still reads.
  expect(await askedOf(page, "todos:tidy-cancel")).toEqual([]);
});

test("a tidy that is closed while it reads is stopped, and minds only its own project", async () => {
  page = await stage.open("todo-tools/tidy-reading");
  const push = (folder: string, done: number) =>
    page.evaluate(
      ([folder, done]) =>
        (window as unknown as { stage: Stage }).stage.push("todos-tidy-progress", { folder, done, total: 21 }),
      [folder, done] as const,
    );
  await push("/home/kim/other", 20);
  await push("/home/kim/shop", 14);
  await expect.poll(() => page.getByRole("status").textContent()).toContain("Reading titles 14 of 21.");
  await button("Cancel").click();
  expect(await page.getByRole("dialog").count()).toBe(0);
  // Exactly one cancel, and it names the project whose tidy was open.
  expect(await askedOf(page, "todos:tidy-cancel")).toEqual([["/home/kim/shop"]]);
});
