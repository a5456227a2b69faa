// Reading in a conversation: what is read stays in its place, is found and quoted. Over a made-up main process.
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { type Held, inChat, soon } from "./support/chat";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;
// Each test gets a page of its own. Waiting for the focus lets a test type at once, without
// clicking into the message box first.
beforeEach(async () => {
  page = await stage.open("chat/live");
  await page.locator(".cm-content:focus").waitFor();
});

/**
 * The helpers get a function instead of the page, because `page` is still unset here and changes
 * before each test.
 */
const { live, says, back, box, sent, gap } = inChat(() => page);

test("growing rows keep the end in sight; only the reader leaves it", async () => {
  await soon(gap).toBeLessThan(2);
  await says("one more");
  await page.getByText("one more").waitFor();
  await soon(gap).toBeLessThan(2);

  // A swipe over a wide table is never quite level.
  await page.locator(".chat-log").hover();
  // Three turns add up to 12 pixels upwards but 450 sideways, and that must not count as leaving
  // the end. The next test turns the same 12 pixels straight up, and there it must count.
  for (let i = 0; i < 3; i++) await page.mouse.wheel(-150, -4);
  await says("beside the table");
  await page.getByText("beside the table").waitFor();
  await soon(gap).toBeLessThan(2);

  await page.mouse.wheel(0, -400);
  await page.getByRole("button", { name: "Latest" }).waitFor();
  // The scrolling has to come to rest before the place of the row is measured, or its own movement
  // would look like a jump.
  await page.waitForTimeout(400);
  const top = () => page.getByText("Answer 58.").evaluate((row) => Math.round(row.getBoundingClientRect().top));
  const before = await top();
  // About a thousand characters make a row of several lines, tall enough that following the end
  // would clearly shift the row measured above.
  await says("and one more ".repeat(80));
  await page.waitForTimeout(300);
  expect(await top()).toBe(before);

  await page.getByRole("button", { name: "Latest" }).click();
  await soon(gap).toBeLessThan(2);
  expect(await page.getByRole("button", { name: "Latest" }).count()).toBe(0);
});

test("what is being read stays, however much comes, and the smallest turn of the wheel leaves the end", async () => {
  const log = page.locator(".chat-log");
  await log.hover();
  // Replies arrive all the time: each brings the end back into sight, unless somebody just leaves it.
  const talking = page.evaluate(async () => {
    const { stage } = window as unknown as Held;
    for (let i = 0; i < 60; i++) {
      const item = { kind: "assistant" as const, id: `steady-${i}`, at: Date.now(), text: `Steady ${i}` };
      stage.push("chat-items", "agent-0", "session-0", [item]);
      await new Promise((resolve) => setTimeout(resolve, 16));
    }
  });
  await page.waitForTimeout(200);
  await page.mouse.wheel(0, -12);
  await talking;
  await page.getByRole("button", { name: "Latest" }).waitFor();
  // The topmost row drawn at this moment. It must stay drawn through 150 more messages while the
  // reader is away from the end, and may go once the reader is back there and another message
  // comes.
  const first = (await log.locator(".rows [data-row]").first().getAttribute("data-row"))!;
  for (let i = 0; i < 150; i++) await says(`Later ${i}`);
  // The new row lies far below what is being read, so it is enough that it is in the page.
  await page.getByText("Later 149").waitFor({ state: "attached" });
  expect(await log.locator(`[data-row="${first}"]`).count()).toBe(1);
  await page.getByRole("button", { name: "Latest" }).click();
  await says("and the last one");
  await soon(() => log.locator(`[data-row="${first}"]`).count()).toBe(0);
});

test("a hidden chat keeps its place and its draft, and hears what was said meanwhile", async () => {
  await page.keyboard.type("half a th");
  await page.locator(".chat-log").hover();
  await page.mouse.wheel(0, -900);
  await page.getByRole("button", { name: "Latest" }).waitFor();
  await page.waitForTimeout(400);
  const top = () => page.locator(".chat-log").evaluate((log) => Math.round(log.scrollTop));
  const before = await top();
  await live({ visible: false });
  await page.locator(".chat").waitFor({ state: "hidden" });
  await says("meanwhile");
  await page.waitForTimeout(200);
  // A hidden chat doesn't draw what arrives. The words appear once it is shown again, and the
  // scroll position must then be the same as before.
  expect(await page.getByText("meanwhile").count()).toBe(0);
  await live({ visible: true });
  await page.getByText("meanwhile").waitFor();
  expect(await top()).toBe(before);
  await page.locator(".cm-content:focus").waitFor();
  // Typed without a click: the focus has to come back by itself, with the cursor after "half a
  // th", for the two parts to join into one word.
  await page.keyboard.type("ought");
  expect(await box()).toBe("half a thought");
});

test("earlier rows come in above what is read, which stays where it is", async () => {
  for (let i = 0; i < 60; i++) await says(`Extra ${i}`);
  await page.getByText("Extra 59").waitFor();
  const rows = () => page.locator(".rows > *").count();
  const before = await rows();
  // There are 180 rows in all, the 60 just said and 120 from before, and at first not all of them
  // are drawn.
  expect(before).toBeLessThan(180);
  const log = page.locator(".chat-log");
  await log.hover();
  // Scrolls to 600 pixels below the top of what is drawn, wherever the log stands: from 5000 the
  // wheel turns by -4400. That leaves some way to go before earlier rows are needed.
  await page.mouse.wheel(0, 600 - (await log.evaluate((element) => element.scrollTop)));
  await page.waitForTimeout(500);
  // Takes the words of the third answer drawn as a mark to measure by. It is looked up by its
  // text, since its position among the rows changes when others come in above.
  const [text] = /Answer \d+\./.exec(await page.locator(".msg.assistant").nth(2).innerText())!;
  const top = async () => (await page.getByText(text).boundingBox())!.y;
  let from = 0;
  // Goes up in steps of 100 until the number of rows changes, at most 20 times. `from` then holds
  // where the mark stood just before the step that brought the earlier rows in.
  for (let i = 0; i < 20 && (await rows()) === before; i++) {
    from = await top();
    await page.mouse.wheel(0, -100);
    await page.waitForTimeout(300);
  }
  expect(await rows()).toBe(180);
  // That last step alone moves the mark down by 100, say from 250 to 350. Rows added above without
  // a correction would push it further by their whole height.
  expect(Math.abs((await top()) - from - 100)).toBeLessThan(4);
});

test("selected words are quoted with a question", async () => {
  const ask = page.getByRole("button", { name: "Ask ann" });
  // A whole paragraph, up to the person's next message with its buttons.
  await page.getByText("Answer 58.").click({ clickCount: 3 });
  await ask.waitFor();
  // The second selection takes the place of the first, so the message at the end must quote answer
  // 59 and not 58.
  await page.getByText("Answer 59.").click({ clickCount: 3 });
  await ask.click();
  // It leaves with its words, and typing brings both back.
  await page.locator(".chat-log").hover();
  await page.mouse.wheel(0, -2000);
  await page.locator(".ask-selection.away").waitFor({ state: "attached" });
  await page.keyboard.type("really?");
  await page.locator(".ask-selection:not(.away)").waitFor();
  // The first Enter puts the quote and the question into the message box, which takes the focus.
  // The second one sends the message.
  await page.keyboard.press("Enter");
  await page.locator(".cm-content:focus").waitFor();
  await page.keyboard.press("Enter");
  // The dot doesn't match a line break, so the whole paragraph has to stand on one quoted line,
  // with an empty line before the question.
  await soon(sent).toMatch(/^> Answer 59\. .*\n\nreally\?$/);
});

test("a question about words that left the conversation stays in sight", async () => {
  await page.getByText("Answer 59.").click({ clickCount: 3 });
  await page.getByRole("button", { name: "Ask ann" }).click();
  await page.keyboard.type("really?");
  // Rewinding to the question takes its answer out of the conversation while the words selected in
  // it are still being asked about.
  await back("Question 59", "rewind");
  await page.getByText("Answer 59.").waitFor({ state: "detached" });
  await page.locator(".chat-log").hover();
  const at = () => page.locator(".chat-log").evaluate((log) => log.scrollTop);
  const before = await at();
  await page.mouse.wheel(0, -300);
  await soon(async () => (await at()) < before).toBe(true);
  await page.waitForTimeout(100);
  // Compares the whole attribute, so an added `away`, which scrolling gives to a question whose
  // words are out of sight, would fail here.
  expect(await page.locator(".ask-selection").getAttribute("class")).toBe("ask-selection open");
});

test("search finds words in rows that aren't drawn yet, the newest first", async () => {
  for (let i = 0; i < 60; i++) await says(`Extra ${i}`);
  await page.keyboard.press("Control+f");
  await page.keyboard.type("question 1");
  const count = page.locator(".chat-count");
  // The words match Question 1 and Questions 10 to 19, which makes 11, whatever the case of the
  // letters. The search begins at the newest match, the last in the count.
  await soon(() => count.innerText()).toBe("11 of 11");
  await page.keyboard.press("Shift+Enter");
  // Going on from the last match wraps round to the first, the oldest one.
  await soon(() => count.innerText()).toBe("1 of 11");
  // The anchors keep Questions 10 to 19 out. The row has to be drawn for this to find it, and its
  // top must lie below the upper edge of the window.
  const row = page.locator(".said", { hasText: /^Question 1$/ });
  expect(await row.evaluate((one) => one.getBoundingClientRect().top)).toBeGreaterThan(0);
  await page.keyboard.press("Escape");
  // The rows drawn for the search are let go when it closes.
  await soon(() => page.locator(".rows > *").count()).toBeLessThan(180);
});
