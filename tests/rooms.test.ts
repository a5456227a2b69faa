// The frame of the large windows, in a real browser.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;

beforeAll(async () => {
  page = await stage.open("room/detail");
});

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * Falls back to the label for elements without text, such as a pick box or a button with only an
 * icon.
 */
const focused = () => page.evaluate(() => document.activeElement?.textContent || document.activeElement?.ariaLabel);
/**
 * Tells in this order whether the bar for picked rows, the detail at the side and the window
 * itself are visible, so `[false, true, true]` means that only the bar is gone.
 */
const shown = async () =>
  Promise.all(
    ["toolbar", "complementary", "dialog"].map((role) =>
      page
        .getByRole(role as "dialog")
        .first()
        .isVisible(),
    ),
  );

test("the keys go through a list, and Tab finds it as one row with its pick box", async () => {
  const row = page.getByRole("button", { name: "Gift cards at checkout" });
  await row.focus();
  await press("ArrowDown", "ArrowDown");
  expect(await focused()).toContain("Say why a card was declined");
  // Past the last row the focus goes on at the first.
  await press("End", "ArrowDown");
  expect(await focused()).toContain("Gift cards at checkout");
  // Focus is on the second row now, and Tab goes to that row's own pick box. One more Tab leaves
  // the list, since the other rows are no stops of their own.
  await press("Home", "ArrowDown", "Tab");
  expect(await focused()).toBe("Select How long may a basket hold stock?");
  await press("Tab");
  expect(await focused()).toBe("Close detail");
});

test("a click with Shift picks the rows between, and Esc closes the innermost thing first", async () => {
  await page.getByLabel("Select How long").click();
  // The range runs from the row picked last to this one and includes both, which makes 4.
  await page.getByRole("button", { name: "Totals are off" }).click({ modifiers: ["Shift"] });
  expect(await page.getByRole("toolbar").textContent()).toContain("4 selected");
  const box = page.getByLabel("Select Send the invoice");
  // Read from the style, because Playwright takes a fully transparent element for visible.
  expect(await box.evaluate((element) => getComputedStyle(element).opacity)).toBe("1");
  // Sets up the last of the four things that Escape takes back one at a time: the picked rows, the
  // search text, the detail, then the window.
  await page.getByLabel("Search todos").fill("a");
  expect(await shown()).toEqual([true, true, true]);
  await press("Escape");
  expect(await shown()).toEqual([false, true, true]);
  await press("Escape");
  // This press only empties the search field, so what is shown has to stay as it was.
  expect([await page.getByLabel("Search todos").inputValue(), await shown()]).toEqual(["", [false, true, true]]);
  await press("Escape");
  expect(await shown()).toEqual([false, false, true]);
  await press("Escape");
  expect(await shown()).toEqual([false, false, false]);
});

test("Tab finds a list whose first row can't be opened", async () => {
  page = await stage.open("past/list");
  await page.getByLabel("Search past conversations").focus();
  await press("Tab");
  expect(await focused()).toContain("Review this change");
});

test("in a small window a list's columns end where the opened thing begins", async () => {
  page = await stage.open("workflows/run", "narrow");
  const ends = () =>
    page.evaluate(() => {
      // With nothing opened at the side, the columns may reach to the edge of the window.
      const begins = document.querySelector(".room-detail")?.getBoundingClientRect().left ?? innerWidth;
      const cells = [...document.querySelectorAll(".runs .run:first-of-type > td, .runs thead th")];
      // Columns that are hidden for lack of room have no width and are left out. `covered` then
      // counts cells that reach under the detail, and `seen` those that are shown.
      const seen = cells.map((cell) => cell.getBoundingClientRect()).filter(({ width }) => width > 0);
      return { covered: seen.filter(({ right }) => right > begins).length, seen: seen.length };
    });
  const beside = await ends();
  // Asking for more than zero keeps the check from passing when no column is found.
  expect([beside.covered, beside.seen > 0]).toEqual([0, true]);
  await page.getByRole("button", { name: "Hide this run" }).focus();
  await press("Escape");
  const alone = await ends();
  // Once the detail is closed there is room for more columns, which have to come back.
  expect([alone.covered, alone.seen > beside.seen]).toEqual([0, true]);
});

test("a long list leaves the buttons below it in sight", async () => {
  page = await stage.open("todos/pad", "narrow");
  // One item of 9000 px stands for many and is higher than the window.
  await page.locator(".scrolls").evaluate((list) => {
    const much = document.createElement("li");
    much.style.height = "9000px";
    list.append(much);
  });
  // A trial run checks that the button is visible and would receive the click, but doesn't press
  // it.
  await page.getByRole("button", { name: /^Make/ }).click({ trial: true, timeout: 5_000 });
});

test("a choice further down comes into sight with the keyboard, and nothing else moves", async () => {
  page = await stage.open("hire/programs", "narrow");
  await page.locator("input[name=account]").first().focus();
  const body = page.locator(".hire-body");
  // The choice has to come into sight by scrolling the body of the window. If the dialog itself
  // scrolled, its frame would move along.
  expect([
    await page.getByRole("dialog").evaluate((dialog) => dialog.scrollTop),
    await body.evaluate((body) => body.scrollTop > 0),
  ]).toEqual([0, true]);
});
