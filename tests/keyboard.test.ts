// Where the keyboard is in the window, in a real browser, over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { PreviewState } from "../src/shared/preview";
import { askedOf, holdAnswer, typedInto } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";

const stage = onStage();
/**
 * Set by each test before the helpers are used, which read it at the time of the call. A test that
 * opens a second scene simply puts the new page here.
 */
let page: Page;

const asked = (channel: string) => askedOf(page, channel);
const selected = () => page.locator("[role=tab][aria-selected=true]").getAttribute("aria-label");

test("the keyboard alone reaches every part of the window", async () => {
  page = await stage.open("window/three");
  await page.keyboard.press("Control+Alt+2");
  expect(await selected()).toBe("Terminal");
  await page.keyboard.press("Control+Alt+1");
  expect(await selected()).toBe("Chat");

  await page.keyboard.press("Control+/");
  const sheet = page.getByRole("dialog", { name: "Keyboard shortcuts" });
  await sheet.waitFor();
  // Behind an open dialog the shortcut for the terminal has to do nothing. That can be told when
  // the dialog is closed: the chat is still selected.
  await page.keyboard.press("Control+Alt+2");
  await page.keyboard.press("Escape");
  await sheet.waitFor({ state: "detached" });
  expect(await selected()).toBe("Chat");

  await page.keyboard.press("Control+Alt+o");
  await page.getByRole("button", { name: "Show the office" }).waitFor();
  expect(await page.locator(".stage").isVisible()).toBe(false);
  await page.keyboard.press("Control+Alt+o");
  await page.locator(".stage").waitFor();

  await page.keyboard.press("Control+`");
  await page.locator("#terminal-drawer").waitFor();
  await page.keyboard.press("Control+`");
  await page.locator("#terminal-drawer").waitFor({ state: "hidden" });

  await page.keyboard.press("Control+Alt+s");
  expect(await asked("agent:sleep")).toEqual([["agent-0"]]);

  await page.keyboard.press("Control+Alt+b");
  const todos = page.getByRole("dialog", { name: "Todos", exact: true });
  await todos.waitFor();
  await page.keyboard.press("Control+Alt+b");
  await todos.waitFor({ state: "detached" });
});

test("the bar across the top is one stop, with the arrows inside; from there one finds words in the chat, too", async () => {
  page = await stage.open("window/three");
  const bar = page.getByRole("toolbar", { name: "Window" });
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));
  await bar.getByRole("button", { name: "Grid" }).focus();
  await page.keyboard.press("ArrowRight");
  // The button that the arrow led to is remembered by its name. Tab has to leave the whole bar,
  // and Shift+Tab has to come back to this button, not to the first or the last.
  const next = await focused();
  expect(next).not.toBe("Grid");
  await page.keyboard.press("Tab");
  expect(await bar.locator(":focus").count()).toBe(0);
  await page.keyboard.press("Shift+Tab");
  expect(await focused()).toBe(next);
  await page.keyboard.press("Control+f");
  await page.locator(".chat-tools input:focus").waitFor();
});

test("a conversation is one stop, too: arrows lead to the buttons of its rows, and Tab past them", async () => {
  page = await stage.open("window/three");
  const { keyboard } = page;
  const log = page.getByRole("log", { name: "Conversation with ann" });
  const copies = log.getByRole("button", { name: "Copy" });
  const box = page.locator(".composer .cm-content:focus");
  // The buttons need not be visible to be reached by the arrows, so it is enough that they are in
  // the document.
  await copies.first().waitFor({ state: "attached" });
  const has = (one: typeof log) => one.evaluate((element) => element === document.activeElement);
  await page.getByRole("button", { name: "Conversation tools" }).focus();
  await keyboard.press("Tab");
  expect(await has(log)).toBe(true);
  await keyboard.press("Tab");
  await box.waitFor();
  // The second key comes before the page has done anything else.
  await log.evaluate((element) => {
    element.focus();
    // Both keys are sent within one call, so no timer or frame of the page can come between them.
    // Keys made by a script move no focus by themselves; what happens is the work of the page's
    // own listeners, and the arrow has to lead to the last button in spite of the Tab before it.
    for (const key of ["Tab", "ArrowLeft"]) element.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  });
  expect(await has(copies.last())).toBe(true);
  await keyboard.press("ArrowLeft");
  expect(await has(copies.last())).toBe(false);
  // From a button within the conversation one Tab has to lead to the message, not to the next
  // button.
  await keyboard.press("Tab");
  await box.waitFor();
});

test("what is typed right behind the Esc that closes a dialog stands whole where one wrote before", async () => {
  page = await stage.open("window/three");
  const { keyboard } = page;
  await keyboard.press("Control+f");
  const search = page.locator(".chat-tools:visible input");
  await search.and(page.locator(":focus")).waitFor();
  await keyboard.press("Control+/");
  await page.getByRole("dialog", { name: "Keyboard shortcuts" }).waitFor();
  // The letters are sent without waiting for Escape to be answered, so they may arrive while the
  // dialog is still closing. Not even the first may be lost.
  await Promise.all([keyboard.press("Escape"), keyboard.type("totals")]);
  await expect.poll(() => search.inputValue()).toBe("totals");
});

test("a large window begins on its list", async () => {
  page = await stage.open("room/side");
  await page.locator("dialog .list-row:focus").waitFor();
});

test("the keyboard comes back from the palette to the shell that had it, else to the message", async () => {
  page = await stage.open("window/terminals");
  // These locators include the focus, so waiting for one of them means waiting for the keyboard to
  // be there, not just for the field to exist.
  const palette = page.locator("dialog.palette input:focus");
  const shell = page.locator("#terminal-drawer .xterm textarea:focus");
  await page.locator("#terminal-drawer .xterm-screen").first().click();
  await shell.waitFor();
  await page.keyboard.press("Control+k");
  await palette.waitFor();
  await page.keyboard.press("Escape");
  await shell.waitFor();
  // The focus is looked at a second time after a pause, as something that closes late could still
  // take it away.
  await page.waitForTimeout(200);
  expect(await shell.count()).toBe(1);
  // A tab takes no text, so from here the palette has no place of writing to go back to, and the
  // message is where the keyboard should end.
  await page.getByRole("tab", { name: "Chat" }).focus();
  await page.keyboard.press("Control+k");
  await palette.waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".composer .cm-content:focus").waitFor();
});

// Each case gives the shells that the page will be told of and the one that should get the
// letters. With an empty list a new shell is opened, which here has the id term:3.
test.each([
  ["the shell that runs", ["term:1"], "term:1"],
  ["a new one", [], "term:3"],
])(
  "what is typed after opening the terminals reaches %s, also before it is known which there are",
  async (_, running, id) => {
    page = await stage.open("window/late-terminals");
    // The scene holds back the answer about the shells; the test may give it when this function
    // exists. "make" is typed before that, so the letters have to be kept until there is a shell.
    await page.waitForFunction(() => "tellShells" in window);
    await page.keyboard.press("Control+`");
    await page.keyboard.type("make");
    await page.evaluate((ids) => (window as unknown as { tellShells(ids: string[]): void }).tellShells(ids), running);
    await expect.poll(() => typedInto(page, id)).toBe("make");
    // Now the keys go to a shell that is known. The exact text shows that the kept letters came
    // first and weren't sent twice.
    await page.keyboard.type(" it");
    await expect.poll(() => typedInto(page, id)).toBe("make it");
  },
);

test("a shell that ends takes no keyboard from a message, and one closed by a middle click pastes nothing into the next", async () => {
  page = await stage.open("window/terminals");
  const box = page.locator(".composer:visible .cm-content");
  await box.click();
  await page.keyboard.type("rm -r ");
  await page.evaluate(() => (window as unknown as { stage: Stage }).stage.push("pty-exit", "term:1"));
  // There were two tabs, so the second place is empty once one has gone. Waiting for that makes
  // sure that the end of the shell was dealt with before more is typed.
  await page.locator("#terminal-drawer [role=tab]").nth(1).waitFor({ state: "detached" });
  await page.keyboard.type("all");
  expect(await box.innerText()).toBe("rm -r all");

  await page.getByRole("button", { name: "New terminal in shop" }).click();
  const tabs = page.locator("#terminal-drawer [role=tab]");
  await tabs.nth(1).waitFor();
  // What is selected last is what some systems paste.
  await box.click({ clickCount: 3 });
  // A middle press closes the tab under the pointer. The selected words must not be pasted by it
  // into term:2, the shell that remains.
  await tabs.nth(1).click({ button: "middle" });
  await tabs.nth(1).waitFor({ state: "detached" });
  await page.waitForTimeout(200);
  expect(await typedInto(page, "term:2")).toBe("");
});

test("an agent that falls asleep leaves the keyboard to who goes through the window's buttons", async () => {
  page = await stage.open("window/three");
  const grid = page.getByRole("button", { name: "Grid", exact: true });
  await grid.focus();
  await page.evaluate(() => {
    const names = { agentId: "agent-0", sessionId: "session-0" };
    (window as unknown as { stage: Stage }).stage.push("agent-event", {
      type: "activity",
      ...names,
      activity: "asleep",
    });
  });
  // The button to wake the agent shows that the window has taken in the event. Looking at the
  // focus earlier could pass before anything had happened.
  await page.getByRole("button", { name: "Wake ann" }).waitFor();
  expect(await grid.evaluate((button) => button === document.activeElement)).toBe(true);
});

test("the grid has the keyboard that it was opened with, and a letter begins a message from there, too", async () => {
  page = await stage.open("window/three");
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  await page.getByRole("button", { name: "Grid", exact: true }).press("Enter");
  // A tile's label begins with the name of its agent, followed by more, so the pattern looks at
  // the beginning alone.
  await expect.poll(focused).toMatch(/^ann, /);
  await page.keyboard.press("Tab");
  expect(await focused()).toMatch(/^bob, /);
  // No field has the focus at this point. The first letter has to open the message and also be in
  // it, hence the whole "hi".
  await page.keyboard.type("hi");
  expect(await page.locator(".cm-content:focus").innerText()).toBe("hi");
});

test("a button says its hint to who comes to it, not when it gets the keyboard or the pointer back", async () => {
  page = await stage.open("window/three");
  const next = page.getByRole("button", { name: "Next agent" });
  // The hint is drawn as the text of a pseudo-element. Its computed content begins with a
  // quotation mark when there is a text, and is a word such as none when there isn't.
  const hint = () => next.evaluate((button) => getComputedStyle(button, "::after").content.startsWith('"'));
  // The focus is given by a script here, as when a closed dialog gives it back, and that must not
  // bring up the hint. Shift+Tab and Tab then come to the same button by hand, and it has to.
  await next.evaluate((button) => button.focus());
  await page.keyboard.press("Escape");
  expect(await hint()).toBe(false);
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Tab");
  expect(await hint()).toBe(true);

  await page.keyboard.press("Tab");
  await next.hover();
  expect(await hint()).toBe(true);
  await page.keyboard.press("Escape");
  expect(await hint()).toBe(false);
  // Escape has put the hint away while the pointer was still on the button. It takes leaving and
  // coming back for it to be shown again.
  await page.mouse.move(300, 300);
  await next.hover();
  expect(await hint()).toBe(true);
});

test("the keyboard goes into the agents' menu, stays as that is put in order, and comes back to its button", async () => {
  page = await stage.open("window/three");
  const button = page.getByRole("button", { name: "Agents", exact: true });
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    const told = new Promise<void>((tell) => Object.assign(window, { tell }));
    // The answer with the agents is held until the test calls tell(), so the menu first stands
    // with what the window knew already. Other requests go through untouched.
    line.ask = async (channel, args) => {
      const answer = await ask(channel, args);
      if (channel !== "list-agents") return answer;
      await told;
      // The times fall along the list, 9000, 8999 and so on, which gives the menu a new order to
      // take up when the answer is let through.
      return (answer as object[]).map((agent, i) => ({ ...agent, activeAt: 9000 - i }));
    };
  });
  await button.focus();
  await page.keyboard.press("ArrowDown");
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute("role"));
  await expect.poll(focused).toBe("menuitem");
  const first = page.getByRole("menu", { name: "Agents" }).getByRole("menuitem").first();
  const before = await first.textContent();
  await page.evaluate(() => (window as unknown as { tell(): void }).tell());
  // A different text in the first place shows that the menu has been put in order. Only then does
  // it mean something that an entry still has the focus.
  await expect.poll(() => first.textContent()).not.toBe(before);
  expect(await focused()).toBe("menuitem");
  await page.keyboard.press("Escape");
  await page.getByRole("menu", { name: "Agents" }).waitFor({ state: "detached" });
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true);
});

/**
 * The label carries the agent's name, so this finds the message to one agent, whichever chat is in
 * front.
 */
const boxOf = (name: string) => page.locator(`.composer [aria-label="Message ${name}"]`);
const clone = async () => {
  await page.getByRole("button", { name: "More actions" }).first().click();
  await page.getByRole("menuitem", { name: "Clone" }).click();
  await page.getByRole("menuitem", { name: "Same model" }).click();
};

// Each case names the request whose answer is held back and the steps that lead to it. Some of
// these end with another agent in front, which is why the label of the box is read afterwards and
// not assumed.
test.each([
  ["a clone is made", "clone-agent", clone],
  [
    "an agent is hired",
    "add-agent",
    async () => {
      await page.getByRole("button", { name: "+ Agent" }).click();
      await page.keyboard.type("dev");
      await page.keyboard.press("Enter");
      await page.keyboard.press("Escape");
    },
  ],
  [
    "another agent is told something",
    "chat:send",
    async () => {
      await page.keyboard.press("Control+k");
      await page.keyboard.type("conflicts");
      await page.keyboard.press("Enter");
      await page.keyboard.press("Control+Tab");
    },
  ],
  [
    "an agent can't be removed",
    "remove-agent",
    async () => {
      await page.getByRole("button", { name: "More actions" }).first().click();
      await page.getByRole("menuitem", { name: "Remove agent" }).click();
      await page.getByRole("alertdialog").getByRole("button", { name: "Remove" }).click();
      await page.keyboard.press("Control+Tab");
    },
  ],
])("who writes on while %s isn't led away from the message", async (_, channel, ask) => {
  page = await stage.open("window/three");
  await boxOf("ann").click();
  // The request has to be caught before it is made, or its answer would come at once. The returned
  // function lets it through.
  const comes = await holdAnswer(page, channel);
  await ask();
  const box = page.locator(".composer:visible .cm-content");
  await box.click();
  const name = await box.getAttribute("aria-label");
  await page.keyboard.type("half ");
  await comes();
  await page.waitForTimeout(300);
  await page.keyboard.type("done");
  // The whole list is compared: one visible message, still to the same agent, with both halves of
  // the word group in it. A second box or a switched one would fail here.
  expect(await box.evaluateAll((all) => all.map((one) => [one.ariaLabel, one.textContent]))).toEqual([
    [name, "half done"],
  ]);
});

test("who waits for a clone is led to it, also after a look at another program", async () => {
  page = await stage.open("window/three");
  await boxOf("ann").click();
  const comes = await holdAnswer(page, "clone-agent");
  await clone();
  await boxOf("ann").focus();
  // A key that writes nothing mustn't count as going on with the message. Nothing has been typed,
  // so the keyboard still goes to the clone.
  await page.keyboard.press("Alt");
  await comes();
  await page.locator('[aria-label="Chat with dev"] :focus').waitFor();
});

const choose = async (project: string) => {
  await page.locator(".projects-menu button").first().hover();
  // The attribute holds a path, of which the end is compared, with the slash before it so that a
  // longer folder name doesn't match.
  await page.locator(`.quick [data-reveal$="/${project}"]`).press("Enter");
};

test("what is typed while a project opens goes to its agent's terminal, and no Enter that is still held from the choice", async () => {
  page = await stage.open("projects/each");
  await boxOf("ann").waitFor();
  await page.keyboard.press("Control+Alt+2");
  const opens = await holdAnswer(page, "workspaces:activate");
  await choose("api-gateway");
  await page.keyboard.type("a");
  // The key is pressed while the project is still opening and stays down. Pressed again without
  // being let go, it comes as a repeat, which must add nothing to the terminal: what follows the
  // earlier text is "b" alone.
  await page.keyboard.down("Enter");
  await opens();
  await expect.poll(() => typedInto(page, "agent-1")).toContain("a");
  // What has arrived by now is kept as it is, whether or not the first Enter is in it. The test is
  // about what the repeated one adds.
  const before = await typedInto(page, "agent-1");
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await page.keyboard.type("b");
  await expect.poll(() => typedInto(page, "agent-1")).toBe(`${before}b`);
});

test("a project that can't be opened gives the keyboard back, with what was typed since", async () => {
  page = await stage.open("projects/each");
  await boxOf("ann").click();
  await page.keyboard.type("one ");
  const opens = await holdAnswer(page, "workspaces:activate");
  await choose("design-system");
  await page.keyboard.type("two ");
  await opens();
  await page.getByText("Its folder can't be read.").waitFor();
  await page.keyboard.type("three");
  // The three words were typed before, during and after the attempt, so the message shows a gap if
  // the keys of one of these were lost.
  await expect.poll(() => boxOf("ann").getAttribute("data-text")).toBe("one two three");
});

test("what is typed while an agent is hired is said to it", async () => {
  page = await stage.open("window/three");
  const comes = await holdAnswer(page, "add-agent");
  await page.getByRole("button", { name: "+ Agent" }).click();
  await page.keyboard.press("Enter");
  // The agent doesn't exist yet, so these letters have to be kept and put into its draft when the
  // answer comes. Typing on then continues that same draft.
  await page.keyboard.type("Look at ");
  await comes();
  const draft = page.getByRole("textbox", { name: "Message dev when it is awake" });
  await expect.poll(() => draft.inputValue()).toBe("Look at ");
  await page.keyboard.type("the cart");
  expect(await draft.inputValue()).toBe("Look at the cart");
});

test.each([
  ["window/three", "Hire"],
  ["hire/setup-hire", "Hire and begin"],
])("%s: what is typed for an agent that is refused is said to the next one", async (scene, name) => {
  page = await stage.open(scene);
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    let tries = 0;
    line.ask = async (channel, args) => {
      // The count goes up for this request alone, since the second half isn't looked at for
      // others. The first try waits for refuse() and then fails; the second goes through.
      if (channel === "add-agent" && tries++ === 0) {
        await new Promise((refuse) => Object.assign(window, { refuse }));
        throw new Error("That name is taken.");
      }
      // The second scene itself hires nobody.
      return ask(channel === "add-agent" ? "clone-agent" : channel, args);
    };
  });
  // The other scene already shows its form, so there is nothing to open.
  if (name === "Hire") await page.getByRole("button", { name: "+ Agent" }).click();
  await page.getByRole("button", { name, exact: true }).click();
  await page.keyboard.type("Look at ");
  await page.evaluate(() => (window as unknown as { refuse(): void }).refuse());
  await page.getByText("That name is taken.").waitFor();
  // After the refusal the keyboard is back on the button, so Enter tries again. The words typed
  // during the first try have to survive until the second one has its agent.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe(name);
  await page.keyboard.press("Enter");
  await page.keyboard.type("the cart");
  // An agent that sleeps may show it beside the button that wakes it.
  const written = () =>
    page.locator(".composer:visible").evaluate((box) => box.textContent + (box.querySelector("textarea")?.value ?? ""));
  await expect.poll(written).toContain("Look at the cart");
});

test("an agent that comes late closes no form but the one it was hired in", async () => {
  page = await stage.open("window/three");
  const comes = await holdAnswer(page, "add-agent");
  await page.getByRole("button", { name: "+ Agent" }).click();
  await page.keyboard.press("Enter");
  // The form is closed while its request is still under way, and a second one is opened. When the
  // late agent comes, "se" is already in the new field, and "cond" has to end up behind it.
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "+ Agent" }).click();
  await page.keyboard.type("se");
  await comes();
  await page.getByText("dev").first().waitFor({ state: "attached" });
  await page.waitForTimeout(300);
  await page.keyboard.type("cond");
  expect(await page.getByRole("textbox", { name: "Name" }).inputValue()).toBe("second");
});

test("a press in a terminal that closes a list of the page gives the keyboard to the terminal, not back to the page", async () => {
  page = await stage.open("preview/list");
  await page.keyboard.press("Control+`");
  const shell = page.locator("#terminal-drawer .xterm-screen").first();
  await shell.waitFor();
  await page.locator(".web-list").focus();
  await shell.click();
  await page.keyboard.type("ls");
  await expect.poll(() => typedInto(page, "term:3")).toBe("ls");
});

test("what is typed after an element of the page was picked is said of it, unless the person has gone on elsewhere", async () => {
  page = await stage.open("preview/page");
  await page.keyboard.press("Control+`");
  const shell = page.locator("#terminal-drawer .xterm-screen").first();
  await shell.waitFor();
  // Presses an element of the page and returns the function that lets the answer through, so that
  // a test can type or go elsewhere in between.
  const pick = async () => {
    const comes = await holdAnswer(page, "preview:element");
    await page.getByRole("button", { name: "Pick an element" }).click();
    await page.locator(".web-page").click();
    return comes;
  };
  // The first time the person stays: "too " is typed before the element is known and has to stand
  // before "big" in the message to ann.
  let comes = await pick();
  await page.keyboard.type("too ");
  await comes();
  await boxOf("ann").and(page.locator(":focus")).waitFor();
  await page.keyboard.type("big");
  expect(await boxOf("ann").innerText()).toBe("too big");

  await page.getByRole("tab", { name: "Preview" }).click();
  comes = await pick();
  // The second time the person goes to the terminal before the answer comes. The message appears,
  // but the letters must still reach the shell.
  await shell.click();
  await comes();
  await boxOf("ann").waitFor();
  await page.keyboard.type("ls");
  await expect.poll(() => typedInto(page, "term:3")).toBe("ls");
});

// Each case gives where the keyboard is at first, how often the calendar should open, and the
// label of what has the focus in the end.
test.each([
  ["has its calendar and the keyboard for who works in the page", '[aria-label^="Page of"]', 1, "New value"],
  ["leaves the keys to who writes elsewhere", "input[aria-label=Address]", 0, "Address"],
])("a date field of the page %s", async (_, place, opened, name) => {
  page = await stage.open("preview/page");
  await page.locator(place).focus();
  const pickers = await page.evaluate(async () => {
    let pickers = 0;
    // The browser's own calendar is replaced by a counter, so nothing opens over the page and the
    // calls can be counted.
    HTMLInputElement.prototype.showPicker = () => void pickers++;
    const { push, line } = (window as unknown as { stage: Stage }).stage;
    const state = (await line.ask("preview:state", ["agent-0"])) as PreviewState;
    const box = { x: 216, y: 250, width: 300, height: 32 };
    const field = {
      id: "1",
      kind: "field",
      box,
      type: "date",
      value: "2026-12-31",
      min: "",
      max: "",
      step: "",
    } as const;
    // The present state is asked for first and sent back with one question added, so the rest of
    // the page stays as it was.
    push("preview-state", { ...state, questions: [field] });
    // Looks once per frame until the field is drawn; the pause after it leaves time for a calendar
    // that would open late.
    while (!document.querySelector("input[type=date]")) await new Promise(requestAnimationFrame);
    await new Promise((done) => setTimeout(done, 100));
    return pickers;
  });
  expect(pickers).toBe(opened);
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe(name);
});

test("a menu that only hangs under the pointer takes nobody's letters", async () => {
  page = await stage.open("window/three");
  // The keyboard is on a tab, where letters mean nothing, so they should begin a message. Opened
  // by the pointer alone, the menu mustn't take them for itself.
  await page.getByRole("tab", { name: "Chat" }).focus();
  await page.getByRole("button", { name: "Agents", exact: true }).hover();
  await page.getByRole("menu", { name: "Agents" }).waitFor();
  await page.keyboard.type("go on");
  expect(await boxOf("ann").innerText()).toBe("go on");
});

test("the keyboard goes from a commit to its files and back, and stays in the list whose button went", async () => {
  page = await stage.open("code/history");
  const { keyboard } = page;
  const commit = page.locator(".commit-row").nth(2);
  await commit.focus();
  await keyboard.press("Enter");
  await page.locator(".pick[data-file]:focus").waitFor();
  await page.getByRole("button", { name: "← History" }).focus();
  await keyboard.press("Enter");
  // The way back has to end on the very commit it began with, the third, and not at the top of the
  // list.
  await commit.and(page.locator(":focus")).waitFor();

  page = await stage.open("code/pending");
  await page.getByRole("button", { name: "Stage all" }).first().focus();
  await page.keyboard.press("Enter");
  await page.locator(".pick[data-file]:focus").waitFor();
});

test("a button that is off while its request is under way has the keyboard again, unless somebody writes by then", async () => {
  page = await stage.open("settings/programs");
  const button = page.getByRole("button", { name: "Look again" });
  // In the first round the person waits, and the button gets the keyboard back. In the second they
  // go to a field meanwhile and must be left there.
  for (const goesOn of [false, true]) {
    const comes = await holdAnswer(page, "list-providers");
    await button.focus();
    await page.keyboard.press("Enter");
    // A button that is off can't keep the focus, so the dialog around it has it for the time
    // being.
    await page.locator("dialog:focus").waitFor();
    const field = page.getByRole("textbox").first();
    if (goesOn) await field.focus();
    await comes();
    await (goesOn ? field : button).and(page.locator(":focus")).waitFor();
  }
});

test("keys that choose among the words of an input method do nothing else", async () => {
  page = await stage.open("kit/opening");
  const opened = page.getByRole("textbox", { name: "Opened" });
  await page.getByRole("textbox", { name: "Elsewhere" }).click();
  // Text that is still being composed can't be made with ordinary key presses, so the browser's
  // debugging protocol is used for it.
  const browser = await page.context().newCDPSession(page);
  await browser.send("Input.imeSetComposition", { text: "ni", selectionStart: 2, selectionEnd: 2 });
  // This Enter belongs to the choice of a word and must open nothing. Once the text has been put
  // in, the same key opens the field.
  await page.keyboard.press("Enter");
  await page.waitForTimeout(100);
  expect(await opened.count()).toBe(0);
  await browser.send("Input.insertText", { text: "に" });
  await page.keyboard.press("Enter");
  await opened.waitFor();
});

test("shortcuts work while the last syllable is still being composed", async () => {
  page = await stage.open("window/three");
  await page.keyboard.press("Control+f");
  await page.locator(".chat:visible input:focus").waitFor();
  const browser = await page.context().newCDPSession(page);
  // The composition is left open on purpose: the shortcut has to work without the syllable being
  // finished first.
  await browser.send("Input.imeSetComposition", { text: "색", selectionStart: 1, selectionEnd: 1 });
  await page.keyboard.press("Control+Alt+2");
  expect(await selected()).toBe("Terminal");
});

test("what a press opens has the keyboard; what comes later than its press leaves that to who writes elsewhere", async () => {
  page = await stage.open("kit/opening");
  const { keyboard } = page;
  const elsewhere = page.getByRole("textbox", { name: "Elsewhere" });
  const opened = page.getByRole("textbox", { name: "Opened" });
  const later = page.getByRole("button", { name: "Later" });
  await elsewhere.click();
  await keyboard.press("Enter");
  await keyboard.type("new");
  expect(await opened.inputValue()).toBe("new");
  await keyboard.press("Escape");

  await later.click();
  await opened.and(page.locator(":focus")).waitFor();
  await keyboard.press("Escape");

  // The same button again, but now the person goes to the other field before anything has opened.
  // What then comes may be shown, yet the letters stay where they were being typed.
  await later.click();
  await elsewhere.click();
  await opened.waitFor();
  await keyboard.type("goes on");
  expect(await elsewhere.inputValue()).toBe("goes on");
});
