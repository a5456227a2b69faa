/*
 * Checks the ramp's timetable by asking for frames at chosen times, with no real clock or drawing.
 */
import { expect, test } from "vitest";
import { GitRamp } from "./gitRamp";

const POINTS = { hatch: { x: 104, y: 266 }, crate: { x: 90, y: 288 }, wallY: 272, laneY: 307, left: -264, right: 744 };
/** 100 pixels from the hatch: it hops for 600 ms and lands after 1,200. */
const DESK = { x: 104, y: 166 };

test("a parcel lands in the crate, is picked up by a scooter and leaves with it", () => {
  const ramp = new GitRamp(POINTS);
  ramp.add("push", DESK, 0);
  const at = (now: number) => {
    const { parcels, scooters } = ramp.frame(now);
    return [...parcels.map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`), ...scooters.map(({ mode }) => mode)];
  };
  expect(at(780)).toEqual(["104,272"]);
  expect(at(1200)).toEqual(["94,292"]);
  expect(at(1400)).toEqual(["94,292", "ride"]);
  // Landing at 1,200 plus 1,600 makes the scooter stop at 2,800. It leaves at 3,200 and is last
  // seen at 5,100.
  expect(at(2800)).toEqual(["94,292", "park"]);
  expect(at(3080)).toEqual(["124,296", "park"]);
  expect(at(5100)).toEqual(["738,296", "leave"]);
  expect(at(5101)).toEqual([]);
});

test("what lands before the scooter rides along; the next scooter comes when that one has gone", () => {
  const ramp = new GitRamp(POINTS);
  // They land at 1,200, 2,100 and 2,900. The third misses the stop at 2,800, and its scooter waits
  // until 5,100 plus 1,500 for the ride in.
  for (const began of [0, 900, 1700]) ramp.add("commit", DESK, began);
  const stops: number[] = [];
  // A stop lasts 400 ms, so the gap asked for counts it once.
  for (let now = 0; now < 9000; now += 10)
    if (ramp.frame(now).scooters.some(({ mode }, i, all) => mode === "park" && i === all.length - 1))
      if (now - (stops.at(-1) ?? -1000) > 400) stops.push(now);
  expect(stops).toEqual([2800, 6600]);
});

test("more than the courier can carry is dropped, and all goes at once when it is put away", () => {
  const ramp = new GitRamp(POINTS);
  for (let i = 0; i < 9; i++) ramp.add("pr", DESK, 0);
  expect(ramp.size).toBe(6);
  ramp.clear();
  // Without the clearing, six parcels would lie in the crate and a scooter would be on its way by
  // now.
  expect(ramp.frame(2300)).toEqual({ parcels: [], scooters: [] });
});
