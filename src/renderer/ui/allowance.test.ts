import { expect, test } from "vitest";
import { limitView, shortCount, untilReset } from "./allowance";

const MIN = 60_000;

test("times until a reset", () => {
  const after = [0, 0.5, 59.9, 60, 47 * 60 + 59, 48 * 60 + 61].map((minutes) => untilReset(minutes * MIN + 1, 1));
  expect(after).toEqual(["now", "<1m", "59m", "1h 0m", "47h 59m", "2d 1h"]);
});

test("readings", () => {
  expect(limitView(null, 0)).toEqual({ pct: null, level: "ok", reset: "" });
  expect(limitView({ pct: 99, resetsAt: 5 }, 5)).toEqual({ pct: 0, level: "ok", reset: "reset" });
  expect([69.9, 70, 90].map((pct) => limitView({ pct, resetsAt: MIN }, 0).level)).toEqual(["ok", "warn", "hot"]);
});

test("token counts", () => {
  expect([999.6, 1000, 1234, 9990, 12_345, 999_499, 999_500, 1_250_000].map(shortCount)).toEqual([
    "1000",
    "1k",
    "1.2k",
    "10k",
    "12k",
    "999k",
    "1M",
    "1.3M",
  ]);
});
