// Attaches a browser driver to the window of an app that runs with QM_DEBUG set.
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { pace } from "./pace";

export interface Driver {
  browser: Browser;
  /** The app's first window. */
  page: Page;
  /** The app's windows in the order they were opened. */
  pages(): Page[];
  /** Waits until the app has that many windows, each with its page. */
  windows(count: number): Promise<Page[]>;
  /** Lets go of the browser; the app goes on. */
  close(): Promise<void>;
}

const ADDRESS = "http://quillmoor.localhost:";
/** What has to be seen comes late on a busy machine. */
export const PATIENCE_MS = 60_000;

/** Waits for the window of the app that runs on that home folder, and attaches to it. */
export async function driveWindow(home: string, timeoutMs = PATIENCE_MS): Promise<Driver> {
  const file = join(home, "debug.json");
  await until(() => existsSync(file) && readFileSync(file, "utf8").endsWith("}"), timeoutMs, "debug.json");
  const { browser: address } = JSON.parse(readFileSync(file, "utf8")) as { browser: string };
  const browser = await chromium.connectOverCDP(address, { isLocal: true });
  for (const context of browser.contexts()) context.setDefaultTimeout(PATIENCE_MS);
  const pages = () =>
    browser
      .contexts()
      .flatMap((context) => context.pages())
      .filter((page) => page.url().startsWith(ADDRESS))
      .sort((a, b) => windowNumber(a) - windowNumber(b));
  const windows = async (count: number) => {
    await until(() => pages().length === count, timeoutMs, `${count} windows`);
    const all = pages();
    await Promise.all(all.map(drawn));
    return all;
  };
  await until(() => pages().length > 0, timeoutMs, "the app's window");
  await pace(pages()[0] as Page);
  return { browser, page: pages()[0] as Page, pages, windows, close: () => browser.close() };
}

/** Waits until something stands in the window. */
export const drawn = (page: Page) => page.waitForSelector("#root > *", { state: "attached" });

const windowNumber = (page: Page) => Number(new URL(page.url()).searchParams.get("window"));

/**
 * Waits until what has just come into sight can have been read: before that, answers take no press. By the page's own
 * clock, which is late where its pictures are.
 */
export const read = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    const wait = (ms?: number) => new Promise((done) => void setTimeout(done, ms));
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    // Behind the page's own look at the clock, which a busy computer comes to late.
    await wait();
    await wait(550);
  });

/** Holds the page's own clock, by which it tells what can have been read; gives what lets it go on. */
export async function holdClock(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const now = performance.now();
    performance.now = () => now;
  });
  return () => page.evaluate(() => void Reflect.deleteProperty(performance, "now"));
}

/** Looks again until something holds; fails with what was waited for. */
export async function until(holds: () => unknown, timeoutMs: number, what: string): Promise<void> {
  const end = Date.now() + timeoutMs;
  while (!(await holds())) {
    if (Date.now() > end) throw new Error(`Waited ${timeoutMs} ms for ${what}.`);
    await new Promise((resolve) => setTimeout(resolve, 25));
  }
}
