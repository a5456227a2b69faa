/*
 * Replays short histories of told totals and priced requests on fresh bills, and compares the sum
 * of everything that fell due with the dollars expected. What is due is collected after every step
 * and an entered amount is never taken back, so money counted both by total and by requests shows
 * as too high a sum.
 */
import { expect, test } from "vitest";
import { createBills } from "./bills";

type Step =
  /** The program tells the total of a conversation. */
  | { total: number; in?: string; before?: { seen?: number; asked: boolean } }
  /** Its telemetry tells of a request. */
  | { request: number; in?: string };

/**
 * As `before` this says that the conversation stood at 1 when last told, and that nothing was
 * asked ahead of the new program's first total. A first total of 5 then adds 4, which also counts
 * as requests, so requests of 2 and 1 bring the bill to 7.
 */
const OLD = { seen: 1, asked: false };

test.each<[string, Step[], number]>([
  ["what both tell", [{ total: 1 }, { total: 3 }, { request: 1 }, { request: 2 }, { total: 3 }], 3],
  [
    "the last request before another conversation",
    [{ total: 1 }, { total: 0, in: "b" }, { request: 1 }, { request: 4 }],
    5,
  ],
  [
    "another conversation whose total is first told after a request, and as high as the last one's",
    [{ total: 1 }, { request: 1 }, { total: 1, in: "b" }, { request: 1, in: "b" }],
    2,
  ],
  ["the same where no telemetry tells", [{ total: 1 }, { total: 1, in: "b" }, { total: 3, in: "b" }], 4],
  ["a total that comes late", [{ total: 1 }, { total: 3 }, { total: 0, in: "b" }, { total: 1 }, { total: 3 }], 3],
  [
    "not what an old conversation had cost that the person takes up",
    [
      { total: 1 },
      { request: 1 },
      { total: 9, in: "b" },
      { total: 11, in: "b" },
      { request: 2, in: "b" },
      { total: 1 },
    ],
    3,
  ],
  ["nor what a clone brings along", [{ total: 7, before: { asked: false } }, { total: 9 }, { request: 2 }], 2],
  [
    "what an earlier program spent last, and nobody told",
    [{ total: 5, before: OLD }, { request: 2 }, { request: 1 }],
    7,
  ],
  ["a request before a program's first total", [{ total: 3, before: { ...OLD, asked: true } }, { request: 2 }], 2],
  ["what a killed program's total lost", [{ total: 0, before: OLD }, { total: 2 }, { request: 2 }], 2],
])("money is entered once: %s", (_what, steps, usd) => {
  const bills = createBills();
  let entered = 0;
  for (const step of steps) {
    const { in: conversation = "a" } = step;
    if ("total" in step) bills.told(conversation, step.total, { t: 1, model: "m" }, step.before);
    else {
      const { request: usd } = step;
      const price = { id: `${usd} ${conversation}`, at: 1, model: "m", usd, conversation };
      // The second call brings the same id and must add nothing. Two requests of equal price in
      // one conversation would share an id, so a row can't tell them apart.
      for (const told of [price, price]) bills.paid([told]);
    }
    for (const cost of bills.due()) entered += cost.usd;
  }
  expect(entered).toBeCloseTo(usd, 12);
});
