// Opens the stage in the system's browser, hidden.
import { execFile } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { chromium, type Page } from "playwright-core";
import type { HostHandler } from "../../src/desktop";
import { findBrowser } from "../../src/desktop/find.js";
import { servePage } from "../../src/desktop/pageServer";
import { diagramHost } from "../../src/main/diagrams/host";
import { serveWidgets } from "../../src/main/looks/widgets/pages";
import { EMPTY_MOD } from "../../src/shared/looks/look";
import { PATIENCE_MS } from "../support/window";
import { createPages } from "./pages";
import type { Stage } from "./stage";
import { WALLS, WIDGETS } from "./widgets";

/** Device pixels; the window stands at a zoom of 1.2. */
export const SIZES = { wide: [1440, 900], narrow: [980, 640] } as const;
const ZOOM = 1.2;
const ARGS = [
  "--no-sandbox",
  `--force-device-scale-factor=${ZOOM}`,
  // The stage's pages share a process, which keeps their code compiled unless it is compiled while it arrives. The other
  // features are those that the driver wants off: it names them in the same switch.
  "--process-per-site",
  "--disable-features=ScriptStreaming,PaintHolding,HttpsUpgrades,AvoidUnnecessaryBeforeUnloadCheckSync,ThirdPartyStoragePartitioning",
];

export interface OpenStage {
  /** A scene's page once its view stands; `before` runs in it ahead of everything else. */
  open(scene: string, size?: keyof typeof SIZES, before?: () => void): Promise<Page>;
  names(): Promise<string[]>;
  close(): Promise<void>;
}

const look = { ...EMPTY_MOD, widgets: [...WIDGETS, ...WALLS] };
/** The app's other hosts. */
const OTHERS: Record<string, HostHandler> = {
  diagrams: diagramHost,
  "qm-widget": serveWidgets(() => ({ current: look, draft: look })),
};

/** Serves the stage as the app's window gets its page: built, and under the same rules. */
async function serve(): Promise<string> {
  const { stdout: folder } = await promisify(execFile)(process.execPath, ["tests/stage/build.mjs"]);
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const page = servePage({ folder: folder.trim() }, address, async () => {});
  server.on("request", (request, response) =>
    (OTHERS[request.headers.host?.split(".")[0] ?? ""] ?? page.answer)(request, response),
  );
  return address;
}

/** One browser for all files of tests that this process runs: its start and its first page cost more than most tests. */
let started: ReturnType<typeof startBrowser> | undefined;
/** After one that broke down or never came the next file gets another. */
const forget = () => {
  started = undefined;
};

/** Gives what opens its pages; `bypassCSP` as `openStage` takes it. */
async function startBrowser() {
  const address = await serve();
  const scraps = mkdtempSync(join(tmpdir(), "stage-"));
  const browser = await chromium.launch({
    executablePath: process.env.QM_LIGHT_BROWSER ?? findBrowser(process.env.QM_BROWSER) ?? undefined,
    args: ARGS,
    env: { ...process.env, TMPDIR: scraps },
    handleSIGTERM: false,
  });
  browser.once("disconnected", forget);
  // The driver ends the browser with this process.
  process.once("exit", () => rmSync(scraps, { recursive: true, force: true }));
  // The runner ends this process by a signal, and by force if it takes half a second: too short to close in good order. A
  // runner that was ended itself only lets go of it.
  for (const end of ["SIGTERM", "disconnect"]) {
    process.once(end, () => {
      process.emit("exit", 0);
      process.kill(process.pid, "SIGKILL");
    });
  }

  const pages = (bypassCSP: boolean) =>
    createPages(address, async () => {
      // By itself the driver asks for light calendars and the like, whatever colours the page names.
      const profile = await browser.newContext({ deviceScaleFactor: ZOOM, colorScheme: null, bypassCSP });
      profile.setDefaultTimeout(PATIENCE_MS);
      // The process of the stage's pages ends with the last of them: this one stays.
      const keeper = await profile.newPage();
      await keeper.route("**", (route) => route.fulfill({ body: "" }));
      await keeper.goto(address);
      return profile;
    });
  return { ruled: pages(false), free: pages(true) };
}

/** `bypassCSP`: what a view itself lets through shows only where the page's rules don't hold it up. */
export async function openStage({ bypassCSP = false } = {}): Promise<OpenStage> {
  if (!started) {
    started = startBrowser();
    started.catch(forget);
  }
  const pages = (await started)[bypassCSP ? "free" : "ruled"];
  const opened: Page[] = [];
  const page = async (query: string, size: keyof typeof SIZES = "wide", before?: () => void): Promise<Page> => {
    const [width, height] = SIZES[size];
    const page = await pages.open(
      query,
      { width: Math.round(width / ZOOM), height: Math.round(height / ZOOM) },
      before,
    );
    opened.push(page);
    return page;
  };

  return {
    open: (scene, size, before) => page(`?scene=${scene}`, size, before),
    async names() {
      const list = await page("");
      const names = await list.evaluate(() => (window as unknown as { scenes: string[] }).scenes);
      await list.close();
      return names;
    },
    async close() {
      await Promise.all(opened.map((page) => page.close()));
      await pages.rest();
    },
  };
}

/** For `open`: the tests' browser has no graphics processor, and the app draws less with WebGL there. */
export function withGraphicsCard(): void {
  const { getParameter } = WebGL2RenderingContext.prototype;
  WebGL2RenderingContext.prototype.getParameter = function (name) {
    return name === 0x9246 ? "A graphics card" : getParameter.call(this, name);
  };
}

/** What a scene's page asked of the main process on a channel. */
export const askedOf = (page: Page, channel: string): Promise<unknown[][]> =>
  page.evaluate(
    (name) =>
      (window as unknown as { stage: Stage }).stage.asked
        .filter((request) => request.channel === name)
        .map((request) => request.args),
    channel,
  );

/** All keys that it has sent to a terminal. */
export async function typedInto(page: Page, id: string): Promise<string> {
  const written = await askedOf(page, "pty-write");
  return written.flatMap(([to, keys]) => (to === id ? keys : [])).join("");
}

/** From now on the main process answers on that channel only once the test lets it: by what this gives. */
export async function holdAnswer(page: Page, channel: string): Promise<() => Promise<void>> {
  await page.evaluate((held) => {
    const { line } = (window as unknown as { stage: Stage }).stage;
    const { ask } = line;
    const free = new Promise<void>((free) => Object.assign(window, { free }));
    line.ask = async (channel, args) => {
      if (channel === held) await free;
      return ask(channel, args);
    };
  }, channel);
  return () => page.evaluate(() => (window as unknown as { free(): void }).free());
}
