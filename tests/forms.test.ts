// A form in a reply, shown by two views at once, in the system's browser over a made-up main process.
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { withoutSigns } from "../src/shared/pasted";
import type { Stage } from "./stage/stage";
import type { LiveChat } from "./stage/views/chat";
import { onStage } from "./support/stage";

type Held = { stage: Stage; live: LiveChat };

const stage = onStage();
let page: Page;
// One page for the first and the last test, which therefore depend on their order: the last one
// takes back the answer that the first one sent.
beforeAll(async () => {
  page = await stage.open("forms/twice");
});

const soon = (what: () => Promise<unknown>) => expect.poll(what, { interval: 30 });
const form = (view: number) => page.locator(".chat").nth(view).locator(".form");
const tag = (view: number) => form(view).getByLabel("Name of the tag");
const button = (view: number) => form(view).getByRole("button", { name: "Release it" });
/**
 * The cast gives both acts one way to be called. `refuse` without a sentence ends an earlier
 * refusal.
 */
const live = (act: "hold" | "refuse", sentence = "") =>
  page.evaluate(([act, sentence]) => (window as unknown as Held).live[act as "refuse"](sentence!), [act, sentence]);
const sent = () =>
  page.evaluate(() =>
    (window as unknown as Held).stage.asked.filter(({ channel }) => channel === "chat:send").map(({ args }) => args[1]),
  );
const arrives = (item: object) =>
  page.evaluate((item) => {
    // A random id keeps arrivals apart. The item's own fields come last and win over these.
    const whole = { id: `new-${Math.random()}`, at: Date.now(), ...item };
    (window as unknown as Held).stage.push("chat-items", "agent-0", "session-0", [whole as never]);
  }, item);

test("what is filled in stands in every view, outlives what happens around it, and is sent once", async () => {
  await tag(0).fill("v3");
  await form(0).getByLabel("Registry token").fill("s3cret");
  // The choices are made by keyboard alone. Their results are in `context` below: "all" from the
  // arrow, "phone" from the space bar, and 11 from one step of the slider.
  await form(0).getByRole("radio", { name: "To the testers" }).press("ArrowDown");
  await form(0).getByRole("checkbox", { name: "The shop on a phone" }).press("Space");
  await form(0).getByRole("slider").press("ArrowRight");
  expect(await tag(1).inputValue()).toBe("v3");

  // A search and a new message both happen around the form, and neither may cost it what was
  // filled in.
  await page.keyboard.press("Control+f");
  await page.keyboard.type("release");
  await arrives({ kind: "assistant", text: "Take your time." });
  await page.keyboard.press("Escape");
  await page.getByText("Take your time.").first().waitFor();

  await live("refuse", "Wake it first.");
  await button(0).press("Enter");
  await page.locator(".chat-banner", { hasText: "Wake it first." }).first().waitFor();
  expect(await tag(0).inputValue()).toBe("v3");
  // The chat says why a moment before that.
  await soon(() => button(1).isEnabled()).toBe(true);

  await live("refuse");
  await live("hold");
  await button(1).click();
  // `click()` would wait for a button that can be pressed. A dispatched event doesn't, so these
  // two reach the other view's button even while the first press is being sent.
  await button(0).dispatchEvent("click");
  await button(0).dispatchEvent("click");
  expect(await form(0).getByRole("status").innerText()).toBe("Sending…");
  await live("refuse");
  await soon(() => tag(0).isDisabled()).toBe(true);
  const all = ((await sent()) as string[]).map(withoutSigns);
  // The refused attempt counts as one, and the three presses after it make only one more.
  expect(all).toHaveLength(2);
  const context = { tag: "v3", token: "s3cret", where: ["all"], checks: ["unit", "phone"], share: 11 };
  // The message has words before its data, so the parsing starts at the first brace.
  expect(JSON.parse(all[1]!.slice(all[1]!.indexOf("{"))).action.context).toEqual(context);

  // The sent text comes back as the person's message, which turns into a card and takes the place
  // of the pending one.
  await arrives({ kind: "user", text: all[1] });
  const card = page.getByRole("article", { name: "Your answer to the form" }).first();
  await soon(() => page.locator(".msg.pending").count()).toBe(0);
  await card.getByText("What the agent got").click();
  expect(await card.innerText()).toMatch(/Release 2\.4[\s\S]*Registry token\s+••••••[\s\S]*"token":"••••••"/);
  // Looks at the markup too, so the token may not hide in an attribute either.
  expect(await page.locator("main").innerHTML()).not.toContain("s3cret");
  expect(await form(1).getByRole("button", { name: "Release it" }).getAttribute("aria-pressed")).toBe("true");
});

test("another window that sends it keeps this one from sending", async () => {
  const own = await stage.open("forms/twice");
  // The wait for the popup has to begin before the window opens, or the event could be missed.
  // `void` keeps the window object from being handed back out of the page.
  const [other] = await Promise.all([own.waitForEvent("popup"), own.evaluate(() => void window.open(location.href))]);
  await other.waitForSelector("html[data-ready]", { state: "attached" });
  const sends = (window: Page) =>
    window.evaluate(
      () => (globalThis as unknown as Held).stage.asked.filter(({ channel }) => channel === "chat:send").length,
    );
  // Keeps the first window's send unfinished, so the second press falls into the time when the
  // answer is still on its way.
  await own.evaluate(() => (window as unknown as Held).live.hold());
  for (const window of [own, other]) await window.getByRole("button", { name: "Release it" }).first().click();
  await soon(() => other.locator(".form [role=status]").count()).toBe(0);
  // Each window has its own record of what it asked, so a send from the second one would show up
  // there.
  expect([await sends(own), await sends(other)]).toEqual([1, 0]);
  await own.close();
});

test("an answer that was stopped opens the form again, and leaves no text behind", async () => {
  // The second entry is the one that went through; the first was refused.
  const text = ((await sent()) as string[])[1]!;
  await page.evaluate((text) => {
    const { stage } = window as unknown as Held;
    stage.push("chat-unsaid", "agent-0", text, "stop");
    // The same text is also offered to the message box. It is a form's answer, not something the
    // person wrote there, so the box has to stay empty while the form keeps "v3".
    stage.push("composer-prefill", "agent-0", text, "stop");
  }, text);
  await soon(() => tag(0).isEnabled()).toBe(true);
  expect(await tag(0).inputValue()).toBe("v3");
  expect(await page.locator(".cm-content").first().getAttribute("data-text")).toBe("");
});
