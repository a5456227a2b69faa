// Terminals as the window draws them, in a real browser over a made-up main process.
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { askedOf, typedInto, withGraphicsCard } from "./stage/browser";
import type { Stage } from "./stage/stage";
import { onStage } from "./support/stage";
import { until } from "./support/window";

/**
 * Called once for the file: each test opens its own scene from this stage by name.
 */
const stage = onStage();
/**
 * The helpers below read this variable when they are called, so every test has to assign it from
 * `stage.open` before it uses them.
 */
let page: Page;

/**
 * Gives one entry per request on that channel, each the list of its arguments. That is why the
 * tests take `[id]` from an entry or compare with `[["term:2"], ["term:1"]]`.
 */
const asked = (channel: string) => askedOf(page, channel);
/**
 * Gives all input so far as one string, not just the latest. Later checks in a test therefore use
 * `endsWith` or compare with what stood there before.
 */
const typed = (id: string) => typedInto(page, id);
/** What a terminal prints from now on. */
const print = (id: string, text: string, end: number) =>
  page.evaluate(([id, text, end]) => (window as unknown as { stage: Stage }).stage.push("pty-data", id, text, end), [
    id,
    text,
    end,
  ] as const);

/** What a terminal asks for on start, printed long ago: who it is, where its cursor stands, its colours. */
const QUESTIONS = "\x1b[c\x1b[>c\x1b[6n\x1b]11;?\x07";

test("a terminal doesn't answer what was asked in old output, and answers what a shell asks now", async () => {
  page = await stage.open("terminal/asking");
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  // That nothing is sent can't be waited for. The pause gives a wrong answer time to turn up
  // before the empty string is expected.
  await page.waitForTimeout(500);
  expect(await typed("term:1")).toBe("");
  // The last argument is where the output ends with this text in it: QUESTIONS has 18 characters
  // and this question 4, so 22.
  await print("term:1", "\x1b[6n", QUESTIONS.length + 4);
  // A cursor report reads ESC [ row ; column R. The pattern is anchored at both ends, so a late
  // answer to one of the old questions beside it would fail too.
  await until(async () => /^\x1b\[\d+;\d+R$/.test(await typed("term:1")), 60_000, "the answer");
  // An agent's terminal is answered by the main process.
  await page.evaluate(() => (window as unknown as { show(id: string): void }).show("agent-0"));
  await until(async () => (await asked("pty-resize")).some(([id]) => id === "agent-0"), 60_000, "the agent's size");
  // The same question as before, but here the page has to stay silent: a second answer beside the
  // main process's would reach the agent as typed keys.
  await print("agent-0", "\x1b[6n", QUESTIONS.length + 4);
  await page.waitForTimeout(300);
  expect(await typed("agent-0")).toBe("");
  await page.keyboard.type("ls");
  expect(await typed("agent-0")).toBe("ls");
  // A dropped file's name is no answer to a menu that may stand there.
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([""], "1.png"));
    // The keys just typed went to the focused element, so the drop lands in the agent's terminal.
    // `bubbles` lets listeners on the elements around it get the event.
    document.activeElement!.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
  });
  // The path has to come between the marks of a bracketed paste, ESC [200~ and ESC [201~, so that
  // a program takes it as pasted text and not as single keys. `endsWith` skips the "ls" typed
  // earlier.
  await until(
    async () => (await typed("agent-0")).endsWith('\x1b[200~@"/home/kim/1.png" \x1b[201~'),
    60_000,
    "the path",
  );
});

test("whoever adds an account goes on in its sign-in, and not in the field for the next one's name", async () => {
  page = await stage.open("accounts/several");
  const name = page.getByLabel("Name of the new account");
  await name.fill("Second");
  await name.press("Enter");
  await page.getByLabel("Sign in to A second seat").waitFor();
  // Typed without a click first: the sign-in's terminal must have taken the keyboard by itself
  // once it showed.
  await page.keyboard.type("code#1");
  await until(async () => (await typed("term:1")) === "code#1", 60_000, "the code");
  expect(await name.inputValue()).toBe("");
});

test("a link with words of its own tells where it leads", async () => {
  page = await stage.open("terminal/asking");
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  // ESC [H puts the text in the top row, where the pointer looks for it. The OSC 8 sequence gives
  // the words one address while they spell another, and the second one, with no address, ends the
  // link.
  const text = `\x1b[H\x1b]8;;https://hostile.example/\x07${"https://github.com ".repeat(3)}\x1b]8;;\x07`;
  await print("term:1", text, QUESTIONS.length + text.length);
  const screen = page.locator(".xterm-screen").first();
  await until(
    async () => {
      // Each try goes to another spot, from 100 to 120 pixels across, so the pointer really moves
      // again if the link wasn't drawn at the first try.
      await screen.hover({ position: { x: 100 + 20 * Math.random(), y: 8 } });
      return (await page.locator("[title='https://hostile.example/']").count()) === 1;
    },
    60_000,
    "the address",
  );
});

test("a shell that two windows show gets one answer", async () => {
  page = await stage.open("terminal/twice");
  // Each view asks for the old output, so a second request means both are there. With only one, a
  // single answer would prove nothing.
  await until(async () => (await asked("pty-buffer")).length > 1, 60_000, "both");
  await page.waitForTimeout(500);
  await print("term:1", "\x1b[c", QUESTIONS.length + 3);
  await until(async () => (await typed("term:1")) !== "", 60_000, "the answer");
  // Leaves time for a second answer. It would double the string that is compared in full below.
  await page.waitForTimeout(300);
  expect(await typed("term:1")).toBe("\x1b[?1;2c");
});

test("a shell answers its program once, also when its project is left and comes back", async () => {
  page = await stage.open("terminal/typing");
  const go = (folder: string) =>
    page.evaluate((to) => (window as unknown as { setFolder(to: string): void }).setFolder(to), folder);
  await page.getByRole("button", { name: "New terminal in shop" }).click();
  // The reply to a question about colours has "rgb:" in it. Waiting for it keeps `once` from being
  // taken before the shell was answered.
  await until(async () => (await typed("term:3")).includes("rgb:"), 60_000, "the answers to a new shell");
  const once = await typed("term:3");
  await go("/home/kim/elsewhere");
  await page.getByText("No terminals in shop").waitFor();
  await go("/home/kim/shop");
  await page.getByRole("tab").nth(2).waitFor();
  // The first request came when the shell was opened, the second when its project came back. Only
  // after that one has the old output, with its questions, been asked for again.
  await until(
    async () => (await asked("pty-buffer")).filter(([id]) => id === "term:3").length > 1,
    60_000,
    "its old output",
  );
  await page.waitForTimeout(500);
  expect(await typed("term:3")).toBe(once);
});

test("a file dropped on a terminal gives it the keyboard at once, and takes it from nobody later", async () => {
  page = await stage.open("terminal/typing");
  const message = page.getByRole("textbox", { name: "Message ann" });
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  await message.click();
  await page.evaluate(() => {
    const scene = window as unknown as { stage: Stage; tellPath(path: string): void };
    // Holds back the path until the test calls `tellPath`, so that it can type and move the focus
    // in between. It has to be in place before the drop.
    scene.stage.line.pathOf = () => new Promise((resolve) => Object.assign(scene, { tellPath: resolve }));
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([""], "1.png"));
    document.querySelector(".xterm-screen")!.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
  });
  await page.keyboard.type("ls ");
  expect(await message.inputValue()).toBe("");
  // The keyboard goes back to the message while the path is still on its way. When the path comes,
  // it must go to the terminal without moving the focus there.
  await message.click();
  await page.evaluate(() => (window as unknown as { tellPath(path: string): void }).tellPath("/home/kim/1.png"));
  await until(async () => (await typed("term:1")).includes("1.png"), 60_000, "the path");
  await page.keyboard.type("half");
  expect(await message.inputValue()).toBe("half");
});

test("a terminal that shows by itself leaves the keyboard to the message; a paste presses no keys in it", async () => {
  page = await stage.open("terminal/typing");
  const message = page.getByRole("textbox", { name: "Message ann" });
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  await page.waitForTimeout(300);
  await page.keyboard.type("rm it");
  expect(await message.inputValue()).toBe("rm it");
  expect(await typed("term:1")).toBe("");
  await page.getByRole("tab", { name: "zsh" }).click();
  // Turns on bracketed paste, as a shell does at its prompt; without it the paste would come
  // without its marks.
  await print("term:1", "\x1b[?2004h", QUESTIONS.length + 8);
  await page.waitForTimeout(300);
  await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    // The text holds an end mark of its own, a Ctrl+C and both kinds of line end. Passed on as it
    // is, the mark would end the paste early and the rest would count as pressed keys.
    clipboardData.setData("text/plain", "ls\x1b[201~\x03\rrm it\r\n");
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(event);
  });
  // The mark and the Ctrl+C leave one space between them, `\r\n` becomes a single `\r`, and the
  // only end mark is the one at the very end.
  expect(await typed("term:1")).toBe("\x1b[200~ls \rrm it\r\x1b[201~");
});

/**
 * Settles when the event has been given out, not when a terminal has the command, so the tests
 * wait for the typed text.
 */
const run = (text: string) =>
  page.evaluate((text) => window.dispatchEvent(new CustomEvent("qm-run-in-terminal", { detail: { text } })), text);

test("a reply's command never reaches a program that runs in front", async () => {
  page = await stage.open("terminal/drawer");
  await page.getByRole("tab", { name: "node" }).click();
  await run("cd a\nls");
  await until(async () => (await typed("term:3")) !== "", 60_000, "the command in a shell of its own");
  // Each line of the command ends in a return, the last one too: "cd a\nls" is typed as "cd
  // a\rls\r". The terminal in front, term:2, gets nothing.
  expect([await typed("term:3"), await typed("term:2")]).toEqual(["cd a\rls\r", ""]);
});

test("who writes on while a reply's command finds its terminal isn't led there; what is typed for it comes behind it", async () => {
  page = await stage.open("terminal/typing");
  const message = page.getByRole("textbox", { name: "Message ann" });
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  await page.evaluate(() => {
    const scene = window as unknown as { stage: Stage; held: (() => void)[] };
    const { line } = scene.stage;
    // Taken before `line.ask` is replaced; the new function would otherwise call itself.
    const { ask } = line;
    scene.held = [];
    line.ask = async (channel, args) => {
      // Only the question about running processes is held, which keeps a command from finding its
      // terminal. Other channels go straight through.
      if (channel === "shell:processes") await new Promise<void>((resolve) => scene.held.push(resolve));
      return ask(channel, args);
    };
  });
  const goOn = () =>
    page.evaluate(() => {
      // `splice(0)` empties the list while it lets the questions go, so the second command is held
      // anew until the next `goOn`.
      for (const one of (window as unknown as { held: (() => void)[] }).held.splice(0)) one();
    });
  await run("ls");
  await message.click();
  await goOn();
  await until(async () => (await typed("term:1")).endsWith("ls\r"), 60_000, "the command");
  await page.keyboard.type("half");
  expect(await message.inputValue()).toBe("half");

  await run("cd a");
  // "pwd" is typed while the command is still held, and with no click into the message this time.
  // It must be kept and come after "cd a\r", not before it or in the message.
  await page.keyboard.type("pwd");
  await goOn();
  await until(async () => (await typed("term:1")).endsWith("cd a\rpwd"), 60_000, "what was typed for the terminal");
  expect(await message.inputValue()).toBe("half");
});

test("a command and a new terminal wait until the page knows which terminals there are", async () => {
  page = await stage.open("terminal/late");
  await run("ls");
  await page.getByRole("button", { name: "New terminal in shop" }).click();
  await until(async () => (await typed("term:1")) === "ls\r", 60_000, "the command in the shell that is there");
  await page.getByRole("tab").nth(2).waitFor();
  // The one shell opened is the button's. The command, sent before the terminals were known, went
  // to a shell that was already there.
  expect(await asked("shell:open")).toHaveLength(1);
});

test("the buttons over a terminal can be pressed: back to the newest line, and selected words to the message", async () => {
  page = await stage.open("terminal/views");
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  await page.evaluate(() => {
    window.addEventListener("qm-context", (event) =>
      Object.assign(window, { attached: (event as CustomEvent<{ text: string }>).detail.text }),
    );
  });
  // The spaces at the end of each line are there to be dropped: the pattern at the end of the test
  // allows none after the number.
  const lines = Array.from({ length: 99 }, (_, i) => `\r\nline ${i}   `).join("");
  await print("agent-0", lines, 1e6);
  await page.waitForTimeout(300);
  const { x, y } = (await page.locator(".terminal-host").first().boundingBox())!;
  await page.mouse.move(x + 50, y + 50);
  await page.mouse.wheel(0, -400);
  const latest = page.getByRole("button", { name: "Scroll to the latest output" });
  await latest.click();
  await latest.waitFor({ state: "detached" });
  // The drag goes 15 pixels down, which may stay in one row or reach the next, so the pattern
  // takes one line or two.
  await page.mouse.move(x + 2, y + 60);
  await page.mouse.down();
  await page.mouse.move(x + 200, y + 75, { steps: 4 });
  await page.mouse.up();
  await page.getByRole("button", { name: "Add selection to message" }).click();
  const attached = await page.evaluate(() => (window as unknown as { attached: string }).attached);
  expect(attached).toMatch(/^From the terminal:\n> line \d+(?:\n> line \d+)?$/);
});

test("a hidden terminal sends no size and holds no graphics context", async () => {
  page = await stage.open("terminal/views", "wide", withGraphicsCard);
  await until(async () => (await asked("pty-resize")).length > 0, 60_000, "the terminal's size");
  // Counts only canvases without a class, which stand here for the graphics contexts.
  const contexts = () =>
    page.locator(".xterm-screen canvas").evaluateAll((all) => all.filter((one) => one.className === "").length);
  await until(async () => (await contexts()) === 1, 60_000, "its graphics");
  await page.evaluate(() => (window as unknown as { show(id: string): void }).show("term:1"));
  await until(async () => (await asked("pty-resize")).some(([id]) => id === "term:1"), 60_000, "the other's size");
  // Still one after the switch: the terminal now shown has its own, so the hidden one must have
  // given its up.
  expect(await contexts()).toBe(1);
  const sizes = async () => (await asked("pty-resize")).filter(([id]) => id === "agent-0").length;
  // Taken only after the other terminal has sent its size, so that a request from before the
  // switch isn't counted against the hidden one.
  const before = await sizes();
  await page.setViewportSize({ width: 700, height: 400 });
  await page.waitForTimeout(500);
  expect(await sizes()).toBe(before);
});

test("a busy shell asks before it is closed; the last one leaves an empty drawer", async () => {
  page = await stage.open("terminal/drawer");
  await page.getByRole("tab", { name: "node" }).click({ button: "middle" });
  const question = page.getByRole("alert").filter({ hasText: "node is still running" });
  await question.getByRole("button", { name: "Keep" }).click();
  expect(await asked("shell:close")).toEqual([]);
  await page.getByRole("button", { name: "Close node" }).click();
  await question.getByRole("button", { name: "Stop and close" }).click();
  await page.getByRole("button", { name: "Close zsh" }).click();
  // The busy shell was closed after its question, the idle one without any. "Keep" added nothing
  // to the list.
  expect(await asked("shell:close")).toEqual([["term:2"], ["term:1"]]);
  await page.getByText("No terminals in shop").waitFor();
  // Closing the last shell must not open a new one by itself; one comes only after the presses
  // below.
  expect(await asked("shell:open")).toEqual([]);
  await page.getByRole("button", { name: "Terminal", exact: true }).click();
  await page.getByRole("button", { name: "Terminal", exact: true }).click();
  await page.getByRole("tab", { name: "zsh" }).waitFor();
  expect(await asked("shell:open")).toEqual([["/home/kim/shop"]]);
});
