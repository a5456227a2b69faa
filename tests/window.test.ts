// The window's frame in a real browser, over a made-up main process.
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { askedOf, type OpenStage, openStage, typedInto, withGraphicsCard } from "./stage/browser";
import type { Stage } from "./stage/stage";

let stage: OpenStage;
let page: Page;

beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => page?.close());
afterAll(() => stage?.close());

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
    for (const key of ["Tab", "ArrowLeft"]) element.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  });
  expect(await has(copies.last())).toBe(true);
  await keyboard.press("ArrowLeft");
  expect(await has(copies.last())).toBe(false);
  await keyboard.press("Tab");
  await box.waitFor();
});

test("a large window begins on its list", async () => {
  page = await stage.open("room/side");
  await page.locator("dialog .list-row:focus").waitFor();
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

test("an agent's program hasn't said its permission mode yet: it is the one that the agent was hired for", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "Next agent" }).click();
  await page.getByRole("button", { name: "Next agent" }).click();
  await page.getByRole("textbox", { name: "Message cleo" }).waitFor();
  await page.locator(".chat:visible").getByRole("button", { name: "Permission mode" }).getByText("Plan").waitFor();
});

test("a change that starts an agent's program again asks first when that stops a command", async () => {
  page = await stage.open("window/resting");
  let running = [{}];
  const sonnet = async () => {
    await page.evaluate((procs) => {
      const { line } = (window as unknown as { stage: Stage }).stage;
      const { ask } = line;
      line.ask = (channel, args) => (channel === "procs:list" ? Promise.resolve(procs) : ask(channel, args));
    }, running);
    await page.locator(".chat:visible").getByRole("button", { name: "Model and effort" }).click();
    await page.getByRole("menuitemradio", { name: "Sonnet" }).click();
  };
  const changes = () => askedOf(page, "agent-reconfigure");
  await sonnet();
  const question = page.getByRole("alertdialog", { name: "Restart ann?" });
  await question.getByText("A command it is running will be stopped.").waitFor();
  expect(await page.getByText("Restarting…").count()).toBe(0);
  await question.getByRole("button", { name: "Cancel" }).click();
  expect(await changes()).toEqual([]);

  const mode = async (name: string) => {
    await page.locator(".chat:visible").getByRole("button", { name: "Permission mode" }).click();
    await page.getByRole("menuitemradio", { name }).click();
  };
  const modes = () => askedOf(page, "chat:set-mode");
  await mode("Don't ask");
  await question.getByRole("button", { name: "Cancel" }).click();
  await mode("Plan");
  await expect.poll(modes).toEqual([["agent-0", "plan"]]);

  running = [];
  await sonnet();
  await expect.poll(changes).toEqual([["agent-0", { model: "sonnet" }]]);
});

test("who starts an agent again or removes it hears which subagents that ends", async () => {
  page = await stage.open("window/resting");
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    const at = { startedAt: Date.now(), updatedAt: Date.now(), done: false, stopped: false, calls: [], spawns: [] };
    const [own, offices] = ["toolu_1", "spawn:x"].map((toolUseId) => {
      return { ...at, agentId: toolUseId, toolUseId, type: "Explore", description: "Look", result: "", depth: 1 };
    });
    const known: Record<string, unknown> = {
      "subagents:list": [own, offices, { ...own, done: true }],
      "procs:list": [],
    };
    line.ask = (channel, args) => (channel in known ? Promise.resolve(known[channel]) : ask(channel, args));
  });
  const asksOn = async (entry: string, title: string, text: RegExp) => {
    await page.locator(".chat:visible").getByRole("button", { name: "More actions" }).click();
    await page.getByRole("menuitem", { name: entry }).click();
    const question = page.getByRole("alertdialog", { name: title });
    await question.getByText(text).waitFor();
    await question.getByRole("button", { name: "Cancel" }).click();
  };
  await asksOn(
    "Restart agent",
    "Restart ann?",
    /conversation\. A subagent that works for it will be stopped\. Nothing/,
  );
  await asksOn(
    "Remove agent",
    "Remove ann?",
    /^Its terminal stops at once\. 2 subagents that work for it will be stopped\.$/,
  );
  expect(await asked("remove-agent")).toEqual([]);
});

test("the keyboard comes back from the palette to the shell that had it, else to the message", async () => {
  page = await stage.open("window/terminals");
  const palette = page.locator("dialog.palette input:focus");
  const shell = page.locator("#terminal-drawer .xterm textarea:focus");
  await page.locator("#terminal-drawer .xterm-screen").first().click();
  await shell.waitFor();
  await page.keyboard.press("Control+k");
  await palette.waitFor();
  await page.keyboard.press("Escape");
  await shell.waitFor();
  await page.waitForTimeout(200);
  expect(await shell.count()).toBe(1);
  await page.getByRole("tab", { name: "Chat" }).focus();
  await page.keyboard.press("Control+k");
  await palette.waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".composer .cm-content:focus").waitFor();
});

test.each([
  ["the shell that runs", ["term:1"], "term:1"],
  ["a new one", [], "term:3"],
])(
  "what is typed after opening the terminals reaches %s, also before it is known which there are",
  async (_, running, id) => {
    page = await stage.open("window/late-terminals");
    await page.waitForFunction(() => "tellShells" in window);
    await page.keyboard.press("Control+`");
    await page.keyboard.type("make");
    await page.evaluate((ids) => (window as unknown as { tellShells(ids: string[]): void }).tellShells(ids), running);
    await expect.poll(() => typedInto(page, id)).toBe("make");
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
  await page.locator("#terminal-drawer [role=tab]").nth(1).waitFor({ state: "detached" });
  await page.keyboard.type("all");
  expect(await box.innerText()).toBe("rm -r all");

  await page.getByRole("button", { name: "New terminal in shop" }).click();
  const tabs = page.locator("#terminal-drawer [role=tab]");
  await tabs.nth(1).waitFor();
  // What is selected last is what some systems paste.
  await box.click({ clickCount: 3 });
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
  await page.getByRole("button", { name: "Wake ann" }).waitFor();
  expect(await grid.evaluate((button) => button === document.activeElement)).toBe(true);
});

test("the window says that it isn't ready until it knows its project: before that, a key would do nothing", async () => {
  page = await stage.open("window/late-project");
  const starting = page.getByText("Getting ready…");
  await starting.waitFor();
  await page.evaluate(() => (window as unknown as { tellProject(): void }).tellProject());
  await starting.waitFor({ state: "detached" });
  await page.keyboard.press("Control+`");
  await page.locator("#terminal-drawer").waitFor();
});

test("of several open dialogs Esc closes the innermost, and one that is opened again comes to the front", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "+ Agent" }).click();
  const form = page.getByRole("dialog", { name: "Hire an agent dialog" });
  await form.getByLabel("Name").fill("dora");
  await page.keyboard.press("Control+k");
  const palette = page.getByRole("dialog", { name: "Commands for ann" });
  await palette.waitFor();
  await page.keyboard.press("Control+/");
  const sheet = page.getByRole("dialog", { name: "Keyboard shortcuts" });
  await sheet.waitFor();
  await page.keyboard.press("Control+k");
  await page.keyboard.press("Escape");
  await palette.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await sheet.waitFor({ state: "detached" });
  expect(await form.getByLabel("Name").inputValue()).toBe("dora");
  await page.keyboard.press("Escape");
  await form.waitFor({ state: "detached" });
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

test("a button says its hint to who comes to it, not when it gets the keyboard or the pointer back", async () => {
  page = await stage.open("window/three");
  const next = page.getByRole("button", { name: "Next agent" });
  const hint = () => next.evaluate((button) => getComputedStyle(button, "::after").content.startsWith('"'));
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
  await page.mouse.move(300, 300);
  await next.hover();
  expect(await hint()).toBe(true);
});

test("an agent is renamed in its place; a refusal keeps what was typed", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "ann", exact: true }).dblclick();
  const box = page.getByRole("textbox", { name: "New name" });
  await box.fill("anna");
  await box.press("Enter");
  await page.getByRole("button", { name: "anna", exact: true }).waitFor();
  // The keyboard goes on in the message box.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute("aria-label"))).toMatch(/^Message/);
  await page.getByRole("button", { name: "anna", exact: true }).dblclick();
  await box.fill("bob");
  await box.press("Enter");
  await page.getByRole("alert").getByText("taken").waitFor();
  expect(await box.inputValue()).toBe("bob");
});

test("what was written for a new agent outlives an Esc, but not Cancel", async () => {
  page = await stage.open("window/hire");
  const words = page.getByLabel("Extra instructions");
  await words.fill("Prefer small commits.");
  await page.getByRole("button", { name: "Save as role…" }).click();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Save as role…" }).waitFor();
  await page.keyboard.press("Escape");
  await words.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "+ Agent" }).first().click();
  expect(await words.inputValue()).toBe("Prefer small commits.");
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "+ Agent" }).first().click();
  expect(await words.inputValue()).toBe("");
});

test("the panel's edge keeps its width within the window, and forgets it", async () => {
  page = await stage.open("window/three");
  const panel = page.locator("aside");
  const width = async () => Math.round((await panel.boundingBox())!.width);
  const before = await width();
  const edge = page.getByRole("separator", { name: "Resize the panel" });
  await edge.focus();
  for (let i = 0; i < 12; i++) await page.keyboard.press("ArrowRight");
  expect(await width()).toBe(340);
  const line = page.getByRole("region", { name: "Selected agent" });
  expect(await line.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0);
  for (let i = 0; i < 30; i++) await page.keyboard.press("ArrowLeft");
  expect(await width()).toBe(960);
  await edge.dblclick();
  expect(await width()).toBe(before);
  expect(await page.evaluate(() => localStorage.getItem("qm.panelw"))).toBe("");
});

test("a question over the window leaves the pop-up under it alone, and Enter never says yes", async () => {
  page = await stage.open("kit/all");
  await page.getByRole("button", { name: "Discard…" }).click();
  const question = page.getByRole("alertdialog", { name: "Discard the changes?" });
  await question.waitFor();
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Cancel");
  // A drag that only ends on the backdrop is no click on it.
  await question.getByText("They are gone for good.").hover();
  await page.mouse.down();
  await page.mouse.move(5, 5);
  await page.mouse.up();
  expect(await question.isVisible()).toBe(true);
  await page.mouse.click(5, 5);
  await question.waitFor({ state: "detached" });
});

test("whoever opens a list of branches types to find one", async () => {
  page = await stage.open("kit/all");
  await page.getByRole("button", { name: "Branch from: main" }).click();
  const found = page.getByRole("listbox", { name: "Branches" }).getByRole("option");
  await found.first().waitFor();
  await page.keyboard.type("rather");
  await expect.poll(() => found.allInnerTexts()).toEqual([expect.stringContaining("a-rather-long")]);
});

test("a toast lies over an open dialog and outlives it", async () => {
  page = await stage.open("kit/dialog");
  await page.locator("dialog").getByRole("alert").waitFor();
  await page.keyboard.press("Escape");
  await page.locator("dialog").waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Dismiss" }).click();
  await page.getByRole("alert").waitFor({ state: "detached" });
});

test("without the top bars a click in them leaves them hidden, the keyboard brings them back", async () => {
  page = await stage.open("window/three");
  const top = async () => Math.round((await page.locator("header").first().boundingBox())!.y);
  await page.getByRole("button", { name: "Full screen" }).click();
  await page.mouse.move(300, 400);
  await expect.poll(top).toBeLessThan(-30);
  await page.keyboard.press("ArrowLeft");
  await expect.poll(top).toBe(0);
});

test("the hidden bars leave the buttons above a file alone, and come at the window's edge", async () => {
  page = await stage.open("window/three");
  await page.getByRole("tab", { name: "Code" }).click();
  await page.mouse.move(300, 400);
  // The pointer is on no bar as they go, or they would come back at once.
  await page.getByRole("button", { name: "Full screen" }).evaluate((button) => (button as HTMLElement).click());
  const bars = page.locator(".bars-peek");
  const tabs = async () => (await page.locator(".view-tabs").boundingBox())!;
  await expect.poll(async () => (await tabs()).y + (await tabs()).height).toBeLessThan(1);
  await page.locator(".code-panel header").first().hover();
  await page.waitForTimeout(400);
  expect(await bars.count()).toBe(0);
  await page.mouse.move(300, 2);
  await bars.waitFor();
});

test("the keyboard goes into the agents' menu, stays as that is put in order, and comes back to its button", async () => {
  page = await stage.open("window/three");
  const button = page.getByRole("button", { name: "Agents", exact: true });
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    const told = new Promise<void>((tell) => Object.assign(window, { tell }));
    line.ask = async (channel, args) => {
      const answer = await ask(channel, args);
      if (channel !== "list-agents") return answer;
      await told;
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
  await expect.poll(() => first.textContent()).not.toBe(before);
  expect(await focused()).toBe("menuitem");
  await page.keyboard.press("Escape");
  await page.getByRole("menu", { name: "Agents" }).waitFor({ state: "detached" });
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true);
});

test.each([
  ["wide", "twenty"],
  ["wide", "long"],
  ["wide", "no-office"],
  ["narrow", "three"],
  ["narrow", "long"],
  ["narrow", "none"],
  ["narrow", "no-office"],
  ["narrow", "lobby"],
] as const)("in a %s window (%s) nothing stands out of it, and every control has a name", async (size, scene) => {
  page = await stage.open(`window/${scene}`, size);
  const faults = await page.evaluate(() => {
    const said: string[] = [];
    for (const control of document.querySelectorAll<HTMLElement>("button, input, [role=separator], [role=tab]")) {
      const { left, right, width } = control.getBoundingClientRect();
      if (!width) continue;
      const name = control.getAttribute("aria-label") || control.textContent || control.title;
      if (!name && !control.closest("label")) said.push(`no name: ${control.outerHTML.slice(0, 120)}`);
      if (left < -8 || right > innerWidth + 8) said.push(`outside: ${name}`);
    }
    return said;
  });
  expect(faults).toEqual([]);
});

test("after the graphics card was reset the office is drawn anew", async () => {
  page = await stage.open("window/one", "wide", withGraphicsCard);
  const canvas = await page.locator(".stage canvas").elementHandle();
  await canvas?.evaluate((element) => {
    const card = (element as HTMLCanvasElement).getContext("webgl2")?.getExtension("WEBGL_lose_context");
    card?.loseContext();
    // Only once the page has heard of the loss.
    element.addEventListener("webglcontextlost", () => setTimeout(() => card?.restoreContext()));
  });
  await expect.poll(() => canvas?.evaluate((element) => element.isConnected), { timeout: 60_000 }).toBe(false);
  await page.locator(".stage canvas").waitFor();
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

test("whose work was cut off is told in the list beside the chat, too, until they go on", async () => {
  page = await stage.open("window/cut-off");
  const word = page.locator(".rail-row", { hasText: "bob" }).locator("small");
  const turnsTo = (activity: string) =>
    page.evaluate((next) => (window as unknown as { turnsTo(next: string): void }).turnsTo(next), activity);
  await expect.poll(() => word.textContent()).toBe("idle · cut off");
  // Its program may ask something at its start, or make room in its conversation.
  for (const activity of ["permission", "compacting"]) {
    await turnsTo(activity);
    await expect.poll(() => word.textContent()).not.toContain("cut off");
    await turnsTo("idle");
    await expect.poll(() => word.textContent()).toBe("idle · cut off");
  }
  // Who compacts a conversation works, too.
  for (const activity of ["compacting", "thinking"]) {
    await turnsTo(activity);
    await expect.poll(() => word.textContent()).toBe("working");
  }
  await turnsTo("idle");
  await expect.poll(() => word.textContent()).toBe("finished");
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
});

test("the profile card goes when one writes, and when its agent asks in a low window", async () => {
  page = await stage.open("window/three", "narrow");
  await page.keyboard.press("Control+Alt+1");
  const card = page.getByRole("dialog", { name: "ann's profile" });
  const name = page.locator(".head-compact .agent-name");
  await name.click();
  await card.waitFor();
  await page.locator(".composer .cm-content:visible").focus();
  expect(await card.count()).toBe(1);
  await page.keyboard.type("a");
  await card.waitFor({ state: "detached" });

  await page.setViewportSize({ width: 980, height: 480 });
  await name.click();
  await card.waitFor();
  await page.evaluate(() => {
    const request = { id: "new", agentId: "agent-0", sessionId: "session-0", tool: "Bash", detail: "make clean" };
    (window as unknown as { stage: Stage }).stage.push("permission", request);
  });
  await card.waitFor({ state: "detached" });
});

test("the palette has a way on after a merge conflict", async () => {
  page = await stage.open("window/three");
  await page.locator(".composer .cm-content:visible").click();
  await page.keyboard.press("Control+k");
  await page.locator("dialog.palette input:focus").waitFor();
  await page.keyboard.type("merge conflict");
  await page.getByRole("option", { name: /solve-conflicts/ }).waitFor();
  await page.keyboard.press("Enter");
  await expect
    .poll(() => asked("chat:send"))
    .toEqual([["agent-0", "Merge main into your branch and solve the conflicts"]]);
});

test("in a low window the one row of an agent's tasks is the one that it is at, and the others come with the wheel", async () => {
  page = await stage.open("window/three", "narrow");
  await page.keyboard.press("Control+Alt+1");
  const list = page.getByRole("list", { name: "Tasks" });
  const shown = () =>
    list.evaluate((all) => {
      const { left, top, height } = all.getBoundingClientRect();
      return document.elementFromPoint(left + 40, top + height / 2)?.closest("li")?.textContent;
    });
  await expect.poll(shown).toBe("Round once, at the end(in progress)");
  for (const [id, status, next] of [
    ["1", "completed", "Test with a discount(pending)"],
    ["2", "in_progress", "Test with a discount(in progress)"],
  ] as const) {
    await page.evaluate(
      (task) => {
        const at = { agentId: "agent-0", sessionId: "session-0" };
        (window as unknown as { stage: Stage }).stage.push("agent-event", { type: "task", ...at, ...task });
      },
      { id, status },
    );
    await expect.poll(shown).toBe(next);
  }
  await list.hover();
  await page.mouse.wheel(0, 26);
  await expect.poll(shown).toBe("Find where totals are rounded(completed)");
});
