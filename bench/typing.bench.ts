/*
 * Times keystrokes in the app's message box while all cores are kept busy, and divides their
 * median by that of the same keystrokes in a page with nothing but a textarea. Both pages get an
 * observer that collects durations in an array on their window, and each round of typing ends by
 * taking that array's contents. The observers must therefore be in place before the first round.
 * Rounds alternate between the two pages, so both meet about the same load.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { availableParallelism } from "node:os";
import { type Browser, chromium, type Page } from "playwright-core";
import { findBrowser } from "../src/desktop/find";
import { openApp } from "./app";
import { type Figure, median } from "./measure";

const AGENTS = Array.from({ length: 8 }, (_, at) => ({ id: `agent-${at}` }));
const ROUNDS = 4;
const LETTERS = "what is typed shows";
const GAP_MS = 180;
/** The browser doesn't tell of what showed sooner. */
const LEAST_MS = 16;

/** A letter in the message box beside the office until it shows, with all cores busy, against one in an empty page. */
export default async function measure(): Promise<Figure[]> {
  const app = await openApp(AGENTS, () => "", {});
  const browser = await chromium.launch({
    executablePath: findBrowser(process.env.QM_BROWSER)!,
    args: ["--no-sandbox", "--enable-unsafe-swiftshader"],
  });
  const builds: ChildProcess[] = [];
  try {
    for (const { id } of AGENTS) await app.wake(id);
    const empty = await emptyPage(browser);
    await app.page.locator(".roster-row").first().click();
    await app.page.locator(".cm-content").first().click();
    for (const page of [app.page, empty]) await watchLetters(page);
    // The endless loops start only after both pages are set up, so they slow the typing and not
    // the preparation. They don't end by themselves: the finally block kills them.
    for (let core = 0; core < availableParallelism(); core++)
      builds.push(spawn(process.execPath, ["-e", "for (;;);"], { stdio: "ignore" }));
    const times: Record<"office" | "empty", number[]> = { office: [], empty: [] };
    for (let round = 0; round < ROUNDS; round++) {
      times.office.push(...(await lettersIn(app.page)));
      // Meanwhile the office would be in the empty page's way, too.
      await app.page.getByRole("button", { name: "Hide office" }).click();
      times.empty.push(...(await lettersIn(empty)));
      await app.page.getByRole("button", { name: "Show the office" }).click();
      // The clicks on the buttons can take the focus from the message box, and the next round
      // types into whatever has it.
      await app.page.locator(".cm-content").first().click();
    }
    const [ours, least] = [median(times.office), median(times.empty)];
    const detail = `${ours} ms, in an empty page ${least} ms`;
    const name = "a letter until it shows, beside the office with all cores busy / in an empty page";
    return [{ name, ratio: ours / least, limit: 2, detail }];
  } finally {
    for (const build of builds) build.kill();
    await browser.close();
    await app.close();
  }
}

async function emptyPage(browser: Browser): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1440, height: 868 } });
  await page.setContent("<textarea autofocus></textarea>");
  await page.locator("textarea").click();
  return page;
}

const watchLetters = (page: Page) =>
  page.evaluate(() => {
    const shown: number[] = [];
    Object.assign(window, { shown });
    new PerformanceObserver((list) => {
      for (const { name, duration } of list.getEntries()) if (name === "keydown") shown.push(duration);
    }).observe({ type: "event", durationThreshold: 16 } as PerformanceObserverInit);
  });

/** Milliseconds from each key until its letter is on the screen. */
async function lettersIn(page: Page): Promise<number[]> {
  await page.waitForTimeout(2_000);
  for (const letter of LETTERS) {
    await page.keyboard.press(letter === " " ? "Space" : letter);
    await page.waitForTimeout(GAP_MS);
  }
  await page.waitForTimeout(500);
  // Emptied in place, since the observer goes on pushing into this same array; the next round
  // starts from nothing.
  const shown = await page.evaluate(() => (window as unknown as { shown: number[] }).shown.splice(0));
  // A letter without an entry counts as 16 ms: with 17 entries for the 19 letters, two such values
  // are added at the end. Which letter a value belongs to is lost, but the median doesn't need it.
  return [...LETTERS].map((_, at) => shown[at] ?? LEAST_MS);
}
