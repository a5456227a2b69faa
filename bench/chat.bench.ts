import { marked } from "marked";
import type { Page } from "playwright-core";
import { type OpenStage, openStage } from "../tests/stage/browser";
import type { Stage } from "../tests/stage/stage";
import { LONG_REPLY } from "../tests/stage/talk";
import { type Figure, median } from "./measure";

const ROUNDS = 7;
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

/** What the browser takes for a text in a page that has nothing else. */
async function costOfText(beside: Page, text: string): Promise<number> {
  const html = await marked(text);
  const page = await beside.context().newPage();
  // A page's first words bring its fonts along.
  await page.setContent("<!doctype html><title>Empty</title><p>Some <b>words</b> and <code>code</code>");
  await page.waitForTimeout(SETTLE_MS);
  const spent = await threadTime(page, async () => {
    await page.evaluate((reply) => {
      document.body.innerHTML = reply;
    }, html);
    await page.waitForTimeout(SETTLE_MS);
  });
  await page.close();
  return spent;
}

/** What a long conversation costs against a short one, and a long reply against a page that shows nothing else. */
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
    // All pages share a process, and its memory would be swept along.
    await long.close();
    const turns: Record<"short" | "long" | "bare", number[]> = { short: [], long: [], bare: [] };
    for (let round = 0; round < ROUNDS; round++) {
      turns.short.push(await costOfTurning(stage, "bob"));
      turns.long.push(await costOfTurning(stage, "cleo"));
      turns.bare.push(await costOfText(short, LONG_REPLY));
    }
    const figure = (name: string, limit: number, much: number, little: number): Figure => {
      const detail = `${much.toFixed(2)} ms of the main thread against ${little.toFixed(2)} ms`;
      return { name, ratio: much / little, limit, detail };
    };
    // What a page before left to be swept up, and whatever else the machine does, only adds to a turn.
    const [one, all, bare] = [Math.min(...turns.short), Math.min(...turns.long), Math.min(...turns.bare)];
    return [
      figure("a new row at 5,000 drawn rows / at 50", 2, median(times.long), median(times.short)),
      // Not against the whole turn to a shorter one: that would look worse whenever all turns get quicker.
      figure("what a reply of 37 KB adds to a turn to its chat / a bare page with it", 1.5, all - one, bare),
      figure("the whole turn to it / a second", 0.5, all, 1000),
    ];
  } finally {
    await stage.close();
  }
}
