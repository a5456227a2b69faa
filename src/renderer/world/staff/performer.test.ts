/*
 * Drives a performer by hand through small slices of time, with nobody about but those a test
 * creates. Each test gives steps, lets some milliseconds pass and then looks at the place, the
 * hands and the words heard.
 */
import { describe, expect, test } from "vitest";
import { Seats } from "../crew/seats";
import type { Tile } from "../layout";
import { People } from "../life/people";
import { Performer } from "./performer";

/**
 * `perform` is protected, so a subclass is needed to call it. Slices of 50 ms matter, as a walk
 * begun in one call only advances from the next.
 */
class Person extends Performer {
  run(ms: number): void {
    for (let t = 0; t < ms; t += 50) this.perform(50);
  }
}

/**
 * Events and spoken lines go into one list, so that a test can check their order among each other.
 */
function office() {
  const people = new People(new Map(), new Seats(), () => {});
  const heard: string[] = [];
  const person = (key: string, start: Tile) =>
    new Person(people, key, start, { event: (word) => heard.push(word), say: (text) => heard.push(text) });
  return { people, heard, person };
}

describe("somebody with steps to act out", () => {
  test("goes there, and says and does what a wait asks as it begins, in order", () => {
    const { heard, person } = office();
    const boy = person("boy", { x: 5, y: 5 });
    boy.give([
      { kind: "walk", to: { x: 5, y: 6 } },
      { kind: "wait", ms: 500, event: "bag", say: "Oh" },
      { kind: "wait", ms: 0, event: "drop" },
    ]);
    // Still on the way after 200 ms, so the wait that follows must not have been heard.
    boy.run(200);
    expect([boy.free, heard]).toEqual([false, []]);
    boy.run(200);
    expect([boy.at, heard, boy.said]).toEqual([{ x: 5, y: 6 }, ["Oh", "bag"], "Oh"]);
    // Enough for the rest of the 500 ms wait and for the one of 0 ms, which begins and ends within
    // a single call.
    boy.run(700);
    expect([heard.at(-1), boy.free]).toEqual(["drop", true]);
  });

  test("a hold keeps new steps waiting until it ends, by word or after 25 seconds", () => {
    const { heard, person } = office();
    const boy = person("boy", { x: 5, y: 5 });
    boy.carrying = "jar";
    boy.hold();
    // Given after `hold`, which would have cleared any earlier steps.
    boy.give([{ kind: "wait", ms: 100, event: "one" }]);
    boy.run(1000);
    expect(heard).toEqual([]);
    boy.release();
    boy.run(100);
    expect([heard, boy.carrying]).toEqual([["one"], "jar"]);
    boy.hold();
    boy.give([{ kind: "wait", ms: 100, event: "two" }]);
    // The hold ends at 25,000 ms and the step begins in that same call; the other 100 ms leave it
    // time to end.
    boy.run(25_100);
    expect(heard).toEqual(["one", "two"]);
  });

  test("who is stopped on the way ends the step it is in, with empty hands, and can go on from there", () => {
    const { person } = office();
    const boy = person("boy", { x: 5, y: 5 });
    boy.carrying = "bag";
    boy.give([{ kind: "walk", to: { x: 12, y: 5 } }]);
    boy.run(600);
    boy.cancel();
    boy.run(500);
    expect([boy.free, boy.carrying, boy.at.x < 9]).toEqual([true, "", true]);
    boy.give([{ kind: "walk", to: { x: 5, y: 9 } }]);
    boy.run(5000);
    expect(boy.at).toEqual({ x: 5, y: 9 });
  });

  test("stands beside somebody who is there already, or takes the next place of the list", () => {
    const { person } = office();
    const [boy, boss] = [person("boy", { x: 5, y: 5 }), person("boss", { x: 9, y: 5 })];
    boy.give([{ kind: "walk", to: { x: 7, y: 6 } }]);
    boy.run(2000);
    boss.give([{ kind: "walk", to: { x: 7, y: 6 } }]);
    boss.run(3000);
    // The boy has the tile, so the boss gets a neighbouring one, exactly one tile away.
    expect(Math.hypot(boss.at.x - 7, boss.at.y - 6)).toBe(1);
    boss.give([
      {
        kind: "walk",
        to: [
          { x: 7, y: 6 },
          { x: 12, y: 9 },
        ],
      },
    ]);
    boss.run(5000);
    expect(boss.at).toEqual({ x: 12, y: 9 });
  });
});
