// Hiring, the first steps and small dialogs, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { cleanPrefs } from "../src/shared/preferences";
import { askedOf, holdAnswer, typedInto } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";
import { until } from "./support/window";

const stage = onStage();
/**
 * `asked` and `runCommand` look at this variable when they are called, so a test has to open its
 * scene before it uses them.
 */
let page: Page;

/**
 * Gives one list of arguments for each call on the channel: a single install of claude reads
 * [["claude"]].
 */
const asked = (channel: string) => askedOf(page, channel);

test("what an earlier agent left is asked about before anything is deleted; a refusal keeps the form", async () => {
  page = await stage.open("hire/form");
  const form = page.getByRole("form", { name: "Hire an agent" });
  await form.getByRole("textbox", { name: "Name" }).waitFor();
  // Typed without a click, so the name field has to have the focus by itself as soon as the form
  // is there.
  await page.keyboard.type("scout");
  await form.getByText("2 commits not merged").waitFor();
  // What is shown for one name is no answer for the next.
  const offered = await page.evaluate(async () => {
    const field = document.activeElement as HTMLInputElement;
    const buttons = () =>
      [...document.querySelectorAll<HTMLButtonElement>(".leftover button")].map((one) => one.disabled);
    const type = async (name: string) => {
      // The prototype's setter passes by any setter that was put on the field itself, so the input
      // event that follows reports a real change to the form.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, name);
      field.dispatchEvent(new Event("input", { bubbles: true }));
      // The buttons are read one microtask later, before a timer could run. They must be disabled
      // at once for "scouts" and not after some delay in which a click would still reach scout's
      // leftovers.
      await Promise.resolve();
      return buttons();
    };
    // The three are worked out in order: as found for "scout", after "scouts", and after "scout"
    // again.
    return [buttons(), await type("scouts"), await type("scout")];
  });
  expect(offered).toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
  await page.keyboard.press("Enter");
  await form.getByRole("button", { name: "Remove it and hire" }).click();
  // Neither Enter nor the first button has asked for an agent: the button only leads to a second
  // one, which names the deletion.
  expect(await asked("add-agent")).toEqual([]);
  await form.getByRole("button", { name: "Delete it and hire" }).click();
  await form.getByText("There is already an agent named scout.").waitFor();
  // The last argument tells the main process what to do with the leftovers, and it goes out only
  // after both buttons.
  expect((await asked("add-agent")).map((args) => args.at(-1))).toEqual(["replace"]);
  expect(await form.getByRole("textbox", { name: "Name" }).inputValue()).toBe("scout");

  await form.getByRole("textbox", { name: "Name" }).fill("ann");
  // Nothing is left over from an ann, so the notice has to go before the form can hire in the
  // plain way.
  await form.getByText("is left over").waitFor({ state: "detached" });
  await form.getByRole("combobox", { name: "Role" }).selectOption("Reviewer");
  await form.getByRole("button", { name: "Save as role…" }).click();
  await page.keyboard.type("Strict");
  // This Enter belongs to the name of the role. It must save the role and not send the form around
  // it, which the count of add-agent further down checks: it is still the one refused request.
  await page.keyboard.press("Enter");
  await until(async () => (await asked("roles:save")).length > 0, 60_000, "the saved role");
  expect(await asked("add-agent")).toHaveLength(1);
  await form.getByRole("button", { name: "Hire", exact: true }).click();
  await until(async () => (await asked("add-agent")).length > 1, 60_000, "the hire");
  // Index 1 is the second request. Its last argument is undefined, so the "replace" of the refused
  // one hasn't stayed in the form.
  const [folder, options, name, base, leftover] = (await asked("add-agent"))[1]!;
  expect([folder, name, base, leftover]).toEqual(["/home/kim/shop", "ann", undefined, undefined]);
  // The plan mode was never chosen by hand here; the request carries it together with the role.
  expect(options).toMatchObject({ provider: "claude", permissionMode: "plan", role: "Reviewer" });
});

test("half a number is no setting yet, a wrong one never is, and the field follows other windows", async () => {
  page = await stage.open("settings/at-work");
  const field = page.getByLabel("Minutes of quiet");
  await field.fill("1");
  // A "1" may be the beginning of "120", so typing alone sends nothing.
  expect(await asked("prefs:set")).toEqual([]);
  await field.fill("120");
  await field.press("Enter");
  await field.fill("");
  await page.getByText("A whole number up to 1,440.").waitFor();
  // Leaving the field while it is empty brings the last good number back.
  await field.press("Tab");
  expect(await field.inputValue()).toBe("120");
  await field.fill("45");
  // Moving the focus away is the other way to confirm, next to Enter above.
  await page.getByRole("button", { name: "Notifications" }).focus();
  await page.getByRole("button", { name: "Notifications" }).press("Enter");
  // Two changes in all: neither the "1" nor the empty field has ever been sent.
  expect((await asked("prefs:set")).map(([patch]) => patch)).toEqual([
    { sleepIdleMinutes: 120 },
    { sleepIdleMinutes: 45 },
  ]);
});

test("the first steps by keyboard alone: install, folder, first agent", async () => {
  page = await stage.open("hire/setup-install");
  const steps = page.getByRole("region", { name: "Set up" });
  await steps.getByRole("button", { name: "Install" }).waitFor();
  // Enter without a click or a Tab: Install must already have the focus, as must the button for
  // the folder and the name field later on.
  await page.keyboard.press("Enter");
  await page.locator(".terminal-box .xterm").waitFor();
  expect(await asked("provider:install")).toEqual([["claude"]]);
  // The install's terminal ends while the program is still not to be found, so the end of the
  // command alone mustn't count as success.
  await page.evaluate(() => (window as unknown as { stage: Stage }).stage.push("pty-exit", "term:install"));
  await steps.getByText("Claude Code is still not installed").waitFor();
  await page.evaluate(() => {
    const scene = window as unknown as { stage: Stage; detect(to: { state: string }): void };
    // The program has to be ready before the terminal's end is told, because that end is what
    // makes the step look again.
    scene.detect({ state: "ready" });
    scene.stage.push("pty-exit", "term:install");
  });
  await steps.getByRole("button", { name: "Open folder…" }).waitFor();
  await page.keyboard.press("Enter");
  await steps.getByRole("textbox", { name: "Name" }).waitFor();
  await page.keyboard.type("ann");
  await page.keyboard.press("Enter");
  // The main process refuses this name, so the message has to show within the steps.
  await steps.getByRole("alert").getByText("already an agent named ann").waitFor();
  // The install looks in the usual place; the setup isn't done.
  expect(await asked("prefs:set")).toEqual([[{ providers: { claude: { path: "" } } }]]);
});

test("a program in an unusual place is found from the first step on", async () => {
  page = await stage.open("hire/setup-install");
  await page.getByRole("button", { name: "Set where it is" }).click();
  await page.getByLabel("Where Claude Code is").waitFor();
  await page.keyboard.type("/opt/tools/claude");
  // From here on the look for the program finds it ready. This is set before Enter, which saves
  // the path and starts that look.
  await page.evaluate(() => (window as unknown as { detect(to: { state: string }): void }).detect({ state: "ready" }));
  await page.keyboard.press("Enter");
  await page.getByText("is ready, signed in as you").waitFor();
  expect(await asked("prefs:set")).toEqual([[{ providers: { claude: { path: "/opt/tools/claude" } } }]]);
});

test("the lobby keeps the keyboard, wherever the person clicks in it", async () => {
  page = await stage.open("projects/lobby");
  const lobby = page.getByRole("region", { name: "Choose a project for this window" });
  await lobby.getByRole("button", { name: /^shop/ }).waitFor();
  const forget = lobby.getByRole("button", { name: "Forget design-system" });
  await forget.click();
  // The button that had the focus vanishes together with its project. The arrow key below works
  // only if the lobby takes the focus back.
  await forget.waitFor({ state: "detached" });
  await page.keyboard.press("ArrowRight");
  await lobby.locator(":focus", { hasText: "api-gateway" }).waitFor();
  // A spot near the corner, beside the buttons. A click there would normally take the focus from
  // the list.
  await lobby.click({ position: { x: 5, y: 5 } });
  await page.keyboard.press("ArrowRight");
  // The digit picks by place in the list. With design-system forgotten, api-gateway is the second.
  await page.keyboard.press("2");
  await until(async () => (await asked("workspaces:activate")).length > 0, 60_000, "the second project");
  expect(await asked("workspaces:activate")).toEqual([["/home/kim/work/acme/api-gateway"]]);
});

test("held keys step through the agents; letting them go switches, Esc doesn't", async () => {
  page = await stage.open("window/three");
  const chat = (name: string) => page.getByRole("region", { name: `Chat with ${name}` });
  await chat("ann").waitFor();
  // Control stays down over the next steps, since the list of agents is open only for as long as
  // it is held.
  await page.keyboard.down("Control");
  await page.keyboard.press("Tab");
  await page.getByRole("region", { name: "Switch agent" }).waitFor();
  await page.keyboard.press("Escape");
  // Letting go would switch now, had Escape not called it off before.
  await page.keyboard.up("Control");
  await page.getByRole("region", { name: "Switch agent" }).waitFor({ state: "detached" });
  expect(await chat("ann").isVisible()).toBe(true);
  // The last active comes first: cleo, bob, ann.
  await page.keyboard.press("Control+Tab");
  await chat("cleo").waitFor();
});

test("what is typed while a terminal opens waits for it", async () => {
  page = await stage.open("terminal/typing");
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  // The answer to this channel is held back until the returned function is called. What is typed
  // in between falls into the gap in which there is no new terminal yet.
  const opens = await holdAnswer(page, "shell:open");
  await page.getByRole("button", { name: "New terminal in shop" }).press("Enter");
  await page.keyboard.type("git log | heat");
  // Takes the "t" of "heat" away, so that with the "d" that follows the line reads "head". The
  // terminal has to get the corrected line, with its Enter as \r.
  await page.keyboard.press("Backspace");
  await page.keyboard.type("d\n");
  await opens();
  await until(async () => (await typedInto(page, "term:3")).includes("git log | head\r"), 60_000, "the command");
  // The terminal also answers what its program asks, and that may come between two letters.
  await until(async () => (await typedInto(page, "term:3")).includes("rgb:"), 60_000, "the terminal's answers");
  await page.keyboard.type("ls");
  await until(async () => (await typedInto(page, "term:3")).endsWith("ls"), 60_000, "what follows");
  // The Enter in the typed line hasn't pressed the button a second time, and below, none of the
  // letters has strayed into ann's message.
  expect(await asked("shell:open")).toHaveLength(1);
  expect(await page.getByRole("textbox", { name: "Message ann" }).inputValue()).toBe("");
});

test("who writes as the window gets narrow goes on there", async () => {
  page = await stage.open("window/three");
  const box = page.locator('[aria-label="Chat with ann"] .cm-content');
  await box.click();
  await page.keyboard.type("one");
  // At this width the chat moves into a drawer. No click follows, so both the focus and the place
  // of the cursor have to outlast the move.
  await page.setViewportSize({ width: 980, height: 640 });
  await page.locator("aside.drawer").waitFor({ state: "attached" });
  await page.keyboard.type(" and two");
  expect(await box.innerText()).toBe("one and two");
});

test.each([
  ["is made", "notes:create", ["New note"], ""],
  ["opens", "notes:read", ["Notes", "Books to read"], "They are here."],
])("what is typed while a note %s stands in it", async (_, channel, presses, text) => {
  page = await stage.open("notes/written");
  const comes = await holdAnswer(page, channel);
  // A name may belong to a button or to an entry of a menu, so either is taken. Opening a note
  // takes two presses, making one takes a single press.
  for (const name of presses)
    await page.getByRole("button", { name, exact: true }).or(page.getByRole("menuitem", { name })).click();
  await page.keyboard.type("Buy ");
  await comes();
  const note = page.getByRole("textbox", { name: "Note", exact: true });
  // "Buy paint" has 9 letters, so this is the note's end with room for its old text: for "They are
  // here." the last 14 + 9 = 23. What was typed must follow the old text and not stand before it.
  const last = async () => (await note.innerText()).slice(-text.length - 9);
  // Only contained for now: while "paint" is still missing, the slice reaches further back into
  // the note.
  await expect.poll(last).toContain(`${text}Buy `);
  await page.keyboard.type("paint");
  expect(await last()).toBe(`${text}Buy paint`);
});

test("a new note that comes late takes the keyboard from nothing else that the person turned to", async () => {
  page = await stage.open("notes/written");
  const makes = await holdAnswer(page, "notes:create");
  await page.getByRole("button", { name: "New note" }).click();
  const project = page.getByRole("combobox", { name: "Project" });
  // The person turns to another field while the new note is still on its way.
  await project.focus();
  await makes();
  // The count shows that the empty note has arrived. Only after that does it mean something that
  // the focus is still on the project.
  await page.getByText("0 characters").waitFor();
  expect(await project.evaluate((one) => one === document.activeElement)).toBe(true);
});

test("what is typed after a switch belongs to the agent that was switched to, also when the panel was hidden", async () => {
  page = await stage.open("window/three");
  const box = (name: string) => page.locator(`[aria-label="Chat with ${name}"] .cm-content`);
  await box("ann").waitFor();
  await box("ann").focus();
  await page.keyboard.type("to ann");
  // With the list of agents held back the switch can't finish yet, and the letters that follow
  // belong to an agent whose box may not be there.
  let tells = await holdAnswer(page, "list-agents");
  await page.keyboard.press("Control+Tab");
  await page.keyboard.type("to cleo");
  await tells();
  await expect.poll(() => box("cleo").getAttribute("data-text")).toBe("to cleo");
  // Ann's draft is as it was: nothing of what was meant for cleo has gone into it.
  expect(await box("ann").getAttribute("data-text")).toBe("to ann");
  const panel = page.getByRole("button", { name: "Hide panel" });
  await panel.click();
  // The same again with the panel hidden. The switch has to bring it back, which is why the box is
  // also checked to be visible.
  tells = await holdAnswer(page, "list-agents");
  await page.keyboard.press("Control+Tab");
  await page.keyboard.type("to bob");
  await tells();
  await expect.poll(() => box("bob").getAttribute("data-text")).toBe("to bob");
  expect(await box("bob").isVisible()).toBe(true);
  await panel.click();
  // Hidden once more, the panel also comes back by its own shortcut, still with bob's chat.
  await page.keyboard.press("Control+Alt+1");
  await expect.poll(() => box("bob").isVisible()).toBe(true);
});

test("a file dropped on an agent in the office stands in its message box", async () => {
  page = await stage.open("window/three");
  await page.locator(".stage canvas").waitFor();
  await page.getByRole("button", { name: "Hide panel" }).click();
  const dropped = await page.evaluate(async () => {
    const office = document.querySelector(".stage")!;
    const { left, top, width, height } = office.getBoundingClientRect();
    // The agents are painted on a canvas, so there is no element to drop on. The loops drop the
    // file at points 10 pixels apart in rows 14 apart until some agent takes it.
    for (let y = top + 20; y < top + height; y += 14) {
      for (let x = left + 20; x < left + width; x += 10) {
        // Made anew for every drop, so that each event carries exactly one file.
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File(["1"], "prices.csv"));
        const at = { clientX: x, clientY: y, dataTransfer, bubbles: true, cancelable: true };
        office.dispatchEvent(new DragEvent("drop", at));
      }
      // The page gets a moment after each row to show the file. Several points of a row may hit
      // the same agent, so the check at the end takes the first of perhaps several entries.
      await new Promise((resolve) => setTimeout(resolve, 50));
      if (document.querySelector(".attached")) return true;
    }
    return false;
  });
  expect(dropped).toBe(true);
  await page.getByRole("list", { name: "Attached files" }).getByText("prices.csv").first().waitFor();
  // The file only waits in the box; nothing has been written to a terminal.
  expect(await asked("pty-write")).toEqual([]);
});

/** From now on each agent runs a command. */
const runCommand = () =>
  page.evaluate(() => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    // The former function is kept, so that the other channels are answered as before.
    const { ask } = line;
    // One process in the list is enough for "runs a command", and what it is doesn't matter here.
    line.ask = (channel, args) => (channel === "procs:list" ? Promise.resolve([{}]) : ask(channel, args));
  });

test("a program's own list is changed only once the person has read how, and a refused restart is told", async () => {
  page = await stage.open("office/strip");
  const strip = page.locator(".office-strip");
  const press = (name: string) => strip.getByRole("button", { name, exact: true }).click();
  await press("Repair");
  await press("Not now");
  // Opened again after "Not now", to show that declining leaves the offer in place.
  await press("Repair");
  // The person sees the exact command, with the name that has spaces in quotes, before anything is
  // run.
  expect(await strip.locator("pre").textContent()).toContain("agy mcp remove 'office of old'");
  expect(await asked("agent:office-repair")).toEqual([]);
  await press("Run");
  await press("Restart ann");
  await strip.getByText("Wait until it finishes its turn.").waitFor();
  // Remembers the one request that was refused, to compare with after the cancelled question.
  const refused = await asked("agent-reconfigure");
  // The command is put in place before the agent turns idle. The turn no longer stands in the way
  // then, and the question about the command is the only thing left.
  await runCommand();
  await page.evaluate(() => {
    const idle = { type: "activity", agentId: "agent-0", sessionId: "session-0", activity: "idle" } as const;
    (window as unknown as { stage: Stage }).stage.push("agent-event", idle);
  });
  // The event has to have reached the window, or the next press would still meet a busy agent.
  await page.getByRole("region", { name: "Selected agent" }).getByText("idle").waitFor();
  await press("Restart ann");
  const question = page.getByRole("alertdialog", { name: "Restart ann?" });
  await question.getByText("A command it is running will be stopped.").waitFor();
  await question.getByRole("button", { name: "Cancel" }).click();
  // Equal to what was asked before, so Cancel has sent no second restart.
  expect(await asked("agent-reconfigure")).toEqual(refused);
  expect(await asked("agent:office-repair")).toEqual([["agent-0"]]);
  // Puts off ann's strip alone: bob's still shows, and on the way back ann's stays away.
  await press("Later");
  await page.getByRole("button", { name: "Next agent" }).click();
  await strip.getByText("bob cannot reach the office’s tools.").waitFor();
  await page.getByRole("button", { name: "Previous agent" }).click();
  await page.getByRole("region", { name: "Chat with ann" }).waitFor();
  expect(await strip.isVisible()).toBe(false);
});

test("however much room an agent's widgets want, what another one asks can be answered", async () => {
  page = await stage.open("widgets/walls", "narrow");
  await page.locator(".wd-frame").first().waitFor();
  // The widgets get half a second to take the room they want before the buttons are tried.
  await page.waitForTimeout(500);
  for (const name of ["Allow", "Deny", "Attach"]) {
    // A trial checks that the button can be seen, stands still and would receive the click, but
    // doesn't press it. A widget lying over it would make this fail.
    await page.getByRole("button", { name, exact: true }).click({ trial: true });
  }
});

test("of all the chats only the one in sight has widgets", async () => {
  page = await stage.open("widgets/no-office");
  const titles = () =>
    page.locator(".wd-frame").evaluateAll((all) => all.map((one) => one.getAttribute("title")).sort());
  const all = ["Widget cost", "Widget prices", "Widget stars", "Widget tokens"];
  await expect.poll(titles).toEqual(all);
  await page.getByRole("button", { name: /^cleo/ }).first().click();
  await page.getByRole("textbox", { name: "Message cleo" }).waitFor();
  // The same four titles, once each: if ann's hidden chat had kept its widgets, they would be
  // listed twice.
  await expect.poll(titles).toEqual(all);
  await page.getByRole("tab", { name: "Terminal" }).click();
  await expect.poll(titles).toEqual(["Widget prices"]);
});

test("the palette turns remote control on after a question, which Esc answers with no", async () => {
  page = await stage.open("remote/off");
  const question = page.getByRole("alertdialog", { name: "Turn on remote control for ann?" });
  // Goes the whole way by keyboard and ends when the question is there, so each round begins from
  // a closed palette.
  const ask = async () => {
    await page.keyboard.press("Control+K");
    await page.keyboard.type("remote");
    await page.keyboard.press("Enter");
    await question.waitFor();
  };
  await ask();
  await page.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  // Between the two rounds the agent starts a command, so the second question has to warn of it.
  await runCommand();
  await ask();
  await question.getByText("A command it is running will be stopped.").waitFor();
  await question.getByRole("button", { name: "Restart and turn on" }).click();
  await question.waitFor({ state: "detached" });
  // A single request, from the second round: Escape in the first has sent none.
  expect(await asked("agent:set-remote")).toEqual([["agent-0", true]]);
});

test("all past conversations are searched; one that can't be taken up says why, and the list stays", async () => {
  page = await stage.open("past/list");
  const past = page.getByRole("dialog", { name: "Past conversations" });
  await past.getByRole("searchbox").fill("which shelf");
  await past.getByRole("button", { name: /^Which shelf holds the returns/ }).waitFor();
  // Blanks around the words and capital letters make no difference to what is found.
  await past.getByRole("searchbox").fill("  SEARCH forgive ");
  expect(await past.locator(".list-row").count()).toBe(1);
  await past.locator(".list-row").click();
  await page.getByText("ann is already running that session.").waitFor();
  // The conversation was asked for once and refused. The search field can still be used below, so
  // the list has stayed open.
  expect((await asked("resume-session")).length).toBe(1);
  await past.getByRole("searchbox").fill("");
  // A conversation that an agent is running can't be chosen at all.
  expect(await past.getByRole("button", { name: /running as ann/ }).isDisabled()).toBe(true);
});

test("past conversations that can't be read are not said to be none", async () => {
  page = await stage.open("past/older-unreadable");
  const past = page.getByRole("dialog", { name: "Past conversations" });
  await past.getByRole("searchbox").fill("which shelf");
  await past.getByRole("alert").getByText("Older conversations can't be read").waitFor();
  // The newest ones can still be read and searched, so the message speaks only of them and doesn't
  // say that nothing matches anywhere.
  await past.getByText("None of the newest 42 matches.").waitFor();
  await past.getByRole("searchbox").fill("gift cards");
  // What can be read is still found while the alert stands.
  expect(await past.locator(".list-row").count()).toBe(6);
  await past.getByRole("button", { name: "Try again" }).click();
  expect((await asked("list-history")).length).toBe(3);
  // Closed by hand, because the variable is about to point to the page of the next scene.
  await page.close();
  page = await stage.open("past/unreadable");
  await page
    .getByRole("alert")
    .getByText("The saved conversations can't be read: Quillmoor has no permission")
    .waitFor();
  // An error must not look like an empty list, which would tell the person that the conversations
  // are lost.
  expect(await page.getByText("Nothing saved").count()).toBe(0);
});

test("house rules follow what another window saves, and what is typed goes on from there", async () => {
  page = await stage.open("settings/house-rules");
  const rules = page.getByRole("textbox", { name: "House rules" });
  await rules.fill("Small steps.");
  const theirs = cleanPrefs({ houseRules: "Small steps. Plain words." });
  // Plays the part of another window that has saved: the preferences come from the main process,
  // not from this field.
  await page.evaluate((prefs) => (window as unknown as { stage: Stage }).stage.push("prefs", prefs), theirs);
  await expect.poll(() => rules.inputValue()).toBe("Small steps. Plain words.");
  await rules.press("Control+End");
  await page.keyboard.type(" Tests.");
  await expect.poll(() => rules.inputValue()).toBe("Small steps. Plain words. Tests.");
  // The last save has their sentence and the new word together, so typing went on from the text
  // that came in and not from the older one.
  expect((await asked("prefs:set")).at(-1)).toEqual([{ houseRules: "Small steps. Plain words. Tests." }]);
});

test("the notes of all agents are looked up again when one of them adds some", async () => {
  page = await stage.open("subagents/memory");
  await page.getByRole("textbox", { name: "Add a note" }).waitFor();
  // Counted first, since opening the scene may ask for the list already; what matters is that one
  // more request follows.
  const before = (await asked("memory:list")).length;
  // The event carries no notes. It only says that something changed, so the list has to be fetched
  // again.
  await page.evaluate(() => (window as unknown as { stage: Stage }).stage.push("memory"));
  await expect.poll(async () => (await asked("memory:list")).length).toBe(before + 1);
});

test("a profile is made, then chosen for the project, whose login the bar shows", async () => {
  page = await stage.open("settings/no-identity");
  const form = page.getByRole("form", { name: "Identity profile" });
  for (const [label, text] of [
    ["Profile", "Work"],
    ["GitHub login", "kim-at-work"],
    ["Name on commits", "Kim"],
    ["Email on commits", "kim"],
  ] as const)
    await form.getByLabel(label).fill(text);
  const save = form.getByRole("button", { name: "Save profile" });
  // "kim" is no address, so the form can't be saved although all four fields are filled.
  expect(await save.isDisabled()).toBe(true);
  await form.getByLabel("Email on commits").fill("kim@example.com");
  await save.click();
  await page.getByLabel("Identity for this project").selectOption({ label: "Work" });
  await page.locator(".identity-chip").getByText("kim-at-work").waitFor();
  // There are two saves: the first for the new profile, which is skipped here, the second for the
  // choice of the project.
  const [, [saved]] = (await asked("identity:save")) as [unknown, [{ byProject: object; profiles: { id: string }[] }]];
  // The id is made by the app and can't be known beforehand, so it is taken from the saved profile
  // itself.
  expect(saved.byProject).toEqual({ "/home/kim/shop": saved.profiles[0]!.id });
});

test("what is typed while the scratch pad opens stands in its rows", async () => {
  page = await stage.open("todos/board");
  const comes = await holdAnswer(page, "todos:pad-get");
  await page.getByRole("button", { name: "Scratch pad" }).click();
  // The line break has to make a new row and not end up in the text. The blank at the end has to
  // be kept too, or the result would read "Buy abrush".
  await page.keyboard.type("Paint it\nBuy a ");
  await comes();
  // Waits until the last row is also the one with the focus, so the next letters can only go
  // there.
  await page
    .getByLabel(/^Pad task/)
    .last()
    .and(page.locator(":focus"))
    .waitFor();
  await page.keyboard.type("brush");
  const rows = await page
    .getByLabel(/^Pad task/)
    .evaluateAll((all) => all.map((row) => (row as HTMLInputElement).value));
  // Only the last two, because the pad may hold rows from before.
  expect(rows.slice(-2)).toEqual(["Paint it", "Buy a brush"]);
});

test("what is typed while a folder opens names the first agent", async () => {
  page = await stage.open("hire/setup-folder");
  const opens = await holdAnswer(page, "workspaces:activate");
  const steps = page.getByRole("region", { name: "Set up" });
  await steps.getByRole("button", { name: "Open folder…" }).press("Enter");
  // There is no name field yet: it comes once the folder has opened, and has to begin with these
  // letters.
  await page.keyboard.type("sco");
  await opens();
  const name = steps.getByRole("textbox", { name: "Name" });
  await expect.poll(() => name.inputValue()).toBe("sco");
  // Typed without a click. The cursor must stand behind "sco", or the name wouldn't read "scout".
  await page.keyboard.type("ut");
  expect(await name.inputValue()).toBe("scout");
});

test("what is typed while a sign-in opens goes to it", async () => {
  page = await stage.open("hire/setup-sign-in");
  const opens = await holdAnswer(page, "provider:sign-in");
  await page.getByRole("button", { name: "Sign in" }).press("Enter");
  await page.keyboard.type("code");
  await opens();
  // The letters were typed before the sign-in's terminal was there, so they have to be handed on
  // to it when it opens.
  await until(async () => (await typedInto(page, "term:sign-in")).includes("code"), 60_000, "the letters");
});

test("a question that comes while one writes to an agent leaves the message whole", async () => {
  page = await stage.open("remote/off");
  const box = page.locator('[aria-label="Chat with ann"] .cm-content');
  await box.waitFor();
  // Turning remote control on first looks for running commands. Holding that answer back lets the
  // question come up while the person is already writing elsewhere.
  const looks = await holdAnswer(page, "procs:list");
  await page.keyboard.press("Control+k");
  // The letters may go in only once the palette's field has the focus; before that they would land
  // in the message.
  await page.locator("dialog.palette input:focus").waitFor();
  await page.keyboard.type("remote");
  await page.keyboard.press("Enter");
  await box.click();
  await page.keyboard.type("one four");
  // Moves the cursor in front of "four", so a message whose cursor is lost shows at once: the next
  // words would stand at its end.
  for (let i = 0; i < 4; i++) await page.keyboard.press("ArrowLeft");
  await page.keyboard.type("twoo");
  await page.keyboard.press("Backspace");
  await looks();
  const question = page.getByRole("alertdialog", { name: "Turn on remote control for ann?" });
  await question.waitFor();
  // Typed while the question is open. The message was "one two" and "four" without a blank between
  // them, and " 3 " goes in at the cursor: "one two 3 four".
  await page.keyboard.type(" 3 ");
  await question.getByRole("button", { name: "Cancel" }).click();
  await expect.poll(() => box.getAttribute("data-text")).toBe("one two 3 four");
  // No click again: after the question has closed, the cursor has to be back between "3 " and
  // "four".
  await page.keyboard.type("and ");
  expect(await box.getAttribute("data-text")).toBe("one two 3 and four");

  // An agent's own question comes whenever it likes.
  await page.evaluate(() => (window as unknown as { stage: Stage }).stage.push("shot-ask", { id: "1", agent: "bob" }));
  const shot = page.getByRole("alertdialog", { name: "Let bob see the window?" });
  await shot.waitFor();
  // Also with this question open, the letters go on into the message, while the Escape after them
  // answers the question.
  await page.keyboard.type("then ");
  await page.keyboard.press("Escape");
  await shot.waitFor({ state: "detached" });
  await expect.poll(() => box.getAttribute("data-text")).toBe("one two 3 and then four");
  // Neither the cancelled question nor any of the typed keys has turned remote control on.
  expect(await asked("agent:set-remote")).toEqual([]);
});

test("a question that comes over a form leaves what is written there whole; where nobody writes it begins on Cancel", async () => {
  page = await stage.open("remote/off");
  const question = page.getByRole("alertdialog", { name: "Turn on remote control for ann?" });
  const name = page.getByRole("textbox", { name: "Name" });
  // Two rounds on one page: in the first the person is writing when the question comes, in the
  // second the form is open but untouched.
  for (const writes of [true, false]) {
    const looks = await holdAnswer(page, "procs:list");
    await page.keyboard.press("Control+k");
    await page.locator("dialog.palette input:focus").waitFor();
    await page.keyboard.type("remote");
    await page.keyboard.press("Enter");
    // The form opens while the look for commands is still held back, so the question comes up over
    // it.
    await page.getByRole("button", { name: "+ Agent" }).click();
    await name.waitFor();
    if (writes) await page.keyboard.type("sc");
    await looks();
    await question.waitFor();
    // The blank matters here, since on a focused button it would count as a press. It has to end
    // up in the name, which then reads "scout 1".
    if (writes) await page.keyboard.type("out 1");
    else await question.getByRole("button", { name: "Cancel" }).and(page.locator(":focus")).waitFor();
    // The first Escape closes only the question and the form beneath stays with its text. The
    // second one, below, closes the form, so that the next round starts without it.
    await page.keyboard.press("Escape");
    await question.waitFor({ state: "detached" });
    await expect.poll(() => name.inputValue()).toBe(writes ? "scout 1" : "");
    await page.keyboard.press("Escape");
    await name.waitFor({ state: "detached" });
  }
});
