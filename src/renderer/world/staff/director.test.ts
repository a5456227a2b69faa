/*
 * Checks what the director plans, how supplies steer it, and who gets noticed by somebody at play.
 * Plans are never performed here: the tests read the events and spoken lines out of the returned
 * steps, and move time on by hand through tick() and supplies.update(). A seeded random source and
 * a fixed speed of 1 make each run repeatable.
 */
import { describe, expect, test } from "vitest";
import { MINUTE } from "../../../shared/times";
import { rng } from "../paint";
import { notices } from "./catching";
import { Choice } from "./choice";
import { Director } from "./director";
import type { Step } from "./performer";
import type { Scene } from "./scene";
import { Supplies } from "./supplies";

/**
 * A quiet office, with nobody to visit or serve. Tests spread it and change only what they are
 * about.
 */
const SCENE: Scene = { working: [], free: [], boy: { x: 9, y: 9 }, boyBusy: false, ritual: null, catchFrom: null };
const beside = (agent: string, x: number) => ({ agent, places: [{ x, y: 5, facing: "left" as const }] });

/**
 * The supplies are handed back along with the director because both must be the same pair:
 * draining them in a test is what changes the plan.
 */
function office(seed = 1) {
  const speed = () => 1;
  const supplies = new Supplies(speed, speed);
  return { supplies, director: new Director(new Choice(rng(seed), speed), supplies) };
}

/**
 * A step without an event yields an empty list, which flatMap drops, so only the events remain, in
 * order.
 */
const events = (steps: readonly Step[]) => steps.flatMap((step) => (step.kind === "wait" && step.event) || []);
const lines = (steps: readonly Step[]) => steps.flatMap((step) => (step.kind === "wait" && step.say) || []);

describe("the office boy", () => {
  // Planning "brew" doesn't refill anything, so the coffee is still low when the water runs low as
  // well. The second plan thus shows that water goes before coffee.
  test("sees to what runs low before any chore, and to an order before that", () => {
    const { director, supplies } = office();
    for (let i = 0; i < 6; i++) supplies.sip("coffee");
    supplies.sip("coffee");
    expect(events(director.boy(SCENE, "left"))).toEqual(["brew"]);
    supplies.update(8.1 * MINUTE, 0, 3);
    expect(events(director.boy(SCENE, "left"))).toEqual(["swapOut", "fill", "takeJar", "swapIn"]);
    director.order = "bin";
    const [salute, ...rest] = director.boy(SCENE, "left");
    expect(salute).toMatchObject({ pose: "salute", face: "left" });
    expect(events(rest)).toEqual(["bag", "drop"]);
    expect(director.order).toBeNull();
  });

  // Only chores that begin with a walk to a single place are compared. Those that begin with a
  // shuffled list could look different although the chore is the same, so they reset `before`.
  test("brings tea at tea time, and never does the same chore twice running", () => {
    const { director } = office();
    const tea = { ...SCENE, ritual: "chai" as const, free: [beside("ann", 5)] };
    expect(events(director.boy(tea, "left"))).toEqual(["tray", "drop"]);
    let before = "";
    for (let i = 0; i < 60; i++) {
      const [first] = director.boy(SCENE, "left");
      const now = JSON.stringify(first);
      const alone = first?.kind === "walk" && !Array.isArray(first.to);
      if (alone) expect(now).not.toBe(before);
      before = alone ? now : "";
    }
  });
});

describe("the supervisor", () => {
  test("leaves agents in peace: none twice in five minutes, and no two in two and a half", () => {
    const { director } = office();
    const scene = { ...SCENE, working: [beside("ann", 5), beside("bob", 9)] };
    const visits: { minute: number; to: unknown }[] = [];
    for (let minute = 0; minute < 240; minute++) {
      const { kind, steps } = director.supervisor(scene);
      if (kind === "visit") visits.push({ minute, to: steps[0] });
      director.tick(MINUTE);
    }
    // Without enough visits the comparison below would pass with nothing to compare.
    expect(visits.length).toBeGreaterThan(20);
    visits.forEach(({ minute, to }, i) => {
      for (const later of visits.slice(i + 1))
        expect(later.minute - minute).toBeGreaterThanOrEqual(JSON.stringify(later.to) === JSON.stringify(to) ? 5 : 2.5);
    });
  });

  // Three minutes a turn is longer than the two-minute gap between orders, so only `boyBusy` can
  // be what holds the order back.
  test("orders what is needed, and nothing of a boy who has his hands full", () => {
    const { director, supplies } = office();
    supplies.update(9 * MINUTE, 0, 3);
    const { kind, steps } = director.supervisor(SCENE, "order");
    expect([kind, lines(steps), director.order]).toEqual(["order", ["Refill the cooler!"], "refill"]);
    director.tick(3 * MINUTE);
    for (let i = 0; i < 100; i++) {
      expect(director.supervisor({ ...SCENE, boyBusy: true }).kind).not.toBe("order");
      director.tick(3 * MINUTE);
    }
  });
});

// The half-filled new jar is lost when the old one is put back, and the water returns to about
// 0.1.
test("a change of the jar that is cut short leaves the old one there, and no tap running", () => {
  const { supplies } = office();
  supplies.update(9 * MINUTE, 100, 3);
  supplies.takeJar();
  supplies.openTap();
  supplies.update(0, 1100, 0);
  expect(supplies.levels()).toMatchObject({ jar: false, filling: 0.5 });
  supplies.putBack();
  expect(supplies.levels()).toMatchObject({ jar: true, filling: null });
  expect(supplies.water).toBeCloseTo(0.1);
  supplies.newJar();
  supplies.update(0, 450, 0);
  expect(supplies.levels().water).toBeCloseTo(0.5);
});

// Distance 6 still counts, so x 18 is "behind" and x 17 is "out". Straight beside him, at 24, 2,
// the product is 0, which counts as seen.
test.each([
  [{ x: 19, y: 5 }, "behind"],
  [{ x: 18, y: 5 }, "behind"],
  [{ x: 17, y: 5 }, "out"],
  [{ x: 24, y: 2 }, "sees"],
  [{ x: 27, y: 7 }, "sees"],
] as const)("at play and looking right, the boy on 24, 5 has somebody on %j: %s", (comer, answer) => {
  expect(notices({ x: 24, y: 5 }, "right", comer)).toBe(answer);
});
