/*
 * Checks car motions, the fleet and speech bubbles as plain state and numbers, with nothing drawn.
 * The motion tests sample a path at chosen times. The fleet tests step time in 10 ms frames and
 * read events, claimed lane stretches and poses in between. The last two feed shouts and bubble
 * placement by hand.
 */
import { describe, expect, test } from "vitest";
import { Fleet, pickSlot } from "./fleet";
import { carDoorPoint, flickDeparture, PARKED_H, spinArrival } from "./motion";
import { bubbles, Shouts } from "./shouts";

const LOT = { doorX: 144, laneY: 312, slotY: 290, left: -264, right: 744 };

/** Advances by frames of 10 ms until `done` or the time is up; answers the time and the events. */
function run(fleet: Fleet, ms: number, done: (events: string[]) => boolean = () => false) {
  const events: string[] = [];
  for (let t = 10; t <= ms; t += 10) {
    events.push(...fleet.update(10).map(({ type, key }) => `${type} ${key}`));
    if (done(events)) return { t, events };
  }
  return { t: ms, events };
}

describe("a car's way", () => {
  // For slot 92 the slide covers 0.23 * 1050 / 2 = 120.75 px, so the cruise from -264 to -28.75
  // takes about 1023 ms; 1050 of slide and 220 of settling make it 2293.
  test.each([
    [92, 2290],
    [196, 2750],
    [40, 2070],
    [248, 2970],
  ])("to the slot at %i takes about %i ms and ends in it, turned all the way round", (slotX, ms) => {
    const motion = spinArrival(LOT, slotX);
    expect(Math.abs(motion.total - ms)).toBeLessThan(12);
    const end = motion.at(motion.total);
    expect([end.x, end.y]).toEqual([expect.closeTo(slotX), expect.closeTo(LOT.slotY)]);
    expect(end.h).toBeCloseTo(PARKED_H - 2 * Math.PI);
  });

  test("away starts in the slot and ends at the road's end", () => {
    const motion = flickDeparture(LOT, 92, PARKED_H);
    expect(Math.abs(motion.total - 2090)).toBeLessThan(15);
    expect(motion.at(0).x).toBeCloseTo(92);
    expect(motion.at(motion.total)).toMatchObject({ x: expect.closeTo(LOT.right), y: LOT.laneY, h: expect.closeTo(0) });
  });

  test("its passenger steps out on the building's side", () => {
    // At heading 0 the door is 2 ahead and 8 to the left, at (102, 282), and the feet land 6
    // further down.
    expect(carDoorPoint(100, 290, 0)).toEqual({ x: 102, y: 288 });
  });
});

describe("the fleet", () => {
  test("four cars park beside the door, the nearest places first", () => {
    const fleet = new Fleet(LOT);
    expect(["a", "b", "c", "d", "e"].map((key) => fleet.arrive(key, 0))).toEqual([true, true, true, true, false]);
    expect([...fleet.visits.values()].map(({ slot }) => slot)).toEqual([0, 1, 2, 3]);
    expect(pickSlot([92, 196, 40, 248], new Set([1, 3]), 144)).toBe(0);
    expect(fleet.arrive("a", 0)).toBe(true);
    expect(fleet.visits.size).toBe(4);
  });

  test("cars called at once never drive through one another", () => {
    const fleet = new Fleet(LOT);
    const keys = ["a", "b", "c", "d"];
    for (const key of keys) fleet.arrive(key, 0);
    const gaps: number[] = [];
    for (let t = 0; t < 6000; t += 10) {
      fleet.update(10);
      const cars = keys.map((key) => fleet.visits.get(key)!.pose);
      for (const [i, car] of cars.entries())
        for (const other of cars.slice(i + 1)) gaps.push(Math.hypot(car.x - other.x, (car.y - other.y) * 2));
    }
    expect(Math.min(...gaps)).toBeGreaterThan(24);
  });

  test("the door opens after parking, and the car goes when its passenger is back", () => {
    const fleet = new Fleet(LOT);
    fleet.arrive("a", 0);
    expect(fleet.wayRanges()).toEqual([{ from: -264, to: 132 }]);
    const { t } = run(fleet, 5000, (events) => events.includes("door a"));
    // The car parks in the frame at 2300 ms and the door takes 420 more, which gives 2720.
    expect(Math.abs(t - 2710)).toBeLessThan(30);
    expect([fleet.busy(), fleet.wayRanges()]).toEqual([false, []]);
    fleet.leave("a");
    expect(fleet.arrive("a", 0)).toBe(false);
    // One frame is enough to start boarding because the door event was already sent. The claimed
    // stretch flips from the way in to the way out, from 92 - 40 = 52 to the road's end.
    fleet.update(10);
    expect(fleet.wayRanges()).toEqual([{ from: 52, to: 744 }]);
    expect(run(fleet, 5000).events).toEqual(["gone a"]);
    expect(fleet.has("a")).toBe(false);
  });

  test("a subagent that ends on its way never steps out", () => {
    const fleet = new Fleet(LOT);
    fleet.arrive("a", 0);
    // The car still drives in and parks; once the door's time is up, the flag makes it board
    // instead of sending the event.
    fleet.leave("a");
    expect(run(fleet, 8000).events).toEqual(["gone a"]);
  });
});

test("a shout keeps its text and time, and ends with its speaker", () => {
  const shouts = new Shouts();
  let here = true;
  const at = () => (here ? { x: 1, y: 2 } : null);
  shouts.say("a", "HELP!", 1000, at);
  // The frame in which it is said may be the first one for long.
  shouts.update(5000);
  shouts.update(900);
  shouts.say("a", "OTHER", 1000, at);
  // The first frame cost nothing and the second left 100 ms. The other text was refused because
  // its id was still speaking.
  expect(shouts.active()).toEqual([{ text: "HELP!", x: 1, y: 2 }]);
  shouts.update(200);
  expect(shouts.size).toBe(0);
  shouts.say("a", "OTHER", 1000, at);
  here = false;
  shouts.update(1);
  expect(shouts.size).toBe(0);
});

test("what is said stands beside names and other bubbles, within the view, and near who says it", () => {
  const placed = (x: number, ...names: { x: number; y: number; w: number; h: number }[]) =>
    bubbles(
      ["Any blockers?", "ETA?"].map((text) => ({ text, x, y: 50 })),
      { names, view: { x: 0, y: 0, w: 200, h: 200 } },
    ).map(({ area, tail }) => [area.x, area.y, tail]);
  // Both want y 50. The second may go down by 6 at most, too little to clear the first, so it goes
  // up by a bubble's height, 11.
  expect(placed(100)).toEqual([
    [71, 50, 100],
    [90, 39, 100],
  ]);
  expect(placed(100, { x: 80, y: 47, w: 30, h: 7 }).map(([, y]) => y)).toEqual([54, 36]);
  // Both tails are in sight, so the bubble, 59 wide, is held 1 px inside the view: at 1, and at
  // 200 - 59 - 1 = 140.
  expect([placed(10)[0]![0], placed(195)[0]![0]]).toEqual([1, 140]);
  // Who is out of sight isn't heard.
  expect(placed(-40)[0]![0]).toBe(-69);
  // Better hidden than far away.
  expect(placed(100, { x: 0, y: 0, w: 200, h: 200 })[0]![1]).toBe(50);
});
