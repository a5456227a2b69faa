// The desktop under the app, against the real browser.

import { once } from "node:events";
import { chmodSync, existsSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import type { ContextMenu, DesktopWindow, EmbeddedPage } from "../src/desktop";
import { beginAhead } from "../src/desktop/ahead";
import { findBrowser } from "../src/desktop/find";
import type { KeyPress } from "../src/shared/keyPress";
import type { PageLine } from "../src/shared/line";
import { buildPage, freshFolder, openDesktop, startDesktop, startSite, type TestDesktop } from "./support/desktop";
import { until } from "./support/window";

/**
 * These two are globals of the test page, not of this process. They can be used just inside
 * functions given to evaluate or waitForFunction, which are sent to the browser as source and run
 * there.
 */
declare const line: PageLine;
declare const pushes: unknown[][];

/** The process that holds the browser's data folder. */
const browserOf = (home: string) => Number(readlinkSync(join(home, "desktop/browser/SingletonLock")).split("-").at(-1));

let built: string;
/**
 * One desktop and its page are shared by the tests that don't open their own. The lists below fill
 * up across them, and some tests compare a whole list, so a test added earlier that causes a key
 * press, popup or outside link changes what later ones find.
 */
let running: TestDesktop;
let page: Page;
const external: string[] = [];
const keys: KeyPress[] = [];
const menus: ContextMenu[] = [];
const popups: string[] = [];
const told: unknown[][] = [];

beforeAll(async () => {
  built = await buildPage();
  running = await startDesktop(built, {
    // Three kinds of answer are offered to the page: "refuse" throws, "never" gives a promise that
    // doesn't settle, and other channels send the argument list back. That is why asking "echo"
    // with ["again"] yields ["again"].
    onRequest(_window, channel, args) {
      if (channel === "refuse") throw new Error("Not today.");
      if (channel === "never") return new Promise(() => {});
      return args;
    },
    onSend: (_window, channel, args) => void told.push([channel, ...args]),
    onOpenExternal: (_window, url) => void external.push(url),
    embedded: {
      keys: [{ key: "k", ctrl: true }],
      onKey: (_page, press) => void keys.push(press),
      onNewWindow: (_page, url) => void popups.push(url),
      onContextMenu: (_page, at) => void menus.push(at),
    },
  });
  page = running.page;
});
afterAll(async () => {
  // The desktop ends before its built files are removed. The question mark covers a start that
  // failed, where there is nothing to end but the folder still has to go.
  await running?.end();
  rmSync(join(built, ".."), { recursive: true, force: true });
});

test("arguments and answers cross the bridge as they are, refusals as their sentence", async () => {
  const answer = await page.evaluate(async () => {
    // The first argument is ordinary text that merely looks like a marker for bytes, sent along
    // with real byte arrays, one nested and one empty. It has to come back as text, and the arrays
    // as arrays.
    const back = (await line.ask("echo", [
      "\u0001bytes:0",
      undefined,
      null,
      { list: [new Uint8Array([0, 255])] },
      new Uint8Array(),
    ])) as [string, undefined, null, { list: Uint8Array[] }, Uint8Array];
    // The gap is compared inside the page, so the result tells what the bridge delivered and not
    // how evaluate carries undefined out of the browser.
    return [back[0], back[1] === undefined, back[2], [...(back[3].list[0] as Uint8Array)], back[4].length];
  });
  // An answer is plain data: a gap in a list is null there.
  expect(answer).toEqual(["\u0001bytes:0", false, null, [0, 255], 0]);
  expect(await page.evaluate(() => line.ask("refuse", []).catch((error: Error) => error.message))).toBe("Not today.");
  // Arguments of a message keep their gaps as undefined, also the last one, while a gap in an
  // answer's list arrives as null, as seen above.
  await page.evaluate(() => line.tell("gaps", [undefined, 1, undefined]));
  await expect.poll(() => told.at(-1)).toEqual(["gaps", undefined, 1, undefined]);
});

test("pushes arrive in order, also behind a large one, and the page answers questions", async () => {
  const window = running.desktop.windows()[0]!;
  // The large push is still on its way when the small ones are sent, so a line that let short
  // messages overtake would show here. With it at index 0, pushes[1] must hold 0 and pushes[100]
  // must hold 99.
  window.push("push", "x".repeat(5_000_000));
  for (let i = 0; i < 100; i++) window.push("push", i);
  await page.waitForFunction(() => pushes.length === 101);
  expect(await page.evaluate(() => pushes.slice(1).every(([number], i) => number === i))).toBe(true);
  expect(await window.ask("add", 2, 3)).toBe(5);
  await expect(window.ask("nothing")).rejects.toThrow("nothing");
});

test("a reloaded page connects again; what the old one asked is dropped", async () => {
  const window = running.desktop.windows()[0]!;
  // The void keeps evaluate from waiting for an answer that doesn't come. The question is left
  // open on purpose, so that the reload meets one that is still pending.
  await page.evaluate(() => void line.ask("never", []));
  // The listener is set before the reload starts; set afterwards, it could miss the event and the
  // test would hang.
  const loaded = new Promise<void>((resolve) => void window.on("loaded", resolve));
  await window.reload();
  await loaded;
  // Inside this function, window is the browser's global object and not the DesktopWindow of the
  // same name outside, because the function runs in the page.
  await page.waitForFunction(() => "line" in window);
  expect(await page.evaluate(() => line.ask("echo", ["again"]))).toEqual(["again"]);
});

test("whoever asks a page that is still loading isn't kept waiting", async () => {
  const window = running.desktop.windows()[0]!;
  // A handler that neither continues nor aborts leaves the request hanging. The page's scripts
  // don't arrive, so the reloaded page stays without its line for as long as the route stands.
  await page.route("**/*.js", () => {});
  const old = window.ask("slow");
  await window.reload();
  await page.waitForFunction(() => !("line" in window));
  // Both questions settle with undefined instead of hanging or rejecting: the one put to the old
  // page before the reload, and the one put to the new page that can't answer yet.
  expect(await Promise.all([old, window.ask("add", 1, 1)])).toEqual([undefined, undefined]);
  await page.unroute("**/*.js");
  await window.reload();
  await page.waitForFunction(() => "line" in window);
  expect(await window.ask("add", 1, 1)).toBe(2);
});

test("a page with something to lose is reloaded only when the person says so", async () => {
  const window = running.desktop.windows()[0]!;
  await page.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
  // The browser asks nobody who never touched the page.
  await page.locator("#field").click();
  // Waiting for the dialog begins before the reload that raises it. The reload itself isn't
  // awaited, since the dialog has to be answered first by the lines below.
  const say = async (accept: boolean) => {
    const asked = page.waitForEvent("dialog");
    void window.reload();
    const dialog = await asked;
    expect(dialog.type()).toBe("beforeunload");
    await (accept ? dialog.accept() : dialog.dismiss());
  };
  // The mark lives as long as the document does. It must still be there after the dialog is
  // dismissed and be gone after it is accepted, which tells a real reload from a page that merely
  // answers again.
  await page.evaluate("window.mine = true");
  await say(false);
  expect(await page.evaluate("window.mine")).toBe(true);
  const loaded = new Promise<void>((resolve) => void window.on("loaded", resolve));
  await say(true);
  await loaded;
  await page.waitForFunction(() => "line" in window && !("mine" in window));
});

test("nobody but the page reaches the bridge and the page's files", async () => {
  const { origin, port } = running.desktop;
  // The promise resolves in both cases, with "open" or with the error's message, so a refusal can
  // be compared as text. The secret travels as the WebSocket subprotocol.
  const open = (headers: Record<string, string>, secret: string) =>
    new Promise<string>((resolve) => {
      const socket = new WebSocket(`ws://127.0.0.1:${port}/bridge`, [secret], { headers });
      socket.on("open", () => resolve("open"));
      socket.on("error", (error) => resolve(error.message));
    });
  const host = `quillmoor.localhost:${port}`;
  const refused = "Unexpected server response: 403";
  const guess = "0".repeat(64);
  // Host and origin are the page's own here, so matching headers alone don't open the bridge. The
  // next two calls change the origin and then the host, and are refused with the same status.
  expect(await open({ host, origin }, guess)).toBe(refused);
  expect(await open({ host, origin: "http://evil.example" }, guess)).toBe(refused);
  expect(await open({ host: `127.0.0.1:${port}`, origin }, guess)).toBe(refused);
  expect((await fetch(`http://127.0.0.1:${port}/`)).status).toBe(403);
  // The page's global scope holds nothing that leads to the secret.
  expect(
    await page.evaluate(() => Object.getOwnPropertyNames(window).filter((name) => /hook|tell$/i.test(name))),
  ).toEqual([]);
});

test("a site stands in a frame, apart from the page", async () => {
  const site = await startSite((request, response) => {
    response.setHeader("content-type", "text/html");
    response.end(`<title>${request.url}</title><body style="margin:0"><input id="in" style="position:absolute;left:50px;top:40px">
      <a id="out" href="/out" target="_blank">out</a><iframe srcdoc="inner"></iframe>`);
  });
  const { desktop, browser } = running;
  await page.evaluate((url) => {
    (document.getElementById("frame") as HTMLIFrameElement).src = url;
  }, `${site.url}/first`);
  await expect.poll(() => desktop.windows()[0]?.embedded()[0]?.url()).toBe(`${site.url}/first`);
  const embedded = desktop.windows()[0]?.embedded()[0] as EmbeddedPage;
  expect(embedded.name).toBe("view");
  const frame = page.frame({ name: "view" })!;
  await frame.waitForSelector("#in");
  // The app's zoom is not the site's.
  expect(await frame.evaluate(() => devicePixelRatio)).toBe(1);

  // Nothing of the desktop is within reach of the site's scripts.
  const seen = await frame.evaluate(() =>
    Object.getOwnPropertyNames(window).filter((name) => name.includes("desktop")),
  );
  expect(seen).toEqual([]);

  await frame.click("#in");
  // The shortcut was registered in the embedded options, so it is reported to onKey although the
  // site has the focus. The letters typed after it have to reach the site's field as usual.
  await page.keyboard.press("Control+k");
  await page.keyboard.type("abc");
  expect(await frame.inputValue("#in")).toBe("abc");
  await expect.poll(() => keys.map(({ key }) => key)).toEqual(["k"]);

  // The driver's own clicks miss in a frame with a zoom of its own.
  await frame.focus("#out");
  await page.keyboard.press("Enter");
  await frame.evaluate(() => void window.open("/scripted"));
  await expect.poll(() => popups).toEqual([`${site.url}/out`, `${site.url}/scripted`]);
  // Both attempts to open a window were reported as popups, and neither may leave a page behind:
  // the app's own stays the single one in the browser.
  await expect.poll(() => browser.contexts()[0]?.pages().length).toBe(1);

  await embedded.setZoom(2);
  await expect.poll(() => frame.evaluate(() => devicePixelRatio)).toBe(2);
  const corner = await page.locator("#frame").evaluate((element) => element.getBoundingClientRect().toJSON());
  // The field starts at 50, 40 in the site, so 60, 50 lies 10 pixels inside it. The site's zoom of
  // 2 enlarges that, and dividing by the app page's 1.2 gives the page's own pixels: 100 to the
  // right and about 83 down from the frame's corner.
  const [x, y] = [corner.x + 60 * (2 / 1.2), corner.y + 50 * (2 / 1.2)];
  await page.mouse.click(x, y, { button: "right" });
  await expect.poll(() => menus.length).toBe(1);
  expect(menus[0]).toMatchObject({ editable: true, can: { selectAll: true } });
  // The menu's place is told in the coordinates of the app's page, not of the site, so it can be
  // compared with the point that was clicked. Two pixels are left for rounding.
  expect(Math.abs(menus[0]!.x - x)).toBeLessThan(2);
  expect(Math.abs(menus[0]!.y - y)).toBeLessThan(2);
  await embedded.edit("selectAll");
  await embedded.edit("cut");
  await expect.poll(() => frame.inputValue("#in")).toBe("");

  // A site that tries to go to a file address mustn't spoil the frame: the load that follows still
  // has to arrive at /second.
  await frame.evaluate(() => {
    location.href = "file:///etc/passwd";
  });
  await embedded.load(`${site.url}/second`);
  await expect.poll(() => embedded.url()).toBe(`${site.url}/second`);
  // The app's own page never stands in a frame.
  await expect(embedded.load(page.url())).rejects.toThrow("ABORTED");
  await page.evaluate(() => document.getElementById("frame")?.remove());
  await expect.poll(() => embedded.destroyed).toBe(true);
  site.close();
});

test("a page of the app's own on another host shares the zoom, can't leave and calls nobody", async () => {
  const outside: string[] = [];
  const site = await startSite((request, response) => {
    // Requests are noted as they arrive, so the empty list at the end shows that neither the click
    // on the link nor anything else reached the other site.
    outside.push(request.url ?? "");
    response.end("elsewhere");
  });
  const own = running.desktop.serve("tool", (_request, response) => {
    response.setHeader("content-type", "text/html");
    // The page served here clicks its own link on "go" and counts, among itself, its inner frame
    // and a frame made on the spot, the windows that have RTCPeerConnection. It answers 200
    // milliseconds later, which gives a navigation time to happen first.
    response.end(`<a href="${site.url}/link">away</a><iframe srcdoc="inner"></iframe><script>
      onmessage = ({ data }) => {
        if (data === "go") document.querySelector("a").click();
        const inner = document.querySelector("iframe").contentWindow;
        const made = document.body.appendChild(document.createElement("iframe")).contentWindow;
        const calls = [self, inner, made].filter((each) => each.RTCPeerConnection).length;
        setTimeout(() => parent.postMessage({ calls, scale: devicePixelRatio }, "*"), 200);
      };
    </script>`);
  });
  const answer = await page.evaluate(async (address) => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    frame.src = address;
    await new Promise((done) => frame.addEventListener("load", done));
    const ask = (what: string) =>
      new Promise((done) => {
        addEventListener("message", ({ data }) => done(data), { once: true });
        frame.contentWindow?.postMessage(what, "*");
      });
    const first = await ask("go");
    // Whoever answers the second time is still the same page.
    return { first, second: await ask("stay"), scale: devicePixelRatio, zoom: frame.style.zoom };
  }, `${own}/`);
  // The same scale inside and outside, with no zoom set on the frame element, means that the frame
  // takes over the page's zoom, unlike the site in the test before.
  const here = { calls: 0, scale: answer.scale };
  expect(answer).toEqual({ first: here, second: here, scale: answer.scale, zoom: "" });
  expect(outside).toEqual([]);
  expect(
    running.desktop
      .windows()[0]!
      .embedded()
      .map((each) => each.url()),
  ).not.toContain(`${own}/`);
  site.close();
});

test("the page stays: links and scripts can't lead it away", async () => {
  const address = page.url();
  await page.click("#link");
  await page.click("#tab");
  await page.evaluate(() => void window.open("https://example.org/script"));
  // The two clicked links and the scripted window are handed to onOpenExternal in the order they
  // were tried. The comparison is exact, so an address opened twice would fail it.
  await expect
    .poll(() => external)
    .toEqual(["https://example.org/", "https://example.org/tab", "https://example.org/script"]);
  await page.evaluate(() => {
    location.href = "https://example.org/";
  });
  // A refused navigation gives no signal to wait for, so the page gets 300 milliseconds to leave.
  // The address and a working bridge then show that the same page is still there.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 300)));
  expect(page.url()).toBe(address);
  expect(await page.evaluate(() => line.ask("echo", [1]))).toEqual([1]);
});

test("a link that another program hands to the app's browser opens in the person's own, which alone asks for it", async () => {
  const asked: string[] = [];
  const site = await startSite((request, response) => {
    asked.push(request.url!);
    response.end("seen");
  });
  const opener = join(running.home, "xdg-open");
  writeFileSync(opener, `#!/bin/sh\necho "$*" >> "${running.home}/opened"\n`, { mode: 0o755 });
  const { PATH } = process.env;
  process.env.PATH = `${running.home}:${PATH}`;
  const session = await running.browser.newBrowserCDPSession();
  const { targetInfos: before } = await session.send("Target.getTargets");
  const links = ["/sign-in?once=1", "/sign-in?once=2"].map((path) => site.url + path);
  // Targets made over the browser's own debugging session belong to no page, which is how a link
  // from another program comes in. They are created one after the other, because the order of the
  // lines in the file is compared.
  for (const url of links) await session.send("Target.createTarget", { url, newWindow: true });
  const opened = () => existsSync(join(running.home, "opened")) && readFileSync(join(running.home, "opened"), "utf8");
  await expect.poll(opened).toBe(`${links.join("\n")}\n`);

  // What the page opens behind the guard's back is nobody's wish.
  await page.evaluate((url) => {
    const link = Object.assign(document.createElement("a"), { href: url, target: "_blank", rel: "noopener" });
    link.click();
    link.dispatchEvent(new MouseEvent("click", { ctrlKey: true }));
  }, site.url);
  const left = async () => (await session.send("Target.getTargets")).targetInfos.length;
  await expect.poll(left).toBe(before.length);
  expect(opened()).toBe(`${links.join("\n")}\n`);
  // The app's browser mustn't fetch such an address even once: a sign-in link that works a single
  // time would be used up before the person's browser gets to it.
  expect(asked.filter((path) => path.startsWith("/sign-in"))).toEqual([]);
  // PATH belongs to the whole test process, so it is put back for the tests that follow.
  process.env.PATH = PATH;
  await session.detach();
  site.close();
});

test("the browser's own shortcuts do nothing, the page's own do", async () => {
  const address = page.url();
  const left = await page.evaluate(() => {
    const seen: string[] = [];
    addEventListener("keydown", (event) => {
      if (event.key === "s") event.preventDefault();
    });
    // Heard after the guard: it tells what is left for the browser.
    addEventListener("keydown", (event) => setTimeout(() => seen.push(`${event.key} ${event.defaultPrevented}`)), true);
    Object.assign(window, { seen });
    return seen.length;
  });
  expect(left).toBe(0);
  await page.locator("#field").focus();
  const wipe = "Control+Shift+Delete";
  for (const key of ["Control+w", "Control+F4", "Control+p", "F5", wipe, "Control+Delete", "Control+s", "a"])
    await page.keyboard.press(key);
  // The presses of Control and Shift themselves are filtered out. Control+Shift+Delete is held
  // back from the browser while Control+Delete stays usable for editing; "s" is prevented by the
  // page's own listener above, and a plain "a" goes through.
  await expect
    .poll(() =>
      page.evaluate(() =>
        (window as unknown as { seen: string[] }).seen.filter((key) => !/^(Control|Shift) /.test(key)),
      ),
    )
    .toEqual(["w true", "F4 true", "p true", "F5 true", "Delete true", "Delete false", "s true", "a false"]);
  expect(page.url()).toBe(address);
});

test("files have their places, text goes through the clipboard", async () => {
  const file = join(running.home, "ein fünf.txt");
  writeFileSync(file, "x");
  const session = await page.context().newCDPSession(page);
  const { root } = await session.send("DOM.getDocument");
  const { nodeId } = await session.send("DOM.querySelector", { nodeId: root.nodeId, selector: "#file" });
  await session.send("DOM.setFileInputFiles", { nodeId, files: [file] });
  const places = await page.evaluate(async () => {
    const chosen = (document.getElementById("file") as HTMLInputElement).files![0]!;
    // A file chosen from disk has a path, here with a space and an umlaut. One made by a script
    // has none, and the answer is an empty string instead of an error.
    return [await line.pathOf(chosen), await line.pathOf(new File(["x"], "pasted.png"))];
  });
  expect(places).toEqual([file, ""]);

  await running.desktop.clipboard.writeText("quill & møør");
  expect(await running.desktop.clipboard.readText()).toBe("quill & møør");
  expect(await running.desktop.notify({ title: "T", body: "b" })).toBe(true);
});

test("a window made too small grows back, each time", async () => {
  const window = await running.desktop.openWindow({ least: { width: 980, height: 640 } });
  // The same width is set twice, so a correction that works once and then takes 500 for already
  // handled would fail in the second round. The height of 700 is above the least 640 and has to
  // stay untouched.
  for (const width of [500, 500]) {
    await window.setBounds({ width, height: 700 });
    await expect.poll(async () => (await window.bounds()).width).toBe(980);
    expect((await window.bounds()).height).toBe(700);
    // It hears of its own growth, too.
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
  await window.close();
});

test("a window that nobody sees is drawn only for its picture", async () => {
  const home = freshFolder();
  const desktop = await openDesktop(built, {}, home);
  const window = await desktop.openWindow({ size: { width: 1100, height: 700 } });
  await expect.poll(() => window.ask("hidden")).toBe(true);
  // Giving the focus to a window that nobody sees mustn't bring it to light; the check after the
  // pictures covers this as well as the captures.
  await window.focus();
  // The captures run at the same time and mustn't disturb one another. A PNG holds its width as
  // four bytes at offset 16, after the 8-byte signature and the length and name of its first
  // chunk. Without a limit the picture is 1100 wide, with 800 it is scaled down.
  const widths = [undefined, 1100, 800].map(async (widest) =>
    Buffer.from(await window.capture(widest)).readUInt32BE(16),
  );
  expect(await Promise.all(widths)).toEqual([1100, 1100, 800]);
  await expect.poll(() => window.ask("hidden")).toBe(true);
  await desktop.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

test("a browser and a page that die before the window is ready are replaced", async () => {
  const home = freshFolder();
  const said: string[] = [];
  const desktop = await openDesktop(built, { debug: true, log: (message) => said.push(message) }, home);
  const debug = join(home, "debug.json");
  // The file is waited for until it ends with a closing brace, since it could be read while it is
  // still half written.
  const up = () => until(() => existsSync(debug) && readFileSync(debug, "utf8").endsWith("}"), 60_000, "the browser");

  await up();
  // The old file goes before the browser is killed. Otherwise the next wait would be content with
  // it and return the address of the dead browser.
  rmSync(debug);
  process.kill(browserOf(home), "SIGKILL");
  await until(() => said.length === 1, 60_000, "the browser's end");

  await up();
  const line = new WebSocket(JSON.parse(readFileSync(debug, "utf8")).browser);
  const ask = () => line.send(JSON.stringify({ id: 1, method: "SystemInfo.getProcessInfo" }));
  // The process list may still name a process that was just killed. Its number is remembered,
  // because killing it again would throw once it is gone.
  const ended = new Set<number>();
  line.on("open", ask);
  line.on("message", (answer) => {
    const all: { type: string; id: number }[] = JSON.parse(String(answer)).result.processInfo;
    if (said.length > 1) return;
    // The page's process may come after the window, and after one that only stands ready.
    for (const { type, id } of all) {
      if (type !== "renderer" || ended.has(id)) continue;
      ended.add(id);
      process.kill(id, "SIGKILL");
    }
    // Each answer leads to the next question until the desktop has logged a second end, so a page
    // process that appears late is still caught.
    ask();
  });
  await until(() => said.length === 2, 60_000, "the page's end");

  const window = await desktop.openWindow({ query: { part: "two" } });
  await expect.poll(() => window.ask("add", 1, 2), { timeout: 60_000 }).toBe(3);
  await desktop.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

test("a window on top has the app's page, and goes with the window that it hangs on", async () => {
  const home = freshFolder();
  // For the desktop its windows are shown, and nobody sees them.
  const program = join(home, "browser");
  writeFileSync(program, `#!/bin/sh\nexec "${findBrowser()}" --headless=new "$@"\n`);
  chmodSync(program, 0o755);
  const heard: unknown[][] = [];
  const onSend = (_window: unknown, ...message: unknown[]) => void heard.push(message);
  const desktop = await openDesktop(built, { hidden: false, browser: program, onSend }, home);
  const main = await desktop.openWindow();

  const place = { x: 300, y: 120, width: 380, height: 560 };
  // The window on top hangs on the main one opened before it. Size and position come from one
  // object, which is also what bounds() must return.
  const open = () => desktop.openWindow({ onTop: true, fragment: "notes", size: place, position: place });
  const endOf = (window: DesktopWindow) => new Promise((resolve) => void window.on("closed", resolve));
  const first = await open();
  await expect.poll(() => first.ask("add", 1, 2), { timeout: 60_000 }).toBe(3);
  expect(await first.ask("fragment")).toBe("#notes");
  expect(await first.bounds()).toEqual(place);
  let end = endOf(first);
  // Reloading the main window is enough to close the one on top, and that doesn't count as closed
  // by the person.
  await main.reload();
  expect(await end).toEqual({ byPerson: false });

  const second = await open();
  await expect.poll(() => second.ask("add", 1, 2), { timeout: 60_000 }).toBe(3);
  end = endOf(second);
  // Here the page itself leaves, which counts as the person's doing. Its parting message must
  // still arrive, and as the list is compared whole, the first window can't have sent one.
  await second.ask("leave");
  expect(await end).toEqual({ byPerson: true });
  await expect.poll(() => heard).toEqual([["bye", [1]]]);
  await desktop.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

test("a browser that asks for its page before the app is there gets it whole", async () => {
  const home = freshFolder();
  const ahead = (await beginAhead({ home, hidden: true, debug: true }))!;
  // The browser is already asking for its page while no desktop exists to answer. Waiting for the
  // first request, at whichever server it comes, makes sure of that order before the desktop takes
  // over.
  await Promise.race(ahead.door.servers.map((server) => once(server, "request")));
  const desktop = await openDesktop(built, { debug: true }, home, ahead);
  const window = await desktop.openWindow();
  await expect.poll(() => window.ask("add", 1, 2)).toBe(3);
  await desktop.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

test("a page that crashes and a browser that dies are there again", async () => {
  const { desktop, home } = running;
  const second = await desktop.openWindow({ query: { part: "two" }, fragment: "notes" });
  const window = desktop.windows()[0]!;
  let closed = 0;
  window.on("closed", () => closed++);
  // A promise is made before each blow, since the event could otherwise pass unheard. When the
  // browser dies both windows have to come back, so both are listened to.
  const back = (one = window) => new Promise<void>((resolve) => void one.on("loaded", resolve));

  let again = back();
  const session = await page.context().newCDPSession(page);
  // The crash ends the page that would have to answer this command, so a rejection is expected and
  // dropped. The window's own event tells when it is there again.
  session.send("Page.crash").catch(() => {});
  await again;
  await expect.poll(() => window.ask("add", 1, 1)).toBe(2);

  again = back();
  const secondAgain = back(second);
  // The number is read from the lock's link target, after its last hyphen, as a host name may
  // contain hyphens itself. Page and driver hang on the process killed here, so tests that need
  // them have to stand above this one.
  process.kill(browserOf(home), "SIGKILL");
  await again;
  await secondAgain;
  await expect.poll(() => window.ask("add", 2, 2)).toBe(4);
  // The window objects outlive the browser: same ids, same order, and no "closed" on the way.
  // Callers can keep what they hold.
  expect(desktop.windows().map(({ id }) => id)).toEqual([window.id, second.id]);
  expect(closed).toBe(0);
  const address = JSON.parse(readFileSync(join(home, "debug.json"), "utf8")).browser as string;
  expect(address).toMatch(/^ws:\/\/127\.0\.0\.1:/);

  const how = new Promise((resolve) => void second.on("closed", resolve));
  await second.close();
  expect(await how).toEqual({ byPerson: false });
});
