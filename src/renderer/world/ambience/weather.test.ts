/*
 * Runs the weather through a long seeded stretch and checks its order and shares, then checks the
 * light at the borders of the day's phases.
 */
import { expect, test } from "vitest";
import { rng } from "../paint";
import { outsideLight, phaseOf } from "./light";
import { Spells } from "./weather";

test("rain comes out of clouds and goes back to them, and is the shortest of the three", () => {
  const spells = new Spells(rng(7));
  const minutes = { clear: 0, cloud: 0, rain: 0 };
  // About two weeks in steps of a minute. Even the shortest spell lasts four, so no change can
  // slip by between two looks.
  for (let minute = 0; minute < 20_000; minute++) {
    const before = spells.now;
    spells.tick(60_000);
    minutes[spells.now]++;
    if (before !== spells.now) expect([before, spells.now]).toContain("cloud");
  }
  expect(minutes.rain).toBeGreaterThan(0);
  expect(minutes.clear).toBeGreaterThan(minutes.cloud);
  expect(minutes.cloud).toBeGreaterThan(minutes.rain);
});

test("the hour's light, and the weather's grey by day", () => {
  expect([4, 5, 8, 17, 20].map(phaseOf)).toEqual(["night", "dawn", "day", "dusk", "night"]);
  const grey = (hour: number) => (["clear", "cloud", "rain"] as const).map((at) => outsideLight(hour, at).dim.alpha);
  const [clear, cloud, rain] = grey(12);
  expect(clear).toBe(0);
  expect(rain).toBeGreaterThan(cloud!);
  // At night the dimming is one fixed light, so the three weathers give a single value.
  expect(new Set(grey(23)).size).toBe(1);
});
