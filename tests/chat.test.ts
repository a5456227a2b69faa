// The chat in the system's browser, over a made-up main process.
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { withoutSigns } from "../src/shared/pasted";
import type { Unsent } from "../src/shared/unsent";
import { holdAnswer, type OpenStage, openStage } from "./stage/browser";
import type { Stage } from "./stage/stage";
import type { LiveChat } from "./stage/views/chat";
import { holdClock, read } from "./support/window";

type Held = { stage: Stage; live: LiveChat };

let stage: OpenStage;
let page: Page;
beforeAll(async () => {
  stage = await openStage();
});
afterAll(() => stage.close());
beforeEach(async () => {
  page = await stage.open("chat/live");
  await page.locator(".cm-content:focus").waitFor();
});
afterEach(() => page.close());

const live = (props: Record<string, unknown>) =>
  page.evaluate((more) => (window as unknown as Held).live.set(more), props);
const refuse = (sentence: string) => page.evaluate((text) => (window as unknown as Held).live.refuse(text), sentence);
const asked = (channel: string) =>
  page.evaluate(
    (name) => (window as unknown as Held).stage.asked.filter((one) => one.channel === name).map((one) => one.args),
    channel,
  );
/** The agent's conversation grows by one reply. */
const says = (text: string) =>
  page.evaluate((words) => {
    const item = { kind: "assistant" as const, id: `new-${Math.random()}`, at: Date.now(), text: words };
    (window as unknown as Held).stage.push("chat-items", "agent-0", "session-0", [item]);
  }, text);
const back = (text: string, reason: "stop" | "rewind") =>
  page.evaluate(
    ([words, why]) => {
      const { stage } = window as unknown as Held;
      stage.push("chat-unsaid", "agent-0", words, why);
      stage.push("composer-prefill", "agent-0", words, why);
    },
    [text, reason] as const,
  );

const box = () => page.locator(".cm-content").getAttribute("data-text");
/** The words that were sent last. */
const sent = async () => withoutSigns(`${(await asked("chat:send")).at(-1)?.[1]}`);
const pending = () => page.locator(".msg.pending .said").allInnerTexts();
/** Pixels between what is shown and the end. */
const gap = () =>
  page.locator(".chat-log").evaluate((log) => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight));
const soon = (what: () => Promise<unknown>) => expect.poll(what, { interval: 30 });

test("a message leaves the box at once; a refused one comes back before what was written since", async () => {
  await page.evaluate(() => (window as unknown as Held).live.hold());
  await page.keyboard.type("first");
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.type("line two");
  await page.keyboard.press("Enter");
  await soon(pending).toEqual(["first\nline two"]);
  await page.keyboard.type("and ano");
  await refuse("Wake it first.");
  await soon(box).toBe("first\nline two\nand ano");
  // The caret stayed with what was being written.
  await page.keyboard.type("ther");
  await soon(box).toBe("first\nline two\nand another");
  expect(await page.locator(".chat-banner").innerText()).toContain("Wake it first.");
  expect(await pending()).toEqual([]);

  await refuse("");
  // Right after it came back, Enter would send what was written since alone.
  await read(page);
  await page.keyboard.press("Enter");
  await soon(box).toBe("");
  await soon(sent).toBe("first\nline two\nand another");
  expect(await page.locator(".chat-banner").count()).toBe(0);

  // Whoever writes code meanwhile goes on there: what hears that is no field.
  await page.evaluate(() => (window as unknown as Held).live.hold());
  await page.keyboard.type("second");
  await page.keyboard.press("Enter");
  await soon(pending).toEqual(["second"]);
  await page.evaluate(() => {
    const editor = Object.assign(document.createElement("div"), { className: "code", role: "textbox", tabIndex: 0 });
    document.body.append(editor);
    editor.focus();
  });
  await refuse("Wake it first.");
  await soon(box).toBe("second");
  expect(await page.locator(".code:focus").count()).toBe(1);
});

test("what is typed is kept, and a message that was sent is no draft any more, even if the window goes at once", async () => {
  const boxed = async () => ((await asked("unsent:keep")).at(-1)?.[1] as Unsent | undefined)?.boxed;
  await page.keyboard.type("once");
  await soon(boxed).toMatchObject([{ words: "once" }]);
  await page.keyboard.press("Enter");
  expect(await boxed()).toEqual([]);
  await page.keyboard.insertText("again");
  await page.evaluate(() => dispatchEvent(new Event("pagehide")));
  expect(await boxed()).toMatchObject([{ words: "again" }]);
});

test("growing rows keep the end in sight; only the reader leaves it", async () => {
  await soon(gap).toBeLessThan(2);
  await says("one more");
  await page.getByText("one more").waitFor();
  await soon(gap).toBeLessThan(2);

  // A swipe over a wide table is never quite level.
  await page.locator(".chat-log").hover();
  for (let i = 0; i < 3; i++) await page.mouse.wheel(-150, -4);
  await says("beside the table");
  await page.getByText("beside the table").waitFor();
  await soon(gap).toBeLessThan(2);

  await page.mouse.wheel(0, -400);
  await page.getByRole("button", { name: "Latest" }).waitFor();
  await page.waitForTimeout(400);
  const top = () => page.getByText("Answer 58.").evaluate((row) => Math.round(row.getBoundingClientRect().top));
  const before = await top();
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
  const first = (await log.locator(".rows [data-row]").first().getAttribute("data-row"))!;
  for (let i = 0; i < 150; i++) await says(`Later ${i}`);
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
  expect(await page.getByText("meanwhile").count()).toBe(0);
  await live({ visible: true });
  await page.getByText("meanwhile").waitFor();
  expect(await top()).toBe(before);
  await page.locator(".cm-content:focus").waitFor();
  await page.keyboard.type("ought");
  expect(await box()).toBe("half a thought");
});

test("earlier rows come in above what is read, which stays where it is", async () => {
  for (let i = 0; i < 60; i++) await says(`Extra ${i}`);
  await page.getByText("Extra 59").waitFor();
  const rows = () => page.locator(".rows > *").count();
  const before = await rows();
  expect(before).toBeLessThan(180);
  const log = page.locator(".chat-log");
  await log.hover();
  await page.mouse.wheel(0, 600 - (await log.evaluate((element) => element.scrollTop)));
  await page.waitForTimeout(500);
  const [text] = /Answer \d+\./.exec(await page.locator(".msg.assistant").nth(2).innerText())!;
  const top = async () => (await page.getByText(text).boundingBox())!.y;
  let from = 0;
  for (let i = 0; i < 20 && (await rows()) === before; i++) {
    from = await top();
    await page.mouse.wheel(0, -100);
    await page.waitForTimeout(300);
  }
  expect(await rows()).toBe(180);
  expect(Math.abs((await top()) - from - 100)).toBeLessThan(4);
});

test("queued messages are taken back into the box, after the draft", async () => {
  await live({ activity: "running" });
  for (const text of ["one", "two"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  await soon(pending).toEqual(["one", "two"]);
  await page.keyboard.type("draft");
  await page.getByRole("button", { name: "Take back" }).click();
  await soon(box).toBe("draft\none\ntwo");
  await soon(pending).toEqual([]);
});

test("Esc closes the innermost thing first, and stops the agent last", async () => {
  await page.keyboard.type("sent before");
  await page.keyboard.press("Enter");
  await soon(box).toBe("");
  await page.evaluate(() =>
    (window as unknown as Held).stage.push("btw", "agent-0", { question: "which branch?", answer: null }),
  );
  await live({ activity: "running", need: { kind: "trust", path: "/home/kim/shop" } });
  const there = {
    suggestions: page.getByRole("listbox", { name: "Suggestions" }),
    history: page.locator(".history-hint"),
    side: page.getByRole("region", { name: "Side question" }),
    need: page.locator(".inline-need"),
  };
  await there.need.waitFor();
  await page.locator(".cm-content").focus();
  await page.keyboard.press("ArrowUp");
  await there.history.waitFor();
  await page.keyboard.type("/re");
  await there.suggestions.waitFor({ timeout: 1000 }).catch(() => {});
  await page.keyboard.press("End");
  await page.keyboard.type(" /re");
  await there.suggestions.waitFor();

  const open = async () => {
    const all = await Promise.all(Object.entries(there).map(async ([name, one]) => ((await one.count()) ? name : "")));
    return all.filter(Boolean);
  };
  const all = await open();
  expect(all).toEqual(["suggestions", "history", "side", "need"]);
  for (let closed = 1; closed <= 4; closed++) {
    await page.keyboard.press("Escape");
    await soon(open).toEqual(all.slice(closed));
    expect(await asked("chat:interrupt")).toEqual([]);
  }
  await page.keyboard.press("Escape");
  await soon(() => asked("chat:interrupt")).toHaveLength(1);
});

test("the same offers begin at the first again in the next message", async () => {
  const chosen = page.getByRole("listbox", { name: "Suggestions" }).locator("[aria-selected=true]");
  await page.locator(".cm-content").focus();
  await page.keyboard.type("/re");
  await chosen.waitFor();
  const first = await chosen.textContent();
  await page.keyboard.press("ArrowDown");
  await soon(() => chosen.textContent()).not.toBe(first);
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.press("Delete");
  await soon(() => chosen.count()).toBe(0);
  await page.keyboard.type("/re");
  await soon(() => chosen.textContent()).toBe(first);
});

test("files that the agent has made meanwhile put no other one under the person's Enter", async () => {
  const list = page.getByRole("listbox", { name: "Suggestions" });
  const looks = await holdAnswer(page, "code:mention-files");
  const made = (...files: string[]) =>
    page.evaluate((made) => {
      const { line } = (window as unknown as Held).stage;
      const { ask } = line;
      line.ask = async (channel, args) => {
        const answer = await ask(channel, args);
        return channel === "code:mention-files" ? [...made, ...(answer as string[])] : answer;
      };
    }, files);
  await page.locator(".cm-content").focus();
  await made("src/cart/late.ts");
  await page.keyboard.type("@src/c");
  for (let i = 0; i < 2; i++) await page.keyboard.press("ArrowDown");
  await list.locator("[aria-selected=true]", { hasText: "total.test.ts" }).waitFor();
  await looks();
  await list.getByText("src/cart/late.ts").waitFor();
  await page.keyboard.press("Enter");
  await soon(box).toBe("@src/cart/total.test.ts ");

  // The first one is what Enter takes where no arrow was pressed.
  const looksAgain = await holdAnswer(page, "code:mention-files");
  await made("src/tax.late.ts");
  await page.keyboard.type("@src/t");
  await list.locator("[aria-selected=true]", { hasText: "src/tax.ts" }).waitFor();
  await looksAgain();
  await list.getByText("src/tax.late.ts").waitFor();
  await page.keyboard.press("Enter");
  await soon(box).toBe("@src/cart/total.test.ts @src/tax.ts ");
});

test("a stopped message leaves the conversation and comes back as it was put together", async () => {
  await page.evaluate(() => {
    const detail = { text: "It goes on for a while.", note: "Why?" };
    document.querySelector(".chat")!.dispatchEvent(new CustomEvent("qm-quote", { detail }));
  });
  await page.keyboard.type("tell me");
  await page.keyboard.press("Enter");
  await soon(pending).toHaveLength(1);
  await live({ activity: "thinking" });
  await page.keyboard.press("Escape");
  const [[, text]] = (await asked("chat:interrupt")) as [[string, string]];
  expect(text).toBe("> It goes on for a while.\n\nWhy?\n\ntell me");
  await back(text, "stop");
  await soon(box).toBe("tell me");
  expect(await page.locator(".quotes li").count()).toBe(1);
  expect(await pending()).toEqual([]);
});

test("selected words are quoted with a question", async () => {
  const ask = page.getByRole("button", { name: "Ask ann" });
  // A whole paragraph, up to the person's next message with its buttons.
  await page.getByText("Answer 58.").click({ clickCount: 3 });
  await ask.waitFor();
  await page.getByText("Answer 59.").click({ clickCount: 3 });
  await ask.click();
  // It leaves with its words, and typing brings both back.
  await page.locator(".chat-log").hover();
  await page.mouse.wheel(0, -2000);
  await page.locator(".ask-selection.away").waitFor({ state: "attached" });
  await page.keyboard.type("really?");
  await page.locator(".ask-selection:not(.away)").waitFor();
  await page.keyboard.press("Enter");
  await page.locator(".cm-content:focus").waitFor();
  await page.keyboard.press("Enter");
  await soon(sent).toMatch(/^> Answer 59\. .*\n\nreally\?$/);
});

test("a question about words that left the conversation stays in sight", async () => {
  await page.getByText("Answer 59.").click({ clickCount: 3 });
  await page.getByRole("button", { name: "Ask ann" }).click();
  await page.keyboard.type("really?");
  await back("Question 59", "rewind");
  await page.getByText("Answer 59.").waitFor({ state: "detached" });
  await page.locator(".chat-log").hover();
  const at = () => page.locator(".chat-log").evaluate((log) => log.scrollTop);
  const before = await at();
  await page.mouse.wheel(0, -300);
  await soon(async () => (await at()) < before).toBe(true);
  await page.waitForTimeout(100);
  expect(await page.locator(".ask-selection").getAttribute("class")).toBe("ask-selection open");
});

test("search finds words in rows that aren't drawn yet, the newest first", async () => {
  for (let i = 0; i < 60; i++) await says(`Extra ${i}`);
  await page.keyboard.press("Control+f");
  await page.keyboard.type("question 1");
  const count = page.locator(".chat-count");
  await soon(() => count.innerText()).toBe("11 of 11");
  await page.keyboard.press("Shift+Enter");
  await soon(() => count.innerText()).toBe("1 of 11");
  const row = page.locator(".said", { hasText: /^Question 1$/ });
  expect(await row.evaluate((one) => one.getBoundingClientRect().top)).toBeGreaterThan(0);
  await page.keyboard.press("Escape");
  await soon(() => page.locator(".rows > *").count()).toBeLessThan(180);
});

test("the keyboard goes to the message box when what had it is gone, and Send can't be pressed into a stop", async () => {
  const focused = page.locator(".cm-content:focus");
  await page.keyboard.press("Control+f");
  await page.locator(".chat-tools input:focus").waitFor();
  await page.keyboard.press("Escape");
  await focused.waitFor();
  await page.locator(".chat-log").hover();
  await page.mouse.wheel(0, -400);
  await page.getByRole("button", { name: "Latest" }).click();
  await focused.waitFor();
  await page.keyboard.type("hello");
  await page.getByRole("button", { name: "Send" }).dblclick();
  await focused.waitFor();
  await page.keyboard.type("and more ");
  await soon(box).toBe("and more ");
  expect(await asked("chat:interrupt")).toEqual([]);

  await live({ activity: "asleep", asleep: true });
  await page.locator(".composer.asleep").waitFor();
  await page.keyboard.type("words");
  await page.locator(".composer.asleep q", { hasText: "and more words" }).waitFor();

  // Whoever types elsewhere goes on there when the agent wakes.
  await page.keyboard.press("Control+f");
  await page.keyboard.type("ans");
  await live({ activity: "idle", asleep: false });
  await page.locator(".cm-content").waitFor();
  await page.keyboard.type("wer");
  expect(await page.locator(".chat-tools input").inputValue()).toBe("answer");

  // Whoever chooses in a menu sends no draft with Enter.
  await live({ activity: "asleep", asleep: true });
  await page.getByRole("button", { name: "Conversation tools" }).click();
  const entry = page.locator("[role=menuitem]:focus");
  await entry.waitFor();
  await live({ activity: "idle", asleep: false });
  await page.locator(".cm-content").waitFor();
  await page.waitForTimeout(100);
  expect(await entry.count()).toBe(1);
});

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

test("what is typed to a sleeping agent waits for it, and Enter wakes it", async () => {
  await page.evaluate(() => {
    const { live } = window as unknown as Held;
    const onWake = () => live.set({ activity: "idle", asleep: false });
    live.set({ activity: "asleep", asleep: true, onWake });
  });
  await page.getByText("ann is asleep.").waitFor();
  await page.keyboard.type("Look at 3 more orders");
  await page.locator(".composer.asleep q", { hasText: "Look at 3 more orders" }).waitFor();
  await page.keyboard.press("Enter");
  await page.locator(".composer .cm-content:focus").waitFor();
  await soon(box).toBe("Look at 3 more orders");
});

test("a double click selects the word under it, though its line then shows its markers", async () => {
  await page.keyboard.insertText("some **bold words** and `code` then the target here\nlast");
  const line = page.locator(".cm-line").first();
  await soon(() => line.innerText()).toBe("some bold words and code then the target here");
  const { x, y } = await line.evaluate((element) => {
    const text = element.lastChild as Text;
    const range = new Range();
    range.setStart(text, text.data.indexOf("target"));
    range.setEnd(text, text.data.indexOf("target") + 6);
    const { left, top, width, height } = range.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  });
  await page.mouse.dblclick(x, y, { delay: 40 });
  expect(await page.evaluate(() => getSelection()!.toString())).toBe("target");
  await soon(() => line.innerText()).toContain("**bold words**");
});

test("two views of an agent share its message box, and the one in use keeps the keyboard", async () => {
  await page.close();
  page = await stage.open("chat/twice");
  const boxes = page.locator(".cm-content");
  await boxes.first().click();
  await page.keyboard.type("what is /re");
  expect(await page.locator(".suggestions:visible").count()).toBe(1);
  await page.evaluate(() => {
    const detail = { text: "a line" };
    document.querySelector(".chat")!.dispatchEvent(new CustomEvent("qm-quote", { detail }));
  });
  await page.waitForTimeout(100);
  await page.keyboard.type("view");
  expect(await boxes.evaluateAll((all) => all.map((one) => (one as HTMLElement).dataset.text))).toEqual([
    "what is /review",
    "what is /review",
  ]);
  expect(await boxes.first().evaluate((one) => one === document.activeElement)).toBe(true);
});

test("what other folders bring stands in its places; out of sight it rests and keeps what was typed in it", async () => {
  await page.close();
  page = await stage.open("chat/parts");
  const log = page.getByRole("log");
  await log.getByText("Plan ended").waitFor();
  expect((await log.innerText()).split(/\n+/)).toEqual([
    "✓ Plan approved",
    "Added the task “Check the code”",
    "Noted 1 thing",
    "ann",
    "Copy",
    "I build it now.",
    "worked for 20s",
    "✓ Plan ended",
    "The branch needs an audit.",
  ]);
  await page.getByRole("button", { name: "Conversation tools" }).click();
  await page.getByRole("menuitem", { name: "Save notes" }).click();
  await page.getByRole("status").getByText("Notes saved").waitFor();

  const plans = () => page.evaluate(() => document.body.dataset.plans);
  await page.getByLabel("Note").fill("before tax");
  await live({ visible: false });
  await soon(plans).toBeUndefined();
  await live({ visible: true });
  await soon(plans).toBe("1");
  expect(await page.getByLabel("Note").inputValue()).toBe("before tax");
});
