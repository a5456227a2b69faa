/*
 * Checks `People` together with the real `Seats`: first who owns a person's plan, then who holds a
 * tile. Each test builds its own office, whose two lists record in order which plans were ended
 * and who was sent back.
 */
import { expect, test } from "vitest";
import { Seats } from "../crew/seats";
import { People, type Plan } from "./people";
import { PLACES } from "./places";

function office() {
  const seats = new Seats();
  const back: string[] = [];
  // No figures are needed, since plans and claims go by key alone.
  const people = new People(new Map(), seats, (key) => back.push(key));
  const ended: string[] = [];
  const plan = (name: string): Plan => ({ ended: (key) => ended.push(`${name}: ${key}`) });
  return { seats, people, back, ended, plan };
}

test("whoever takes somebody over ends what was planned before, and only the last plan sends them back", () => {
  const { people, back, ended, plan } = office();
  const [coffee, drill] = [plan("coffee"), plan("drill")];
  people.take("ann", coffee);
  people.take("ann", drill);
  expect(ended).toEqual(["coffee: ann"]);
  // Coffee no longer holds ann, so its late `finish` must neither send her back nor end the drill.
  people.finish("ann", coffee);
  expect(back).toEqual([]);
  people.finish("ann", drill);
  // A plan that finishes by itself isn't told so: `ended` has no entry for the drill.
  expect([ended, back]).toEqual([["coffee: ann"], ["ann"]]);
  people.take("ann", coffee);
  people.callBack("ann");
  expect([ended.at(-1), back]).toEqual(["coffee: ann", ["ann", "ann"]]);
});

test("nobody is sent where somebody else stands or is expected, nor where one can't get to", () => {
  const { seats, people } = office();
  const { kanban } = PLACES;
  const planner = seats.claim("ann", "whiteboard");
  const first = people.claim("bob", kanban);
  expect(first).not.toMatchObject({ x: planner.x, y: planner.y });
  // Bob's tile is the only one offered, so there is nothing to fall back on.
  expect(people.claim("boy", [first!])).toBeNull();
  expect(people.claimNear("boy", first!)).not.toEqual({ x: first!.x, y: first!.y });
  expect(people.claim("boss", [{ x: 1, y: 15 }])).toBeNull();
  people.leave("bob");
  expect(people.claim("boy", [first!])).toEqual(first);
  // An agent that comes to plan doesn't stand in the office boy either.
  const others = ["cleo", "dev", "eli"].map((key) => seats.claim(key, "whiteboard"));
  expect(others.some(({ x, y }) => x === first!.x && y === first!.y)).toBe(false);
});
