import type { Page } from "playwright-core";
import { type OfficePages, officePages } from "../tests/office/page";
import type { Figure } from "./measure";

const SETTLE_MS = 2_000;
const MEASURE_MS = 3_000;
/** Many short ones: somebody's walk, or a pose that is painted for the first time, then counts in few of them. */
const ROUNDS = 9;
/** A machine without a graphics card paints in software; what is measured is our own work. */
const SMALL = { width: 480, height: 390, ratio: 1 };

interface Cost {
  perFrame: number;
  perSecond: number;
}

/** What the office's scripts cost: with more people in it, and while nobody looks. */
export default async function measure(): Promise<Figure[]> {
  const pages = await officePages();
  try {
    const costWith = async (agents: number): Promise<Cost> => {
      const page = await pages.open(SMALL);
      await page.evaluate((count) => {
        const busy = window.harness.crowd(count);
        const work = ["running", "implementing", "thinking", "researching"] as const;
        for (const [i, { state }] of busy.entries()) state.activity = work[i % work.length]!;
        window.harness.world.sync(busy);
      }, agents);
      const cost = await scriptCost(page);
      await page.close();
      return cost;
    };
    const [one, twenty] = [await costWith(1), await costWith(20)];

    const page = await pages.open(SMALL);
    await page.evaluate(() => window.harness.world.sync(window.harness.crowd(8, "idle")));
    const look = (focused: boolean) =>
      page.evaluate((on) => {
        document.hasFocus = () => on;
        window.dispatchEvent(new Event(on ? "focus" : "blur"));
      }, focused);
    const costWhile = async (focused: boolean) => {
      await look(focused);
      return (await scriptCost(page)).perSecond;
    };
    const spent = await inTurns(async () => ({ of: await costWhile(false), to: await costWhile(true) }));
    const life = await lifeCost(pages);
    return [
      {
        name: "script time of a frame, 20 working agents / 1",
        ratio: twenty.perFrame / one.perFrame,
        limit: 6,
        detail: `${twenty.perFrame.toFixed(2)} ms, with one ${one.perFrame.toFixed(2)} ms`,
      },
      {
        name: "the office's script time, window unfocused / focused and idle",
        ratio: spent.of / spent.to,
        limit: 0.3,
        detail: `${spent.of.toFixed(1)} ms a second, focused ${spent.to.toFixed(1)} ms`,
      },
      {
        name: "script time of a frame, 20 resting agents, with office life and rain / without",
        ratio: life.of / life.to,
        limit: 1.3,
        detail: `${life.of.toFixed(2)} ms, without ${life.to.toFixed(2)} ms`,
      },
    ];
  } finally {
    await pages.close();
  }
}

interface Pair {
  of: number;
  to: number;
}

/** The middle one of several comparisons. */
async function inTurns(compare: () => Promise<Pair>): Promise<Pair> {
  const pairs: Pair[] = [];
  for (let round = 0; round < ROUNDS; round++) pairs.push(await compare());
  return pairs.sort((a, b) => a.of / a.to - b.of / b.to)[ROUNDS >> 1]!;
}

async function lifeCost(pages: OfficePages): Promise<Pair> {
  const page = await pages.open(SMALL);
  await page.evaluate(() => {
    localStorage.setItem("qm.weather", "rain");
    window.harness.world.sync(window.harness.crowd(20, "idle"));
  });
  const costWith = async (life: boolean) => {
    await page.evaluate((on) => window.harness.world.setOfficeLife(on), life);
    return (await scriptCost(page)).perFrame;
  };
  const cost = await inTurns(async () => ({ of: await costWith(true), to: await costWith(false) }));
  await page.close();
  return cost;
}

/** What the page's own thread spent on scripts: what else the machine does doesn't count. */
async function scriptCost(page: Page): Promise<Cost> {
  await page.waitForTimeout(SETTLE_MS);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  const spent = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "ScriptDuration")!.value * 1000;
  };
  const before = await spent();
  const { count, ms } = await page.evaluate(async (wait) => {
    const { frames } = window.harness;
    const [drawn, began] = [frames.length, performance.now()];
    await new Promise((done) => setTimeout(done, wait));
    return { count: frames.length - drawn, ms: performance.now() - began };
  }, MEASURE_MS);
  const cost = (await spent()) - before;
  await devtools.detach();
  return { perFrame: cost / count, perSecond: (cost * 1000) / ms };
}
