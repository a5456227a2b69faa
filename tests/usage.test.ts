// The Usage window's charts and the profile card, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf } from "./stage/browser";
import { onStage } from "./support/stage";
import { until } from "./support/window";

const stage = onStage();
let page: Page;

test("the pointer and the arrow keys read the exact figures off a chart", async () => {
  page = await stage.open("usage/one");
  const chart = page.getByRole("group", { name: /^Cost per day: \$[\d.]+ in all, most on / });
  const tip = chart.getByRole("status");
  const box = (await chart.boundingBox())!;
  // Forty pixels in from the right edge is over the last column but one, as the arrow keys show
  // below.
  await page.mouse.move(box.x + box.width - 40, box.y + 60);
  await tip.waitFor();
  const before = await tip.textContent();
  expect(before).toMatch(/\$\d+\.\d\d/);
  // Above the chart's top edge, so the pointer has left it. The tip must be gone, or the keyboard
  // part could read the old one.
  await page.mouse.move(box.x + 200, box.y - 60);
  await tip.waitFor({ state: "hidden" });

  // The stop just before the chart, so that one Tab enters it as it would for a person. The tip
  // then shows the last column.
  await page.getByRole("combobox", { name: "Who the columns are divided by" }).focus();
  await page.keyboard.press("Tab");
  await tip.waitFor();
  const last = await tip.textContent();
  await page.keyboard.press("ArrowLeft");
  // One step left must give the same text as the pointer did. The line below makes sure that the
  // key really moved.
  expect(await tip.textContent()).toBe(before);
  expect(last).not.toBe(before);
});

test("the profile card closes for Esc and a press elsewhere, but its open menu closes first", async () => {
  page = await stage.open("profile/panel-closed");
  const card = page.getByRole("dialog", { name: "ann's profile" });
  await card.waitFor();
  await card.getByRole("button", { name: "Account" }).click();
  const menu = card.getByRole("menu", { name: "Account" });
  await menu.waitFor();
  await page.keyboard.press("Escape");
  await menu.waitFor({ state: "detached" });
  // The menu took the first Escape, and the card has to stay until the next.
  expect(await card.isVisible()).toBe(true);

  await card.getByRole("button", { name: "Account" }).click();
  await menu.getByRole("menuitemradio", { name: "Studio" }).click();
  await until(async () => (await askedOf(page, "agent-set-account")).length > 0, 20_000, "the change of account");
  // Choosing "Studio" once sends one request, with the agent and the account's id and not its
  // label.
  expect(await askedOf(page, "agent-set-account")).toEqual([["agent-0", "studio"]]);

  await page.keyboard.press("Escape");
  await card.waitFor({ state: "detached" });
  // The office is too small beside the open panel, or large enough: the name opens it either way.
  await page.getByRole("button", { name: "Show panel" }).click();
  await page.locator(".agent-name").click();
  await card.waitFor();
  // A press outside the card closes it, just as Escape did.
  await page.getByRole("textbox", { name: "Message ann" }).click();
  await card.waitFor({ state: "detached" });
});
