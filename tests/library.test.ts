// The library window in a real browser, over a made-up main process: what is typed there stays.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import type { PlaybookRule } from "../src/shared/library/playbook";
import { askedOf, holdAnswer } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";
import { until } from "./support/window";

const stage = onStage();
/**
 * Shared by the tests, which run in order: up to the one about drafts they use the page opened
 * below and build on what the test before left there. Later ones open their own.
 */
let page: Page;

beforeAll(async () => {
  page = await stage.open("library/all");
});

/**
 * Reads `page` at each call, so it follows along when a later test puts another page in its place.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });

test("the keyboard alone reads, edits, points and removes", async () => {
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await page.getByLabel("Find an item").focus();
  await page.keyboard.type("release-check");
  // Waits until the search has left a single row, because the locator in the next step must match
  // exactly one element to be focused.
  await until(async () => (await page.locator(".shelf .list-row").count()) === 1, 60_000, "the search");
  await page.locator(".shelf .list-row").focus();
  await press("Enter");
  const pane = page.getByRole("group", { name: "release-checklist in detail" });
  await pane.getByRole("tab", { name: "Details" }).focus();
  // The arrow key moves from the Details tab to its neighbour, which shows the item's text.
  await press("ArrowRight");
  await page.getByLabel("The item's text, scrolls").waitFor();
  await button("Remove").focus();
  await press("Enter");
  const question = page.getByRole("alertdialog", { name: "Remove release-checklist" });
  await press("Escape");
  await question.waitFor({ state: "detached" });
  // After Escape the focus has to be back on the button that opened the question. The Enter that
  // follows relies on it, as nothing is focused by hand again.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe("Remove");
  // Enter opens the question again, Tab goes on to the button that confirms, and the second Enter
  // presses it.
  await press("Enter", "Tab", "Enter");
  // The search still says "release-check", and its only match has just been removed.
  await page.getByText("Nothing matches.").waitFor();
  // A single request: the round that ended with Escape asked for nothing.
  expect(await askedOf(page, "library:remove")).toEqual([["release-checklist"]]);
});

test("a sentence that is typed keeps its caret and its last letter, whatever other windows save", async () => {
  await page.getByRole("tab", { name: "Playbook" }).click();
  const when = page.getByLabel("When to use release-notes");
  await when.click();
  // Puts the caret before the sentence that is already there, so a caret that jumps to the end
  // would show up as scrambled text.
  await page.keyboard.press("Home");
  const theirs: PlaybookRule = { id: "house-style", mode: "always", when: "", strength: "soft" };
  for (const [at, letter] of [..."before a release "].entries()) {
    await page.keyboard.type(letter);
    // Index 5 is the last letter of "before", so the other window saves in mid-sentence, with 11
    // of the 17 characters still to be typed.
    if (at !== 5) continue;
    await page.evaluate(async (rule) => {
      const { asked, push, line } = (window as unknown as { stage: Stage }).stage;
      // Takes the folder and rules of the page's latest save. At least one save must have been
      // recorded by the sixth letter, or there is nothing to destructure.
      const [folder, rules] = asked.findLast(({ channel }) => channel === "playbook:set")!.args as [
        string,
        PlaybookRule[],
      ];
      // Plays the other window: it saves the list with one rule more, passing the list it started
      // from as third argument, and the result is then pushed to the page.
      const now = await line.ask("playbook:set", [folder, [...rules, rule], rules]);
      push("playbook", folder, now as PlaybookRule[]);
    }, theirs);
  }
  await page.keyboard.press("Enter");
  expect(await when.inputValue()).toBe("before a release you write or update release notes");
  await until(
    async () => {
      // The last save must hold both sides, the rule from the other window and the whole typed
      // text. The "y" in the pattern is the first letter of the old sentence, so it proves that
      // the final space was saved too.
      const [, rules] = (await askedOf(page, "playbook:set")).at(-1) as [string, PlaybookRule[]];
      return (
        rules.some((rule) => rule.id === "house-style") && rules.some((rule) => /^before a release y/.test(rule.when))
      );
    },
    60_000,
    "the last save",
  );

  // A rule that goes to another group keeps the keyboard, and a new one takes it.
  await button("More for sql-review").click();
  await page.getByRole("menuitem", { name: "Told every time" }).click();
  // Names the focused element by its label, which still works if the element was drawn anew in
  // another group.
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  await expect.poll(focused).toBe("More for sql-review");
  await button(/^Add an item/).click();
  // Typed without focusing a field first: opening the menu has to put the keyboard into its
  // search.
  await page.keyboard.type("picture");
  await page.keyboard.press("Enter");
  await expect.poll(focused).toBe("When to use picture-sizes");
});

test("the section about use shows what it showed before a look elsewhere", async () => {
  // Looks only inside the sections' own tab list, since the usage view has a tab called "Playbook"
  // as well.
  const turnTo = (name: string) =>
    page.getByRole("tablist", { name: "Library sections" }).getByRole("tab", { name, exact: true }).click();
  const reach = page.getByRole("tablist", { name: "Usage of" }).getByRole("tab", { name: "Playbook" });
  await turnTo("Usage");
  await reach.click();
  await turnTo("Tools");
  await turnTo("Usage");
  expect(await reach.getAttribute("aria-selected")).toBe("true");
  await turnTo("Playbook");
});

test("what somebody wrote goes only when they say so", async () => {
  const text = page.getByLabel("Item text");
  const question = page.getByRole("alertdialog", { name: "Drop what you wrote?" });
  await page.getByRole("tab", { name: "Skills" }).click();
  // Empties the search that the first test typed, so that "pdf-tools" can be opened from the list
  // below.
  await page.getByLabel("Find an item").fill("");
  // Nothing was written yet: Esc closes the editor alone, without a question.
  await button("New prompt").click();
  await page.keyboard.press("Escape");
  await text.waitFor({ state: "detached" });
  await button("New instruction").click();
  // Goes to whatever has the focus when the form opens, which must be the name: the kept draft is
  // later expected to be called "Small commits".
  await page.keyboard.type("Small commits");
  await text.fill("One change, one commit.");

  const roads: (() => Promise<void>)[] = [
    () => page.keyboard.press("Escape"),
    () => button("Open pdf-tools").click(),
    () => button("New prompt").click(),
    () => page.mouse.click(5, 400),
    () => button("Close Playbook and tools").click(),
  ];
  for (const leave of roads) {
    await leave();
    await question.waitFor();
    // Here Escape answers the question with staying. The form and its text must be back each time,
    // because the next road starts from them.
    await page.keyboard.press("Escape");
    await question.waitFor({ state: "detached" });
    expect(await text.inputValue()).toBe("One change, one commit.");
  }
  // Another section leaves it as it is.
  await page.getByRole("tab", { name: "Playbook" }).click();
  await page.getByRole("tab", { name: "Skills" }).click();
  expect(await text.inputValue()).toBe("One change, one commit.");
  // It outlives a window that goes without a word.
  const kept = (await askedOf(page, "writing:keep")).at(-1);
  // `toMatchObject` lets the draft carry further fields, so only the name and the text are pinned
  // down.
  expect(kept).toMatchObject(["qm.library.draft", { name: "Small commits", body: "One change, one commit." }]);
  await text.press("Control+Enter");
  await page.getByText("Saved Small commits.").waitFor();
  await page.getByRole("group", { name: "Small commits in detail" }).waitFor();
  // With the text saved there is nothing left to ask about, so one Escape closes the whole window.
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "Playbook and tools" }).waitFor({ state: "detached" });
});

test("whoever saves by a click goes on at the button that opened the form", async () => {
  await page.close();
  page = await stage.open("library/all");
  await button("Open house-style").click();
  await button("Edit").click();
  await page.getByLabel("Item description").fill("writing words that customers read");
  // Has to be set up before the click. It keeps the answer back until `save` is called, so the
  // focus can be looked at while saving is still under way.
  const save = await holdAnswer(page, "library:save");
  await button("Save").click();
  // A button that is off keeps no keyboard.
  await page.getByLabel("Item name").and(page.locator(":focus")).waitFor();
  await save();
  // `and` matches only while the same element also has the focus, so this waits for the focus to
  // arrive and not just for the button.
  await button("Edit").and(page.locator(":focus")).waitFor();
});

test("a project without rules of its own is said to follow those for all", async () => {
  await page.close();
  page = await stage.open("library/all");
  await page.getByRole("tab", { name: "Playbook" }).click();
  // Waits until the rules are on show, so that the empty list pushed next is a change to a page
  // that has already loaded.
  await page.getByLabel("When to use release-notes").waitFor();
  await page.evaluate(() => {
    const { asked, push } = (window as unknown as { stage: Stage }).stage;
    // Other channels map to `false`, and a `playbook:get` with an empty first argument is passed
    // over too, which leaves the first real folder asked about.
    const folder = asked.map(({ channel, args }) => channel === "playbook:get" && args[0]).find(Boolean);
    push("playbook", folder as string, []);
  });
  await page.getByText("Agents in this project follow those under Everywhere.").waitFor();
});

test("the server that is opened while another one is being removed stays open", async () => {
  page = await stage.open("servers/entry");
  // Holds the next answer about the servers, so that "issues" can be opened while the removal is
  // still unfinished.
  const read = await holdAnswer(page, "library:mcp");
  await button("Remove…").click();
  await button("Yes, remove it").click();
  await button("Open issues").click();
  // Counted before the answer is let go, so that a higher number can only come from a request made
  // afterwards.
  const before = (await askedOf(page, "library:mcp")).length;
  await read();
  await until(async () => (await askedOf(page, "library:mcp")).length > before, 60_000, "the list");
  // The second callback runs one frame after the first, which gives the page time to draw what
  // came in. `isVisible` doesn't wait, so without this it could look too early and miss a heading
  // about to vanish.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  expect(await page.getByRole("heading", { name: "issues" }).isVisible()).toBe(true);
});
