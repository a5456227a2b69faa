/*
 * Each reading is worth 1, so a sum tells how many are still kept. The steps build on one another,
 * since each add also drops old readings.
 */
import { expect, test } from "vitest";
import type { Series } from "../../shared/looks/look";
import { DAY, MINUTE } from "../../shared/times";
import { createReadings } from "./readings";

const over = (span: string): Series => ({ id: "n", kind: "request", of: ["output"], op: "sum", over: span });

test("a sum over hours has all of them, however busy the agent was; what nobody can ask for goes", () => {
  const readings = createReadings();
  const add = (count: number, at: number) =>
    readings.add(
      "ann",
      Array.from({ length: count }, () => ({ kind: "request", at, v: { output: 1 } }) as const),
      at,
    );
  const sum = (span: string, now: number) => readings.values("ann", [over(span)], now).n;
  add(800, 0);
  add(700, 2 * 60 * MINUTE);
  expect(sum("mins:180", 2 * 60 * MINUTE)).toBe(1500);
  expect(sum("last:500", 2 * 60 * MINUTE)).toBe(500);
  add(100, DAY + MINUTE);
  // The 800 from time 0 are over a day old and gone; 700 and 100 remain.
  expect(sum("mins:1440", DAY + MINUTE)).toBe(800);
  // The newest stay, however old they are.
  add(1, 9 * DAY);
  // Of 801 only the last is recent, yet just 301 go.
  expect(sum("last:500", 9 * DAY)).toBe(500);
  readings.forget("ann");
  // Null, not 0: nothing is known.
  expect(sum("last:500", 9 * DAY)).toBeNull();
});
