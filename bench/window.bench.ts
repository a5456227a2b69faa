import type { Page } from "playwright-core";
import { openStage } from "../tests/stage/browser";
import { type Figure, median } from "./measure";

const SECONDS = 4;
const ROUNDS = 3;
/** Until everybody has walked to a seat. */
const SETTLE_MS = 8000;

/** Seconds of script that the page ran meanwhile. */
async function scriptTime(page: Page, meanwhile: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  const read = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find((metric) => metric.name === "ScriptDuration")!.value;
  };
  const before = await read();
  await meanwhile();
  const spent = (await read()) - before;
  await session.detach();
  return spent;
}

/** Twenty agents that tell ten things a second each, against the same window while they rest. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage();
  try {
    const page = await stage.open("window/resting");
    const talk = () =>
      page.evaluate((time) => (window as unknown as { talk(time: number): Promise<void> }).talk(time), SECONDS);
    // The first round draws what later ones find drawn.
    await talk();
    const rests: number[] = [];
    const talks: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.waitForTimeout(SETTLE_MS);
      rests.push(await scriptTime(page, () => page.waitForTimeout(SECONDS * 1000)));
      talks.push(await scriptTime(page, talk));
    }
    const [rest, busy] = [median(rests), median(talks)];
    const share = (seconds: number) => `${((100 * seconds) / SECONDS).toFixed(1)}%`;
    const detail = `script ${share(busy)} of the time with 200 events a second, ${share(rest)} at rest`;
    return [{ name: "window with 20 agents at work / with 20 at rest", ratio: busy / rest, limit: 8, detail }];
  } finally {
    await stage.close();
  }
}
