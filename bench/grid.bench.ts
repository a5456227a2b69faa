/*
 * Opens two stage pages, one with a single chat and one with a grid, and has `costOfRow` measure a
 * new row in each by turns. The medians of both become one ratio, which may reach 2.
 */
import { openStage } from "../tests/stage/browser";
import { costOfRow } from "./chat.bench";
import { type Figure, median } from "./measure";

const ROUNDS = 7;

/** A new row among twelve conversations side by side, all of whose agents work, against one that shows alone. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage();
  try {
    const single = await stage.open("grid/working-alone");
    const grid = await stage.open("grid/working");
    await single.locator(".chat:visible .rows > *").first().waitFor();
    const shown = await grid.locator(".pane .chat:visible").count();
    // Hidden conversations could make the grid look cheaper than it is, so a wrong count ends the
    // benchmark.
    if (shown !== 12) throw new Error(`Only ${shown} of 12 conversations show.`);
    const times: { single: number[]; grid: number[] } = { single: [], grid: [] };
    // The first round warms both up.
    for (let round = 0; round <= ROUNDS; round++) {
      // The loop runs eight times for seven kept rounds, and the two pages are measured one after
      // the other.
      const [one, twelve] = [await costOfRow(single), await costOfRow(grid)];
      if (!round) continue;
      times.single.push(one);
      times.grid.push(twelve);
    }
    const [one, twelve] = [median(times.single), median(times.grid)];
    const detail = `${twelve.toFixed(2)} ms of the main thread against ${one.toFixed(2)} ms`;
    return [
      { name: "a new row in a grid of 12 working agents / in a single chat", ratio: twelve / one, limit: 2, detail },
    ];
  } finally {
    await stage.close();
  }
}
