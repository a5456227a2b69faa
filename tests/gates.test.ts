// The cards that ask what an agent's task waits for, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf } from "./stage/browser";
import type { Stage } from "./stage/stage";
import type { LiveGates } from "./stage/views/gates";
import { onStage } from "./support/stage";
import { read } from "./support/window";

const stage = onStage();
let page: Page;

type Live = { gates: LiveGates };
const tell = (what: Parameters<LiveGates["tell"]>[0]) =>
  page.evaluate((what) => (window as unknown as Live).gates.tell(what), what);
/**
 * The sentence is what the next answers are refused with; an empty one lets them through again.
 */
const refuse = (sentence: string) =>
  page.evaluate((sentence) => (window as unknown as Live).gates.refuse(sentence), sentence);
const button = (name: string) => page.getByRole("button", { name, exact: true });
const asked = (channel: string) => askedOf(page, channel);

test("a plan is approved once every question has its answer, and a refusal loses none of them", async () => {
  page = await stage.open("gates/live");
  await button("Approve plan").waitFor();
  await read(page);
  await page.getByRole("radio", { name: "After tax" }).click();
  await page.getByRole("radio", { name: "Only one" }).click();
  // Blanks are no answer. Of the four questions this one stays open, and the plan can't be
  // approved.
  await page.getByRole("textbox", { name: "How long is the rest kept?" }).fill("  ");
  await page.getByRole("radio", { name: "With an account" }).click();
  expect(await button("Approve plan").isDisabled()).toBe(true);
  expect(await page.getByText("1 open question blocks approval").count()).toBe(1);
  await page.getByRole("textbox", { name: "How long is the rest kept?" }).fill("Three years");

  // Another plan comes under the hand: what was on its way to the first one answers nothing.
  await button("Approve plan").evaluate(async (approve) => {
    // All in one call, so that the press lands on the button found before the change. A new lookup
    // would find the button of the plan that came instead.
    (window as unknown as Live).gates.tell("another");
    await new Promise((done) => setTimeout(done, 100));
    (approve as HTMLElement).click();
  });
  expect(await asked("workflows:decide")).toEqual([]);

  await read(page);
  await refuse("No plan is waiting.");
  // The plan is refused here and approved further down without any question being answered again.
  await button("Approve plan").click();
  await page.getByRole("alert").getByText("No plan is waiting.").waitFor();
  await read(page);
  await refuse("");
  await button("Request changes").click();
  await page.keyboard.type("Mind the rest.");
  // Cancelling closes the field but doesn't drop its words: they go along as the note when the
  // plan is approved.
  await button("Cancel").click();
  await read(page);
  await button("Approve plan").click();
  const answers = ["After tax", "Only one", "Three years", "With an account"];
  // The first entry is the refused attempt, so the second is the one looked at.
  const [, [run, state, said]] = (await asked("workflows:decide")) as [unknown, [string, string, object]];
  expect([run, state]).toEqual(["r", "approved"]);
  expect(said).toMatchObject({
    note: "Mind the rest.",
    answers: answers.map((answer) => ({ answer })),
    submittedAt: 3,
  });
});

test("what was written on a card outlasts another that pushes itself in front", async () => {
  page = await stage.open("gates/live");
  await tell("verdict");
  await button("Something is off").waitFor();
  await read(page);
  // The next key may come before the next picture.
  const focused = await button("Add a comment").evaluate((opener) => {
    // The press and the look at the focus share one task in the page, so the field has to have the
    // keyboard by the time `click()` returns.
    (opener as HTMLElement).click();
    return document.activeElement?.tagName;
  });
  expect(focused).toBe("TEXTAREA");
  await page.keyboard.type("The second card");
  // What they wrote already is why: they go on there.
  await button("Something is off").click();
  // With words on the card, the first press on this button sends nothing. It leads back to the
  // field, and the button stays ready for a second press.
  expect(await button("Something is off").isDisabled()).toBe(false);
  await page.keyboard.press("Control+End");
  await page.keyboard.type(" is charged twice.");
  await tell("skips");
  await button("Keep it").waitFor();
  // The card in front takes the other's buttons away altogether, so its text can't be kept by the
  // field alone.
  expect((await button("It works").count()) + (await button("Something is off").count())).toBe(0);
  await tell("kept");
  await button("Something is off").waitFor();
  await read(page);
  await button("Something is off").click();
  // One call only, with both halves of the text: the part from before the interruption was neither
  // lost nor sent early.
  expect(await asked("workflows:approve-step")).toEqual([["r", "try", "changes", "The second card is charged twice."]]);
});

test("what is longer than the agent is told says so, and goes nowhere until it fits", async () => {
  page = await stage.open("gates/live");
  await tell("verdict");
  await button("Something is off").waitFor();
  await read(page);
  await button("Something is off").click();
  const field = page.getByRole("textbox", { name: "What should change?" });
  // The limit is 2,000 characters: 2,012 is over by 12, and exactly 2,000 is let through below.
  await field.fill("x".repeat(2_012));
  await page.getByRole("alert").getByText("Too long by 12 characters").waitFor();
  expect(await button("Something is off").isDisabled()).toBe(true);
  await field.fill("x".repeat(2_000));
  await button("Something is off").click();
  await expect.poll(async () => (await asked("workflows:approve-step")).length).toBe(1);
});

test("what was written on a card that is answered elsewhere goes on in the message box", async () => {
  page = await stage.open("gates/live");
  await button("Approve plan").waitFor();
  await read(page);
  // Nobody wrote that.
  await page.getByRole("radio", { name: "After tax" }).click();
  await tell("verdict");
  await button("Something is off").waitFor();
  await read(page);
  await button("Add a comment").click();
  await page.keyboard.type("The second card");
  // Ends the card without an answer from here. Its words move to the message box along with the
  // keyboard, so the typing goes on with no click in between.
  await tell("over");
  const message = page.locator(".cm-content");
  await message.getByText("The second card").waitFor();
  await page.keyboard.type(" is charged twice.");
  // Compares the whole text, so the choice made on the plan's card must not have come along.
  expect(await message.innerText()).toBe("The second card is charged twice.");

  // The app may be killed while they write, and what is answered doesn't come back.
  const kept = () => expect.poll(async () => (await asked("unsent:keep")).at(-1));
  await tell("verdict");
  await button("Something is off").waitFor();
  await read(page);
  await button("Add a comment").click();
  await page.keyboard.type("Always.");
  // While the card is open, its words are kept below those already in the box, on a line of their
  // own. Once it is answered they are dropped, and the box's words stay.
  await kept().toMatchObject(["agent-0", { boxed: [{ words: "The second card is charged twice.\nAlways." }] }]);
  await button("It works").click();
  await kept().toMatchObject(["agent-0", { boxed: [{ words: "The second card is charged twice." }] }]);
});

test("of several cards that ask, only the one with the keys numbers its answers", async () => {
  page = await stage.open("track/held");
  // The numbers are drawn by a CSS counter and are not part of the text. An answer counts as
  // numbered if the computed content before it starts with `counter`.
  const numbered = () =>
    page.evaluate(() =>
      [...document.querySelectorAll(".answers .btn")]
        .filter((answer) => getComputedStyle(answer, "::before").content.startsWith("counter"))
        .map((answer) => answer.textContent),
    );
  const keys = page.locator(".card-key:visible");
  // The order matters: the position in each list is the number that has to lead to that answer.
  const cards = [
    ["Run", "Send back", "Not now", "Skip"],
    ["Not yet", "Set aside"],
  ];
  await read(page);
  for (const answers of cards) {
    expect(await numbered()).toEqual(answers);
    expect(await keys.count()).toBe(1);
    for (const [at, answer] of answers.entries()) {
      // Positions count from 0 and keys from 1, so "1" leads to "Run" and "4" to "Skip". A number
      // only moves the focus; it doesn't answer yet.
      await page.keyboard.press(String(at + 1));
      expect(await page.locator(":focus").innerText()).toBe(answer);
    }
    // Goes on to the next card, and from the last one to the message.
    await page.keyboard.press("ControlOrMeta+j");
  }
  // Back in the message, the key leads to the first again.
  expect(await page.locator(":focus").getAttribute("aria-label")).toBe("Message ann");
  expect(await numbered()).toEqual(cards[0]);

  // An answer that is refused doesn't look as if nothing had been pressed.
  await button("Not yet").click();
  await page.getByText("The agent has committed more since.").waitFor();

  // What git held only until the person presses Run, the card with that button asks for.
  await page.evaluate(() => {
    const { stage } = window as unknown as { stage: Stage };
    const { ask } = stage.line;
    // Only this one channel gets a made-up answer; the others still go to the original `ask`. It
    // has to be in place before the push that follows.
    stage.line.ask = async (channel, args) =>
      channel === "landing:holds" ? [{ agentId: "agent-0", head: "h", held: ["One thing."] }] : ask(channel, args);
    stage.push("landing");
  });
  await expect.poll(() => page.getByText("Push held").count()).toBe(0);
  expect(await button("Run").isVisible()).toBe(true);
});

test("who is at a card goes on there when another one comes, and no key answers one that isn't in sight", async () => {
  page = await stage.open("looks/asks", "narrow");
  await button("Allow").waitFor();
  // It had the keyboard before the other one came.
  await page.locator(".gate").evaluate((gate) => gate.focus({ preventScroll: true }));
  await read(page);
  // A number picks the answer and Enter presses it. The counts tell the two cards apart, so it
  // shows which of them was answered, if either was.
  const answer = async () => {
    await page.keyboard.press("1");
    await page.keyboard.press("Enter");
    return [(await asked("workflows:approve-step")).length, (await asked("decide")).length];
  };
  // Lies over the whole window, so the card is out of sight while it stays in the document and
  // keeps the focus.
  const cover = await page.addStyleTag({
    content: "body::after { position: fixed; inset: 0; z-index: 9; content: ''; }",
  });
  expect(await answer()).toEqual([0, 0]);
  await cover.evaluate((style) => (style as Element).remove());
  // The same two keys now answer the card that had the keyboard first, and the one that came later
  // gets nothing.
  expect(await answer()).toEqual([1, 0]);
});

test("the answers in a task's chart take a click", async () => {
  page = await stage.open("workflow-tab/push");
  await button("Run").waitFor();
  await read(page);
  // A real click, which Playwright makes only once the button itself would receive it. Anything
  // lying over the button ends in a timeout.
  await button("Run").click({ timeout: 10_000 });
  // Their yes is to what the agent committed: what they did themselves they know.
  expect((await asked("workflows:approve-step")).map((args) => args.at(-1))).toEqual(["a1"]);
});

test("a card of a task's chart lies under no other, however high its field is dragged", async () => {
  page = await stage.open("workflow-tab/asks");
  await button("Send back").waitFor();
  await read(page);
  await button("Send back").click();
  const field = page.getByRole("textbox", { name: "What should change in Plan?" });
  await field.fill("Mind the rest.");
  // Setting the height stands for dragging the corner of the field: the card grows and could reach
  // under its neighbour.
  await field.evaluate((element) => {
    element.style.height = "100px";
  });
  // Fails if another card covers the button, since the click then never gets through to it.
  await button("Send back").click({ timeout: 10_000 });
  expect((await asked("workflows:decide")).map(([, state]) => state)).toEqual(["changes"]);
});
