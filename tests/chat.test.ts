// The chat in the system's browser, over a made-up main process.
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import type { Unsent } from "../src/shared/unsent";
import { holdAnswer } from "./stage/browser";
import { type Held, inChat, soon } from "./support/chat";
import { onStage } from "./support/stage";
import { read } from "./support/window";

const stage = onStage();
let page: Page;
beforeEach(async () => {
  page = await stage.open("chat/live");
  // Keys go to whatever has the focus, so no test may type before the editor has it.
  await page.locator(".cm-content:focus").waitFor();
});

/**
 * Takes a function, not the page itself: each test gets a new page, and some open another one
 * midway.
 */
const { live, refuse, asked, back, box, sent, pending } = inChat(() => page);

test("a message leaves the box at once; a refused one comes back before what was written since", async () => {
  // From here a sent message stays pending until the test answers it with refuse.
  await page.evaluate(() => (window as unknown as Held).live.hold());
  await page.keyboard.type("first");
  // Shift+Enter only breaks the line, so both lines leave as one message.
  await page.keyboard.press("Shift+Enter");
  await page.keyboard.type("line two");
  await page.keyboard.press("Enter");
  await soon(pending).toEqual(["first\nline two"]);
  await page.keyboard.type("and ano");
  await refuse("Wake it first.");
  // The refused message is put above the words typed since, on lines of its own.
  await soon(box).toBe("first\nline two\nand ano");
  // The caret stayed with what was being written.
  await page.keyboard.type("ther");
  // "and ano" and "ther" join up only if the caret wasn't moved by the text put in above it.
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
  await soon(async () => (await pending()).at(-1)).toBe("second");
  await page.evaluate(() => {
    // A plain div that can take the focus: neither an input nor editable, so a check for form
    // fields alone would miss it.
    const editor = Object.assign(document.createElement("div"), { className: "code", role: "textbox", tabIndex: 0 });
    document.body.append(editor);
    editor.focus();
  });
  await refuse("Wake it first.");
  await soon(box).toBe("second");
  // The message is back in the box, but the focus must not have followed it there.
  expect(await page.locator(".code:focus").count()).toBe(1);
});

test("what is typed is kept, and a message that was sent is no draft any more, even if the window goes at once", async () => {
  // Every draft that was handed over for keeping, oldest first; the last one is what a restart
  // would find.
  const kept = async () => (await asked("unsent:keep")).map(([, unsent]) => (unsent as Unsent).boxed);
  const boxed = async () => (await kept()).at(-1);
  await page.keyboard.type("once");
  await soon(boxed).toMatchObject([{ words: "once" }]);
  // Nothing waits for the end of a word: the browser may be killed.
  expect((await kept())[0]).toMatchObject([{ words: "o" }]);
  await page.keyboard.press("Enter");
  // Checked without polling: the draft has to be cleared by the time the key press is done.
  expect(await boxed()).toEqual([]);
  // Puts the whole word in at once, and the window is told to go right after it, which leaves no
  // time for a delayed save.
  await page.keyboard.insertText("again");
  await page.evaluate(() => dispatchEvent(new Event("pagehide")));
  expect(await boxed()).toMatchObject([{ words: "again" }]);
});

test("queued messages are taken back into the box, after the draft", async () => {
  // While the agent runs, messages queue up and can still be taken back.
  await live({ activity: "running" });
  for (const text of ["one", "two"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  await soon(pending).toEqual(["one", "two"]);
  await page.keyboard.type("draft");
  await page.getByRole("button", { name: "Take back" }).click();
  // The draft stays first, then each queued message follows on its own line in the order it was
  // sent.
  await soon(box).toBe("draft\none\ntwo");
  await soon(pending).toEqual([]);
});

test("Esc closes the innermost thing first, and stops the agent last", async () => {
  // Gives the history an entry, which ArrowUp brings back further down.
  await page.keyboard.type("sent before");
  await page.keyboard.press("Enter");
  await soon(box).toBe("");
  await page.evaluate(() =>
    (window as unknown as Held).stage.push("btw", "agent-0", { question: "which branch?", answer: null }),
  );
  await live({ activity: "running", need: { kind: "trust", path: "/home/kim/shop" } });
  // Listed in the order in which Escape has to close them; open() keeps that order.
  const there = {
    suggestions: page.getByRole("listbox", { name: "Suggestions" }),
    history: page.locator(".history-hint"),
    side: page.getByRole("region", { name: "Side question" }),
    need: page.locator(".inline-need"),
  };
  await there.need.waitFor();
  // The waiting card may have the keyboard, and the following keys are meant for the box.
  await page.locator(".cm-content").focus();
  await page.keyboard.press("ArrowUp");
  await there.history.waitFor();
  await page.keyboard.type("/re");
  // It doesn't matter whether suggestions open here, so a miss is swallowed. What counts is the
  // next "/re", typed at the end of the text after a blank.
  await there.suggestions.waitFor({ timeout: 1000 }).catch(() => {});
  await page.keyboard.press("End");
  await page.keyboard.type(" /re");
  await there.suggestions.waitFor();

  const open = async () => {
    const all = await Promise.all(Object.entries(there).map(async ([name, one]) => ((await one.count()) ? name : "")));
    return all.filter(Boolean);
  };
  const all = await open();
  // All four have to be open at the start, or the loop would prove less than it seems to.
  expect(all).toEqual(["suggestions", "history", "side", "need"]);
  // After the first Escape slice(1) leaves history, side and need; after the fourth nothing is
  // left. The agent must not have been interrupted at any of these steps.
  for (let closed = 1; closed <= 4; closed++) {
    await page.keyboard.press("Escape");
    await soon(open).toEqual(all.slice(closed));
    expect(await asked("chat:interrupt")).toEqual([]);
  }
  // With nothing left to close, the fifth press is the one that stops the agent.
  await page.keyboard.press("Escape");
  await soon(() => asked("chat:interrupt")).toHaveLength(1);
});

test("the same offers begin at the first again in the next message", async () => {
  const chosen = page.getByRole("listbox", { name: "Suggestions" }).locator("[aria-selected=true]");
  await page.locator(".cm-content").focus();
  await page.keyboard.type("/re");
  await chosen.waitFor();
  // Remembered by its text, so the test doesn't depend on which suggestion comes first.
  const first = await chosen.textContent();
  await page.keyboard.press("ArrowDown");
  await soon(() => chosen.textContent()).not.toBe(first);
  // Emptying the box closes the list. The same letters then have to start at the top again, not at
  // the entry the arrow had reached.
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.press("Delete");
  await soon(() => chosen.count()).toBe(0);
  await page.keyboard.type("/re");
  await soon(() => chosen.textContent()).toBe(first);
});

test("files that the agent has made meanwhile put no other one under the person's Enter", async () => {
  const list = page.getByRole("listbox", { name: "Suggestions" });
  // Keeps the answer with the files back until looks() is called, so the list first shows without
  // the late file.
  const looks = await holdAnswer(page, "code:mention-files");
  const made = (...files: string[]) =>
    page.evaluate((made) => {
      const { line } = (window as unknown as Held).stage;
      const { ask } = line;
      // Wraps the page's line to the main process and puts the new files in front of the real
      // answer, where they could push the others down. A second call wraps the first, so earlier
      // files stay in.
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
  // The late file arrives only after the choice was made. Enter must take the chosen file, not
  // whatever now stands at its position.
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
  // Quotes a passage with a note by the event that the chat listens for, without selecting text by
  // mouse.
  await page.evaluate(() => {
    const detail = { text: "It goes on for a while.", note: "Why?" };
    document.querySelector(".chat")!.dispatchEvent(new CustomEvent("qm-quote", { detail }));
  });
  await page.keyboard.type("tell me");
  await page.keyboard.press("Enter");
  await soon(pending).toHaveLength(1);
  await live({ activity: "thinking" });
  await page.keyboard.press("Escape");
  // The second argument of the first interrupt is the text of the message that was stopped.
  const [[, text]] = (await asked("chat:interrupt")) as [[string, string]];
  // Quote, note and typed words are sent as one text, with blank lines between them.
  expect(text).toBe("> It goes on for a while.\n\nWhy?\n\ntell me");
  await back(text, "stop");
  // Coming back, that text is taken apart again: only the typed words are in the box, and the
  // quote is an item of its own.
  await soon(box).toBe("tell me");
  expect(await page.locator(".quotes li").count()).toBe(1);
  expect(await pending()).toEqual([]);
});

test("the keyboard goes to the message box when what had it is gone, and Send can't be pressed into a stop", async () => {
  const focused = page.locator(".cm-content:focus");
  // The search field takes the keyboard and is gone after Escape, so the focus has to find its way
  // back.
  await page.keyboard.press("Control+f");
  await page.locator(".chat-tools input:focus").waitFor();
  await page.keyboard.press("Escape");
  await focused.waitFor();
  // Scrolling up brings the "Latest" button, which has the focus when it is clicked and then
  // disappears.
  await page.locator(".chat-log").hover();
  await page.mouse.wheel(0, -400);
  await page.getByRole("button", { name: "Latest" }).click();
  await focused.waitFor();
  await page.keyboard.type("hello");
  // The first click sends and empties the box. The second lands on the same spot, where it must
  // not interrupt the agent.
  await page.getByRole("button", { name: "Send" }).dblclick();
  await focused.waitFor();
  await page.keyboard.type("and more ");
  await soon(box).toBe("and more ");
  expect(await asked("chat:interrupt")).toEqual([]);

  await live({ activity: "asleep", asleep: true });
  await page.locator(".composer.asleep").waitFor();
  // Typed without a click: the words join the draft that the sleeping agent's composer shows.
  await page.keyboard.type("words");
  await page.locator(".composer.asleep q", { hasText: "and more words" }).waitFor();

  // Whoever types elsewhere goes on there when the agent wakes.
  await page.keyboard.press("Control+f");
  await page.keyboard.type("ans");
  await live({ activity: "idle", asleep: false });
  await page.locator(".cm-content").waitFor();
  // "ans" and "wer" end up in one field only if waking left the focus in the search.
  await page.keyboard.type("wer");
  expect(await page.locator(".chat-tools input").inputValue()).toBe("answer");

  // Whoever chooses in a menu sends no draft with Enter.
  await live({ activity: "asleep", asleep: true });
  await page.getByRole("button", { name: "Conversation tools" }).click();
  const entry = page.locator("[role=menuitem]:focus");
  await entry.waitFor();
  await live({ activity: "idle", asleep: false });
  await page.locator(".cm-content").waitFor();
  // Gives the returning editor time to grab the focus, which it must not do while a menu entry has
  // it.
  await page.waitForTimeout(100);
  expect(await entry.count()).toBe(1);
});

test("what is typed to a sleeping agent waits for it, and Enter wakes it", async () => {
  await page.evaluate(() => {
    const { live } = window as unknown as Held;
    let tries = 0;
    // Defined inside the page, as a function can't be passed into it. The first try fails and the
    // second wakes the agent.
    const onWake = async () => {
      if (++tries === 1) throw new Error("Its folder is gone.");
      live.set({ activity: "idle", asleep: false });
    };
    live.set({ activity: "asleep", asleep: true, onWake });
  });
  await page.getByText("ann is asleep.").waitFor();
  await page.keyboard.type("Look at 3 more orders");
  await page.locator(".composer.asleep q", { hasText: "Look at 3 more orders" }).waitFor();
  await page.keyboard.press("Enter");
  const refusal = page.getByRole("alert").getByText("Its folder is gone.");
  await refusal.waitFor();
  // After the refusal the same key tries again; the refusal goes, and the words are still a draft.
  await page.keyboard.press("Enter");
  await page.locator(".composer .cm-content:focus").waitFor();
  await refusal.waitFor({ state: "detached" });
  await soon(box).toBe("Look at 3 more orders");
});

test("a double click selects the word under it, though its line then shows its markers", async () => {
  // The second line holds the caret, so the first is drawn without its markers.
  await page.keyboard.insertText("some **bold words** and `code` then the target here\nlast");
  const line = page.locator(".cm-line").first();
  await soon(() => line.innerText()).toBe("some bold words and code then the target here");
  const { x, y } = await line.evaluate((element) => {
    // The last text node is the part after the code, and "target" is six letters long. The middle
    // of that range is where the mouse goes.
    const text = element.lastChild as Text;
    const range = new Range();
    range.setStart(text, text.data.indexOf("target"));
    range.setEnd(text, text.data.indexOf("target") + 6);
    const { left, top, width, height } = range.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  });
  // The first click moves the caret into the line, whose markers then appear and push the text
  // along. The second click hits the same point, and the word that was under it at first must
  // still be selected.
  await page.mouse.dblclick(x, y, { delay: 40 });
  expect(await page.evaluate(() => getSelection()!.toString())).toBe("target");
  await soon(() => line.innerText()).toContain("**bold words**");
});

test("two views of an agent share its message box, and the one in use keeps the keyboard", async () => {
  // This test needs another stage, so the page from beforeEach is given up. Later calls go to the
  // new one through the shared variable.
  await page.close();
  page = await stage.open("chat/twice");
  const boxes = page.locator(".cm-content");
  await boxes.first().click();
  await page.keyboard.type("what is /re");
  // Both views hold the same text, but only the one in use may offer suggestions.
  expect(await page.locator(".suggestions:visible").count()).toBe(1);
  await page.evaluate(() => {
    const detail = { text: "a line" };
    document.querySelector(".chat")!.dispatchEvent(new CustomEvent("qm-quote", { detail }));
  });
  await page.waitForTimeout(100);
  // Completes "/re" to "/review", which shows that neither the quote nor the second view took the
  // keyboard or moved the caret.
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
  // Runs of line breaks count as one, so this compares the order and wording of the entries but
  // not their spacing.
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
  // The mark on the body has to go while the chat is out of sight and be back once it is shown.
  await soon(plans).toBeUndefined();
  await live({ visible: true });
  await soon(plans).toBe("1");
  // The field kept its text although the chat was hidden in between.
  expect(await page.getByLabel("Note").inputValue()).toBe("before tax");
});
