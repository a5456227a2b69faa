import { expect, test } from "vitest";
import { createBills } from "./bills";

type Step =
  /** The program's total has grown by that; an earlier program may have spent it. */
  | { total: number; in?: string; earlier?: true }
  /** Its telemetry tells of a request. */
  | { request: number; in?: string }
  | { clear: string };

test.each<[string, Step[], number]>([
  ["what both tell", [{ total: 0.1 }, { total: 0.2 }, { request: 0.1 }, { request: 0.2 }, { clear: "b" }], 0.3],
  ["telemetry alone, before another conversation", [{ total: 1 }, { request: 1 }, { request: 4 }, { clear: "b" }], 5],
  ["the same, where it comes late", [{ total: 1 }, { clear: "b" }, { request: 1 }, { request: 4 }], 5],
  ["not yet what the total has still to tell", [{ request: 4 }], 0],
  ["both conversations", [{ request: 4 }, { clear: "b" }, { total: 2, in: "b" }, { request: 2, in: "b" }], 6],
  [
    "what an earlier program spent, whose telemetry is gone",
    [{ total: 7, earlier: true }, { request: 2 }, { clear: "b" }],
    9,
  ],
])("money is entered once: %s", (_what, steps, usd) => {
  const bills = createBills();
  let current = "a";
  let entered = 0;
  for (const step of steps) {
    const newest = { t: 1, model: "m" };
    if ("clear" in step) current = step.clear;
    else if ("total" in step) bills.grew(step.in ?? "a", step.total, newest, step.earlier === true);
    else {
      const { request: usd, in: conversation = "a" } = step;
      const request = { id: `${usd} ${conversation}`, at: 1, model: "m", input: 1, output: 1 };
      // The conversation tells of it first, without a price.
      for (const told of [request, { ...request, usd, conversation }, { ...request, usd, conversation }])
        bills.asked([told]);
    }
    for (const cost of bills.due(current)) entered += cost.usd;
  }
  expect(entered).toBeCloseTo(usd, 12);
});
