// What agents ask, answered by keys and clicks, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Unsent } from "../src/shared/unsent";
import { askedOf } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";
import { holdClock, read, until } from "./support/window";

const stage = onStage();
let page: Page;

const answered = () => page.evaluate(() => (window as unknown as { answers: unknown[] }).answers);

test("an Enter on its way to the message box answers no prompt that just came", async () => {
  page = await stage.open("needs/menu");
  const show = (name?: string) =>
    page.evaluate((need) => (window as unknown as { setNeed(name?: string): void }).setNeed(need), name);
  const message = page.getByRole("textbox", { name: "Message ann" });
  await show();
  await message.click();
  const goOn = await holdClock(page);
  for (const need of ["permission", "question", "plan"]) {
    await show(need);
    await page.keyboard.press("Enter");
    await page.keyboard.press("1");
    expect(await message.evaluate((field) => field === document.activeElement)).toBe(true);
    await show();
  }
  // Nor does the second half of a double click.
  await show("permission");
  const allow = page.getByRole("button", { name: "Allow" });
  await allow.click();
  expect(await answered()).toEqual([]);
  await goOn();
  await read(page);
  await allow.click();
  expect(await answered()).toEqual([["decide", "card-1", "allow"]]);
});

test("a prompt is read from its first picture on, also where the page stands still behind that", async () => {
  for (const hidden of [false, true]) {
    page = await stage.open("needs/menu");
    await page.evaluate(async (hidden) => {
      const picture = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      const allow = () => document.querySelector<HTMLElement>("[aria-label='ALLOW?'] .btn");
      document.body.hidden = hidden;
      (window as unknown as { setNeed(name: string): void }).setNeed("permission");
      while (!allow()) await new Promise((done) => setTimeout(done));
      await picture();
      await picture();
      for (const end = performance.now() + 700; performance.now() < end; );
      document.body.hidden = false;
      for (let pictures = hidden ? 1 : 4; pictures > 0; pictures--) await picture();
      allow()!.click();
    }, hidden);
    expect(await answered()).toEqual(hidden ? [] : [["decide", "card-1", "allow"]]);
    await page.close();
  }
});

test("what is allowed can be read whole before: emptiness hides nothing, and what doesn't fit says so", async () => {
  page = await stage.open("needs/hidden");
  expect(await page.locator(".detail").innerText()).toBe("echo hi\n24 empty lines\nrm -r important");
  await page.close();
  page = await stage.open("needs/long");
  const more = page.getByRole("button", { name: "more lines to read" });
  const left = async () => Number.parseInt((await more.innerText()).slice(2), 10);
  const first = await left();
  expect(first).toBeGreaterThan(40);
  await read(page);
  await more.click();
  await expect.poll(left).toBeLessThan(first);
  for (let presses = 0; (await more.count()) && presses < 20; presses++) {
    await page.keyboard.press("Enter");
    await page.waitForTimeout(50);
  }
  await page.getByRole("button", { name: "Read to the end" }).waitFor();
  await page.keyboard.press("1");
  await page.keyboard.press("Enter");
  expect(await answered()).toEqual([["decide", "card-1", "allow"]]);
});

test("questions are answered by keys alone, and sent again they keep what was picked", async () => {
  page = await stage.open("needs/question");
  await read(page);
  await page.keyboard.press("2");
  await page.keyboard.press("3");
  await page.keyboard.press("1");
  await page.evaluate(() => (window as unknown as { setNeed(name: string): void }).setNeed("question"));
  expect(await page.getByRole("checkbox", { checked: true }).count()).toBe(2);
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("4");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await page.getByText("not answered yet").waitFor();
  expect(await answered()).toEqual([]);
  await page.getByRole("button", { name: /^Change the answer to: Where/ }).click();
  await page.getByRole("textbox", { name: "Your own answer" }).fill(" in cents ");
  await page.keyboard.press("Enter");
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await until(async () => (await answered()).length > 0, 20_000, "the answers");
  expect(await answered()).toEqual([["answer", [{ picks: [], other: "in cents" }, { picks: [0, 2] }]]]);
});

test("Tab through a question leaves what was chosen, and the keyboard is where the cursor is", async () => {
  page = await stage.open("needs/question");
  await read(page);
  const keys = page.keyboard;
  await page.locator("[role=radio]:focus").waitFor();
  await keys.press("ArrowDown");
  expect(await page.locator("[role=radio]:focus").innerText()).toContain("Per line");
  await keys.press("Space");
  await page.locator("[role=checkbox]:focus").waitFor();
  // Once, not once for each half of the key.
  await keys.press("Space");
  expect(await page.getByRole("checkbox", { checked: true }).count()).toBe(1);
  await keys.press("ArrowLeft");
  for (let i = 0; i < 6; i++) await keys.press("Tab");
  expect(await page.getByRole("radio", { checked: true }).innerText()).toContain("Per line");
});

test("a held key and a double click answer one question, not those nobody has read", async () => {
  page = await stage.open("needs/question");
  await read(page);
  const keys = page.keyboard;
  // Playwright repeats a key that is already down.
  for (let i = 0; i < 4; i++) await keys.down("1");
  await keys.up("1");
  expect(await page.getByRole("checkbox", { checked: true }).count()).toBe(0);
  await keys.press("1");
  await keys.press("ArrowRight");
  await page.getByText("Check your answers").waitFor();
  await keys.press("ArrowLeft");
  await keys.press("ArrowLeft");
  for (let i = 0; i < 8; i++) await keys.down("Enter");
  await keys.up("Enter");
  expect(await page.getByRole("checkbox", { checked: true }).count()).toBe(1);
  await keys.press("ArrowLeft");
  await page.getByRole("radio", { name: /Per line/ }).dblclick();
  expect(await page.getByRole("checkbox", { checked: true }).count()).toBe(1);
  expect(await answered()).toEqual([]);
});

test("half-made answers wait while another prompt is answered first", async () => {
  page = await stage.open("needs/dialog-question");
  const show = (name: string) =>
    page.evaluate((need) => (window as unknown as { setNeed(name: string): void }).setNeed(need), name);
  await page.getByRole("textbox", { name: "Your own answer" }).fill("in cents");
  await show("permission");
  await read(page);
  await page.getByRole("button", { name: "Allow" }).click();
  await show("plan");
  // The keyboard stays in the box when what had it goes.
  await page.waitForFunction(() => document.activeElement?.closest("dialog"));
  await page.getByRole("textbox", { name: "Plan feedback" }).fill("No new files");
  await show("question");
  expect(await page.getByRole("textbox", { name: "Your own answer" }).inputValue()).toBe("in cents");
});

test("what was written for a prompt that is answered elsewhere goes on in the message box", async () => {
  page = await stage.open("gates/window");
  const show = (open: boolean) =>
    page.evaluate((open) => {
      const options = ["Yes, manually approve edits", "Tell Claude what to change"];
      (window as unknown as { stage: Stage }).stage.push("plan-menu", "agent-0", open, options);
    }, open);
  await show(true);
  const feedback = page.getByRole("textbox", { name: "Plan feedback" });
  await feedback.fill("No new ");
  await show(false);
  await page.getByText("The card that you were writing on is gone.").waitFor();
  await page.keyboard.type("files");
  const message = page.getByRole("textbox", { name: /^Message ann/ });
  expect(await message.innerText()).toBe("No new files");

  // What goes along with an answer is not said once more.
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    line.ask = (channel, args) => (channel === "answer-plan" ? Promise.resolve() : ask(channel, args));
  });
  await show(true);
  await feedback.fill("Nor folders");
  await read(page);
  await page.getByRole("button", { name: "Tell Claude what to change" }).click();
  await show(false);
  await feedback.waitFor({ state: "detached" });
  expect(await message.innerText()).toBe("No new files");
  // An app that is killed meanwhile looks whether the agent got it.
  const all = (await askedOf(page, "unsent:keep")) as [string, Unsent][];
  expect(all.flatMap(([, { leaving }]) => leaving.map(({ text }) => text))).toContain("Nor folders");
  expect(all.at(-1)![1]).toMatchObject({ boxed: [{ words: "No new files" }], leaving: [] });

  // The page may go while they write.
  await show(true);
  await feedback.fill("and no links");
  await page.evaluate(() => dispatchEvent(new Event("pagehide")));
  const [, kept] = (await askedOf(page, "unsent:keep")).at(-1) as [string, Unsent];
  expect(kept.boxed).toMatchObject([{ words: "No new files\nand no links" }]);
});

test("who asks, and what, is told to those who hear the window", async () => {
  page = await stage.open("window/three");
  await page.evaluate(() => {
    const request = { id: "new", agentId: "agent-2", sessionId: "session-2", tool: "Bash", detail: "make clean" };
    (window as unknown as { stage: Stage }).stage.push("permission", request);
  });
  const told = page.getByRole("status", { name: "Who waits for you" });
  const words = told.getByText("cleo waits for you, permission: Wants to use Bash: make clean");
  await words.waitFor();
  await page.evaluate(() => (window as unknown as { stage: Stage }).stage.push("permission-settled", "new"));
  await words.waitFor({ state: "detached" });
});

test("another agent that waits is told of, and the next press leads to it", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "others waiting" }).click();
  const menu = page.getByRole("menu", { name: "Agents" });
  await menu.getByRole("menuitem", { name: /bob/ }).and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await page.getByRole("region", { name: "Chat with bob" }).waitFor();
  await menu.waitFor({ state: "detached" });
  expect(await page.getByText("others waiting").count()).toBe(0);
});

test("what an agent asks is answered from every tab, by mouse and by key", async () => {
  page = await stage.open("window/tabs", "narrow");
  await page.locator(".preview-tab, [role=tab][aria-label^=Preview][aria-selected=true]").first().waitFor();
  const answers = page.getByRole("dialog").locator(".need-panel");
  await page.locator(".head-compact").getByRole("button", { name: "permission" }).click();
  await answers.waitFor();
  await page.keyboard.press("Escape");
  await answers.waitFor({ state: "detached" });
  await page.keyboard.press("Control+j");
  await answers.waitFor();
  await page.keyboard.press("Escape");
  await answers.waitFor({ state: "detached" });
  await page.locator("[data-opens-card]").first().click();
  await page.locator(".profile-card").waitFor();
  await page.keyboard.press("Control+j");
  await answers.waitFor();
});

test("who clicks an agent that waits is on its card, sees that, and stays there with the answer key", async () => {
  page = await stage.open("window/three");
  await page.locator(".agents-menu > button").click();
  await page.getByRole("menuitem", { name: "bob" }).click();
  const card = page.locator(".need-panel:focus");
  await card.waitFor();
  expect(await card.evaluate((one) => getComputedStyle(one.parentElement!).boxShadow)).toContain("inset");
  await page.keyboard.press("Control+j");
  expect(await card.count()).toBe(1);
  await page.keyboard.press("Control+j");
  await page.locator(".composer .cm-content:focus").waitFor();
  await page.keyboard.press("Control+j");
  await card.waitFor();
  await page.keyboard.press("Control+j");
  await page.locator(".composer .cm-content:focus").waitFor();
  // His profile stands beside it.
  await page.locator("button[data-opens-card]").first().click();
  await page.locator(".profile-card").waitFor();
  await page.keyboard.press("Control+j");
  await card.waitFor();
});
