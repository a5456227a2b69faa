// The window that tells how all tasks went, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { askedOf } from "./stage/browser";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;

beforeAll(async () => {
  page = await stage.open("workflows/run");
});

/**
 * `exact` matters for names given as text, where "End run" must not match a longer name; a pattern
 * is matched as it stands.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const side = () => page.getByRole("complementary", { name: /^How .* went$/ });

test("a run is ended only after a question, whose refusal is read there, and Esc closes the innermost first", async () => {
  await side().waitFor();
  await button("End this run").click();
  const question = page.getByRole("alertdialog", { name: "End this run" });
  // Enter keeps it.
  await page.keyboard.press("Enter");
  await question.waitFor({ state: "detached" });
  // Enter closed the question without a call to the main process, so a hasty key ends no run.
  expect(await askedOf(page, "workflows:end-run")).toEqual([]);

  await button("End this run").click();
  await button("End run").click();
  // The refusal appears inside the question, which therefore has to stay open after the call.
  await question.getByText("This run is already ended.").waitFor();
  // One call with one argument, the id of the run. The list would hold a second entry if the call
  // had been repeated.
  expect(await askedOf(page, "workflows:end-run")).toEqual([["r118"]]);
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  // The first Escape takes only the question, the second the run at the side, and the window is
  // left standing.
  expect(await side().count()).toBe(1);
  await page.keyboard.press("Escape");
  await side().waitFor({ state: "detached" });
  expect(await page.getByRole("dialog", { name: "Workflows" }).count()).toBe(1);
});

test("a card of the insights leads to its run, and a second press on the row closes that", async () => {
  // Goes on from the test before, which leaves the window open with no run at its side.
  await page.getByRole("tab", { name: "Insights" }).click();
  // The name holds a count, so it is matched by a pattern, and the first of several such cards is
  // taken.
  await button(/^Review: skipped \d+ times/)
    .first()
    .click();
  await side().getByText("Review skipped").waitFor();
  // The row of the opened run is found by its state and not by its name. Pressing it again closes
  // the side.
  const row = page.locator("tr[data-open] button[aria-expanded=true]");
  await row.click();
  await side().waitFor({ state: "detached" });
});
