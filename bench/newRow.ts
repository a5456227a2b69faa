import type { Page } from "playwright-core";
import type { Stage } from "../tests/stage/stage";

/** New rows in a round, each in a frame of its own. */
const NEW = 40;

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
