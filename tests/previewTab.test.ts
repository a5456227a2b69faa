// The Preview tab in the whole app: a page that an agent serves, used by mouse and keyboard.
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { freshHome, openProject, type RunningApp, removeHome, startApp, wholeBrowser } from "./support/app";
import { type Standins, startStandins } from "./support/standins";
import { read } from "./support/window";

/** It tells its server what happens on it. Everything stands at a known place. */
const PAGE = `<!doctype html><meta charset="utf-8"><title>Shop</title>
<style>body { margin: 0 } body > * { position: absolute; left: 100px; width: 300px; height: 40px; box-sizing: border-box; margin: 0 }</style>
<input id="name" style="top: 100px" title="Your name">
<select id="tea" style="top: 200px"><option>Green<option>Black<option>White</select>
<input id="day" type="date" style="top: 300px" value="2026-12-30">
<button id="ask" style="top: 400px" onclick="tell('asked', confirm('Really?'))">Ask</button>
<input id="file" type="file" hidden onchange="this.files[0].text().then((text) => tell('file', this.files[0].name + ' ' + text))">
<button style="top: 450px" onclick="file.click()">Upload</button>
<button style="top: 550px" onclick="navigator.clipboard.writeText('A link')">Copy</button>
<iframe style="left: 500px; top: 100px; height: 200px"></iframe>
<button id="full" style="top: 500px" onclick="document.documentElement.requestFullscreen()">Full</button>
<script>
  // Another site than the page, so a process of its own.
  document.querySelector("iframe").src = location.href.replace("localhost", "127.0.0.1") + "inside";
  const tell = (what, value) => fetch("/told", { method: "POST", body: JSON.stringify([what, value]) });
  for (const field of document.querySelectorAll("#name, #day, select"))
    field.addEventListener(field.id === "name" ? "input" : "change", () => tell(field.id, field.value));
  document.addEventListener("fullscreenchange", () => tell("full", document.fullscreenElement !== null));
</script>`;

const INSIDE = `<!doctype html><select><option>Mint<option>Sage</select>
<script>
  const tell = (what, value) => fetch("/told", { method: "POST", body: JSON.stringify([what, value]) });
  const choice = document.querySelector("select");
  choice.onchange = () => tell("inside", choice.value);
  choice.onmousemove = () => tell("over", true);
</script>`;

/** Its address never rests. */
const MOVES = "<script>setInterval(() => history.replaceState(0, '', '#' + Math.random()), 50)</script>";
/**
 * Paths that aren't listed here get `PAGE`, which includes `/` and `/late`.
 */
const PAGES: Record<string, string> = { "/inside": INSIDE, "/moves": MOVES };

let home: string;
let standins: Standins;
let app: RunningApp;
let page: Page;
let site: Server;
/**
 * Keeps the last value for each name and isn't emptied between tests. A check is only worth
 * something if it waits for a value that wasn't there before.
 */
const told: Record<string, unknown> = {};

beforeAll(async () => {
  home = freshHome();
  const project = join(home, "My App");
  mkdirSync(project);
  writeFileSync(join(home, "preferences.json"), JSON.stringify({ seenVersion: "99.0.0", setup: { done: true } }));
  site = createServer(async (request, response) => {
    // Holds this one address back for a second, so that a test can act while the page is still
    // loading.
    if (request.url === "/late") await new Promise((done) => setTimeout(done, 1_000));
    if (request.url !== "/told")
      return void response.setHeader("content-type", "text/html").end(PAGES[request.url!] ?? PAGE);
    let body = "";
    request.on("data", (data) => {
      body += data;
    });
    // The body may come in several pieces, so it is parsed only at its end.
    request.on("end", () => {
      const [what, value] = JSON.parse(body);
      told[what] = value;
      response.end();
    });
  }).listen(0, "127.0.0.1");
  writeFileSync(join(project, "a.html"), "<h1>Local</h1>");
  writeFileSync(join(project, "notes.md"), "# Notes\n");
  standins = await startStandins();
  app = await startApp(home, {
    ...wholeBrowser,
    ...standins.env,
    QM_CLAUDE_PROJECTS: join(home, "person/.claude/projects"),
  });
  page = app.page;
  await app.ask(async (qm, folder) => {
    const { id } = await qm.addAgent(folder, {}, "ann");
    localStorage.setItem("qm.selected", id);
  }, project);
  await openProject(app, project);
});
afterAll(async () => {
  await app?.quit();
  site?.close();
  await standins?.close();
  await removeHome(home);
});

/** Where a place of the web page is in the window, once the page has the size that the tab has for it. */
async function at(x: number, y: number): Promise<[number, number]> {
  // `fit` is how many pixels of the window one pixel of the web page takes. The page counts as
  // settled when it isn't loading and its height and width are scaled alike to within 0.01;
  // otherwise the size and the box don't belong together yet.
  const look = async () => {
    const box = (await page.locator(".web-page").boundingBox())!;
    const { size, loading } = (await app.ask(async (qm) => qm.previewState((await qm.listAgents())[0]!.id)))!;
    return {
      box,
      fit: box.width / size.width,
      settled: !loading && Math.abs(box.height / size.height - box.width / size.width) < 0.01,
    };
  };
  let before = "";
  for (;;) {
    const now = await look();
    // Two looks in a row, 200 ms apart, must be equal, so no place is given out while the layout
    // still moves. With a page 1000 wide in a box 500 wide, `fit` is 0.5 and x = 200 is 100 to the
    // right of the box's left edge. The loop has no limit of its own.
    if (now.settled && JSON.stringify(now) === before) return [now.box.x + x * now.fit, now.box.y + y * now.fit];
    before = JSON.stringify(now);
    await page.waitForTimeout(200);
  }
}
const click = async (x: number, y: number) => page.mouse.click(...(await at(x, y)));
const soon = (what: () => unknown) => expect.poll(what, { interval: 50 });

test("a page is found, filled in, and told of to the agent", async () => {
  const agent = await standins.run(1);
  const { port } = site.address() as AddressInfo;
  // The agent prints the address as a development server would, and the tab then offers it as a
  // button.
  agent.write(`\r\n  Local: http://localhost:${port}/\r\n`);
  await page.getByRole("tab", { name: "Preview ●" }).click();
  await page.getByRole("button", { name: `localhost:${port}` }).click();
  // Its picture is there when it isn't empty any more.
  await soon(() =>
    page.locator(".web-page canvas").evaluate((canvas: HTMLCanvasElement) => canvas.width),
  ).toBeGreaterThan(900);

  // All places in this test come from the styles in `PAGE`. The name field covers 100 to 400
  // across and 100 to 140 down, so 200, 120 is inside it.
  await click(200, 120);
  await page.keyboard.type("Zoë ");
  // Unlike `type`, this sends the text in one piece and without key presses, so it takes another
  // way into the page.
  await page.keyboard.insertText("Müßig");
  await soon(() => told.name).toBe("Zoë Müßig");
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+c");
  await soon(() => page.evaluate(() => navigator.clipboard.readText())).toBe("Zoë Müßig");
  // Takes the selection away first. Otherwise the paste would replace the name and it wouldn't
  // stand there twice.
  await page.keyboard.press("End");
  await page.keyboard.press("Control+v");
  await soon(() => told.name).toBe("Zoë MüßigZoë Müßig");

  await click(200, 220);
  await page.getByRole("listbox", { name: "Choose" }).waitFor();
  // Goes from Green, which is chosen at first, to Black.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await soon(() => told.tea).toBe("Black");
  // The page has the keyboard again.
  await page.keyboard.press("Shift+Tab");
  // Going back with Tab selects all that is in the name field, so this one character replaces it.
  await page.keyboard.type("!");
  await soon(() => told.name).toBe("!");

  // Near the right end of the date field, which reaches to 400. The new value is then set in a
  // field of the app, not of the web page.
  await click(385, 320);
  await page.getByLabel("New value").fill("2027-01-02");
  await page.getByRole("button", { name: "Set", exact: true }).click();
  await soon(() => told.day).toBe("2027-01-02");

  await click(200, 420);
  const says = page.getByRole("form", { name: "The page says" });
  await says.waitFor();
  await read(page);
  await says.getByRole("button", { name: "OK" }).click();
  await soon(() => told.asked).toBe(true);
  await says.waitFor({ state: "detached" });
  // The button of the page has the keyboard still, and so has its question.
  await page.keyboard.down("Enter");
  await says.waitFor();
  await read(page);
  // Held, the key that made the page ask doesn't answer.
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await page.keyboard.press("Escape");
  await soon(() => told.asked).toBe(false);

  await click(200, 570);
  await soon(() => page.evaluate(() => navigator.clipboard.readText())).toBe("A link");

  // The browser gives a frame of another process the mouse once that has been drawn.
  const [x, y] = await at(530, 120);
  // Each try moves the mouse to a slightly different x, so that the frame gets a new move until it
  // tells of one. Clicking before that could miss the frame.
  await soon(async () => {
    await page.mouse.move(x + Math.random() * 4, y);
    return told.over;
  }).toBe(true);
  await click(530, 120);
  await page.getByRole("listbox", { name: "Choose" }).selectOption("Sage");
  await page.keyboard.press("Enter");
  await soon(() => told.inside).toBe("Sage");

  // The wait begins before the click, since the event could otherwise pass before anyone listens.
  // For the same reason it isn't awaited here.
  const chooser = page.waitForEvent("filechooser");
  await click(200, 470);
  writeFileSync(join(home, "tea list.txt"), "Grün");
  await (await chooser).setFiles(join(home, "tea list.txt"));
  await soon(() => told.file).toBe("tea list.txt Grün");

  await click(200, 520);
  await soon(() => told.full).toBe(true);
  // In full screen the place for the page is as wide as the whole window, so nothing of the app is
  // left beside it.
  await soon(async () => (await page.locator(".web-place").boundingBox())!.width).toBe(
    await page.evaluate(() => innerWidth),
  );
  await page.keyboard.press("Escape");
  await soon(() => told.full).toBe(false);

  const picker = page.getByRole("button", { name: "Pick an element" });
  // Picking is started twice: the first time Escape ends it, the second time an element is chosen.
  // The size in the label is the 300 × 40 from the page's styles.
  await picker.click();
  await page.keyboard.press("Escape");
  await soon(() => picker.getAttribute("aria-pressed")).toBe("false");
  await picker.click();
  await page.mouse.move(...(await at(200, 410)));
  await page.getByText("button · 300 × 40").waitFor();
  await page.mouse.click(...(await at(200, 420)));
  await page.getByText(`button on localhost:${port}`).waitFor();
});

test("an address leads to a file or a site; a question goes when the person goes elsewhere", async () => {
  const go = async (text: string) => {
    await page.getByLabel("Address").fill(text);
    await page.keyboard.press("Enter");
  };
  await page.getByRole("tab", { name: "Preview ●" }).click();
  const question = page.getByRole("form", { name: "Open shop.test?" });
  await go("shop.test/cart");
  await question.waitFor();
  // Only once it is there the field shows its name.
  await go("./a.html");
  await question.waitFor({ state: "detached" });
  await soon(() => page.getByLabel("Address").inputValue()).toBe("a.html");
  // The next address takes its place.
  await page.keyboard.type("notes");
  expect(await page.getByLabel("Address").inputValue()).toBe("notes");
  expect(await page.getByRole("alert").count()).toBe(0);
  // It could be a site's name, too.
  await go("notes.md");
  await page.getByText("“notes.md” is neither a web address nor a page").waitFor();

  // What the person is about to type over stays, also when the page arrives, and while it changes its address.
  const { port } = site.address() as AddressInfo;
  await go(`localhost:${port}/late`);
  // Selects the address while the server still holds the page back. The state has to name the new
  // address before the typing starts, and the typed text has to replace the whole of it.
  await page.keyboard.press("Control+a");
  const state = () => app.ask(async (qm) => qm.previewState((await qm.listAgents())[0]!.id));
  await soon(async () => (await state())?.url).toContain("/late");
  await page.waitForTimeout(300);
  await page.keyboard.type("shop");
  expect(await page.getByLabel("Address").inputValue()).toBe("shop");
  await go(`localhost:${port}/moves`);
  // Shows that the field follows the page's address while nobody edits it.
  await soon(() => page.getByLabel("Address").inputValue()).toContain("#");
  await page.getByRole("tab", { name: /^Preview/ }).focus();
  await page.getByLabel("Address").click();
  // The page changes its address every 50 ms, so about six changes fall into this pause. None of
  // them may undo the selection that the click made.
  await page.waitForTimeout(300);
  await page.keyboard.type("shop");
  expect(await page.getByLabel("Address").inputValue()).toBe("shop");

  await go("shop.test/cart");
  // Written before the question shows. Neither its coming nor the refusal may overwrite what the
  // person has begun.
  await page.getByLabel("Address").fill("the next one");
  await question.waitFor();
  await read(page);
  await question.getByRole("button", { name: "Don't open" }).click();
  await page.getByText("You don't want shop.test to be opened").waitFor();
  expect(await page.getByLabel("Address").inputValue()).toBe("the next one");
  // The refusal is kept for the site as a whole, without the path `/cart`.
  expect(await app.ask((qm) => qm.previewSites())).toContainEqual({ site: "shop.test", allowed: false, cookies: 0 });
});

test("the person watches the agent's tool at work, and cuts it off", async () => {
  const { port } = site.address() as AddressInfo;
  const agent = await standins.run(1);
  // Joins the browser by the address in the agent's own environment, just as a tool that the agent
  // starts would.
  const tool = await chromium.connectOverCDP(agent.env.QM_BROWSER_CDP!);
  const [own] = tool.contexts()[0]!.pages();
  const atWork = page.getByRole("status").filter({ hasText: /^ann .+ this page/ });
  // Being connected alone isn't shown as work; the status comes once the tool does something.
  expect(await atWork.count()).toBe(0);
  // The address goes in as an argument because the function runs in the page and can't see this
  // test's variables.
  await app.ask(async (qm, url) => qm.loadPreview((await qm.listAgents())[0]!.id, url), `http://localhost:${port}/`);
  await page.locator(".web-failure").waitFor({ state: "detached" });
  const place = await at(0, 0);
  await own!.goto(`http://localhost:${port}/`);
  await atWork.waitFor();
  // What it says of that leaves the page where it is, and as large.
  expect(await at(0, 0)).toEqual(place);
  // 800 / 400 is 2, the shape that is waited for below; with one digit, `toBeCloseTo` allows less
  // than 0.05 of difference.
  await own!.setViewportSize({ width: 400, height: 800 });
  await own!.locator("#name").fill("by the agent");
  await soon(() => told.name).toBe("by the agent");
  await atWork.waitFor();
  // The page is seen in the size that the tool gave it.
  const shape = async () => {
    const { width, height } = (await page.locator(".web-page").boundingBox())!;
    return height / width;
  };
  await soon(shape).toBeCloseTo(2, 1);

  // The person may look elsewhere when it asks about a site.
  await page.getByRole("tab", { name: "Chat" }).click();
  // Not awaited, because the visit hangs until the person answers in the card. The catch turns the
  // refusal into its message at once, so that it is never an unhandled rejection.
  const away = own!.goto("http://other.test/").catch((error: Error) => error.message);
  const card = page.getByRole("region", { name: "ann is waiting for you" });
  await card.getByText("Open other.test?").waitFor();
  await read(page);
  await card.getByRole("button", { name: "Don't open" }).click();
  expect(await away).toMatch("doesn't want other.test");
  // After the answer the agent must not be listed as waiting any longer.
  await soon(() => app.ask((qm) => qm.waits())).toEqual([]);
  await page.getByRole("tab", { name: "Preview ●" }).click();

  // Listens before the click, so the disconnection can't be missed.
  const cut = new Promise((done) => tool.once("disconnected", done));
  await page.getByRole("button", { name: "Disconnect" }).click();
  await cut;
  await atWork.waitFor({ state: "detached" });
  // With the tool gone, the page gives up the tall shape and is wider than high again.
  await soon(shape).toBeLessThan(1);
  // The address is still known to the agent, but a new connection to it has to fail after the cut.
  await expect(chromium.connectOverCDP(agent.env.QM_BROWSER_CDP!)).rejects.toThrow();
});
