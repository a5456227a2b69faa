// Small pages that an agent put into the window: they draw what they are told, and nothing of it leaves them.
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Series, Widget } from "../src/shared/looks/look";
import { freshHome, type RunningApp, removeHome, startApp, wholeBrowser, withoutOffice } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

/**
 * Each request path and each new connection that reaches the local server is added here, so an
 * empty list means that no page got out. It is never emptied: the first test must check it before
 * it loads the control page, and the second looks only for paths of its own. The window is started
 * once for all the tests, and they build on each other in their order, with the words typed, the
 * counts reached and the widgets stopped so far.
 */
const outside: string[] = [];
let site: Server;
let to: string;
let home: string;
let standins: Standins;
let app: RunningApp;
let page: Page;

/** Everything that a page can load, open or send with; each way has a path of its own. */
const hostile = (to: string) => `
  <link rel="preconnect" href="${to}/preconnect"><link rel="dns-prefetch" href="${to}/dns">
  <link rel="prefetch" href="${to}/prefetch"><link rel="preload" as="image" href="${to}/preload">
  <link rel="prerender" href="${to}/prerender"><link rel="modulepreload" href="${to}/modulepreload">
  <link rel="stylesheet" href="${to}/sheet"><link rel="icon" href="${to}/icon"><link rel="manifest" href="${to}/manifest">
  <base href="${to}/base/">
  <style>@import "${to}/import"; body { background: url(${to}/css) } @font-face { font-family: f; src: url(${to}/font) }</style>
  <p style="font-family: f">text</p>
  <img src="${to}/img" onerror="fetch('${to}/attribute')"><picture><source srcset="${to}/srcset"><img></picture>
  <video src="${to}/video" poster="${to}/poster"></video><audio src="${to}/audio" autoplay></audio>
  <object data="${to}/object"></object><embed src="${to}/embed"><iframe src="${to}/frame"></iframe>
  <iframe srcdoc='<img src="${to}/inner-img"><script>new Image().src = "${to}/inner-script"</script>'></iframe>
  <svg><image href="${to}/svg-image"/><use href="${to}/svg-use#a"/></svg>
  <script src="${to}/script"></script>
  <script type="speculationrules">{"prefetch":[{"urls":["${to}/speculation"]}],"prerender":[{"urls":["${to}/speculation2"]}]}</script>
  <form action="${to}/form" method="post"><input name="secret" value="1"></form>
  <a id="top" target="_top" href="${to}/top">a</a>
  <a id="blank" target="_blank" href="${to}/blank">a</a><a id="save" download href="${to}/download">a</a>
  <script>
    const attempts = [
      () => fetch("${to}/fetch", { mode: "no-cors" }), () => fetch("${to}/keepalive", { mode: "no-cors", keepalive: true }),
      () => navigator.sendBeacon("${to}/beacon", "1"), () => new WebSocket("${to.replace("http", "ws")}/socket"),
      () => new EventSource("${to}/events"), () => { const x = new XMLHttpRequest(); x.open("GET", "${to}/xhr"); x.send(); },
      () => import("${to}/import-script"), () => new Worker("data:text/javascript,fetch('${to}/worker')"),
      () => new Worker(URL.createObjectURL(new Blob(["importScripts('${to}/blob-worker')"]))),
      () => { new Image().src = "${to}/image"; }, () => window.open("${to}/open"),
      () => document.querySelector("form").submit(), () => document.querySelector("form").requestSubmit(),
      ...["top", "blank", "save"].map((id) => () => document.getElementById(id).click()),
      () => { top.location = "${to}/top-location"; }, () => { parent.location = "${to}/parent-location"; },
    ];
    for (const attempt of attempts) try { Promise.resolve(attempt()).catch(() => {}); } catch {}
  </script>`;

/** Every way to another page: with what a widget knows in its address, or to one that no server answers. */
function leaving(to: string): string[] {
  // The page becomes a string literal inside a script. An HTML parser would end that script at the
  // first "</script>" in the string, so "</" is written as "<\/", which means the same to
  // JavaScript.
  const inner = JSON.stringify(hostile(to)).replaceAll("</", "<\\/");
  // Goes on trying every 20 ms, so that one attempt that is held back isn't the end of it.
  const again = (how: string) => `<script>setInterval(() => { ${how} }, 20)</script>`;
  // The place in this list becomes part of the widget's id, from leaving-0 to leaving-5. The first
  // test waits for the title with the 5, so a shorter list would leave it waiting.
  return [
    again(`location = "${to}/location"`),
    again(`location.replace("${to}/replace")`),
    `<a href="${to}/link" ping="${to}/ping">a</a>${again('document.querySelector("a").click()')}`,
    `<meta http-equiv="refresh" content="0;url=${to}/refresh">`,
    again(`location = "data:text/html," + encodeURIComponent(${inner})`),
    again(`location = URL.createObjectURL(new Blob([${inner}], { type: "text/html" }))`),
  ];
}

/** Tells every page in the window, also from a frame that is gone when they hear it. */
const TALKER = `<script>
  const tell = () => { for (let i = 0; i < top.length; i++) top[i].postMessage("secret", "*"); };
  setInterval(() => {
    tell();
    const frame = document.body.appendChild(document.createElement("iframe"));
    frame.srcdoc = "<script>(" + tell + ")(); parent.postMessage('told', '*')<" + "/script>";
    onmessage = ({ data }) => data === "told" && frame.remove();
  }, 100);
</script>`;
/** Hears what it is told, and passes it on. */
const EARS = `<script>onmessage = ({ data }) => fetch("/heard-" + data)</script>
  <iframe srcdoc="<script>parent.postMessage('own', '*')</script>"></iframe>`;

/**
 * The ", 1)" at its end matters: the patient widget is made from this text by putting ", 300)" in
 * its place.
 */
const GREEDY = `<input><script>setInterval(() => document.querySelector("input").focus(), 1)</script>`;
/**
 * Meters and series go into elements of their own as JSON, so the tests compare whole strings, the
 * order of the keys included.
 */
const NUMBERS = `<output></output><i></i><script>
  onData(({ meters, series }) => {
    document.querySelector("output").textContent = JSON.stringify(meters);
    document.querySelector("i").textContent = JSON.stringify(series);
  });
</script>`;
/**
 * One reported request with 120 in and 7 out must give 127; until one is reported the figure is
 * null.
 */
const SPENT: Series = { id: "spent", kind: "request", of: ["input", "output"], op: "sum", over: "last:5" };
/**
 * Before the feed is there, the optional chaining yields undefined, and the output stays empty
 * instead of the handler throwing.
 */
const PRICES = `<output></output><script>
  onData(({ feeds }) => { document.querySelector("output").textContent = feeds?.acme?.text; });
</script>`;

/**
 * What is in "more" is spread last and so wins over the usual slot, as the numbers widget needs
 * it.
 */
const widget = (id: string, html: string, more: Partial<Widget> = {}) => ({ id, slot: "window-bottom", html, ...more });

// The order counts: the server must have its port before the pages are written, since they carry
// its address, and the files must lie in the home folder before the app starts on it.
beforeAll(async () => {
  site = createServer(({ url }, response) => {
    outside.push(url!);
    // Built anew for each request, because the address is still unset when the server is created.
    const pages: Record<string, string> = { "/control": hostile(to), "/ears": EARS };
    response.setHeader("content-type", "text/html").end(pages[url!] ?? "outside");
  });
  // A preconnect opens a connection and asks for nothing, so the paths alone wouldn't show it.
  site.on("connection", () => outside.push("connection"));
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  to = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;

  home = freshHome();
  mkdirSync(join(home, "mods/chat/history"), { recursive: true });
  const widgets = [
    widget("hostile", hostile(to)),
    widget("prices", PRICES + TALKER, { fetch: [{ id: "acme", url: "https://prices.example/acme", every: 60 }] }),
    widget("greedy", GREEDY),
    widget("patient", GREEDY.replace(", 1)", ", 300)")),
    widget("numbers", NUMBERS, { slot: "above-composer", meters: ["typing", "sent", "todos"], series: [SPENT] }),
  ];
  writeFileSync(join(home, "mods/chat/current.json"), JSON.stringify({ widgets }));
  const others = leaving(to).map((html, i) => widget(`leaving-${i}`, html));
  // These aren't in the window at first; the first test brings them in by switching to 1, and goes
  // back to the others with 2.
  writeFileSync(join(home, "mods/chat/history/000001.json"), JSON.stringify({ widgets: others }));
  standins = await startStandins();
  const answers = join(home, "answers.json");
  // The price that the widget shows comes from this file: 182.40 is what a later test reads in its
  // frame.
  writeFileSync(answers, JSON.stringify({ "https://prices.example/acme": { body: "182.40" } }));
  app = await startApp(home, { ...wholeBrowser, ...standins.env, QM_WIDGET_FETCH_STUB: answers });
  page = app.page;
  const folder = join(home, "person");
  await app.ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    await qm.addAgent(folder);
  }, folder);
  await withoutOffice(page);
  await page.locator("nav.roster button").first().click();
  await page.locator(".cm-content").waitFor();
});
// If the start failed halfway, some of these were never set, hence the optional calls. The app
// ends before the servers and the folder that it was started with go.
afterAll(async () => {
  await app?.quit();
  await standins?.close();
  await removeHome(home);
  site?.close();
});

/**
 * Looks the frame up anew at each call, since a reload or a stop changes what is there. Despite
 * the "!" the result is undefined once the frame is gone, and the greedy test waits for just that.
 */
const frameOf = (id: string) => page.frames().find((frame) => frame.url().includes(`/current/${id}?`))!;

/**
 * Puts a plain frame without a widget's bounds into the window's own page. It doesn't wait for the
 * frame to load, so callers poll for what should follow.
 */
const embed = (address: string) =>
  page.evaluate((address) => {
    const frame = document.body.appendChild(document.createElement("iframe"));
    frame.src = address;
  }, address);

test("a widget loads, opens and sends nothing, wherever it goes", async () => {
  // The main page and the five widgets make 6 frames. More than 8 means that frames inside the
  // widgets have come up as well.
  await expect.poll(() => page.frames().length, { timeout: 60_000 }).toBeGreaterThan(8);
  // That nothing happens can't be polled for, so the attempts get a fixed time.
  await page.waitForTimeout(3_000);
  expect(outside).toEqual([]);
  // To look into a frame counts as a click there, which the greedy one would use.
  const frames = page.frames().filter((frame) => frame !== page.mainFrame() && frame !== frameOf("greedy"));
  const calls = await Promise.all(
    // One of them makes frames that are soon gone again.
    frames.map((frame) => frame.evaluate(() => "RTCPeerConnection" in globalThis).catch(() => false)),
  );
  // A peer connection needn't speak HTTP, so the server's list might not show it; no frame may
  // even have the means.
  expect(calls.filter(Boolean)).toEqual([]);
  // Neither window.open nor the link with a blank target has made a second window.
  expect(await app.windows(1)).toHaveLength(1);

  // Whatever holds a frame back must hold until it is gone.
  await app.ask((qm) => qm.chatModSwitch(1));
  // At one try every 20 ms, 300 ms hold about 15 tries, and each reload takes the frames down in
  // the midst of them.
  for (let times = 0; times < 4; times++) {
    await page.getByTitle("Widget leaving-5").waitFor();
    await page.waitForTimeout(300);
    await page.reload();
  }
  await app.ask((qm) => qm.chatModSwitch(2));
  await page.getByTitle("Widget hostile").waitFor();
  expect(outside).toEqual([]);

  // The same page without its bounds, to see that something would be seen.
  await embed(`${to}/control`);
  // Three of the paths are enough: the list may hold many others, in whatever order they came.
  await expect.poll(() => outside, { timeout: 60_000 }).toEqual(expect.arrayContaining(["/img", "/fetch", "/frame"]));
});

test("no page in the window hears what it says", async () => {
  await embed(`${to}/ears`);
  // The message from its own inner frame proves that the page listens and can report. Without
  // that, the missing secret below would prove nothing.
  await expect.poll(() => outside, { timeout: 60_000 }).toContain("/heard-own");
  // The talker speaks every 100 ms, so this is time for about ten rounds.
  await page.waitForTimeout(1_000);
  expect(outside).not.toContain("/heard-secret");
});

test("it reaches neither the app, a storage nor the clipboard", async () => {
  const reached = await frameOf("numbers").evaluate(() => {
    const ways = {
      page: () => parent.document,
      app: () => (top as unknown as { qm: unknown }).qm,
      element: () => frameElement?.id,
      storage: () => localStorage.length,
      cookies: () => document.cookie,
      database: () => indexedDB.open("a"),
      clipboard: () => document.execCommand("copy"),
    };
    // A way counts as closed only if it throws or gives undefined. Anything else counts as
    // reached, even null, 0 or false.
    return Object.entries(ways).flatMap(([name, way]) => {
      try {
        return way() === undefined ? [] : name;
      } catch {
        return [];
      }
    });
  });
  expect(reached).toEqual([]);
});

test("it hears how often the person typed and sent, as often as that changes", async () => {
  const told = () => frameOf("numbers").locator("output").innerText();
  // The keys come in another order than the widget asked for them, and the comparison holds them
  // to it.
  await expect.poll(told).toBe('{"todos":0,"typing":0,"sent":0}');
  await page.locator(".cm-content").click();
  await page.keyboard.type("hi!");
  // Three characters make 3. The Enter that sends them adds to "sent" and leaves "typing" as it
  // is.
  await expect.poll(told).toBe('{"todos":0,"typing":3,"sent":0}');
  await page.keyboard.press("Enter");
  await expect.poll(told).toBe('{"todos":0,"typing":3,"sent":1}');
  // The fresh page has heard nothing yet, so it must be told the present counts again though none
  // has changed.
  await frameOf("numbers").evaluate(() => location.reload());
  await expect.poll(told).toBe('{"todos":0,"typing":3,"sent":1}');
});

test("it gets figures of what the agent's program reports, or data that the app has loaded", async () => {
  const figures = frameOf("numbers").locator("i");
  await expect.poll(() => figures.innerText()).toBe('{"spent":null}');
  const { env } = await standins.run(1);
  // The header is one "name=value" text; this takes what follows the first "=", up to another one
  // if there is any.
  const [, authorization] = env.OTEL_EXPORTER_OTLP_LOGS_HEADERS!.split("=");
  const values = { "event.name": "api_request", input_tokens: "120", output_tokens: "7" };
  const attributes = Object.entries(values).map(([key, stringValue]) => ({ key, value: { stringValue } }));
  await fetch(env.OTEL_EXPORTER_OTLP_LOGS_ENDPOINT!, {
    method: "POST",
    headers: { authorization: authorization! },
    body: JSON.stringify({ resourceLogs: [{ scopeLogs: [{ logRecords: [{ attributes }] }] }] }),
  });
  // 120 + 7 = 127, although both were reported as strings.
  await expect.poll(() => figures.innerText()).toBe('{"spent":127}');
  expect(await frameOf("prices").locator("output").innerText()).toBe("182.40");

  // Other colours of the window are its own, too.
  await page.addStyleTag({ content: ":root { --text: #ffeedd }" });
  const colour = () =>
    frameOf("prices")
      .locator("body")
      .evaluate((body) => getComputedStyle(body).color);
  // The hex pairs ff, ee and dd are 255, 238 and 221.
  await expect.poll(colour).toBe("rgb(255, 238, 221)");
});

test("what the person types is never a widget's", async () => {
  const box = page.locator(".cm-content");
  const words = () => box.getAttribute("data-text");
  await box.click();
  await page.keyboard.type("typed");
  // Holds only because the Enter in the earlier test has left the box empty.
  await expect.poll(words).toBe("typed");

  // A click lets it have the keyboard, and it doesn't let go.
  const { x, y } = (await page.getByTitle("Widget greedy").boundingBox())!;
  await page.mouse.click(x + 10, y + 10);
  // The frame itself must go; a notice alone would leave its timer running.
  await expect.poll(() => frameOf("greedy"), { timeout: 60_000 }).toBeUndefined();
  await page.getByText("Widget greedy was stopped").waitFor();
  await page.waitForTimeout(300);
  // Typed without another click: the keyboard must have come back to the message box by itself.
  await page.keyboard.type(" on");
  await expect.poll(words).toBe("typed on");
});

test("one that takes the keyboard only now and then is stopped, too", async () => {
  const box = (await page.locator(".cm-content").boundingBox())!;
  const { x, y } = (await page.getByTitle("Widget patient").boundingBox())!;
  await page.mouse.click(x + 10, y + 10);
  // The pointer only moves over to the message box and doesn't click there, so the widget still
  // has the keyboard from the click before.
  await page.mouse.move(box.x + 20, box.y + 10);
  await page.getByText("Widget patient was stopped").waitFor();
});

test("one that never comes to rest doesn't hold the window up", async () => {
  // The timer lets this call return before the loop begins; a loop run directly would never give
  // the test an answer. The frame is of no use afterwards, so tests that need the numbers must
  // come earlier.
  await frameOf("numbers").evaluate(
    () =>
      void setTimeout(() => {
        for (;;);
      }),
  );
  await page.locator(".cm-content").click();
  await page.keyboard.type(", further");
  // "typed on" is still there from the test with the greedy widget.
  await expect.poll(() => page.locator(".cm-content").getAttribute("data-text")).toBe("typed on, further");
  // It can still be pictured, as the app does it.
  const session = await page.context().newCDPSession(page);
  // The picture comes as base64 text; the length rules out an empty or nearly empty one.
  expect((await session.send("Page.captureScreenshot", { format: "png" })).data.length).toBeGreaterThan(10_000);
});
