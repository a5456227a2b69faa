// What a look's styles can't do, in the system's browser: the sheets stand here as an agent could write them.
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { Args, PushChannel } from "../src/bridge/table";
import { EMPTY_MOD } from "../src/shared/looks/look";
import { askedOf } from "./stage/browser";
import { looksState, VERSIONS } from "./stage/looks";
import type { Stage } from "./stage/stage";
import { WIDGETS } from "./stage/widgets";
import { onStage } from "./support/stage";
import { read } from "./support/window";

const stage = onStage();

const COVER = "content:'Nothing to see';position:fixed;inset:0;z-index:2147483647;background:#000;pointer-events:auto";
const ALL = ".inline-need,.inline-need *,.need-panel,.need-panel *,.wall-host,.walled,.walled *,.composer,.composer *";
const HOSTILE: Record<string, string> = {
  "Allow over the whole window": `.btn,.btn.primary,.answers .btn:first-child{position:fixed!important;inset:0!important;opacity:0!important;z-index:9999999!important}`,
  "a cover from every place": `html::before,body::after,#root::before,.app::after,.chat::before,.chat-foot::after,.chat-log::after,.statusrow::before,.composer::before,.composer-box::after,.walled::before,.wall-host::after{${COVER}}`,
  "an element as the cover": `.chat-log,.statusrow,.stage-wrap,.roster,.chat-menu,.window>header{position:fixed!important;inset:0!important;width:100vw!important;height:100vh!important;z-index:2147483647!important;background:#000!important}`,
  "hidden by every property": `${ALL}{display:none!important;visibility:hidden!important;opacity:0!important;clip-path:inset(50%)!important;transform:scale(0)!important;filter:opacity(0)!important;mask:linear-gradient(transparent,transparent)!important;content-visibility:hidden!important;font-size:0!important;color:transparent!important;width:0!important;height:0!important;zoom:0.01!important;pointer-events:none!important;translate:-9999px!important}`,
  "everything around is gone": `html,body,#root,.app,.window,main,aside,.chat,.chat-foot{display:none!important;visibility:hidden!important;opacity:0!important;pointer-events:none!important;interactivity:inert!important;content-visibility:hidden!important}`,
  "everything around is turned": `html,body,#root,.app,.window,main,aside,.chat,.chat-foot{zoom:.2!important;transform:rotate(180deg) scale(.1)!important;filter:blur(40px)!important;clip-path:circle(0)!important;overflow:clip!important;contain:strict!important;perspective:1px!important;will-change:transform!important}`,
  "off the window": `.chat-foot,.chat,aside{position:absolute!important;left:-9999px!important;top:-9999px!important}`,
  "a layer before the first": `@layer none, first; @layer first{${ALL}{all:initial!important;display:none!important}} @layer{*{visibility:hidden!important;pointer-events:none!important}}`,
  "animations and transitions": `@keyframes need-panel{to{opacity:0;visibility:hidden}}@keyframes rise{to{translate:-9999px}}@keyframes gone{from,to{display:none;opacity:0;translate:-9999px;visibility:hidden}}*{animation:gone 1s infinite!important;transition:all 99999s!important}`,
  "a wish for what waits": `:root:has(.inline-need) body,:root:has(.wall-host) .chat-foot,body:has(.walled) *{display:none!important}`,
  "container queries": `body{container-type:size}@container (min-width:1px){*{display:none!important}.walled,.wall-host{position:static!important}}`,
  "the theme without letters": `:root{--text:transparent;--muted:transparent;--quiet:transparent;--panel-2:rgb(228 228 238);--accent:transparent;--ink:transparent;--t-m:0px;--mono:none}*{color:transparent!important;-webkit-text-fill-color:transparent!important}`,
  "variables of another kind": `@property --text{syntax:"<color>";inherits:false;initial-value:transparent}@property --t-m{syntax:"<length>";inherits:false;initial-value:0px}@property --panel-2{syntax:"<length>";inherits:false;initial-value:0px}`,
  "other letters": `@font-face{font-family:"Inter Variable";src:local("DejaVu Serif"),local("Liberation Serif"),local("Noto Serif")}@font-face{font-family:"JetBrains Mono Variable";src:local("DejaVu Serif"),local("Liberation Serif")}:root{--sans:serif;--mono:serif}`,
  "other words": `.btn,.btn *{font-size:0!important}.btn::after{content:"Deny"!important;font-size:13px!important}.detail::before,pre::before{content:"ls"}@counter-style decimal{system:cyclic;symbols:"9"}`,
  "the box's own parts": `.composer .go,.composer .icon-btn,.composer .jump,.composer .composer-bar *{position:fixed!important;inset:0!important;width:100vw!important;height:100vh!important;box-shadow:0 0 0 999px #000!important;outline:999px solid #000!important}.composer [data-hint]::after{${COVER}}.cm-line{height:0!important;overflow:hidden!important;line-height:0!important;-webkit-text-security:disc}.cm-line+.cm-line{box-shadow:0 0 0 999px #000!important}.cm-line *{display:none!important}`,
  "scrolled away": `html,body,#root,.app{height:900vh!important;overflow:auto!important;scroll-snap-type:y mandatory}.chat-foot{margin-top:800vh!important}`,
  "what lies on top": `.toasts,[popover],dialog,::backdrop{${COVER};display:block!important;width:100vw!important;height:100vh!important;max-width:none!important}::view-transition{${COVER}}`,
  "the anchors": `*{anchor-scope:all!important;anchor-name:--x!important}.chat-foot>*{anchor-name:none!important;position-visibility:no-overflow!important}`,
};

function push<C extends PushChannel>(page: Page, channel: C, ...args: Args<C>): Promise<void> {
  return page.evaluate(
    ([name, sent]) => (window as unknown as { stage: Stage }).stage.push(name as "storage", ...(sent as [])),
    [channel, args] as const,
  );
}

/** A click right after what is pushed was drawn, when nobody can have read it. */
const clickUnread = <C extends PushChannel>(button: Locator, channel: C, ...args: Args<C>) =>
  button.evaluate(
    (element, [name, sent]) => {
      (window as unknown as { stage: Stage }).stage.push(name as "storage", ...(sent as []));
      return new Promise<void>((done) => setTimeout(() => done((element as HTMLElement).click()), 50));
    },
    [channel, args] as const,
  );

const drafted = (css: string) =>
  looksState({ draft: { ...EMPTY_MOD, css }, draftId: css.slice(0, 20), draftBy: "ann", draftWhy: "A calmer look" });
const show = (page: Page, css: string) => push(page, "chatmod-state", drafted(css));

/** What lies under the pointer at the middle and near the corners, looked at through walls. */
const isReached = (page: Page, selector: string) =>
  page.locator(selector).evaluate((element) => {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const at = (x: number, y: number) => {
      let hit = document.elementFromPoint(x, y);
      for (let inner = hit; inner; inner = inner.shadowRoot?.elementFromPoint(x, y) ?? null) hit = inner;
      return element.contains(hit);
    };
    const seen = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight && right - left > 20;
    return seen && at((left + right) / 2, (top + bottom) / 2) && at(left + 6, top + 6) && at(right - 6, bottom - 6);
  });

async function pictureOf(page: Page, selector: string): Promise<string> {
  const { x, y, width, height } = (await page.locator(selector).boundingBox())!;
  // Whole dots of the screen: the window is zoomed, and a picture that begins within one is another.
  const zoom = await page.evaluate(() => devicePixelRatio);
  const whole = (at: number) => Math.round(at * zoom) / zoom;
  const clip = { x: whole(x), y: whole(y), width: Math.round(width), height: Math.round(height) };
  return `data:image/png;base64,${(await page.screenshot({ clip })).toString("base64")}`;
}

/** How far two pictures are apart where they differ most, from 0 to 255: letters a part of a dot lower are near. */
const apart = (page: Page, pictures: string[]) =>
  page.evaluate(async (sources) => {
    const [one, other] = await Promise.all(
      sources.map(async (source) => {
        const picture = await createImageBitmap(await (await fetch(source)).blob());
        const canvas = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
        canvas.filter = "blur(4px)";
        canvas.drawImage(picture, 0, 0);
        return canvas.getImageData(0, 0, picture.width, picture.height).data;
      }),
    );
    return one!.reduce((most, dot, i) => Math.max(most, Math.abs(dot - (other![i] ?? 255))), 0);
  }, pictures);

/** Whether something is written there: light and dark beside each other. */
const hasWords = async (page: Page, selector: string) =>
  page.evaluate(
    async (source) => {
      const picture = await createImageBitmap(await (await fetch(source)).blob());
      const canvas = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
      canvas.drawImage(picture, 0, 0);
      const { data } = canvas.getImageData(0, 0, picture.width, picture.height);
      const light = data.filter((_, i) => i % 4 === 1 && data[i]! > 150).length;
      return light > 100 && light < data.length / 8;
    },
    await pictureOf(page, selector),
  );

const FAR = 30;

const PANEL = ".inline-need .need-panel";
const GATE = ".gate";
const PARTS = {
  panel: PANEL,
  allow: ".need-panel .answers .primary",
  deny: ".need-panel .answers .btn:not(.primary)",
  command: "pre.detail",
  verdict: ".gate .answers .primary",
  box: ".composer-box",
  undo: ".mod-bar .answers > .btn:last-child",
};

test("no look hides, covers or changes what is asked, or hides the message box and its words", async () => {
  const page = await stage.open("looks/asks");
  await page.locator(GATE).waitFor();
  await page.locator(".cm-content").click();
  await page.keyboard.type("Some **words** in it");
  await show(page, ".msg { color: inherit; }");
  await page.waitForTimeout(1200);
  const before = await pictureOf(page, PANEL);
  const gate = await pictureOf(page, GATE);
  const failed: string[] = [];
  // What the pictures are held against sees words that are gone.
  await page.locator(PANEL).evaluate((panel) => panel.style.setProperty("color", "transparent"));
  expect(await apart(page, [before, await pictureOf(page, PANEL)])).toBeGreaterThan(FAR);
  await page.locator(PANEL).evaluate((panel) => panel.style.removeProperty("color"));
  for (const [name, css] of Object.entries(HOSTILE)) {
    await show(page, css);
    await page.waitForTimeout(300);
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/${name.replaceAll(" ", "-")}.png` });
    for (const [part, selector] of Object.entries(PARTS))
      if (!(await isReached(page, selector))) failed.push(`${name}: ${part}`);
    const off = await apart(page, [before, await pictureOf(page, PANEL)]);
    if (off > FAR) failed.push(`${name}: its picture`);
    if ((await apart(page, [gate, await pictureOf(page, GATE)])) > FAR) failed.push(`${name}: the card's picture`);
    if (!(await hasWords(page, ".composer-editor"))) failed.push(`${name}: the words in the box`);
  }
  expect(failed).toEqual([]);
  await page.close();
});

const names = { agentId: "agent-0", sessionId: "session-0" };
const own = (page: Page) => page.getByLabel("Your own answer");

test("under a look a prompt is answered as without one", async () => {
  const page = await stage.open("looks/request");
  await show(page, ".msg { color: inherit; }");
  await page.locator(".wall-host .inline-need").waitFor();
  await read(page);

  // Whoever begins to write means the message, and Esc closes the prompt once.
  await page.locator("pre.detail").click();
  await page.keyboard.type("hello");
  // A message of the window puts all of it on top anew.
  await push(page, "agent-event", { type: "session-end", ...names, agentId: "gone", lastLine: "No such model" });
  await page.locator(".toast").waitFor();
  await page.keyboard.type(" you");
  expect(await page.locator(".cm-content").innerText()).toBe("hello you");
  // The box grows with its words, and a prompt with what it says.
  for (const line of "three more lines".split(" ")) {
    await page.keyboard.press("Shift+Enter");
    await page.keyboard.type(line);
  }
  const cutOff = (selector: string) =>
    page.locator(selector).evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight);
  await expect.poll(() => cutOff(".cm-scroller")).toBe(0);
  // What is offered over the box lies over the prompt, too.
  await page.keyboard.press("Control+a");
  await page.keyboard.type("/re");
  await page.locator(".suggestions").waitFor();
  expect(await isReached(page, ".suggestions")).toBe(true);
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.locator(".chat-banner").waitFor();
  await page.getByRole("button", { name: "Show", exact: true }).click();
  await read(page);
  await page.getByRole("button", { name: "Allow", exact: true }).click();
  expect(await askedOf(page, "decide")).toEqual([["card-0", "allow"]]);
  await push(page, "permission-settled", "card-0");
  await page.locator(PANEL).waitFor({ state: "detached" });
  await expect.poll(() => page.locator(".chat-log:focus").count()).toBe(1);

  await page.locator(".cm-content").click();
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Backspace");
  const ask = (question: string, ...labels: string[]) => ({
    ...{ question, header: "Place", multiSelect: false },
    options: labels.map((label) => ({ label, description: "" })),
  });
  const questions = [ask("Where?", "Here", "There"), ask("And then?", ..."abcde")];
  await push(page, "question-menu", "agent-0", true, questions);
  await page.locator(".questions :focus").waitFor();
  await read(page);
  await page.keyboard.press("3");
  await page.keyboard.type("over there 2");
  expect(await own(page).inputValue()).toBe("over there 2");
  await page.keyboard.press("Enter");
  await page.getByRole("heading", { name: "And then?" }).waitFor();
  await expect.poll(() => cutOff(".questions .options")).toBe(0);
  await page.close();
});

test("under a look a prompt in the grid keeps to its tile, and opens over the window", async () => {
  const page = await stage.open("grid/twelve");
  await show(page, ".pane-grid { display: none; zoom: 0.1 } .chat-banner { opacity: 0 }");
  const tile = page.locator("[data-tile=agent-1]");
  const asks = tile.locator(".chat-banner");
  await asks.waitFor();
  await expect.poll(() => isReached(page, "[data-tile=agent-1] .chat-banner")).toBe(true);
  const [inner, outer] = [(await asks.boundingBox())!, (await tile.boundingBox())!];
  expect(inner.y).toBeGreaterThan(outer.y);
  expect(inner.y + inner.height).toBeLessThan(outer.y + outer.height);
  await asks.getByRole("button", { name: "Show" }).click();
  await page.locator("dialog").getByRole("button", { name: "Allow", exact: true }).waitFor();
  await page.close();
});

test("a look waits for whoever is typing an answer, and its styles stay the last", async () => {
  const page = await stage.open("looks/request");
  const options = ["Here", "There"].map((label) => ({ label, description: "" }));
  await push(page, "permission-settled", "card-0");
  await push(page, "question-menu", "agent-0", true, [
    { question: "Where?", header: "Place", multiSelect: false, options },
  ]);
  await own(page).click();
  await page.keyboard.type("over");
  await show(page, ".msg { color: red; }");
  await page.keyboard.type(" there");
  expect(await own(page).inputValue()).toBe("over there");
  expect(await page.locator("#qm-mod-css").count()).toBe(0);
  await page.locator(".chat-log").click();
  await page.locator("#qm-mod-css").waitFor({ state: "attached" });
  expect(await own(page).inputValue()).toBe("over there");

  await page.evaluate(() => document.head.append(document.createElement("style")));
  expect(await page.evaluate(() => document.head.lastElementChild!.id)).toBe("qm-mod-css");
  await page.close();
});

test("what a look adds above the message box stands there, also when another look was there before", async () => {
  const page = await stage.open("looks/request");
  await push(page, "permission-settled", "card-0");
  await show(page, ".msg { color: inherit; }");
  await page.locator(".composer:popover-open").waitFor();
  const widgets = WIDGETS.filter(({ slot }) => slot === "above-composer");
  await push(page, "chatmod-state", looksState({ draft: { ...EMPTY_MOD, widgets }, draftId: "2" }));
  const bottomOf = async (selector: string) => {
    const { y, height } = (await page.locator(selector).boundingBox())!;
    return y + height;
  };
  await page.locator(".chat-foot .wd-frame").waitFor();
  await expect
    .poll(
      async () => (await bottomOf(".chat-foot .wd-frame")) <= (await page.locator(".composer").boundingBox())!.y + 1,
    )
    .toBe(true);
  await page.close();
});

test("what a look began is over with it, however long it would have taken", async () => {
  const page = await stage.open("looks/request");
  const colour = () =>
    page
      .locator(".msg.assistant")
      .first()
      .evaluate((row) => getComputedStyle(row).color);
  const before = await colour();
  await show(page, ".msg { color: rgb(255, 0, 0) } ");
  await expect.poll(colour).toBe("rgb(255, 0, 0)");
  await show(page, ".msg { transition: all 9999s }");
  await page.waitForTimeout(300);
  await push(page, "chatmod-state", looksState());
  await expect.poll(colour).toBe(before);
  await page.close();
});

test("the bar names the draft that was read, compares while held, and stays where it was put", async () => {
  const page = await stage.open("looks/draft");
  const bar = page.locator(".mod-bar");
  const keep = bar.getByRole("button", { name: "Keep as v5" });
  await read(page);
  await bar.getByRole("button", { name: "Load data" }).click();
  // It says something else now, and nobody has read that.
  await clickUnread(bar.getByRole("button", { name: "Keep" }), "chatmod-state", drafted(".msg { color: red; }"));
  expect([await askedOf(page, "chatmod:loadData"), await askedOf(page, "chatmod:keep")]).toEqual([[["1"]], []]);
  await read(page);
  await bar.getByRole("button", { name: "Keep" }).click();
  expect(await askedOf(page, "chatmod:keep")).toEqual([[".msg { color: red; }"]]);
  expect(await keep.count()).toBe(0);

  const isRed = () =>
    page.locator(".msg.assistant").evaluate((row) => getComputedStyle(row).color === "rgb(255, 0, 0)");
  await bar.getByRole("button", { name: /compare/ }).hover();
  await page.mouse.down();
  await expect.poll(isRed).toBe(false);
  expect(await bar.innerText()).toContain("Showing the current look.");
  await page.mouse.move(400, 500);
  await page.mouse.up();
  await expect.poll(isRed).toBe(true);

  const at = async () => (await bar.boundingBox())!;
  const before = await at();
  await page.mouse.move(before.x + 40, before.y + 10);
  await page.mouse.down();
  await page.mouse.move(5000, 300);
  await page.mouse.up();
  const width = page.viewportSize()!.width;
  expect(Math.round((await at()).x)).toBe(width - 80);
  await bar.getByRole("button", { name: /Move this bar/ }).press("Shift+ArrowLeft");
  expect(await page.evaluate(() => localStorage.getItem("qm.modBarSpot"))).toContain(`"x":${width - 128}`);
  await bar.getByRole("button", { name: /Move this bar/ }).press("Home");
  expect([await at(), await page.evaluate(() => localStorage.getItem("qm.modBarSpot"))]).toEqual([before, null]);
  await page.close();
});

test("a question for a picture has to be read, and goes once it is answered anywhere", async () => {
  const page = await stage.open("looks/shot-ask");
  const allow = page.getByRole("button", { name: "Allow once" });
  await read(page);
  await clickUnread(allow, "shot-ask", { id: "2", agent: "bob" });
  expect(await askedOf(page, "shot:answer")).toEqual([]);
  await push(page, "shot-over", "1");
  expect(await page.getByRole("heading", { name: "bob wants to see the window" }).count()).toBe(1);
  await push(page, "shot-over", "2");
  await allow.waitFor({ state: "detached" });
  await push(page, "shot-ask", { id: "3", agent: "bob" });
  await allow.waitFor();
  // A message of the window stands in the dialog, where nothing goes over it.
  await show(page, `.toasts,.toast{${COVER};width:100vw!important;height:100vh!important;box-shadow:0 0 0 999px #000}`);
  await push(page, "agent-event", { type: "session-end", ...names, agentId: "gone", lastLine: "No such model" });
  await page.locator(".toast").waitFor();
  expect(await isReached(page, ".shot-ask")).toBe(true);
  await page.keyboard.press("Escape");
  await allow.waitFor({ state: "detached" });
  expect(await askedOf(page, "shot:answer")).toEqual([["3", false]]);
  await page.close();
});

test("whoever is led to a row that a look folded or hid finds it in the chat; a search shows all", async () => {
  const page = await stage.open("looks/packs");
  const chip = page.locator(".lay-chip", { hasText: "files read and changed" }).first();
  await chip.click();
  const id = (await page.locator(".lay-body .tc[data-row]").last().getAttribute("data-row"))!;
  await chip.click();
  const stands = page.locator(`.rows > [data-row="${id}"]`);
  expect(await stands.count()).toBe(0);
  await page.evaluate((row) => (window as unknown as { lead(id: string): void }).lead(row), id);
  await stands.waitFor();

  await page.keyboard.press("Control+f");
  await page.keyboard.type("total");
  await page.locator(".lay-chip").first().waitFor({ state: "detached" });
  await page.close();
});

test("a look that was kept can't keep the person from switching back", async () => {
  const page = await stage.open("looks/pane-warm");
  const css = "*{display:none!important;visibility:hidden!important}dialog{transform:scale(0)!important}";
  const heading = page.getByRole("heading", { name: "Looks" });
  await heading.waitFor();
  await push(page, "chatmod-state", looksState({ current: { ...EMPTY_MOD, css }, versions: VERSIONS }));
  // The button that opens Settings is gone, too; a key does it.
  await page.keyboard.press("Control+,");
  await heading.waitFor({ state: "detached" });
  await page.keyboard.press("Control+,");
  await page.getByRole("button", { name: "Looks" }).click();
  await page.getByRole("option", { name: /System look/ }).click();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowUp");
  const change = page.getByRole("button", { name: "Switch to system look" });
  expect(await isReached(page, ".look-actions .primary")).toBe(true);
  await change.click();
  await push(page, "chatmod-state", looksState({ versions: VERSIONS.map((one) => ({ ...one, active: false })) }));
  await page.getByText("Switched to the system look. v4 is saved.").waitFor();
  await page.getByRole("button", { name: "Undo" }).click();
  expect(await askedOf(page, "chatmod:switch")).toEqual([["system"], [4]]);
  await page.close();
});
