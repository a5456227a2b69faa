/*
 * Runs readings through `stateOf` and `liquidOf` and sums up share, height and leak in a line.
 */
import { expect, test } from "vitest";
import { liquidOf, stateOf } from "./tank";

test("a tank shows what is left: full after a reset, empty and leaking when it is used up", () => {
  const [now, soon] = [1000, 2000];
  const tank = (pct: number, resetsAt = soon) => {
    const state = stateOf({ pct, resetsAt }, now);
    // Of 106 rows the glass has 100, three being lost above and below, so a percent is one row.
    const { h } = liquidOf({ x: 0, y: 0, w: 20, h: 106, label: "", plate: 0, state });
    return `${state.left}% ${h} ${state.urgent ? "leaks" : "holds"}`;
  };
  expect([tank(-5), tank(40), tank(90), tank(130), tank(99, now)]).toEqual([
    "100% 100 holds",
    "60% 60 holds",
    "10% 10 leaks",
    "0% 0 leaks",
    "100% 100 holds",
  ]);
  expect(stateOf(null, now)).toMatchObject({ left: null, urgent: false });
});
