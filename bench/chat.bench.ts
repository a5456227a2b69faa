import type { Page } from "playwright-core";
import { openStage } from "../tests/stage/browser";
import { type Figure, median } from "./measure";
import { costOfRow } from "./newRow";

const ROUNDS = 5;

/** Draws the whole conversation: what is left out costs nothing and proves nothing. */
async function drawAll(page: Page, rows: number): Promise<void> {
  const drawn = () => page.locator(".rows > *").count();
  for (let before = 0; before < rows; before = await drawn()) {
    const earlier = page.locator(".earlier");
    if (!(await earlier.count())) break;
    await earlier.dispatchEvent("click");
  }
  const count = await drawn();
  if (count < rows) throw new Error(`Only ${count} of ${rows} rows are drawn.`);
}

/** A new row at the end of a long conversation, against the same in a short one. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage({ built: true });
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
