// Agents' Previews against the real browser: what their tools reach, and what the person keeps.
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import { createServer as createSafeServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import { createWebPages, type WebPages } from "../src/desktop/web";
import { createAccess, createCertGate } from "../src/main/preview/access";
import { type Endpoint, startEndpoint } from "../src/main/preview/endpoint";
import { createPreviews, type Previews } from "../src/main/preview/service";

let home: string;
let site: Server;
let port: number;
let pages: WebPages;
let previews: Previews;
let endpoint: Endpoint;
/** What each request carried, by its path. */
const cookies = new Map<string, string>();
const requests: string[] = [];

async function start(): Promise<void> {
  pages = createWebPages({ home });
  previews = createPreviews({
    pages,
    access: createAccess(join(home, "sites.json")),
    certificates: createCertGate(join(home, "certificates.json")),
    push: () => {},
    copy: async () => {},
    windowWith: () => undefined,
    asks: () => {},
    isOwn: (url) => url.includes("/own"),
    mayUse: () => true,
  });
  endpoint = await startEndpoint({ mayUse: (id) => id !== "banned", connect: previews.connect });
}
async function end(): Promise<void> {
  endpoint.close();
  await pages.close();
}

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), "previews-"));
  site = createServer((request, response) => {
    const path = request.url ?? "";
    cookies.set(path, request.headers.cookie ?? "");
    requests.push(path);
    response.setHeader("content-type", "text/html");
    if (path === "/sign-in") response.setHeader("set-cookie", "who=kim; HttpOnly; SameSite=None; Secure");
    if (path === "/file") response.setHeader("content-disposition", "attachment; filename=a.bin");
    const inside = request.url?.split("?")[1];
    response.end(
      `<title>${path}</title><body><h1>${path}</h1>${inside ? `<iframe src="http://localhost:${port}${inside}"></iframe>` : ""}`,
    );
  }).listen(0, "127.0.0.1");
  await new Promise((done) => site.once("listening", done));
  port = (site.address() as AddressInfo).port;
  await start();
});
afterAll(async () => {
  await end();
  site.close();
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
});

const at = (path: string, host = "localhost") => `http://${host}:${port}${path}`;

/** A tool that says what it likes. */
async function rawTool(agent: string) {
  const socket = new WebSocket(endpoint.urlFor(agent));
  await new Promise((done, fail) => socket.once("open", done).once("error", fail));
  let last = 0;
  socket.setMaxListeners(0);
  const send = (method: string, params: object = {}, sessionId?: string) =>
    new Promise<{ result?: Record<string, unknown>; error?: { message: string } }>((done) => {
      const id = ++last;
      socket.on("message", (data) => {
        const message = JSON.parse(String(data));
        if (message.id === id) done(message);
      });
      socket.send(JSON.stringify({ id, method, params, sessionId }));
    });
  const { result } = await send("Target.getTargets");
  const [{ targetId }] = result!.targetInfos as [{ targetId: string }];
  const { sessionId } = (await send("Target.attachToTarget", { targetId, flatten: true })).result as {
    sessionId: string;
  };
  return {
    send,
    targetId,
    sessionId,
    page: (method: string, params?: object) => send(method, params, sessionId),
    close: () => socket.close(),
  };
}

test("several tools at once each go back and forth on their own page", async () => {
  const tools: Browser[] = [];
  await Promise.all(
    ["a", "b", "c", "d", "e"].map(async (agent) => {
      const browser = await chromium.connectOverCDP(endpoint.urlFor(agent));
      tools.push(browser);
      const [page] = browser.contexts()[0]!.pages();
      await page!.goto(at(`/${agent}1`));
      await page!.goto(at(`/${agent}2`));
      await page!.goBack();
      expect(await page!.title()).toBe(`/${agent}1`);
      await page!.goForward();
      expect(await page!.title()).toBe(`/${agent}2`);
      expect((await page!.screenshot()).length).toBeGreaterThan(100);
      expect(browser.contexts()[0]!.pages()).toHaveLength(1);
    }),
  );
  for (const tool of tools) await tool.close();
});

test("a tool finds its way on a page that still loads", async () => {
  const sum = async (agent: string) => {
    await previews.of(agent).load(at("/busy"));
    const browser = await chromium.connectOverCDP(endpoint.urlFor(agent));
    const found = await browser.contexts()[0]!.pages()[0]!.evaluate("1 + 1");
    await browser.close();
    return found;
  };
  expect(await Promise.all(["f", "g", "h", "i", "j", "k"].map(sum))).toEqual([2, 2, 2, 2, 2, 2]);
});

test("a tool reaches no other page, file, window or sign-in", async () => {
  const other = await rawTool("other");
  const tool = await rawTool("one");
  await tool.page("Page.navigate", { url: at("/sign-in") });

  const refused = async (answer: Promise<{ error?: { message: string } }>) =>
    expect((await answer).error).toBeDefined();
  await refused(tool.send("Target.attachToTarget", { targetId: other.targetId, flatten: true }));
  await refused(tool.send("Runtime.evaluate", { expression: "1" }, other.sessionId));
  await refused(tool.send("Target.createTarget", { url: at("/new") }));
  for (const url of ["file:///etc/passwd", "chrome://settings", "view-source:http://a", "javascript:1", at("/own")]) {
    await refused(tool.page("Page.navigate", { url }));
  }
  for (const method of ["Network.getCookies", "Network.getAllCookies", "Storage.getCookies", "Fetch.disable"]) {
    await refused(tool.page(method));
    await refused(tool.send(method));
  }
  await refused(tool.page("DOM.setFileInputFiles", { files: ["/etc/passwd"], nodeId: 1 }));
  await refused(tool.page("Network.loadNetworkResource", { url: "file:///etc/passwd" }));

  const evaluate = (expression: string) =>
    tool.page("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true, userGesture: true });
  await tool.page("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  await evaluate(`window.open("${at("/window")}", "_blank")`);
  // It is the one tab that goes there.
  await expect.poll(() => previews.of("one").state().url).toBe(at("/window"));
  await evaluate(`location = "file:///etc/passwd"`);
  expect((await tool.page("Page.navigate", { url: at("/file") })).error?.message).toContain("nothing is downloaded");
  expect(previews.of("one").state().url).toBe(at("/window"));
  tool.close();
  other.close();
  await expect(rawTool("banned")).rejects.toThrow("403");
});

test("a link that is opened with Ctrl or the middle button asks its site once", async () => {
  const preview = previews.of("links");
  const tool = await rawTool("links");
  for (const [button, held] of [
    ["left", 2],
    ["middle", 0],
  ] as const) {
    const path = `/once-${button}`;
    await preview.load(at("/links"));
    // The address is there before the page is.
    const expression = `new Promise((done) => document.readyState === "complete" ? done() : addEventListener("load", done))
      .then(() => { document.body.innerHTML = '<a href="${path}" style="font-size: 99px">Once</a>'; })`;
    await tool.page("Runtime.evaluate", { expression, awaitPromise: true });
    const page = await preview.page();
    for (const does of ["move", "down", "up"] as const)
      await page.input({ kind: "mouse", does, x: 40, y: 60, button, clicks: 1, held });
    await expect.poll(() => preview.state()).toMatchObject({ url: at(path), loading: false });
    expect(requests.filter((each) => each === path)).toEqual([path]);
  }
  tool.close();
});

test("a site is signed in on its own page, not inside another's, and still after a restart", async () => {
  const preview = previews.of("kim");
  await preview.load(at("/sign-in"));
  await preview.load(at("/mine"));
  expect(cookies.get("/mine")).toBe("who=kim");
  const inside = async (path: string) => {
    await preview.load(at(`/around?${path}`, "127.0.0.1"));
    await expect.poll(() => cookies.has(path)).toBe(true);
    return cookies.get(path);
  };
  expect(await inside("/framed")).toBe("");

  await end();
  expect(readFileSync(join(home, "desktop/sign-ins.json"), "utf8")).toContain("kim");
  await start();
  await previews.of("kim").load(at("/again"));
  expect(cookies.get("/again")).toBe("who=kim");
  expect(await previews.sites()).toContainEqual({ site: "localhost", allowed: null, cookies: 1 });

  const tool = await rawTool("kim");
  const stored = async () => (await tool.page("Runtime.evaluate", { expression: "localStorage.cart" })).result?.result;
  await tool.page("Runtime.evaluate", { expression: "localStorage.cart = 'tea'" });
  expect(await stored()).toMatchObject({ value: "tea" });
  await previews.forget("localhost");
  await previews.of("kim").load(at("/forgotten"));
  expect(cookies.get("/forgotten")).toBe("");
  expect(await stored()).toMatchObject({ type: "undefined" });
  tool.close();
});

test("a site outside is asked about once; the page stands still meanwhile", async () => {
  const preview = previews.of("asks");
  await preview.load(at("/here"));
  await expect.poll(() => preview.state().url).toBe(at("/here"));
  void preview.load("http://other.test/");
  await expect.poll(() => preview.state().questions).toMatchObject([{ site: "other.test" }]);
  const loading = preview.load("http://shop.test/a");
  await expect.poll(() => preview.state().questions).toMatchObject([{ kind: "site", site: "shop.test" }]);
  expect(preview.state().url).toBe(at("/here"));
  await preview.answer(preview.state().questions[0]!.id, false);
  await loading;
  expect(preview.state()).toMatchObject({ url: at("/here"), questions: [] });
  expect(preview.state().failure).toContain("shop.test");

  const tool = await rawTool("asks");
  expect((await tool.page("Page.navigate", { url: "http://www.shop.test/b" })).error?.message).toContain(
    "doesn't want",
  );
  tool.close();
});

/** Made for this test: nobody vouches for it. */
const OWN_KEY = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgsjAwW1gx/IPD+vDN
q8rkpxHDkG+M8Gk+T4gx0vEjJ2uhRANCAASI+4Y1CzgY6KzQ3u5OxTJjE5r0Anhq
w/4lRJoEWzztdgAjAlm4wY8/0HWPgBD3DSLS8MYdHAqf/JOKGzp/mQ92
-----END PRIVATE KEY-----`;
const OWN_CERTIFICATE = `-----BEGIN CERTIFICATE-----
MIIBcDCCARWgAwIBAgIUbQzlaPsePvAkkAs0P5ilRDOQRb0wCgYIKoZIzj0EAwIw
DDEKMAgGA1UEAwwBYTAgFw0yNjEyMzEwMjQxMDNaGA8yMTI2MTIwNzAyNDEwM1ow
DDEKMAgGA1UEAwwBYTBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABIj7hjULOBjo
rNDe7k7FMmMTmvQCeGrD/iVEmgRbPO12ACMCWbjBjz/QdY+AEPcNItLwxh0cCp/8
k4obOn+ZD3ajUzBRMB0GA1UdDgQWBBRBgFaOW26OIKloPOxBHoZ8JB2P8DAfBgNV
HSMEGDAWgBRBgFaOW26OIKloPOxBHoZ8JB2P8DAPBgNVHRMBAf8EBTADAQH/MAoG
CCqGSM49BAMCA0kAMEYCIQCLWW0/Zq/sHA09MZbZSmhEYErhjGMSJLRnPTZNbZ+x
6QIhAJx9kINQ1I8eeqIYfPgdYy5c2iryINnCUfJTKyuw6GZT
-----END CERTIFICATE-----`;

test("a certificate that nobody vouches for is asked about once, refused, and trusted later, also after a restart", async () => {
  const server = createSafeServer({ key: OWN_KEY, cert: OWN_CERTIFICATE }, (_request, response) =>
    response.end("safe"),
  );
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const url = `https://localhost:${(server.address() as AddressInfo).port}/`;
  const preview = previews.of("safe");
  const tool = await rawTool("safe");
  const open = async () => (await tool.page("Page.navigate", { url })).error?.message;
  expect(await open()).toContain("unless the person says so");
  expect(await open()).toContain("unless the person says so");
  expect(preview.state().questions).toMatchObject([{ kind: "certificate" }]);
  await preview.answer(preview.state().questions[0]!.id, false);
  expect(await open()).toContain("doesn't trust");
  expect(preview.state().questions).toEqual([]);

  await preview.load(url);
  expect(preview.state()).toMatchObject({ questions: [{ kind: "certificate" }], failure: null });
  await preview.answer(preview.state().questions[0]!.id, true);
  await expect.poll(() => preview.state()).toMatchObject({ url, failure: null });
  tool.close();

  await end();
  await start();
  await previews.of("safe").load(url);
  await expect.poll(() => previews.of("safe").state()).toMatchObject({ url, failure: null, questions: [] });
  server.close();
  server.closeAllConnections();
});

test("what failed before is no news of the page that the tool opened since", async () => {
  const preview = previews.of("late");
  await preview.load("http://localhost:1/");
  expect(preview.state().failure).toBeTruthy();
  const tool = await rawTool("late");
  await tool.page("Page.navigate", { url: at("/here") });
  await expect.poll(() => preview.state()).toMatchObject({ url: at("/here"), failure: null });
  tool.close();
});

test("a page says why it can't be loaded again once its server is gone", async () => {
  const server = createServer((_request, response) => response.end("here")).listen(0, "127.0.0.1");
  await new Promise((done) => server.once("listening", done));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const preview = previews.of("left");
  await preview.load(`http://${host}/`);
  await expect.poll(() => preview.state().loading).toBe(false);
  server.closeAllConnections();
  await new Promise((done) => server.close(done));
  await preview.move("reload");
  await expect.poll(() => preview.state().failure, { timeout: 60_000 }).toBe(`Nothing answers at ${host}.`);
});

test.each([
  ["never ends", "for (;;);"],
  ["asks without end", "for (;;) alert('again');"],
  ["floods its history", "for (let i = 0; ; i++) history.pushState(i, '', '#' + i);"],
  ["holds on as it is left", "onbeforeunload = () => { for (;;); };"],
])("a page whose script %s is left for the address that the person asks for", async (name, script) => {
  const preview = previews.of(name);
  await preview.load(at("/here"));
  const tool = await rawTool(name);
  await tool.page("Runtime.evaluate", { expression: `setTimeout(() => { ${script} })`, userGesture: true });
  await new Promise((done) => setTimeout(done, 200));
  await preview.load(at("/next"));
  await expect
    .poll(() => preview.state())
    .toMatchObject({
      ...{ url: at("/next"), failure: null, loading: false, questions: [] },
    });
  tool.close();
});

test("a picked element is pictured where the page was scrolled to, and found on a page too wide for a phone", async () => {
  const page = await pages.open({ mayOpen: () => true, mayTrust: () => true });
  await page.load(at("/tall"));
  await expect.poll(() => page.facts().title).toBe("/tall");
  await expect.poll(() => page.facts().loading).toBe(false);
  const visit = await page.visit();
  const evaluate = async (expression: string) =>
    (await visit.session.send("Runtime.evaluate", { expression, returnByValue: true, awaitPromise: true })).result
      .value;
  await evaluate(`document.body.innerHTML = '<b style="position:absolute;left:500px;top:2000px;width:300px;height:200px;background:lime">';
    document.body.style.height = '5000px'; scrollTo(0, 1800)`);
  const found = await page.element({ x: 600, y: 300 }, true);
  expect(found).toMatchObject({ tag: "b", box: { x: 500, y: 200 } });
  const url = `data:image/png;base64,${Buffer.from(found!.picture!).toString("base64")}`;
  const colour = await evaluate(`(async () => {
    const image = await createImageBitmap(await (await fetch("${url}")).blob());
    const canvas = new OffscreenCanvas(300, 200).getContext("2d");
    canvas.drawImage(image, 0, 0);
    return [...canvas.getImageData(150, 100, 1, 1).data].join();
  })()`);
  expect(colour).toBe("0,255,0,255");

  await page.resize({ width: 390, height: 600, scale: 1, touch: true });
  const sizes: number[] = [];
  const stop = page.watch(async ({ size }) => void sizes.push(size.width));
  await page.load(at("/wide"));
  // It is drawn smaller there, and places are told in its own pixels.
  await expect.poll(() => sizes.at(-1)).toBeCloseTo(980, 0);
  await evaluate("addEventListener('mousedown', (event) => { globalThis.at = event.clientX; })");
  await page.input({ kind: "mouse", does: "down", x: 700, y: 200, button: "left", clicks: 1, held: 0 });
  await expect.poll(() => evaluate("globalThis.at")).toBeGreaterThan(690);
  stop();
  visit.end();
  await page.close();
});

test("what comes of a click is the person's, however late the page takes it", async () => {
  const page = await pages.open({ mayOpen: () => true, mayTrust: () => true });
  const stop = page.watch(async () => {});
  const copied: string[] = [];
  page.onCopy((text) => copied.push(text));
  await page.load(at("/busy"));
  await expect.poll(() => page.facts().loading).toBe(false);
  const visit = await page.visit();
  const expression = `addEventListener("click", () => {
    for (const end = Date.now() + 4000; Date.now() < end; );
    navigator.clipboard.writeText("late");
  })`;
  await visit.session.send("Runtime.evaluate", { expression });
  for (const does of ["down", "up"] as const)
    await page.input({ kind: "mouse", does, x: 300, y: 200, button: "left", clicks: 1, held: 0 });
  await expect.poll(() => copied).toEqual(["late"]);
  visit.end();
  stop();
  await page.close();
});

test("a new page is seen before its sharp picture, which may take long on a busy computer", async () => {
  const page = await pages.open({ mayOpen: () => true, mayTrust: () => true });
  const sharp: boolean[] = [];
  const stop = page.watch(async (picture) => void sharp.push(picture.sharp));
  for (const path of ["/one", "/two"]) {
    sharp.length = 0;
    await page.load(at(path));
    await expect.poll(() => sharp).toContain(true);
    expect(sharp[0]).toBe(false);
    // All that comes after a while of rest is a blinking caret, or the like.
    await new Promise((done) => setTimeout(done, 1_000));
  }
  stop();
  await page.close();
});

test("a page that leaves while its picture is taken is seen at once, and clicks still land in their place", async () => {
  const page = await pages.open({ mayOpen: () => true, mayTrust: () => true });
  await page.resize({ width: 800, height: 600, scale: 2, touch: false });
  let pictures = 0;
  const stop = page.watch(async () => void pictures++);
  const show = async (url: string, timeout: number) => {
    const began = Date.now();
    pictures = 0;
    await page.load(url);
    await expect.poll(() => pictures, { timeout, interval: 20 }).toBeGreaterThan(0);
    return Date.now() - began;
  };
  // The sharp picture is taken about a quarter of a second after the page has come to rest.
  for (let pass = 0; pass < 12; pass++) {
    const usual = await show(at(`/still${pass}`, "127.0.0.1"), 10_000);
    await new Promise((done) => setTimeout(done, 200 + pass * 10));
    await show(at(`/left${pass}`), 1_500 + 3 * usual);
  }
  const click = { kind: "mouse", x: 300, y: 200, button: "left", clicks: 1, held: 0 } as const;
  const visit = await page.visit();
  const evaluate = async (expression: string) =>
    (await visit.session.send("Runtime.evaluate", { expression, returnByValue: true })).result.value;
  await evaluate("addEventListener('mousedown', (event) => { globalThis.at = [event.clientX, event.clientY]; })");
  await page.input({ ...click, does: "down" });
  await page.input({ ...click, does: "up" });
  await expect.poll(() => evaluate("globalThis.at")).toEqual([300, 200]);
  visit.end();
  stop();
  await page.close();
});
