// Opens the stage in the system's browser, hidden.
import { type Browser, chromium, type Page } from "playwright-core";
import { createServer } from "vite";

/** Device pixels; the window stands at a zoom of 1.2. */
export const SIZES = { wide: [1440, 900], narrow: [980, 640] } as const;
const ZOOM = 1.2;

export interface OpenStage {
  /** A scene's page once its view stands. */
  open(scene: string, size?: keyof typeof SIZES): Promise<Page>;
  names(): Promise<string[]>;
  close(): Promise<void>;
}

export async function openStage(): Promise<OpenStage> {
  const server = await createServer({ configFile: new URL("./vite.config.ts", import.meta.url).pathname });
  await server.listen();
  const address = server.resolvedUrls!.local[0]!;
  let browser: Browser | undefined;

  async function page(query: string, size: keyof typeof SIZES = "wide"): Promise<Page> {
    browser ??= await chromium.launch({
      executablePath: process.env.QM_BROWSER || "/usr/bin/chromium",
      args: ["--no-sandbox", "--enable-unsafe-swiftshader"],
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
    await made.goto(`${address}${query}`);
    await made.waitForSelector("html[data-ready]", { state: "attached" });
    await made.evaluate(() => document.fonts.ready);
    return made;
  }

  return {
    open: (scene, size) => page(`?scene=${scene}`, size),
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
