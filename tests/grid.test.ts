// Conversations and terminals side by side, in a real browser over a made-up main process; and over a restart of the app.
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf, typedInto } from "./stage/browser";
import { freshHome, removeHome, startApp } from "./support/app";
import { onStage } from "./support/stage";
import { startStandins } from "./support/standins";
import { until } from "./support/window";

const stage = onStage();
/**
 * The helpers below read this when they are called, so a test has to set it before using them. The
 * last test points it at the window of the started app, and again after the restart.
 */
let page: Page;

const tile = (id: string) => page.locator(`.pane[data-tile="${id}"]`);
/**
 * Reads the layout from what the page has stored, taking the first folder in the record. It comes
 * back as JSON text so that a test can look for an id in it; with nothing stored yet the call
 * throws.
 */
const kept = () =>
  page.evaluate(() => {
    const all = JSON.parse(localStorage.getItem("qm.gridByFolder")!) as Record<string, { layout: object }>;
    return JSON.stringify(Object.values(all)[0]!.layout);
  });
/**
 * Tiles that are in the document but hidden are left out. The order is that of the document, which
 * needn't be the order on the screen; for that there is rows().
 */
const shown = () =>
  page.locator(".pane:visible").evaluateAll((tiles) => tiles.map((one) => (one as HTMLElement).dataset.tile));
const box = async (one: Locator) => (await one.boundingBox())!;

/** Where the tiles lie, row by row. */
async function rows(): Promise<string[][]> {
  // The positions are measured in one call into the page, so that they belong to the same moment
  // even while tiles are moving.
  const all = await page.locator(".pane:visible").evaluateAll((tiles) =>
    tiles.map((one) => {
      const { left, top } = one.getBoundingClientRect();
      return { name: (one as HTMLElement).dataset.tile!, left, top };
    }),
  );
  // Tiles share a row when their upper edges are at exactly the same height; a tile that reaches
  // over two rows counts in the one where it begins. With tops of 40, 300 and 40 the set keeps 40
  // and 300, which makes two rows.
  const tops = [...new Set(all.map(({ top }) => top))].sort((a, b) => a - b);
  return tops.map((top) =>
    all
      .filter((one) => one.top === top)
      .sort((a, b) => a.left - b.left)
      .map(({ name }) => name),
  );
}

test("agents and terminals are dragged in, side by side, swapped and resized", async () => {
  page = await stage.open("grid/empty");
  const source = (name: string) => page.locator(".source", { hasText: name });
  await source("ann").dragTo(page.locator(".panes"));
  // The place of the drop decides the side: 20 pixels from the left edge of ann's tile puts bob to
  // the left of it, and further down, 20 pixels from the upper edge puts the terminal above it.
  await source("bob").dragTo(tile("agent-0"), { targetPosition: { x: 20, y: 200 } });
  expect(await rows()).toEqual([["agent-1", "agent-0"]]);
  await source("Terminal").dragTo(tile("agent-0"), { targetPosition: { x: 200, y: 20 } });
  // The terminal's tile comes some time after the drop, so its row is waited for. Bob's tile keeps
  // its full height and begins level with the terminal, hence the two names in the first row and
  // agent-0 alone in the second.
  await until(async () => (await rows()).length === 2, 60_000, "the terminal");
  expect(await rows()).toEqual([["agent-1", "term:10"], ["agent-0"]]);
  // What was written stays with the view that moves.
  await tile("agent-0").locator(".cm-content").click();
  await page.keyboard.type("half a sen");
  // Dropped on the middle of another tile, the two change places: agent-0 takes the left column
  // and agent-1 goes below the terminal.
  await tile("agent-0").locator(".tile-head .name").dragTo(tile("agent-1"));
  expect(await rows()).toEqual([["agent-0", "term:10"], ["agent-1"]]);
  expect(await tile("agent-0").locator(".cm-content").innerText()).toBe("half a sen");
  // With the keyboard in its head.
  await tile("agent-0").getByRole("button", { name: "Remove ann" }).focus();
  await page.keyboard.press("ArrowRight");
  expect(await rows()).toEqual([["term:10", "agent-0"], ["agent-1"]]);

  const gutter = page.getByRole("separator", { name: "Resize the tiles" }).first();
  const { x, y, width, height } = await box(gutter);
  const before = (await box(tile("term:10"))).width;
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  // The pointer goes from the middle of the gutter to 90 pixels right of its left edge, so the way
  // is 90 less half the gutter's width. Asking for more than 70 leaves room for that half and for
  // rounding. The steps give the page several moves, as a hand would.
  await page.mouse.move(x + 90, y + height / 2, { steps: 3 });
  await page.mouse.up();
  const after = (await box(tile("term:10"))).width;
  expect(after - before).toBeGreaterThan(70);
  await gutter.focus();
  await page.keyboard.press("ArrowLeft");
  expect((await box(tile("term:10"))).width).toBeLessThan(after);
  // The quotes belong to what is looked for: they make it the whole id in the stored JSON, not the
  // beginning of a longer one.
  expect(await kept()).toContain('"term:10"');
});

test("an agent in the side panel isn't drawn twice; keys go to the chat that is in use", async () => {
  page = await stage.open("grid/drop-side");
  await until(async () => (await shown()).length === 4, 60_000, "four tiles");
  await tile("agent-3").getByRole("button", { name: "Open dev in the side panel" }).click();
  expect(await shown()).toEqual(["agent-0", "agent-1", "agent-2"]);
  await page.locator("aside .composer .cm-content:visible").waitFor();
  // The composer being visible isn't enough. Keys that are sent before the focus has arrived there
  // would go elsewhere, so the focus is waited for as well.
  await page.waitForFunction(() => document.activeElement?.closest("aside .composer") !== null);
  await page.keyboard.type("for dev");
  await page.getByRole("button", { name: "Hide panel" }).click();
  // Hiding the panel brings the agent's tile back, and the words written in the panel have to be
  // in it: the draft belongs to the agent, not to the place where it was typed.
  await tile("agent-3").waitFor();
  expect(await tile("agent-3").locator(".cm-content").innerText()).toBe("for dev");

  // Reading in a conversation isn't writing to it, and what is typed then goes to this agent alone.
  await tile("agent-2")
    .locator(".chat-log")
    .click({ position: { x: 30, y: 60 } });
  // A focus that moves late would be missed by looking at once, so the page gets a moment before
  // it is asked.
  await page.waitForTimeout(100);
  expect(await page.evaluate(() => document.activeElement?.closest(".composer"))).toBeNull();
  await page.keyboard.type("to cleo");
  const texts = ["agent-0", "agent-2", "agent-3"].map((id) => tile(id).locator(".cm-content").innerText());
  expect((await Promise.all(texts)).map((text) => text.includes("to cleo"))).toEqual([false, true, false]);
});

test("the agent that was switched to is written to in its tile, also in its terminal", async () => {
  page = await stage.open("grid/long");
  await until(async () => (await shown()).length === 3, 60_000, "three tiles");
  // From here on this tile shows a terminal, so what is typed for agent-2 is looked for in what
  // its terminal received, while the other two are asked for the text of their message.
  await tile("agent-2").getByRole("button", { name: "Show bo's terminal" }).press("Enter");
  await page.keyboard.type("at once, ");
  const text = (id: string) => tile(id).locator(".cm-content").getAttribute("data-text");
  await tile("agent-0").locator(".cm-content").click();
  // Three agents and three presses: each has to be reached once, so the word ends up once in two
  // messages and once in the terminal, behind what was typed there before.
  for (let i = 0; i < 3; i++) {
    await page.keyboard.press("Control+Tab");
    await page.keyboard.type("now");
    await page.waitForTimeout(300);
  }
  await expect.poll(async () => [await text("agent-0"), await text("agent-1")]).toEqual(["now", "now"]);
  // Text may reach a terminal as a bracketed paste, between ESC[200~ and ESC[201~. Both marks are
  // taken out, so the comparison holds for pasted and for single keys alike.
  const written = async () => (await typedInto(page, "agent-2")).replace(/\x1b\[20[01]~/g, "");
  await expect.poll(written).toBe("at once, now");
});

test("by keyboard one comes to what an agent asks in its tile, and what is typed there is a message", async () => {
  page = await stage.open("grid/asks");
  await until(async () => (await shown()).length === 4, 60_000, "four tiles");
  const { keyboard } = page;
  for (const id of ["agent-0", "agent-1"]) {
    const name = tile(id).locator(".tile-head .name");
    await name.focus();
    // Where the keyboard came by itself it stays.
    await page.waitForTimeout(300);
    await keyboard.press("Tab");
    await page.waitForTimeout(300);
    expect(await tile(id).locator(".tile-head :focus").count()).toBe(1);
    await keyboard.press("Control+j");
    // Agents ask in two ways: a panel that takes the focus itself, or questions in which one of
    // the controls has it. Either will do, and typing from there has to land in the message.
    await tile(id).locator(".need-panel:focus, .questions :focus").waitFor();
    await keyboard.type(`to ${id}`);
    expect(await tile(id).locator(".cm-content").getAttribute("data-text")).toBe(`to ${id}`);
  }
});

test("by keyboard one comes to what has no room in its tile, and no key answers it before it was read", async () => {
  page = await stage.open("grid/asks", "narrow");
  await tile("agent-2").locator(".tile-head .pill.ask").waitFor();
  await tile("agent-2").locator(".tile-head .name").focus();
  await page.keyboard.press("Control+j");
  // The key is sent right behind the shortcut, without waiting for the dialog. It could stand for
  // the first answer, so afterwards no radio button may be checked.
  await page.keyboard.press("1");
  const dialog = page.getByRole("dialog", { name: "cleo: Question" });
  await dialog.locator(".questions :focus").waitFor();
  expect(await dialog.getByRole("radio", { checked: true }).count()).toBe(0);
  expect(await tile("agent-2").locator(".inline-need").isVisible()).toBe(false);
});

const QUESTION = { question: "Where should a discounted total be rounded?", header: "Rounding", multiSelect: false };
/**
 * Makes as many answers as asked for, numbered from one: options(2) gives "Way 1" and "Way 2",
 * here with an empty description. The long text is passed in where an answer has to take several
 * lines.
 */
const options = (count: number, description = "") =>
  Array.from({ length: count }, (_, i) => ({ label: `Way ${i + 1}`, description }));
const long = "Matches the invoices; carts that were made before change by at most a cent on each of their lines";
const its = { agentId: "agent-0", sessionId: "session-0" };
/**
 * Each of these makers returns a list of messages, and each message is the list of arguments for
 * one push. That common form is what lets PROMPTS hold questions, commands and plans side by side.
 */
const asks = (...questions: object[]) => [["question-menu", "agent-0", true, questions]];
const command = (detail: string) => [["permission", { id: "card", ...its, tool: "Bash", detail }]];
/**
 * A plan takes two messages in this order: the event that carries its text, then the menu with the
 * answers. plan(3) makes a text of three equal lines.
 */
const plan = (steps: number) => [
  ["agent-event", { type: "plan", ...its, plan: Array(steps).fill("- Round once").join("\n"), steps: [] }],
  [
    "plan-menu",
    "agent-0",
    true,
    ["Yes, and use auto mode", "Yes, manually approve edits", "Tell Claude what to change"],
  ],
];
const PROMPTS = {
  "two options": asks({ ...QUESTION, options: options(2) }),
  "four long options": asks({ ...QUESTION, options: options(4, long) }),
  // The card keeps its place from the first to the last.
  "several questions": asks(
    { ...QUESTION, options: options(2) },
    { ...QUESTION, question: "Which of them?", multiSelect: true, options: options(5, long) },
  ),
  "a command": command("npm test"),
  "a long command": command(Array(60).fill("touch file.txt && \\").join("\n")),
  "a plan": plan(3),
  "a long plan": plan(40),
};
/**
 * The endings of all three kinds are sent whichever was asked, so the loop needn't know which one
 * is open. The id "card" has to be the one that command() gives its permission.
 */
const OVER = [
  ["question-menu", "agent-0", false],
  ["plan-menu", "agent-0", false],
  ["permission-settled", "card"],
];
type Pushes = unknown[][];

/**
 * The messages are handed to the page in one call and pushed there one after the other, which
 * keeps the order that a plan needs.
 */
const push = (all: Pushes) =>
  page.evaluate((all) => {
    const { stage } = window as unknown as { stage: { push(...args: unknown[]): void } };
    for (const one of all) stage.push(...one);
  }, all);

/** What can't be read of what the agent asks in its tile; without a card there its head has to lead to it. */
const outOfSight = () =>
  tile("agent-0").evaluate((tile) => {
    const card = tile.querySelector(".inline-need")!;
    const isInSight = (part: Element) => {
      const { left, top, bottom } = part.getBoundingClientRect();
      // A part counts as seen when the topmost element at two points, 8 pixels from its left and 5
      // inside its upper and lower edge, is the part or lies in it. From 100 to 130 these heights
      // are 105 and 125. Where it is covered, cut off or outside the window, something else or
      // nothing is found there.
      return [top + 5, bottom - 5].every((y) => part.contains(document.elementFromPoint(left + 8, y)));
    };
    // A long text scrolls where much of it is in sight, above its answers.
    const isReadOn = (part: Element) => {
      // The search begins at the parent, so a text box that is itself among the parts is still
      // tested. What lies inside is excused if the box is at least 200 pixels high and has more to
      // scroll to.
      const text = part.parentElement!.closest(".detail");
      return text !== null && text.clientHeight >= 200 && text.scrollHeight > text.clientHeight;
    };
    // A hidden card contributes no parts at all, and then the mark in the tile's head is what has
    // to be in sight. An empty result therefore means either a card that can be read or a head
    // that leads to it.
    const parts = card.checkVisibility() ? card.querySelectorAll("button:enabled, input, h3, p, pre, li, .words") : [];
    const shown = [...parts].filter((part) => part.checkVisibility({ visibilityProperty: true }) && !isReadOn(part));
    const toRead = shown.length ? shown : [tile.querySelector(".tile-head .pill.ask")!];
    // The texts are returned rather than a yes or no, so that a failure names the parts that
    // couldn't be seen.
    return toRead.filter((part) => !isInSight(part)).map((part) => part.textContent);
  });

test("what an agent asks is whole in its tile, or opens over the window", async () => {
  const here: string[] = [];
  for (const size of ["narrow", "wide"] as const) {
    page = await stage.open("grid/twelve", size);
    // The numbers have to fall, since tiles are only taken out: from 12 to 6 the loop removes six.
    // It takes the last one each time, because the prompts go to agent-0, which has to remain to
    // the end.
    for (const count of [12, 6, 4, 2, 1]) {
      while ((await shown()).length > count)
        await page
          .getByRole("button", { name: /^Remove/ })
          .last()
          .press("Enter");
      // Evened out, the size of a tile follows from the number of tiles and the window, not from
      // which ones were removed.
      await page.getByRole("button", { name: "Even out" }).click();
      for (const [name, pushes] of Object.entries(PROMPTS)) {
        await push(pushes);
        const what = `${name}, ${count} tiles, ${size}`;
        // Being in the document is enough here, as a card without room is hidden. Its absence,
        // though, would make outOfSight throw.
        await tile("agent-0").locator(".inline-need").waitFor({ state: "attached" });
        await expect.poll(outOfSight, { message: what, timeout: 10_000 }).toEqual([]);
        // Notes the cases in which the card stood in the tile itself, under names such as "a
        // command, 6 tiles, narrow".
        if (await tile("agent-0").locator(".inline-need").isVisible()) here.push(what);
        await push(OVER);
        // The old card has to be gone first, or the next round would find it and measure the wrong
        // prompt.
        await tile("agent-0").locator(".inline-need").waitFor({ state: "detached" });
      }
    }
    // Closed here because the next round puts another page into the variable, and this one
    // couldn't be reached from it any more.
    if (size === "narrow") await page.close();
  }
  // Where there is room, it is used.
  for (const what of [
    "a command, 6 tiles, narrow",
    "two options, 6 tiles, wide",
    "a plan, 4 tiles, wide",
    "a long plan, 1 tiles, narrow",
    "a long plan, 2 tiles, wide",
  ])
    expect(here).toContain(what);
});

test("a long plan stays where it is being read while the window changes", async () => {
  page = await stage.open("grid/overview-alone");
  await page.getByRole("button", { name: "Conversations", exact: true }).click();
  await tile("agent-0").locator(".cm-content").waitFor();
  await push(plan(60));
  const text = tile("agent-0").locator(".detail.plan");
  await text.evaluate((text) => text.scrollTo(0, 300));
  const { width, height } = page.viewportSize()!;
  await page.setViewportSize({ width, height: height - 60 });
  await expect.poll(async () => (await box(text)).height).toBeLessThan(height - 200);
  // Something that scrolls late would do so after the window has its new size, so the position is
  // read after a pause, and has to be the same to the pixel.
  await page.waitForTimeout(300);
  expect(await text.evaluate((text) => text.scrollTop)).toBe(300);
});

test("a card that has all of its tile stands apart from the message under it", async () => {
  page = await stage.open("grid/gates", "narrow");
  for (const name of ["ann", "bob", "cleo", "dev", "finn"])
    await page.getByRole("button", { name: `Remove ${name} from the grid` }).press("Enter");
  const card = tile("agent-4").locator(".gate");
  await card.waitFor();
  await tile("agent-4").locator(".cm-content").focus();
  // The distance from the card's lower edge to the composer's upper one: a card at 100 that is 200
  // high and a composer at 310 give 10. It is negative where they overlap.
  const gap = async () => {
    const { y, height } = await box(card);
    return (await box(tile("agent-4").locator(".composer"))).y - y - height;
  };
  await expect.poll(gap).toBeGreaterThan(5);
});

test("a prompt that needs the room of what is being written waits until that is done", async () => {
  page = await stage.open("grid/twelve");
  while ((await shown()).length > 6)
    await page
      .getByRole("button", { name: /^Remove/ })
      .last()
      .press("Enter");
  await page.getByRole("button", { name: "Even out" }).click();
  await tile("agent-0").locator(".cm-content").click();
  // The draft has to be begun before the question arrives, as it is the writing that holds the
  // card back. The digit typed afterwards must stay text and not pick the first of the four
  // answers.
  await page.keyboard.type("Half a ");
  await push(asks({ ...QUESTION, options: options(4) }));
  const card = tile("agent-0").locator(".inline-need");
  await tile("agent-0").locator(".tile-head .pill.ask").waitFor();
  await page.keyboard.type("sentence 1");
  expect(await tile("agent-0").locator(".cm-content").getAttribute("data-text")).toBe("Half a sentence 1");
  expect(await card.isVisible()).toBe(false);
  // A press on another tile's head ends the writing, and with that the card may take the room.
  await tile("agent-1").locator(".tile-head").click();
  await card.waitFor();
  expect(await outOfSight()).toEqual([]);
});

test("who takes a tile out goes on with their own agent, or with the one beside it", async () => {
  page = await stage.open("grid/drop-side");
  const written = (id: string) => tile(id).locator(".cm-content").getAttribute("data-text");
  await tile("agent-2").locator(".cm-content").click();
  // Taking out ann leaves the person with agent-2, where they were writing. Taking out cleo
  // removes that very tile, so the keyboard goes on to agent-3. The exact comparison also shows
  // that no words went to the wrong one.
  for (const [name, its] of [
    ["ann", "agent-2"],
    ["cleo", "agent-3"],
  ] as const) {
    await page.getByRole("button", { name: `Remove ${name} from the grid` }).click();
    await page.keyboard.type(`without ${name}`);
    await expect.poll(() => written(its)).toBe(`without ${name}`);
  }
});

test("the grid's bar keeps the keyboard while tiles come, and what is typed there is a message", async () => {
  page = await stage.open("grid/overview");
  await page.getByRole("button", { name: "Conversations", exact: true }).press("Enter");
  await tile("agent-0").locator(".cm-content").waitFor();
  await page.waitForTimeout(300);
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  await until(async () => (await shown()).length > 1, 60_000, "all of them");
  await page.keyboard.type("to ann");
  expect(await tile("agent-0").locator(".cm-content").getAttribute("data-text")).toBe("to ann");
});

test("a terminal in which a command runs is closed only when the person says so", async () => {
  page = await stage.open("grid/tiles");
  const closed = () => askedOf(page, "shell:close");
  await tile("term:1").getByRole("button", { name: "Close the terminal" }).click();
  await tile("term:1").waitFor({ state: "detached" });
  expect(await closed()).toEqual([["term:1"]]);
  // Both buttons would take the terminal that is still running out of the grid, so each has to ask
  // first. After two refusals the number of closed shells is still one.
  for (const name of ["Overview", "Empty grid"]) {
    await page.getByRole("button", { name, exact: true }).click();
    await page.getByRole("alertdialog", { name: "Stop node?" }).getByRole("button", { name: "Cancel" }).click();
  }
  expect(await closed()).toHaveLength(1);
  await page.getByRole("button", { name: "Overview", exact: true }).click();
  await page.getByRole("button", { name: "Stop and close" }).click();
  await page.getByRole("list", { name: "All agents" }).waitFor();
  expect(await closed()).toEqual([["term:1"], ["term:2"]]);
  await page.getByRole("button", { name: "Conversations", exact: true }).click();
  expect(await shown()).toEqual(["agent-0", "agent-1", "agent-2", "agent-3"]);
});

test("at a glance each agent says what it waits for, however many there are", async () => {
  page = await stage.open("grid/overview", "narrow");
  const bob = page.getByRole("button", { name: "bob, permission" });
  // The lower edge of the text has to lie above that of the button around it; otherwise the
  // request would be cut off.
  const [around, need] = [await box(bob), await box(bob.getByText("Allow npm test -- cart --run?"))];
  expect(need.y + need.height).toBeLessThan(around.y + around.height);
});

test("at a glance tiles stay where they are, and a double click opens one agent", async () => {
  page = await stage.open("grid/overview");
  const tiles = page.getByRole("list", { name: "All agents" }).getByRole("listitem");
  const [before, cleo] = [await tiles.allTextContents(), tiles.filter({ hasText: "cleo" })];
  await cleo.dblclick();
  await page.getByRole("region", { name: "Chat with cleo" }).waitFor();
  // The first three letters are enough to tell the agents apart and show their order. The rest of
  // a tile's text may change when its agent is opened.
  expect((await tiles.allTextContents()).map((text) => text.slice(0, 3))).toEqual(
    before.map((text) => text.slice(0, 3)),
  );
});

test("the office behind the grid doesn't hear the pointer", async () => {
  page = await stage.open("grid/overview");
  const grid = page.getByRole("button", { name: "Grid", exact: true });
  const tip = page.locator(".plant-tip");
  await grid.click();
  const office = await box(page.locator(".stage canvas"));
  // Twenty columns by twenty rows over the upper half of the office, as fractions of its size:
  // number 45 is column 5 of row 2, so 0.25 across and 0.05 down.
  const spots = Array.from({ length: 400 }, (_, i) => [(i % 20) / 20, Math.floor(i / 20) / 40] as const);
  const over = async () => {
    for (const [x, y] of spots) {
      await page.mouse.move(office.x + x * office.width, office.y + y * office.height);
      if (await tip.count()) return [x, y] as const;
    }
    return undefined;
  };
  const tanks = await over();
  // Without a place that shows a hint when the grid is off, finding none with the grid on would
  // prove nothing.
  expect(tanks).toBeDefined();
  await grid.click();
  await page.mouse.move(office.x + tanks![0] * office.width, office.y + tanks![1] * office.height, { steps: 5 });
  await page.waitForTimeout(100);
  expect(await tip.count()).toBe(0);
});

test("after a restart of the app the grid is the same", async () => {
  const home = freshHome();
  const project = join(home, "person", "shop");
  mkdirSync(project);
  const standins = await startStandins();
  const env = { ...standins.env, QM_NO_SETUP: "1" };
  let app = await startApp(home, env);
  try {
    await app.ask(async (qm, folder) => {
      await qm.activateWorkspace(folder);
      for (const name of ["ann", "bob", "cleo", "dev"]) await qm.addAgent(folder, { inPlace: true }, name);
    }, project);
    await app.page.reload();
    page = app.page;
    await page.getByRole("button", { name: "Grid", exact: true }).click();
    await page.getByRole("button", { name: "Conversations", exact: true }).click();
    await page.getByRole("button", { name: "Add all" }).click();
    // One terminal at a time: the second is asked for when the first is there, so that they come
    // in a known order.
    for (const count of [1, 2]) {
      await page.getByRole("button", { name: "+ Terminal" }).click();
      await until(
        () =>
          page
            .locator(".xterm")
            .count()
            .then((now) => now === count),
        60_000,
        "a terminal",
      );
    }
    // One tile is switched to its other view, so the comparison covers a grid that isn't as it was
    // first filled.
    await tile((await shown())[0]!)
      .getByRole("button", { name: /terminal$/ })
      .click();
    // A tile is described by its label and its inline style, cut off from --order on. Sorting
    // makes the comparison independent of the order in the document.
    const places = () =>
      page
        .locator(".pane")
        .evaluateAll((tiles) =>
          tiles.map((one) => `${one.ariaLabel} ${(one as HTMLElement).style.cssText.replace(/--order.*/, "")}`).sort(),
        );
    const before = await places();
    // Four agents and two terminals; the same six are waited for after the restart before the
    // places are compared.
    expect(before).toHaveLength(6);
    await app.quit();
    app = await startApp(home, env);
    page = app.page;
    await page.locator("[data-floor]:focus").waitFor();
    await page.keyboard.press("Enter");
    await until(async () => (await places()).length === 6, 60_000, "the grid");
    expect(await places()).toEqual(before);
    // Its terminals work again.
    const shell = page.locator(".pane", { has: page.getByText("terminal", { exact: true }) }).last();
    await shell.locator(".xterm").click();
    // The sum tells the answer from the question: the typed line shows it-$((40+2)), and it-42
    // appears when a shell has worked it out.
    await page.keyboard.type("echo it-$((40+2))\n");
    await until(
      () =>
        app
          .ask(async (qm) => Promise.all((await qm.listShells()).map((id) => qm.ptyBuffer(id))))
          .then((all) => JSON.stringify(all).includes("it-42")),
      60_000,
      "the shell's answer",
    );
  } finally {
    // Runs after a failure, too. The app is ended before its home is removed, and the variable
    // then holds the one started last.
    await app.quit();
    await removeHome(home);
    await standins.close();
  }
});
