// A working day in small: one agent, the real program, and everything said and done through the chat.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { read } from "../support/window";
import { closeShop, openChat, openShop } from "./shop";

const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let app: RunningApp;
let model: Model;
let home: string;
let cwd: string;

const page = () => app.page;
const box = () => page().locator(".chat:visible .cm-content");
/**
 * The message box shows its text in this attribute, and an empty string means that nothing is left
 * in it.
 */
const draft = () => box().getAttribute("data-text");
/**
 * Looks every 50 ms, so that states which pass quickly, such as "thinking", aren't missed.
 */
const soon = (what: () => Promise<unknown>) => expect.poll(what, { timeout: 40_000, interval: 50 });
const atRest = () => soon(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity)).toBe("idle");
/** With SHOTS set, a picture of the window. */
const shoot = (name: string) =>
  process.env.SHOTS ? page().screenshot({ path: join(process.env.SHOTS, `real-${name}.png`) }) : undefined;

async function write(text: string) {
  await box().focus();
  // Enter alone would send the message, so every line but the first is preceded by Shift+Enter.
  for (const [i, line] of text.split("\n").entries()) {
    if (i) await page().keyboard.press("Shift+Enter");
    await page().keyboard.insertText(line);
  }
}
async function say(text: string) {
  await write(text);
  await page().keyboard.press("Enter");
  // The box empties when the message is taken. Without this wait the next text could run into this
  // one.
  await soon(draft).toBe("");
}

beforeAll(async () => {
  const files = { "total.ts": "export const total = (a, b) => a - b;\n", "notes.md": "# Notes\n" };
  // On machines that build, the program writes without colours, and still draws its edits with some.
  const shop = await openShop({ files, env: { CI: "true" } });
  ({ home, model, app } = shop);
  ({ cwd } = await openChat(app, shop.project));
  await page().setViewportSize({ width: 1200, height: 750 });
});
afterAll(() => closeShop({ app, model, home }));

afterEach(async ({ task }) => {
  // Without SHOTS this does nothing.
  if (task.result?.state === "fail") await shoot("failed");
});

test("it reads, edits and asks to run a command; the diff stands in the chat", async () => {
  const file = join(cwd, "total.ts");
  const edit = { file_path: file, old_string: "a - b", new_string: "a + b" };
  await say(
    [
      `call Read {"file_path":"${file}"}`,
      "then",
      `call Edit ${JSON.stringify(edit)}`,
      "then",
      `call Bash {"command":"node -e 0","description":"Run the tests"}`,
      "then",
      "say The total **adds** now. It took from the first what it should have added.",
    ].join("\n"),
  );
  // The card appears only at the third step, after the file has been read and edited.
  await page().locator(".inline-need").waitFor({ timeout: 25_000 });
  // A card takes no answer before it could be read.
  await read(page());
  await shoot("asks");
  await page()
    .locator(".inline-need")
    .getByRole("button", { name: /^Allow/ })
    .first()
    .click();
  // The asterisks are gone from the text because the chat shows them as bold.
  await page().locator(".msg.assistant", { hasText: "The total adds now." }).waitFor({ timeout: 40_000 });
  await atRest();
  await shoot("diff");
  expect(await page().locator(".msg.pending").count()).toBe(0);
  expect(await page().locator(".chat-log").innerText()).toContain("a + b");
});

test("letters that its program keeps otherwise are said once, and stand in the chat once", async () => {
  // As a Mac names its files, a text that was cut inside an emoji, and what a terminal would take for a command.
  for (const text of ["say Gru\u0308\u00dfe \u212b", "say cut \ud83d", "say odd \u009b\uffff\u200b sign"]) {
    // Counting from here shows that each text makes one request, and not a second one because the
    // chat failed to recognise it.
    const before = model.requests.length;
    await say(text);
    await soon(async () => model.requests.length).toBe(before + 1);
    await atRest();
    await soon(() => page().locator(".msg.pending").count()).toBe(0);
  }
  await say("say last");
  await page().locator(".msg.assistant", { hasText: "last" }).waitFor();
  const said = model.requests.map(({ prompt }) => prompt).filter((prompt) => /^say (?:Gr|cut|odd|last)/.test(prompt));
  // Six characters end before the unusual letters: "say Gru…" is cut to "say Gr". The check is
  // thus about how often and in which order the texts arrived, not how their letters are written.
  expect(said.map((words) => words.slice(0, 6))).toEqual(["say Gr", "say cu", "say od", "say la"]);
});

test("words of a reply are quoted with a question, and a picture goes along", async () => {
  // Three clicks select the whole paragraph, which is what the button then quotes.
  await page().locator(".msg.assistant p", { hasText: "It took from the first" }).click({ clickCount: 3 });
  await page().getByRole("button", { name: "Ask ann" }).click();
  await page().keyboard.type("say Since the first commit");
  await page().keyboard.press("Enter");
  // Claude Code reads neither such a name in a mention nor a picture of that size.
  const picture = join(home, "issue #12.png");
  // The padding makes the file larger than 300,000 bytes.
  writeFileSync(picture, Buffer.concat([Buffer.from(PIXEL, "base64"), Buffer.alloc(300_000)]));
  await page().locator('.composer input[type="file"]').setInputFiles(picture);
  await page().locator(".attached .thumb").waitFor();
  await shoot("composed");
  await box().focus();
  await page().keyboard.press("Enter");
  await atRest();
  // The pending copy is left out, so this is the message as it was really said.
  const mine = page().locator(".msg.user:not(.pending)").last();
  await mine.locator(".quote-card").waitFor();
  await soon(() => page().locator(".msg.pending").count()).toBe(0);
  await shoot("quoted");
  expect(model.requests.at(-1)!.prompt).toContain("> The total adds now.");
  expect(await page().locator(".chat-log").innerText()).not.toContain("UserPromptSubmit");
  // The picture was chosen as a PNG, and reaches the model in another format.
  expect(model.requests.at(-1)!.body).toContain('"media_type":"image/webp"');
  expect(model.requests.at(-1)!.body).toContain("is a copy of the person's");
});

test("commands and files are offered as they are typed", async () => {
  const offers = page().getByRole("listbox", { name: "Suggestions" });
  await write("/comp");
  await offers.getByText("/compact").first().waitFor();
  await shoot("commands");
  // Escape closes only the suggestions, so the text has to be selected and deleted before the next
  // one is written.
  await page().keyboard.press("Escape");
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");
  await write("see @tot");
  await offers.getByText("total.ts").waitFor();
  // With suggestions open, Enter takes the offered file and doesn't send. The name is followed by
  // a space, ready for more words.
  await page().keyboard.press("Enter");
  expect(await draft()).toBe("see @total.ts ");
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");
});

test("queued messages are taken back, and a stopped one returns to the box", async () => {
  await say("wait 20000\nsay late");
  await page().locator(".live").waitFor();
  // The turn must be running before more is said, or the next messages wouldn't wait in the queue.
  await soon(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity)).toBe("thinking");
  await say("say one");
  await say("say two");
  await soon(() => page().locator(".msg.pending").count()).toBe(2);
  await page().waitForTimeout(1500);
  await shoot("queue");
  await page().getByRole("button", { name: "Take back" }).click();
  // The messages come back in the order in which they were said, one to a line.
  await soon(draft).toBe("say one\nsay two");
  await soon(() => page().locator(".msg.pending").count()).toBe(0);
  // The box is emptied first, so that what stands in it after the stop is the stopped message
  // alone.
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");

  await page().keyboard.press("Escape");
  await soon(draft).toBe("wait 20000\nsay late");
  await atRest();
  await soon(() => page().locator(".msg.user", { hasText: "say late" }).count()).toBe(0);
  await shoot("stopped");
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");
});

test("while the model's service refuses, the chat says what the agent waits for", async () => {
  // This has the model answer with an error that the program retries, so the turn goes on until
  // Escape stops it.
  await say("fail 529 overloaded_error");
  await page().locator(".live", { hasText: "529 overloaded_error, trying again" }).waitFor({ timeout: 25_000 });
  await shoot("refused");
  await page().keyboard.press("Escape");
  await soon(draft).toBe("fail 529 overloaded_error");
  await atRest();
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");
});

test("what was left in the terminal's box comes to the message box when a message takes its place", async () => {
  // The program folds what is pasted.
  const left = "half a thought: 1\n2\n3\n4\n5\n6";
  await app.ask(async (qm) => {
    const [agent] = await qm.listAgents();
    // The second write is marked as pasted, so its carriage returns count as text and don't send
    // anything. They come back as the line breaks in `left`.
    qm.ptyWrite(agent!.id, "half a thought: ");
    qm.ptyWrite(agent!.id, "\x1b[200~1\r2\r3\r4\r5\r6\x1b[201~");
  });
  await page().waitForTimeout(500);
  await write("say first this");
  // `say` can't be used here: it waits for an empty box, while this one fills with what was left
  // in the terminal.
  await page().keyboard.press("Enter");
  await soon(draft).toBe(left);
  await page().locator(".msg.assistant", { hasText: "first this" }).waitFor({ timeout: 25_000 });
  // The two texts must not run together, so the prompt is compared whole.
  expect(model.requests.at(-1)!.prompt).toBe("say first this");
  await page().keyboard.press("Control+a");
  await page().keyboard.press("Backspace");
});

test("the conversation is searched, and goes back to before a message", async () => {
  await say("say wrong way");
  await atRest();
  await page().locator(".msg.assistant", { hasText: "wrong way" }).waitFor();
  await page().keyboard.press("Control+f");
  await page().keyboard.type("wrong");
  // The word is found in the person's message and in the reply to it.
  await soon(() => page().locator(".chat-count").innerText()).toBe("2 of 2");
  await shoot("search");
  await page().keyboard.press("Escape");

  const mine = page().locator(".msg.user", { hasText: "say wrong way" });
  // The message is pointed at first, as its button belongs to that state.
  await mine.hover();
  await mine.getByRole("button", { name: "Rewind" }).click();
  await page().locator(".inline-need").waitFor({ timeout: 40_000 });
  // Its menu offers to restore the conversation first.
  await app.ask(async (qm) => qm.answerMenu((await qm.listAgents())[0]!.id, 0));
  await soon(draft).toBe("say wrong way");
  await soon(() => mine.count()).toBe(0);
  await shoot("rewound");
  // The text that came back is sent again, which leaves "wrong way" in the conversation for the
  // next test to clear.
  await page().keyboard.press("Enter");
  await page().locator(".msg.assistant", { hasText: "wrong way" }).waitFor({ timeout: 40_000 });
});

test("what stands below a “/clear” is said in the new conversation", async () => {
  // The command is only the first line, and the two lines below it must go to the conversation
  // that it starts.
  await say("/clear\nsay begun anew\nand not before");
  await page().locator(".msg.assistant", { hasText: "begun anew" }).waitFor({ timeout: 40_000 });
  expect(await page().locator(".msg", { hasText: "wrong way" }).count()).toBe(0);
  // The chat could merely hide the old messages, so the request itself is checked too.
  expect(model.requests.at(-1)!.body).not.toContain("wrong way");
  await soon(draft).toBe("");
});
