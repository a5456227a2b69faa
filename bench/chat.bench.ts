import type { Page } from "playwright-core";
import { openStage } from "../tests/stage/browser";
import type { Stage } from "../tests/stage/stage";
import { type Figure, median } from "./measure";

const ROUNDS = 5;
/** New rows in a round, each in a frame of its own. */
const NEW = 40;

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

/** Milliseconds of the page's main thread for one new row. */
export async function costOfRow(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // The time the page's thread had, whatever else the machine does.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const busy = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find((metric) => metric.name === "TaskDuration")!.value;
  };
  const before = await busy();
  await page.evaluate(async (count) => {
    const { stage } = window as unknown as { stage: Stage };
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    for (let i = 0; i < count; i++) {
      const item = { kind: "assistant" as const, id: `new-${Math.random()}`, at: Date.now(), text: `Reply **${i}**.` };
      stage.push("chat-items", "agent-0", "session-0", [item]);
      await frame();
      await frame();
    }
  }, NEW);
  const spent = (await busy()) - before;
  await session.detach();
  return (spent * 1000) / NEW;
}

/** A new row at the end of a long conversation, against the same in a short one. */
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
    const [few, many] = [median(times.short), median(times.long)];
    const detail = `${many.toFixed(2)} ms of the main thread against ${few.toFixed(2)} ms`;
    return [{ name: "a new row at 5,000 drawn rows / at 50", ratio: many / few, limit: 2, detail }];
  } finally {
    await stage.close();
  }
}
