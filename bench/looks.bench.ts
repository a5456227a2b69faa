import { openStage } from "../tests/stage/browser";
import { costOfRow, drawAll } from "./chat.bench";
import { type Figure, median } from "./measure";

const ROUNDS = 5;

/** A new row in a long conversation under a look with thirty rules, against the same without a look. */
export default async function measure(): Promise<Figure[]> {
  const stage = await openStage();
  try {
    const plain = await stage.open("chat/rows-5000");
    const ruled = await stage.open("chat/rows-5000-ruled");
    for (const page of [plain, ruled]) await drawAll(page, 5000);
    const times: { plain: number[]; ruled: number[] } = { plain: [], ruled: [] };
    // The first round warms both up.
    for (let round = 0; round <= ROUNDS; round++) {
      const [without, under] = [await costOfRow(plain), await costOfRow(ruled)];
      if (!round) continue;
      times.plain.push(without);
      times.ruled.push(under);
    }
    const [without, under] = [median(times.plain), median(times.ruled)];
    const detail = `${under.toFixed(2)} ms of the main thread against ${without.toFixed(2)} ms`;
    return [{ name: "a new row at 5,000 under 30 rules / without a look", ratio: under / without, limit: 2, detail }];
  } finally {
    await stage.close();
  }
}
