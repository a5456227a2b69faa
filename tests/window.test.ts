// The window's frame in a real browser, over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf, withGraphicsCard } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";

/**
 * Each test opens a scene by its name on this shared stage and keeps the page in a variable that
 * the helpers read when they are called, so a scene must be open before anything is asked. The
 * tests then work the page by roles and names, and check both what it shows and what it asked the
 * main process for. Where a scene's own answers don't do, a test replaces the line's "ask" inside
 * the page or pushes an event to it.
 */
const stage = onStage();
let page: Page;

/**
 * Gives one list of arguments for each time that the page used the channel, so comparing with a
 * whole array also shows that nothing else was sent on it.
 */
const asked = (channel: string) => askedOf(page, channel);

test("an agent's program hasn't said its permission mode yet: it is the one that the agent was hired for", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "Next agent" }).click();
  await page.getByRole("button", { name: "Next agent" }).click();
  // Two steps lead to the third agent. Without this wait the chip could still be read in the chat
  // of another one.
  await page.getByRole("textbox", { name: "Message cleo" }).waitFor();
  await page.locator(".chat:visible").getByRole("button", { name: "Permission mode" }).getByText("Plan").waitFor();
});

test("nobody knows yet what an agent does without asking: none counts as chosen, and what is chosen is told", async () => {
  page = await stage.open("window/three");
  await page.getByRole("button", { name: "Next agent" }).click();
  const chip = page.locator(".chat:visible").getByRole("button", { name: "Permission mode" });
  // The chip shows a question mark as long as the mode is unknown.
  await chip.getByText("mode ?").click();
  expect(await page.getByRole("menuitemradio", { checked: true }).count()).toBe(0);
  await page.getByRole("menuitemradio", { name: "Ask first" }).click();
  // "Ask first" goes out under the name "default", and to agent-1, the second one, whose chat is
  // open.
  await expect.poll(() => asked("chat:set-mode")).toEqual([["agent-1", "default"]]);
});

test("a change that starts an agent's program again asks first when that stops a command", async () => {
  page = await stage.open("window/resting");
  // One entry is enough to count as a running command. The list is handed to the page anew each
  // time a model is picked, so emptying it later takes effect.
  let running = [{}];
  const sonnet = async () => {
    await page.evaluate((procs) => {
      const { line } = (window as unknown as { stage: Stage }).stage;
      const { ask } = line;
      // Only the list of processes is made up; other channels go on to the former function. A
      // second call wraps the first one, and the newest answer wins.
      line.ask = (channel, args) => (channel === "procs:list" ? Promise.resolve(procs) : ask(channel, args));
    }, running);
    await page.locator(".chat:visible").getByRole("button", { name: "Model and effort" }).click();
    await page.getByRole("menuitemradio", { name: "Sonnet" }).click();
  };
  const changes = () => askedOf(page, "agent-reconfigure");
  await sonnet();
  const question = page.getByRole("alertdialog", { name: "Restart ann?" });
  await question.getByText("A command it is running will be stopped.").waitFor();
  // While the question is open nothing may have begun.
  expect(await page.getByText("Restarting…").count()).toBe(0);
  await question.getByRole("button", { name: "Cancel" }).click();
  expect(await changes()).toEqual([]);

  const mode = async (name: string) => {
    await page.locator(".chat:visible").getByRole("button", { name: "Permission mode" }).click();
    await page.getByRole("menuitemradio", { name }).click();
  };
  const modes = () => askedOf(page, "chat:set-mode");
  // This mode brings up the same question, and "Plan" doesn't. The list below holds only "plan",
  // so the mode that was called off has never been sent.
  await mode("Don't ask");
  await question.getByRole("button", { name: "Cancel" }).click();
  await mode("Plan");
  await expect.poll(modes).toEqual([["agent-0", "plan"]]);

  running = [];
  await sonnet();
  // No command runs now, so no question comes. The single entry also shows that the change called
  // off at first wasn't made up for later.
  await expect.poll(changes).toEqual([["agent-0", { model: "sonnet" }]]);
});

test("who starts an agent again or removes it hears which subagents that ends", async () => {
  page = await stage.open("window/resting");
  await page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    const at = { startedAt: Date.now(), updatedAt: Date.now(), done: false, stopped: false, calls: [], spawns: [] };
    // Two subagents that differ in their id: one is of the agent's own program, the other begins
    // with "spawn:". A restart ends only the first, a removal both.
    const [own, offices] = ["toolu_1", "spawn:x"].map((toolUseId) => {
      return { ...at, agentId: toolUseId, toolUseId, type: "Explore", description: "Look", result: "", depth: 1 };
    });
    // The third entry is a copy that is done, and it must not be counted: three entries, of which
    // two still work.
    const known: Record<string, unknown> = {
      "subagents:list": [own, offices, { ...own, done: true }],
      "procs:list": [],
    };
    // Channels that aren't listed here keep the scene's own answers.
    line.ask = (channel, args) => (channel in known ? Promise.resolve(known[channel]) : ask(channel, args));
  });
  // Opens the entry, waits for the words and always cancels, so the second question finds the
  // agent as it was.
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
  // The pattern is tied to both ends, so the text may say nothing besides these two sentences.
  await asksOn(
    "Remove agent",
    "Remove ann?",
    /^Its terminal stops at once\. 2 subagents that work for it will be stopped\.$/,
  );
  expect(await asked("remove-agent")).toEqual([]);
});

test("an agent whose removal is called off runs again", async () => {
  page = await stage.open("window/refused");
  const box = page.getByRole("alert", { name: "Uncommitted changes" });
  await box.getByRole("button", { name: /^Cancel/ }).click();
  await box.waitFor({ state: "detached" });
  // Calling the removal off must wake the agent, and exactly once.
  await expect.poll(() => asked("wake-agent")).toEqual([["agent-0"]]);
});

test("the window says that it isn't ready until it knows its project: before that, a key would do nothing", async () => {
  page = await stage.open("window/late-project");
  const starting = page.getByText("Getting ready…");
  await starting.waitFor();
  // The scene holds the project back until this is called, so the notice can be seen before it
  // goes.
  await page.evaluate(() => (window as unknown as { tellProject(): void }).tellProject());
  await starting.waitFor({ state: "detached" });
  // Pressed only after the notice has gone, as that is the promise: from then on keys work.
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
  // The palette is open already, beneath the sheet. The key must neither close it nor open a
  // second one, but bring it to the front, so the next Esc closes it before the sheet.
  await page.keyboard.press("Control+k");
  await page.keyboard.press("Escape");
  await palette.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await sheet.waitFor({ state: "detached" });
  // The form has stayed open under the other two, with its name untouched.
  expect(await form.getByLabel("Name").inputValue()).toBe("dora");
  await page.keyboard.press("Escape");
  await form.waitFor({ state: "detached" });
});

test("an agent is renamed in its place; a refusal keeps what was typed", async () => {
  page = await stage.open("window/three");
  // Names match by parts unless "exact" is set, and "ann" is also a part of "anna".
  await page.getByRole("button", { name: "ann", exact: true }).dblclick();
  const box = page.getByRole("textbox", { name: "New name" });
  await box.fill("anna");
  await box.press("Enter");
  await page.getByRole("button", { name: "anna", exact: true }).waitFor();
  // The keyboard goes on in the message box.
  await expect.poll(() => page.evaluate(() => document.activeElement?.getAttribute("aria-label"))).toMatch(/^Message/);
  await page.getByRole("button", { name: "anna", exact: true }).dblclick();
  // Another agent has this name, so the change is refused.
  await box.fill("bob");
  await box.press("Enter");
  await page.getByRole("alert").getByText("taken").waitFor();
  // The field stays open with the refused name in it, ready to be corrected.
  expect(await box.inputValue()).toBe("bob");
});

test("what was written for a new agent outlives an Esc, but not Cancel", async () => {
  page = await stage.open("window/hire");
  const words = page.getByLabel("Extra instructions");
  await words.fill("Prefer small commits.");
  // This opens a step within the form. The first Esc leaves only that step, which the button's
  // return shows; the second closes the form.
  await page.getByRole("button", { name: "Save as role…" }).click();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Save as role…" }).waitFor();
  await page.keyboard.press("Escape");
  await words.waitFor({ state: "detached" });
  const hire = page.getByRole("button", { name: "+ Agent" }).first();
  // Goes to another project and opens the form for a new agent there.
  const turnTo = async (project: string) => {
    await page.locator(".projects-menu > button").click();
    await page.getByRole("menu", { name: "Projects" }).getByText(project, { exact: true }).click();
    await hire.click();
  };
  await turnTo("notes");
  // What was written belongs to its project: "notes" starts empty, while "shop" still has the
  // words.
  expect(await words.inputValue()).toBe("");
  await page.keyboard.press("Escape");
  await turnTo("shop");
  expect(await words.inputValue()).toBe("Prefer small commits.");
  // Cancel throws the words away, so the same project then opens an empty form.
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "+ Agent" }).first().click();
  expect(await words.inputValue()).toBe("");
});

test("the panel's edge keeps its width within the window, and forgets it", async () => {
  page = await stage.open("window/three");
  const panel = page.locator("aside");
  const width = async () => Math.round((await panel.boundingBox())!.width);
  // Kept for the end: a double click on the edge must bring back exactly this width.
  const before = await width();
  const edge = page.getByRole("separator", { name: "Resize the panel" });
  await edge.focus();
  // The right arrow makes the panel narrower, down to 340 pixels.
  for (let i = 0; i < 12; i++) await page.keyboard.press("ArrowRight");
  expect(await width()).toBe(340);
  const line = page.getByRole("region", { name: "Selected agent" });
  // At its narrowest the agent's line must still fit; a difference above 0 would mean that
  // something in it is cut off.
  expect(await line.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0);
  for (let i = 0; i < 30; i++) await page.keyboard.press("ArrowLeft");
  // From 340 to 960 it is 620 pixels, so 30 presses get there only with steps of about 21 pixels
  // or more.
  expect(await width()).toBe(960);
  await edge.dblclick();
  expect(await width()).toBe(before);
  // The stored width is emptied, not removed: a missing entry would read as null and fail here.
  expect(await page.evaluate(() => localStorage.getItem("qm.panelw"))).toBe("");
});

test("a question over the window leaves the pop-up under it alone, and Enter never says yes", async () => {
  page = await stage.open("kit/all");
  await page.getByRole("button", { name: "Discard…" }).click();
  const question = page.getByRole("alertdialog", { name: "Discard the changes?" });
  await question.waitFor();
  // The keyboard starts on Cancel, so an Enter pressed at once would mean no.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Cancel");
  // A drag that only ends on the backdrop is no click on it.
  await question.getByText("They are gone for good.").hover();
  // Pressed on the text and let go outside. Browsers send the click of such a drag to an element
  // that holds both places, so the click alone can look like one on the backdrop.
  await page.mouse.down();
  await page.mouse.move(5, 5);
  await page.mouse.up();
  expect(await question.isVisible()).toBe(true);
  // Pressed and let go in the same place outside, this one does close the question.
  await page.mouse.click(5, 5);
  await question.waitFor({ state: "detached" });
});

test("whoever opens a list of branches types to find one", async () => {
  page = await stage.open("kit/all");
  await page.getByRole("button", { name: "Branch from: main" }).click();
  const found = page.getByRole("listbox", { name: "Branches" }).getByRole("option");
  await found.first().waitFor();
  // No field is clicked first: opening the list must have put the keyboard into its search.
  await page.keyboard.type("rather");
  // Just one branch is left, and the word stands in the midst of its name, so the search isn't
  // bound to the beginning.
  await expect.poll(() => found.allInnerTexts()).toEqual([expect.stringContaining("a-rather-long")]);
});

test("a toast lies over an open dialog and outlives it", async () => {
  page = await stage.open("kit/dialog");
  // While the dialog is open the toast is found inside its element. When that is gone the toast
  // must still be in the page, or there would be no "Dismiss" to click below.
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
  // Takes the pointer off the bars, where the click has left it.
  await page.mouse.move(300, 400);
  // A negative place means that the bar has slid out above the window's edge; back in view it is
  // at 0.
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
  // The tabs' lower edge is their top plus their height; below 1 pixel nothing of them is left in
  // the window.
  await expect.poll(async () => (await tabs()).y + (await tabs()).height).toBeLessThan(1);
  await page.locator(".code-panel header").first().hover();
  // The bars might come with some delay, so a count taken at once would prove nothing.
  await page.waitForTimeout(400);
  expect(await bars.count()).toBe(0);
  // Two pixels below the upper edge is near enough to call them.
  await page.mouse.move(300, 2);
  await bars.waitFor();
});

// Each pair is the window's size and the scene, and both go into the test's name.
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
      // A control without any width isn't shown, so it can neither stand out nor lack a name.
      if (!width) continue;
      // An empty label or text falls through to the next choice; the title comes last.
      const name = control.getAttribute("aria-label") || control.textContent || control.title;
      if (!name && !control.closest("label")) said.push(`no name: ${control.outerHTML.slice(0, 120)}`);
      // Up to 8 pixels beyond either side are let pass: a left edge at -8 is fine, one at -9 is
      // reported.
      if (left < -8 || right > innerWidth + 8) said.push(`outside: ${name}`);
    }
    // All faults are gathered before the check, so one failed run names every one of them.
    return said;
  });
  expect(faults).toEqual([]);
});

test("after the graphics card was reset the office is drawn anew", async () => {
  page = await stage.open("window/one", "wide", withGraphicsCard);
  // A handle stays with this very element, while a locator would find the new canvas and never
  // show that the old one went.
  const canvas = await page.locator(".stage canvas").elementHandle();
  await canvas?.evaluate((element) => {
    const card = (element as HTMLCanvasElement).getContext("webgl2")?.getExtension("WEBGL_lose_context");
    // The event for the loss comes later, not within this call, so the listener added below still
    // hears it. The timer there lets the page's own listeners finish first, as a context can't be
    // restored while its loss is still being told.
    card?.loseContext();
    // Only once the page has heard of the loss.
    element.addEventListener("webglcontextlost", () => setTimeout(() => card?.restoreContext()));
  });
  // The office must throw the old canvas away; the next line waits for the one in its place.
  await expect.poll(() => canvas?.evaluate((element) => element.isConnected), { timeout: 60_000 }).toBe(false);
  await page.locator(".stage canvas").waitFor();
});

test("whose work was cut off is told in the list beside the chat, too, until they go on", async () => {
  page = await stage.open("window/cut-off");
  const word = page.locator(".rail-row", { hasText: "bob" }).locator("small");
  const turnsTo = (activity: string) =>
    page.evaluate((next) => (window as unknown as { turnsTo(next: string): void }).turnsTo(next), activity);
  // The scene begins with bob's work cut off, and the row says so beside "idle".
  await expect.poll(() => word.textContent()).toBe("idle · cut off");
  // Its program may ask something at its start, or make room in its conversation.
  for (const activity of ["permission", "compacting"]) {
    await turnsTo(activity);
    // The words go while his program is busy, and come back with "idle", because neither of these
    // two means that he went on with his work.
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
  // The same "idle" now reads as "finished", since he has worked in between.
  await expect.poll(() => word.textContent()).toBe("finished");
});

test("the profile card goes when one writes, and when its agent asks in a low window", async () => {
  page = await stage.open("window/three", "narrow");
  await page.keyboard.press("Control+Alt+1");
  const card = page.getByRole("dialog", { name: "ann's profile" });
  const name = page.locator(".head-compact .agent-name");
  await name.click();
  await card.waitFor();
  await page.locator(".composer .cm-content:visible").focus();
  // The keyboard in the message box isn't enough to close the card; the first letter is.
  expect(await card.count()).toBe(1);
  await page.keyboard.type("a");
  await card.waitFor({ state: "detached" });

  // Only the height makes the difference here: the card is opened again in a window of 480 pixels
  // before the agent asks.
  await page.setViewportSize({ width: 980, height: 480 });
  await name.click();
  await card.waitFor();
  await page.evaluate(() => {
    // The request is from agent-0, the one whose card is open.
    const request = { id: "new", agentId: "agent-0", sessionId: "session-0", tool: "Bash", detail: "make clean" };
    (window as unknown as { stage: Stage }).stage.push("permission", request);
  });
  await card.waitFor({ state: "detached" });
});

test("the palette has a way on after a merge conflict", async () => {
  page = await stage.open("window/three");
  await page.locator(".composer .cm-content:visible").click();
  await page.keyboard.press("Control+k");
  // Letters typed before the palette has the keyboard would land in the message box.
  await page.locator("dialog.palette input:focus").waitFor();
  await page.keyboard.type("merge conflict");
  await page.getByRole("option", { name: /solve-conflicts/ }).waitFor();
  await page.keyboard.press("Enter");
  // The entry doesn't merge anything itself: it sends the agent a message that asks for it.
  await expect
    .poll(() => asked("chat:send"))
    .toEqual([["agent-0", "Merge main into your branch and solve the conflicts"]]);
});

test("in a low window the one row of an agent's tasks is the one that it is at, and the others come with the wheel", async () => {
  page = await stage.open("window/three", "narrow");
  await page.keyboard.press("Control+Alt+1");
  const list = page.getByRole("list", { name: "Tasks" });
  // Reads what is really to be seen in the middle of the list. The other tasks are in the page
  // too, only scrolled out of view, so their text alone would prove nothing.
  const shown = () =>
    list.evaluate((all) => {
      const { left, top, height } = all.getBoundingClientRect();
      return document.elementFromPoint(left + 40, top + height / 2)?.closest("li")?.textContent;
    });
  // Title and state are separate elements, so their text is joined without a space.
  await expect.poll(shown).toBe("Round once, at the end(in progress)");
  // When the first task is done the row moves on to the next, which is still pending; when that
  // one begins, the row stays and only its state changes.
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
  // The wheel acts on what is under the pointer, so it must be over the list.
  await list.hover();
  await page.mouse.wheel(0, 26);
  // One turn of 26 pixels brings up a finished task, so finished ones come after the one at hand.
  await expect.poll(shown).toBe("Find where totals are rounded(completed)");
});
