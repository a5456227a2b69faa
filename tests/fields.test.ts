// Fields that a press opens, on a computer that is busy with the press for a moment.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { onStage } from "./support/stage";

const stage = onStage();
let page: Page;

/**
 * Runs inside the page through `evaluate`, so it can use nothing else from here. The loop has to
 * spin: it blocks the page's thread for 150 ms, where a timer would let the waiting keys through.
 */
const hold = () =>
  addEventListener("click", () => {
    const from = performance.now();
    while (performance.now() - from < 150);
  });

/** All at once: the keys are on their way while the page is still busy with the press. */
async function pressAndType(x: number, y: number, text: string): Promise<void> {
  // Raw protocol commands, because Playwright's own mouse and keyboard calls wait for the page to
  // handle each event, and the keys would then come after the pause. Such a session exists only in
  // Chromium.
  const client = await page.context().newCDPSession(page);
  const at = { x, y, button: "left", clickCount: 1 } as const;
  // The list is the order of sending: down, up, then one key for each character, so "new" makes
  // five commands with no wait between them.
  await Promise.all([
    client.send("Input.dispatchMouseEvent", { type: "mousePressed", ...at }),
    client.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...at }),
    ...[...text].map((key) => client.send("Input.dispatchKeyEvent", { type: "keyDown", key, text: key })),
  ]);
}

/** What has the keyboard, also behind a wall: what stands in it, or its name. */
const focused = () =>
  page.evaluate(() => {
    let one = document.activeElement!;
    // `activeElement` stops at the element that hosts a shadow root, so this goes down until
    // nothing deeper has the focus.
    while (one.shadowRoot?.activeElement) one = one.shadowRoot.activeElement;
    return one instanceof HTMLInputElement || one instanceof HTMLTextAreaElement
      ? one.value
      : (one.ariaLabel ?? one.textContent);
  });

test.each([
  ["window/three", "+ Agent"],
  ["window/three", "Shortcuts"],
  ["todos/board", "Add a task"],
  ["todos/detail", "+ label"],
  ["todo-tools/pad-menu", "New list…"],
  ["looks/pane", "Rename"],
  ["accounts/several", /^Rename /],
  ["workflow-editor/list", /^Rename /],
  ["hire/form", "Save as role…"],
  ["code/branch", /^Compared with/],
  ["code/repositories", /^\+\d+ more/],
  ["library/playbook", "Add an item…"],
  ["workflow-tab/push", "Send back"],
])("%s: what is typed right after a press on %s stands in its field, and Esc leads back", async (scene, name) => {
  page = await stage.open(scene);
  const [button, entry] = (["button", "menuitem"] as const).map((role) => page.getByRole(role, { name, exact: true }));
  const opener = button!.or(entry!).first();
  // A click sent by protocol doesn't scroll by itself, and its place is counted from the corner of
  // the window.
  await opener.scrollIntoViewIfNeeded();
  const before = await opener.evaluate((one) => one.ariaLabel ?? one.textContent);
  await page.evaluate(hold);
  const { x, y, width, height } = (await opener.boundingBox())!;
  await pressAndType(x + width / 2, y + height / 2, "new");
  // Only the end is compared, so a field that opens with text in it passes too.
  await expect.poll(focused).toMatch(/new$/);
  await page.keyboard.press("Escape");
  await expect.poll(focused).toBe(before);
});

test.each([
  ["todos/detail", "Ask"],
  ["window/three", "Preview"],
])("%s: what is typed right after a press on the tab %s stands in its field", async (scene, name) => {
  page = await stage.open(scene);
  const tab = page.getByRole("tab", { name, exact: true });
  await page.evaluate(hold);
  const { x, y, width, height } = (await tab.boundingBox())!;
  await pressAndType(x + width / 2, y + height / 2, "new");
  await expect.poll(focused).toBe("new");
});

test("a dialog that begins with a choice takes what is written into its field all the same", async () => {
  page = await stage.open("subagents/handoff");
  // The focus has to be on the dialog itself, not yet on its field, or the typing would prove
  // nothing.
  await page.locator("dialog.handoff:focus").waitFor();
  await page.keyboard.type("Mind the tests");
  const note = page.getByRole("textbox", { name: "Anything to add (optional)" });
  expect(await note.inputValue()).toBe("Mind the tests");
});
