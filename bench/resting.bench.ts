import type { Page } from "playwright-core";
import { openApp } from "./app";
import type { Figure } from "./measure";

const AGENTS = Array.from({ length: 8 }, (_, at) => ({ id: `agent-${at}` }));
const SETTLE_MS = 10_000;
const MEASURE_MS = 20_000;

/** What a window whose agents rest takes all day: without a graphics card the browser's graphics process draws it. */
export default async function measure(): Promise<Figure[]> {
  const app = await openApp(AGENTS, () => "", {});
  try {
    for (const { id } of AGENTS) await app.wake(id);
    await app.page.waitForTimeout(SETTLE_MS);
    const before = await spent(app.page);
    await app.page.waitForTimeout(MEASURE_MS);
    const after = await spent(app.page);
    const cores = (type: string) => (after.of(type) - before.of(type)) / (after.at - before.at);
    const detail = `${(cores("GPU") * 1000).toFixed(0)} ms a second, the pages ${(cores("renderer") * 1000).toFixed(0)} ms`;
    const name = "the browser's graphics process with eight agents at rest / a processor core";
    return [{ name, ratio: cores("GPU"), limit: 0.3, detail }];
  } finally {
    await app.close();
  }
}

/** The seconds that the browser's processes of each type had a processor. */
async function spent(page: Page) {
  const devtools = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await devtools.send("SystemInfo.getProcessInfo");
  const at = performance.now() / 1000;
  await devtools.detach();
  const of = (type: string) =>
    processInfo.filter((process) => process.type === type).reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  return { at, of };
}
