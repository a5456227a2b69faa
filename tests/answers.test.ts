// What an agent asks in its chat, beside the message that is being written there, over a made-up main process.
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { type Held, inChat, soon } from "./support/chat";
import { onStage } from "./support/stage";
import { holdClock, read } from "./support/window";

const stage = onStage();
let page: Page;
beforeEach(async () => {
  page = await stage.open("chat/live");
  await page.locator(".cm-content:focus").waitFor();
});

const { live, refuse, asked, box } = inChat(() => page);

test("a message that is begun when a question has just come answers nothing", async () => {
  await page.evaluate(() => {
    const options = ["Yes", "No"].map((label) => ({ label, description: "" }));
    const questions = [{ question: "Delete the old rows?", header: "Rows", multiSelect: false, options }];
    (window as unknown as Held).live.set({ activity: "waiting", need: { kind: "question", questions } });
  });
  await page.locator(".questions :focus").waitFor();
  // Long enough to have been read.
  await read(page);
  await page.keyboard.type("/fix it 2 ");
  await soon(box).toBe("/fix it 2 ");
  expect(await page.getByRole("radio", { checked: true }).count()).toBe(0);
  // What is pasted while nothing takes text belongs there, too.
  for (const keys of ["Control+a", "Control+x"]) await page.keyboard.press(keys);
  await page.locator(".chat-log").focus();
  await page.keyboard.press("Control+v");
  await soon(box).toBe("/fix it 2 ");
});

test("what the agent asks is answered by keys alone, and by none that was meant for a message", async () => {
  const ask = (id: string) =>
    page.evaluate((id) => {
      const request = { id, agentId: "agent-0", sessionId: "s", tool: "Bash", detail: "make" };
      const all = window as unknown as Held & { decided: string[] };
      all.decided ??= [];
      const needActions = { decide: (card: string, decision: string) => all.decided.push(`${card} ${decision}`) };
      all.live.set({ need: { kind: "permission", request }, needActions: needActions as never });
    }, id);
  const decided = () => page.evaluate(() => (window as unknown as { decided: string[] }).decided);
  const { keyboard } = page;
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  const card = page.locator(".need-panel:focus");

  const goOn = await holdClock(page);
  await ask("a");
  await card.waitFor();
  await press("1", "Enter");
  expect(await decided()).toEqual([]);
  await goOn();
  await read(page);
  // Each of these begins a message, whose Enter sends it.
  for (const message of ["1. First the tests", "2 files are left", "12 more"]) {
    await keyboard.type(message);
    await soon(box).toBe(message);
    await press("Enter");
    await press("Control+j");
    await card.waitFor();
  }
  expect((await asked("chat:send")).length).toBe(3);
  expect(await decided()).toEqual([]);
  await press("3", "Shift+D");
  await soon(box).toBe("3D");
  await press("Backspace", "Backspace", "Control+j");
  await card.waitFor();
  await press("2", "1", "Enter");
  expect(await decided()).toEqual(["a allow"]);

  // Who is writing goes on, and comes back to it.
  await press("Control+j");
  await keyboard.type("Then");
  await ask("b");
  await page.locator(".need-panel").waitFor();
  await read(page);
  await keyboard.type(" 1 thing");
  await press("Control+j");
  await card.waitFor();
  await press("Control+j");
  await keyboard.type(" more");
  await soon(box).toBe("Then 1 thing more");
  await press("Control+j", "2");
  // What a digit led to is no answer to what came since.
  await ask("c");
  await read(page);
  await press("Enter");
  expect(await decided()).toEqual(["a allow"]);
  // Closed, the key brings it back.
  await press("Escape");
  await page.getByRole("button", { name: "Show" }).waitFor();
  await press("Control+j");
  await read(page);
  await press("2", "Enter");
  expect(await decided()).toEqual(["a allow", "c deny"]);

  // Who comes to the agent comes to answer, and the draft stays what it is.
  await keyboard.type("s");
  await ask("d");
  await page.evaluate(() => (window as unknown as Held).live.come());
  await card.waitFor();
  await read(page);
  await press("1", "Enter");
  expect(await decided()).toEqual(["a allow", "c deny", "d allow"]);
  expect(await box()).toBe("Then 1 thing mores");
});

test("what was refused isn't held against the message once the prompt is answered, or the agent awake", async () => {
  await live({ activity: "waiting", need: { kind: "trust", path: "/home/kim/shop" } });
  await page.locator(".need-panel").waitFor();
  await page.locator(".cm-content").click();
  await page.evaluate(() => (window as unknown as Held).live.hold());
  await page.keyboard.type("hello");
  await page.keyboard.press("Enter");
  await refuse("Answer the menu first.");
  await page.locator(".chat-banner.bad").waitFor();
  await live({ activity: "idle", need: undefined });
  await page.locator(".chat-banner.bad").waitFor({ state: "detached" });
  expect(await box()).toBe("hello");

  // Right after it came back, Enter would send nothing.
  await read(page);
  // The agent's program ends before it has the message.
  await page.evaluate(() => (window as unknown as Held).live.hold());
  await page.keyboard.press("Enter");
  await live({ activity: "asleep", asleep: true });
  await refuse("Wake it first.");
  await page.locator(".chat-banner.bad").waitFor();
  await live({ activity: "idle", asleep: false });
  await page.locator(".chat-banner.bad").waitFor({ state: "detached" });
  expect(await box()).toBe("hello");
});

test("a message that is begun after an answer, or with nothing in the keyboard's way, goes into the box", async () => {
  const need = { kind: "trust", path: "/home/kim/shop" };
  await live({ activity: "waiting", need });
  await page.locator(".need-panel").waitFor();
  await read(page);
  await page
    .getByRole("button", { name: /^Trust|^Yes/ })
    .first()
    .click();
  await live({ activity: "idle", need: undefined });
  await page.locator(".need-panel").waitFor({ state: "detached" });
  await page.waitForTimeout(100);
  await page.keyboard.type("2 more");
  await soon(box).toBe("2 more");
  // Half a message goes on after the next answer, with a blank as with any letter.
  await live({ activity: "waiting", need });
  await page.locator(".need-panel").waitFor();
  await page.keyboard.press("Control+j");
  await live({ activity: "idle", need: undefined });
  await page.locator(".chat-log:focus").waitFor();
  await page.keyboard.type(" and then");
  await soon(box).toBe("2 more and then");
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await page.keyboard.type("s ");
  await soon(box).toBe("2 more and thens ");
  // And with a number, however long the next word takes.
  await live({ activity: "waiting", need });
  await page.locator(".need-panel").waitFor();
  await page.keyboard.press("Control+j");
  await live({ activity: "idle", need: undefined });
  await page.locator(".chat-log:focus").waitFor();
  await page.keyboard.type("30");
  await page.waitForTimeout(1100);
  await page.keyboard.type(" days");
  await soon(box).toBe("2 more and thens 30 days");
});
