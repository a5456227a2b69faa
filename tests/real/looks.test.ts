// An agent changes how the window looks, through the real agent program.
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { read } from "../support/window";
import { closeShop, openShop } from "./shop";

/**
 * Lets one agent read, draft and picture the look of the window through its office tools, while
 * the test plays the person who keeps, allows or switches back. Each test scripts tool calls,
 * waits until the agent rests and gets the tools' answers in the order of the calls; the look
 * itself is read from the app. The tests share the agent and the state of the looks, so a draft or
 * a kept look from one is there when the next begins. Where a call waits for the person, its
 * promise is held and awaited only after the answer.
 */
let home: string;
let model: Model;
let app: RunningApp;
let agent: string;

const SOON = { timeout: 60_000 };
const office = (tool: string, args: object = {}) => `call mcp__quillmoor__${tool} ${JSON.stringify(args)}`;
const looks = () => app.ask((qm) => qm.chatModState());
const activity = () => app.ask(async (qm, id) => (await qm.listAgents()).find((one) => one.id === id)?.activity, agent);

/** Has the agent do that, one step after the other; gives what its tools answered. */
async function does(...steps: string[]): Promise<string[]> {
  const from = model.requests.length;
  // A call's answer goes out with the request after it. The closing line gives the last call such
  // a request, and ends the turn.
  await app.ask((qm, id, text) => qm.chatSend(id, text), agent, [...steps, "say Finished."].join("\nthen\n"));
  // Read afresh at each poll, since the list of requests grows meanwhile. Requests without results
  // add nothing.
  const own = () => model.requests.slice(from).flatMap(({ results }) => results || []);
  await expect.poll(() => own().length, SOON).toBeGreaterThanOrEqual(steps.length);
  await expect.poll(activity, SOON).toBe("idle");
  return own();
}

async function openChat(): Promise<void> {
  await app.ask(async (qm) => qm.activateWorkspace((await qm.listAgents())[0]!.repoPath));
  await app.page.reload();
  const row = app.page.locator("nav.roster button").first();
  // The window comes back with the agent that was open.
  if ((await row.getAttribute("aria-pressed")) !== "true") await row.click();
}

beforeAll(async () => {
  // Allows the tools of this server by name, so the scripted calls don't stop at a permission
  // card. Bash isn't among them and still asks, which the last test uses.
  const shop = await openShop({ office: true, settings: { permissions: { allow: ["mcp__quillmoor"] } } });
  ({ home, model, app } = shop);
  const hired = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }, "fox"), shop.project);
  agent = hired.id;
});
afterAll(() => closeShop({ app, model, home }));

test("a look is read about, drafted, kept by the person, and only then built upon", async () => {
  const css = ":root { --accent: #ff9d5c }";
  const write = office("chat_mod_write", { css, why: "Made it warmer" });
  // The same write is made twice. The first is refused because the agent has not read the look
  // yet, and the read between them shows that it left no draft.
  const [guide, outline, unread, none, written] = await does(
    office("chat_mod_guide"),
    office("app_ui_outline", { selector: "main", depth: 2 }),
    write,
    office("chat_mod_get"),
    write,
  );
  expect(guide).toContain("Changing how the person's chat looks");
  // The outline indents by two spaces a level, so the div stands directly inside main.
  expect(outline).toMatch(/^main\n {2}div\.stack\.stage-wrap\n/);
  expect(unread).toContain("or you have not read it yet. Call chat_mod_get");
  expect(JSON.parse(none!)).toMatchObject({ current: { css: "" }, draft: null, recent: [] });
  // The css above has 27 characters, and the answer has to give that number.
  expect(written).toContain(`The draft holds layout: 0 rule(s); css: ${css.length} characters; widgets: none.`);

  const { draft, draftBy, draftWhy, draftId } = await looks();
  expect([draft?.css, draftBy, draftWhy]).toEqual([css, "fox", "Made it warmer"]);
  await app.ask((qm, id) => qm.chatModKeep(id), draftId);
  const widget = { id: "clock", slot: "chat-top", html: "<b>12:00</b>" };
  const add = office("chat_mod_write", { addWidgets: [widget], why: "Added a clock" });
  // The pattern again: the person kept the draft since the agent last read the look, so the first
  // write is turned down with that news, and the one after reading goes through.
  const [late, now, added] = await does(add, office("chat_mod_get"), add);
  expect(late).toContain('Most recently, the person kept fox\'s draft "Made it warmer": it is in force now.');
  expect(JSON.parse(now!)).toMatchObject({
    current: { css },
    recent: [expect.stringMatching(/^kept: "Made it warmer" \(fox, /)],
  });
  expect(added).toContain("widgets: clock.");
  // The clock is only a draft, so the look in force still is the one that was kept.
  expect((await looks()).current.css).toBe(css);
});

test("a drafted widget shows at once what its agent used in the last minutes", async () => {
  // Adds up input and output tokens over the last five minutes. The widget finds the sum under the
  // id, as data.series.recent.
  const series = [{ id: "recent", kind: "request", of: ["input", "output"], op: "sum", over: "mins:5" }];
  const html =
    "<b></b><script>onData((data) => { document.querySelector('b').textContent = data.series?.recent })</script>";
  const widget = { id: "tokens", slot: "chat-top", html, series };
  // The look is read first here too, since a write without that is refused.
  await does(
    office("chat_mod_get"),
    office("chat_mod_write", { addWidgets: [widget], why: "Added a count of tokens" }),
  );
  await openChat();
  const shown = app.page.frameLocator('iframe[title="Widget tokens"]').frameLocator("iframe").locator("b");
  // The element starts empty, which counts as 0, so the poll goes on until the widget has got a
  // sum above zero.
  await expect.poll(async () => Number(await shown.innerText()), SOON).toBeGreaterThan(0);
});

test("the window is pictured only when the person says so", async () => {
  const asks = () => app.page.evaluate(() => (window as unknown as { asks: { id: string }[] }).asks);
  // Keeps a record of the requests for a picture inside the page. It lasts until the page is
  // loaded again, which the next test does.
  await app.page.evaluate(() => {
    const asks: unknown[] = [];
    Object.assign(window, { asks });
    const { qm } = window as unknown as { qm: { onShotAsk(hear: (ask: unknown) => void): void } };
    qm.onShotAsk((ask) => asks.push(ask));
  });
  const answers = async (allowed: boolean) => {
    const before = (await asks()).length;
    // Not awaited yet: the tool call waits for the person's answer, so awaiting it here would
    // never get as far as giving one.
    const done = does(office("app_ui_screenshot"));
    await expect.poll(async () => (await asks()).length, SOON).toBe(before + 1);
    const { id, ...rest } = (await asks()).at(-1)!;
    // Besides its id, the request says only which agent asks.
    expect(rest).toEqual({ agent: "fox" });
    await app.ask((qm, id, allowed) => qm.answerShot(id, allowed), id, allowed);
    return (await done).join();
  };
  expect(await answers(false)).toContain("The person did not allow a picture of the window");
  await answers(true);
  // The two fields may come in either order, so the data is in the first group or in the second.
  const picture = /"media_type":"image\/png","data":"([^"]+)"|"data":"([^"]+)","media_type":"image\/png"/;
  const [, one, other] = picture.exec(model.requests.at(-1)!.body) ?? [];
  // In a PNG the width is a big-endian number at byte 16, after the signature of eight bytes and
  // the length and type of the first chunk. The picture has to be 1100 pixels wide.
  expect(Buffer.from(one ?? other ?? "", "base64").readUInt32BE(16)).toBe(1100);
});

test("the person lets an agent see its draft, keeps it, answers a request under it, and switches back", async () => {
  const { page } = app;
  // Hides the places that show a request in the chat. The person must still be able to answer
  // under this look: finding a button by its role passes over hidden ones.
  const css = ":root { --panel: #231a15 } .inline-need, .answers { display: none !important }";
  // The name has to match in full, so "Allow" doesn't find "Allow once".
  const press = async (name: string | RegExp) => {
    const button = page.getByRole("button", { name, exact: true });
    await button.waitFor(SOON);
    // Whatever asks has to be read first.
    await read(page);
    await button.click();
  };
  await openChat();
  await does(office("chat_mod_get"), office("chat_mod_write", { css, widgets: [], why: "Made it brown" }));
  await page.locator(".mod-bar", { hasText: "fox changed how the chat looks: Made it brown" }).waitFor(SOON);

  // Held like before, but this time answered with the button in the window.
  const seen = does(office("app_ui_screenshot"));
  await press("Allow once");
  expect((await seen)[0]).not.toMatch(/not|refused/i);
  await press(/^Keep as v\d+$/);
  await expect.poll(async () => (await looks()).current.css).toBe(css);

  const ran = does(`call Bash {"command":"node -p 6*7","description":"Work it out"}`);
  await press("Allow");
  expect((await ran)[0]).toContain("42");
  if (process.env.SHOTS) await page.screenshot({ path: join(process.env.SHOTS, "look-kept.png") });

  await press("Settings");
  await page.getByRole("button", { name: "Looks" }).click();
  await page.getByRole("option", { name: /System look/ }).click();
  await press("Switch to system look");
  await page.getByText("Switched to the system look.").waitFor(SOON);
  // Switching back puts the empty system look in force in place of the kept one.
  expect((await looks()).current.css).toBe("");
});
