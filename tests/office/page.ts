// Opens the office's harness in the system's browser, hidden.
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { chromium, type Page } from "playwright-core";
import { createServer } from "vite";
import { findBrowser } from "../../src/desktop/find.js";
import { PATIENCE_MS } from "../support/window";
import type { Harness } from "./harness";

declare global {
  interface Window {
    harness: Harness;
  }
}

/** Also when this runs bundled, from another folder. */
function projectRoot(from = dirname(fileURLToPath(import.meta.url))): string {
  // Climbs folder by folder to the one with package.json, which from tests/office is two steps up.
  return existsSync(join(from, "package.json")) ? from : projectRoot(dirname(from));
}

interface Options {
  /** The office's hour. */
  hour?: number;
  width?: number;
  height?: number;
  ratio?: number;
  calm?: boolean;
}

export interface OfficePages {
  open(options?: Options): Promise<Page>;
  close(): Promise<void>;
}

export async function officePages(): Promise<OfficePages> {
  const root = projectRoot();
  // Port 0 lets the system choose a free one, so the address is read from the server later.
  // Without watching and hot reload, a changed file can't reload a page in the middle of a test.
  const server = await createServer({
    root,
    configFile: false,
    logLevel: "error",
    cacheDir: join(root, "node_modules/.vite-office"),
    server: { host: "127.0.0.1", port: 0, hmr: false, watch: null },
    optimizeDeps: { entries: ["tests/office/harness.html"] },
  });
  await server.listen();
  // A browser named in QM_LIGHT_BROWSER comes first, then what findBrowser gives; with neither,
  // Playwright uses its own.
  const browser = await chromium.launch({
    executablePath: process.env.QM_LIGHT_BROWSER ?? findBrowser(process.env.QM_BROWSER) ?? undefined,
    args: ["--no-sandbox", "--enable-unsafe-swiftshader"],
  });
  return {
    async open({ hour = 13, width = 500, height = 410, ratio = 1, calm = false } = {}) {
      const page = await browser.newPage({
        viewport: { width, height },
        deviceScaleFactor: ratio,
        reducedMotion: calm ? "reduce" : "no-preference",
      });
      page.setDefaultTimeout(PATIENCE_MS);
      // An error in the page is printed but doesn't fail the test by itself.
      page.on("pageerror", (error) => console.error(error));
      // Runs before the page's own scripts, so the hour is in place when the office starts.
      await page.addInitScript((set) => localStorage.setItem("qm.clockHour", set), String(hour));
      await page.goto(`${server.resolvedUrls!.local[0]}tests/office/harness.html`);
      await page.waitForSelector("body[data-ready]");
      return page;
    },
    async close() {
      // The browser goes first, so that no page still asks the server for anything when it closes.
      await browser.close();
      await server.close();
    },
  };
}
