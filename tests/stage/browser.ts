// Opens the stage in the system's browser, hidden.
import { resolve } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { build, type Connect, createServer, type Plugin, preview } from "vite";
import type { HostHandler } from "../../src/desktop";
import { diagramHost } from "../../src/main/diagrams/host";
import { serveWidgets } from "../../src/main/looks/widgets/pages";
import { EMPTY_MOD } from "../../src/shared/looks/look";
import type { Stage } from "./stage";
import { WALLS, WIDGETS } from "./widgets";

/** Device pixels; the window stands at a zoom of 1.2. */
export const SIZES = { wide: [1440, 900], narrow: [980, 640] } as const;
const ZOOM = 1.2;

export interface OpenStage {
  /** A scene's page once its view stands; `before` runs in it ahead of everything else. */
  open(scene: string, size?: keyof typeof SIZES, before?: () => void): Promise<Page>;
  names(): Promise<string[]>;
  close(): Promise<void>;
}

const configFile = resolve("tests/stage/vite.config.ts");

const look = { ...EMPTY_MOD, widgets: [...WIDGETS, ...WALLS] };
const OTHERS: Record<string, HostHandler> = {
  diagrams: diagramHost,
  "qm-widget": serveWidgets(() => ({ current: look, draft: look })),
};
const byHost: Connect.NextHandleFunction = (request, response, next) => {
  const handler = OTHERS[request.headers.host?.split(".")[0] ?? ""];
  if (handler) handler(request, response);
  else next();
};

/** The app's other hosts, which its own server has. */
const hosts: Plugin = {
  name: "hosts",
  configureServer: ({ middlewares }) => void middlewares.use(byHost),
  configurePreviewServer: ({ middlewares }) => void middlewares.use(byHost),
};

async function serve(): Promise<{ address: string; close(): Promise<void> }> {
  const server = await createServer({ configFile, plugins: [hosts] });
  await server.listen();
  return { address: server.resolvedUrls!.local[0]!, close: () => server.close() };
}

/** The stage as the app is built: what is measured is what runs. */
async function serveBuilt(): Promise<{ address: string; close(): Promise<void> }> {
  const outDir = resolve(".cache/stage");
  await build({ configFile, logLevel: "warn", build: { outDir, emptyOutDir: true, chunkSizeWarningLimit: 8000 } });
  const server = await preview({ configFile, plugins: [hosts], build: { outDir }, preview: { host: "127.0.0.1" } });
  return { address: server.resolvedUrls!.local[0]!, close: () => server.close() };
}

export async function openStage({ built = false } = {}): Promise<OpenStage> {
  const server = await (built ? serveBuilt() : serve());
  let browser: Browser | undefined;

  async function page(query: string, size: keyof typeof SIZES = "wide", before?: () => void): Promise<Page> {
    browser ??= await chromium.launch({
      executablePath: process.env.QM_BROWSER || "/usr/bin/chromium",
      args: ["--no-sandbox", "--enable-unsafe-swiftshader", `--force-device-scale-factor=${ZOOM}`],
    });
    const [width, height] = SIZES[size];
    const made = await browser.newPage({
      viewport: { width: Math.round(width / ZOOM), height: Math.round(height / ZOOM) },
      deviceScaleFactor: ZOOM,
    });
    made.on("pageerror", (error) => console.error(`${query}: ${error.message}`));
    made.on("console", (message) => {
      if (message.type() === "error") console.error(`${query}: ${message.text()}`);
    });
    if (before) await made.addInitScript(before);
    await made.goto(`${server.address}${query}`);
    await made.waitForSelector("html[data-ready]", { state: "attached" });
    await made.evaluate(() => document.fonts.ready);
    return made;
  }

  return {
    open: (scene, size, before) => page(`?scene=${scene}`, size, before),
    async names() {
      const list = await page("");
      const names = await list.evaluate(() => (window as unknown as { scenes: string[] }).scenes);
      await list.close();
      return names;
    },
    async close() {
      await browser?.close();
      await server.close();
    },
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
