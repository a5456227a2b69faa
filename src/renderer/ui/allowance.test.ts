/*
 * Checks a limit without a reading, one resetting exactly now, whose 99 becomes 0, and levels
 * around 70 and 90.
 */
import { expect, test } from "vitest";
import { limitView } from "./allowance";

const MIN = 60_000;

test("readings", () => {
  expect(limitView(null, 0)).toEqual({ pct: null, level: "ok", reset: "" });
  expect(limitView({ pct: 99, resetsAt: 5 }, 5)).toEqual({ pct: 0, level: "ok", reset: "reset" });
  expect([69.9, 70, 90].map((pct) => limitView({ pct, resetsAt: MIN }, 0).level)).toEqual(["ok", "warn", "hot"]);
});
