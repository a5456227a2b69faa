/*
 * Runs a whole trip in steps of 20 ms and adds up how long each mode lasts.
 */
import { expect, test } from "vitest";
import { Trip } from "./trip";

test("somebody rides in, walks to the door, and leaves again only once they are done inside", () => {
  const trip = new Trip(() => 1);
  const lasted: Record<string, number> = {};
  const run = (until: string) => {
    for (let t = 0; trip.mode !== until && t < 20_000; t += 20) {
      lasted[trip.mode] = (lasted[trip.mode] ?? 0) + 20;
      trip.update(20);
    }
    return trip.mode;
  };
  expect(run("inside")).toBe("inside");
  trip.update(60_000);
  expect([trip.mode, trip.rider, trip.scooter.x]).toEqual(["inside", { x: 144, y: 276 }, 120]);
  trip.finish();
  expect(run("gone")).toBe("gone");
  // The ride covers 384 pixels at 0.1 a ms, so 3840; the walk needs 31 / 0.04 = 775, which takes
  // 39 steps, so 780.
  expect(lasted).toEqual({ ride: 3840, park: 500, walk: 780, return: 780, mount: 400, leave: 6240 });
});
