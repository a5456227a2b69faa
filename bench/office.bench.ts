import type { Page } from "playwright-core";
import { type OfficePages, officePages } from "../tests/office/page";
import type { Figure } from "./measure";

const SETTLE_MS = 2_000;
const MEASURE_MS = 3_000;
/** Many short ones: somebody's walk, or a pose that is painted for the first time, then counts in few of them. */
const ROUNDS = 25;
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
      await page.waitForTimeout(SETTLE_MS);
      const cost = await scriptCost(page);
      await page.close();
      return cost;
    };
    const [one, twenty] = [await costWith(1), await costWith(20)];

    const [away, focused] = await sideBySide(pages, "perSecond", (page, away) =>
      page.evaluate((on) => {
        window.harness.world.sync(window.harness.crowd(8, "idle"));
        document.hasFocus = () => on;
        window.dispatchEvent(new Event(on ? "focus" : "blur"));
      }, !away),
    );
    const [life, none] = await sideBySide(pages, "perFrame", (page, life) =>
      page.evaluate((on) => {
        localStorage.setItem("qm.weather", "rain");
        window.harness.world.sync(window.harness.crowd(20, "idle"));
        window.harness.world.setOfficeLife(on);
      }, life),
    );
    return [
      {
        name: "script time of a frame, 20 working agents / 1",
        ratio: twenty.perFrame / one.perFrame,
        limit: 6,
        detail: `${twenty.perFrame.toFixed(2)} ms, with one ${one.perFrame.toFixed(2)} ms`,
      },
      {
        name: "the office's script time, window unfocused / focused and idle",
        ratio: away / focused,
        limit: 0.3,
        detail: `${away.toFixed(1)} ms a second, focused ${focused.toFixed(1)} ms`,
      },
      {
        name: "script time of a frame, 20 resting agents, with office life and rain / without",
        ratio: life / none,
        limit: 1.3,
        detail: `${life.toFixed(2)} ms, without ${none.toFixed(2)} ms`,
      },
    ];
  } finally {
    await pages.close();
  }
}

/**
 * The cost of two offices that differ in one thing, the middle one of several comparisons. They run at the same time:
 * the computer's speed changes from second to second, and both are to have the same share of it.
 */
async function sideBySide(
  pages: OfficePages,
  by: keyof Cost,
  prepare: (page: Page, first: boolean) => Promise<void>,
): Promise<[number, number]> {
  const both = [await pages.open(SMALL), await pages.open(SMALL)];
  await Promise.all(both.map((page, i) => prepare(page, i === 0)));
  await both[0]!.waitForTimeout(SETTLE_MS);
  const pairs: [number, number][] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const [of, to] = await Promise.all(both.map(scriptCost));
    pairs.push([of![by], to![by]]);
  }
  await Promise.all(both.map((page) => page.close()));
  return pairs.sort(([a, b], [c, d]) => a / b - c / d)[ROUNDS >> 1]!;
}

/** What the page's own thread spent on scripts: what else the machine does doesn't count. */
async function scriptCost(page: Page): Promise<Cost> {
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
