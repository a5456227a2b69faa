import type { Page } from "playwright-core";
import { type OpenStage, openStage } from "../tests/stage/browser";
import type { Stage } from "../tests/stage/stage";
import { type Figure, median } from "./measure";

const ROUNDS = 5;
/** New rows in a round, each in a frame of its own. */
const NEW = 40;
/** Until all that a turn to a chat brings along is done. */
const SETTLE_MS = 2_500;

/** Draws the whole conversation: what is left out costs nothing and proves nothing. */
export async function drawAll(page: Page, rows: number): Promise<void> {
  const drawn = () => page.locator(".rows > *").count();
  for (let before = 0; before < rows; before = await drawn()) {
    const earlier = page.locator(".earlier");
    if (!(await earlier.count())) break;
    await earlier.dispatchEvent("click");
  }
  const count = await drawn();
  if (count < rows) throw new Error(`Only ${count} of ${rows} rows are drawn.`);
}

/** Milliseconds that the page's main thread had meanwhile, whatever else the machine does. */
async function threadTime(page: Page, meanwhile: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const busy = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find((metric) => metric.name === "TaskDuration")!.value * 1000;
  };
  const before = await busy();
  await meanwhile();
  const spent = (await busy()) - before;
  await session.detach();
  return spent;
}

/** Milliseconds of the page's main thread for one new row. */
export async function costOfRow(page: Page): Promise<number> {
  const addRows = async (count: number) => {
    const { stage } = window as unknown as { stage: Stage };
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    for (let i = 0; i < count; i++) {
      const item = { kind: "assistant" as const, id: `new-${Math.random()}`, at: Date.now(), text: `Reply **${i}**.` };
      stage.push("chat-items", "agent-0", "session-0", [item]);
      await frame();
      await frame();
    }
  };
  return (await threadTime(page, () => page.evaluate(addRows, NEW))) / NEW;
}

/** What it costs to turn to that agent's chat for the first time. */
async function costOfTurning(stage: OpenStage, name: string): Promise<number> {
  const page = await stage.open("window/replies");
  await page.waitForTimeout(SETTLE_MS);
  const spent = await threadTime(page, async () => {
    await page.getByText(name, { exact: true }).first().click();
    await page.waitForTimeout(SETTLE_MS);
  });
  await page.close();
  return spent;
}

/** What a long conversation and a long reply cost, against short ones. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage();
  try {
    const short = await stage.open("chat/rows-50");
    const long = await stage.open("chat/rows-5000");
    await drawAll(short, 50);
    await drawAll(long, 5000);
    const times: { short: number[]; long: number[] } = { short: [], long: [] };
    // The first round warms both up.
    for (let round = 0; round <= ROUNDS; round++) {
      const [a, b] = [await costOfRow(short), await costOfRow(long)];
      if (!round) continue;
      times.short.push(a);
      times.long.push(b);
    }
    const turns: { one: number[]; all: number[] } = { one: [], all: [] };
    for (let round = 0; round < ROUNDS; round++) {
      turns.one.push(await costOfTurning(stage, "bob"));
      turns.all.push(await costOfTurning(stage, "cleo"));
    }
    const figure = (name: string, limit: number, ours: number[], theirs: number[]): Figure => {
      const [much, little] = [median(ours), median(theirs)];
      const detail = `${much.toFixed(2)} ms of the main thread against ${little.toFixed(2)} ms`;
      return { name, ratio: much / little, limit, detail };
    };
    return [
      figure("a new row at 5,000 drawn rows / at 50", 2, times.long, times.short),
      figure("turning to a chat with a reply of 49 KB / of 1.4 KB", 1.5, turns.all, turns.one),
    ];
  } finally {
    await stage.close();
  }
}
