// The builder's draft is changed on its chart by mouse and by keyboard, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WorkflowDef } from "../src/shared/workflows/definition";
import { askedOf, holdAnswer } from "./stage/browser";
import { onStage } from "./support/stage";

/**
 * Opens the workflow editor afresh in each test and changes a draft there as a user would. Results
 * are read in two places: the cards drawn on the chart, and the proposals that the page sent to
 * the made-up main process. Both follow an action with some delay, so most checks poll. The
 * helpers read the shared page variable when they are called, so a test must set it before using
 * them.
 */
const stage = onStage();
let page: Page;

const card = (name: string) => page.getByRole("group", { name, exact: true });
/**
 * Labels read like "Step 2: Build", and cutting up to the colon leaves "Build". The list therefore
 * gives the order of the names without their numbers.
 */
const names = () =>
  page
    .locator(".react-flow__node")
    .evaluateAll((all) => all.map((one) => one.getAttribute("aria-label")!.replace(/^.*: /, "")));
/**
 * The third argument of each call is the whole workflow, not just the change, so the last entry
 * alone tells how the draft stands.
 */
const sent = async () => (await askedOf(page, "workflows:propose-edit")).map((args) => args[2] as WorkflowDef);
const START = ["Plan", "Write the tests first", "Build", "Security review", "Measure it", "Try it", "Pull request"];
const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));

test("by mouse a step is changed, taken out, added and moved", async () => {
  page = await stage.open("workflow-editor/live");
  expect(await names()).toEqual(START);

  await card("Step 2: Write the tests first").click();
  const settings = page.getByRole("dialog", { name: /^Settings of step/ });
  await settings.getByRole("textbox", { name: "Name of step 2" }).fill("Tests");
  // Escape closes the settings but keeps the name typed: the card has to read "Tests" afterwards.
  await page.keyboard.press("Escape");
  await settings.waitFor({ state: "detached" });
  await expect.poll(async () => (await names())[1]).toBe("Tests");
  await page.getByText("You edited 1 thing.").waitFor();

  // Backspace after a click on a chip takes out that step, and none while one writes to the builder.
  const chip = card("Step 1: Plan").getByText("skill: money");
  await chip.click();
  // The click into the chat takes the keys away from the chart, so this Backspace must leave Plan
  // alone. The same key after the second click on the chip removes it.
  await page.locator(".builder-chat [contenteditable]").first().click();
  await page.keyboard.press("Backspace");
  await settings.waitFor({ state: "detached" });
  expect(await names()).toContain("Plan");
  await chip.click();
  await page.keyboard.press("Backspace");
  // The copy made by with() leaves START as it was. Renaming the second entry and dropping the
  // first gives the six steps from Tests to Pull request.
  await expect.poll(names).toEqual(START.with(1, "Tests").slice(1));

  await page.getByRole("button", { name: "Add a step after step 1" }).click();
  await page.getByRole("menuitem", { name: /pull request/ }).click();
  // The settings of the added step open by themselves. Taking it out again brings the draft from
  // seven steps back to six.
  await settings.getByRole("button", { name: "Remove step 2" }).click();
  await settings.waitFor({ state: "detached" });
  await expect.poll(async () => (await sent()).at(-1)?.steps.length).toBe(6);
  await page.waitForTimeout(500);

  // Both boxes are measured only once, so the chart has to be at rest by now: a card that still
  // moved would be grabbed in the wrong place.
  const from = (await card("Step 2: Build").boundingBox())!;
  const to = (await card("Step 1: Tests").boundingBox())!;
  await page.mouse.move(from.x + 60, from.y + 8);
  await page.mouse.down();
  // The pointer goes straight up in eight small moves, from near the top of Build to near the top
  // of Tests, which has to put Build first.
  await page.mouse.move(from.x + 60, to.y + 12, { steps: 8 });
  await page.mouse.up();
  await expect.poll(async () => (await names()).slice(0, 2)).toEqual(["Build", "Tests"]);
  // The proposal is compared by id, and the renamed step is still "tests" there.
  await expect
    .poll(async () =>
      (await sent())
        .at(-1)
        ?.steps.map(({ id }) => id)
        .slice(0, 2),
    )
    .toEqual(["build", "tests"]);
});

test("by keyboard alone: through the cards, into a step's settings and back, moved and taken out", async () => {
  page = await stage.open("workflow-editor/live");
  const { keyboard } = page;
  await page.getByRole("button", { name: "Discard draft" }).focus();
  // Tab is pressed until the first card has the focus, at most 20 times, so a card that can't be
  // reached fails the test instead of looping forever. Six ArrowDowns then lead from step 1 to
  // step 7.
  for (let at = 0; at < 20 && !(await focused())?.startsWith("Step 1"); at += 1) await keyboard.press("Tab");
  for (const _ of START.slice(1)) await keyboard.press("ArrowDown");
  await expect.poll(focused).toBe("Step 7: Pull request");
  // The focused card counts as in sight only if its top and bottom both lie within the chart's
  // pane.
  const inSight = () =>
    page.evaluate(() => {
      const box = document.activeElement!.getBoundingClientRect();
      const pane = document.activeElement!.closest(".flow-canvas")!.getBoundingClientRect();
      return box.top >= pane.top && box.bottom <= pane.bottom;
    });
  expect(await inSight()).toBe(true);

  await keyboard.press("ArrowUp");
  await keyboard.press("Enter");
  await expect.poll(focused).toBe("Name of step 6");
  await keyboard.press("Control+a");
  await keyboard.type("Try it out");
  await keyboard.press("Escape");
  await expect.poll(focused).toBe("Step 6: Try it out");
  // The focus must travel with the moved card: step 6 becomes step 5, which is index 4 in the
  // proposal.
  await keyboard.press("Alt+ArrowUp");
  await expect.poll(focused).toBe("Step 5: Try it out");
  await expect.poll(async () => (await sent()).at(-1)?.steps[4]?.name).toBe("Try it out");
  expect(await inSight()).toBe(true);
  await keyboard.press("Escape");
  await keyboard.press("Delete");
  await expect.poll(names).not.toContain("Try it out");
  // Measure it had been pushed to place 6 by the move. With the card before it gone, it is step 5
  // again and takes the focus.
  await expect.poll(focused).toBe("Step 5: Measure it");
});

test("Tab brings each step into sight", async () => {
  page = await stage.open("workflow-editor/list", "narrow");
  await page.locator(".react-flow__node").first().focus();
  const sight = async () => (await page.locator(".react-flow").boundingBox())!;
  // Four Tabs lead from the first card to the fifth. The card's lower edge is polled because the
  // chart may still be scrolling when the key returns.
  for (let step = 2; step <= 5; step++) {
    await page.keyboard.press("Tab");
    const bottom = async () => {
      const box = (await page.locator(".react-flow__node:focus").boundingBox())!;
      return box.y + box.height;
    };
    await expect.poll(bottom).toBeLessThan((await sight()).y + (await sight()).height);
  }
});

test("what still waits is sent when the editor goes away", async () => {
  page = await stage.open("workflow-editor/live");
  const { keyboard } = page;
  await card("Step 1: Plan").click();
  // Closing the settings leaves the focus on the card, so Alt+ArrowDown moves Plan from step 1 to
  // step 2. That is why the name is looked for at index 1 below.
  await keyboard.press("Escape");
  await keyboard.press("Alt+ArrowDown");
  await page.waitForTimeout(800);
  await keyboard.press("Enter");
  await expect.poll(focused).toBe("Name of step 2");
  await keyboard.press("Control+a");
  await keyboard.type("Last words");
  // The editor is left right after the last letter, with the settings still open and no pause for
  // sending.
  await page.getByRole("button", { name: "← All workflows" }).click();
  await expect.poll(async () => (await sent()).at(-1)?.steps[1]?.name).toBe("Last words");
});

test("from the builder one comes back to the workflow that it was opened on", async () => {
  page = await stage.open("workflow-editor/draft");
  await page.getByRole("button", { name: "← All workflows" }).click();
  await page.getByRole("heading", { name: "Billing" }).waitFor();
});

test("what is typed while the builder comes is said to it", async () => {
  page = await stage.open("workflow-editor/list");
  // The builder's answer is held back until comes() is called. "Add a " is thus typed before the
  // chat's field is there, "review" after it has the focus, and the field must hold both in order.
  const comes = await holdAnswer(page, "workflows:builder");
  // The second press finds the button off.
  await page.getByRole("button", { name: "Edit with the builder" }).dblclick();
  await page.keyboard.type("Add a ");
  await comes();
  const box = page.locator(".builder-chat .cm-content:focus");
  await box.waitFor();
  await page.keyboard.type("review");
  expect(await box.getAttribute("data-text")).toBe("Add a review");
});
