import type { Page } from "playwright-core";
import { openStage } from "../tests/stage/browser";
import { type Figure, median } from "./measure";

const ROUNDS = 5;
const ARROWS = 450;
const BOXES = 150;

/** A diagram that nobody has drawn yet. */
const large = (round: number) =>
  [
    "```mermaid\nflowchart TD",
    ...Array.from(
      { length: ARROWS },
      (_, i) => `  N${i % BOXES}[Box ${i % BOXES} of ${round}] --> N${(i * 7 + 3) % BOXES}`,
    ),
    "```",
  ].join("\n");

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds that the thread itself had, whatever else the machine did. */
  tdur?: number;
}

/** Milliseconds of the longest task of the page's own thread until the text's diagram stands in it. */
async function stall(page: Page, text: string): Promise<number> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ["disabled-by-default-devtools.timeline", "blink.user_timing"] });
  await page.evaluate(async (words) => {
    performance.mark("own-thread");
    const { draw } = window as unknown as { draw(text: string): void };
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    draw(words);
    while (!document.querySelector(".diagram-drawing")?.shadowRoot?.querySelector("svg")) await frame();
    await frame();
    await frame();
  }, text);
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
  const own = traceEvents.find(({ name }) => name === "own-thread")!;
  const tasks = traceEvents.filter(({ name, pid, tid }) => name === "RunTask" && pid === own.pid && tid === own.tid);
  await page.evaluate(() => (window as unknown as { draw(text: string): void }).draw(""));
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}

/** Has a large diagram drawn, against showing it again: then only the finished drawing is put into the page. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage();
  try {
    const page = await stage.open("diagrams/live");
    const times: { first: number[]; again: number[] } = { first: [], again: [] };
    for (let round = 0; round <= ROUNDS; round++) {
      const [first, again] = [await stall(page, large(round)), await stall(page, large(round))];
      // The first round warms both up.
      if (!round) continue;
      times.first.push(first);
      times.again.push(again);
    }
    const [first, again] = [median(times.first), median(times.again)];
    return [
      {
        name: `longest stall while ${ARROWS} arrows are drawn / while the finished drawing is put into the page`,
        ratio: first / again,
        limit: 2,
        detail: `${first.toFixed(0)} ms, ${again.toFixed(0)} ms`,
      },
    ];
  } finally {
    await stage.close();
  }
}
