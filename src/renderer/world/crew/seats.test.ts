/*
 * Checks how `Seats` hands out, keeps and frees places, and how `spread` moves overlapping boxes
 * apart. The seat tests start from an empty `Seats`, so the expected tiles follow from the order
 * of the claims before them.
 */
import { expect, test } from "vitest";
import { OFFICE } from "../layout";
import { POOLS, Seats } from "./seats";
import { spread } from "./spread";

const at = ({ x, y }: { x: number; y: number }) => `${x},${y}`;

test("desks go in the plan's order, then the aisle, then the floor", () => {
  const seats = new Seats();
  // Eight desks and seven places in the aisle make up the pool of 15; the last two claims find it
  // used up and get floor tiles.
  const spots = Array.from({ length: 17 }, (_, i) => at(seats.claim(`a${i}`, "desk")));
  expect([spots[0], spots[7], spots[8]]).toEqual(["2,4", "14,8", "3,5"]);
  expect(new Set(spots).size).toBe(17);
  expect(spots[14]).toBe("15,5");
  expect(Object.values(POOLS).map((pool) => pool.length)).toEqual([15, 10, 17, 12, 13]);
});

test("a desk stays one's own while one is elsewhere, a sofa place does not", () => {
  const seats = new Seats();
  const desk = seats.claim("a", "desk");
  const sofa = seats.claim("a", "lounge");
  // Claiming another purpose gives up the sofa but not the desk, which only `release` frees.
  seats.claim("a", "whiteboard");
  expect(seats.claim("b", "lounge")).toBe(sofa);
  expect(seats.claim("b", "desk")).not.toBe(desk);
  seats.release("a");
  expect(seats.claim("c", "desk")).toBe(desk);
});

test("who stands in the aisle gets the next desk that becomes free, once", () => {
  const seats = new Seats();
  // The first eight get desks, `a8` and `a9` the aisle. The desk `a2` leaves goes to `a8`, whose
  // place at 3,5 is then open for `b`.
  for (let i = 0; i < 10; i++) seats.claim(`a${i}`, "desk");
  expect(seats.moveUp("a8")).toBeNull();
  seats.release("a2");
  expect(seats.moveUp("a3")).toBeNull();
  expect([at(seats.moveUp("a8")!), seats.moveUp("a9")]).toEqual(["10,4", null]);
  expect(at(seats.claim("b", "desk"))).toBe("3,5");
});

test("a sofa place kept for one at its desk is given away when there is no other", () => {
  const seats = new Seats();
  const places = Array.from({ length: 17 }, (_, i) => seats.claim(`a${i}`, "lounge"));
  // All 17 places are held, so `b` can only take over that of somebody at home. `a4` then finds
  // nobody else at home and has to stand on the floor.
  seats.goHome("a4");
  expect(seats.claim("b", "lounge")).toBe(places[4]);
  expect(places).not.toContain(seats.claim("a4", "lounge"));
});

test("a clone sits as near as possible to whom it was cloned from, at a real desk while there is one", () => {
  const seats = new Seats();
  const source = seats.claim("a", "desk", { x: 10, y: 8 });
  expect(at(source)).toBe("10,8");
  // Both 10,4 and 14,8 are four steps from 10,8; in a tie the desk offered first wins.
  expect(at(seats.claim("b", "desk", source))).toBe("10,4");
});

test("six subagents gather at a desk; the seventh, and those of an agent without one, do not", () => {
  const seats = new Seats();
  const desk = OFFICE.desks[0]!;
  const spots = Array.from({ length: 7 }, (_, i) => seats.gather("a", desk, `a/${i}`));
  expect(spots.map((spot) => spot && at(spot))).toEqual(["4,5", "1,5", "4,3", "1,3", "2,2", "3,2", null]);
  // Frees seat number 2, which is then the lowest one open, so `a/8` sits there instead of being
  // turned away.
  seats.release("a/2");
  expect(at(seats.gather("a", desk, "a/8")!)).toBe("4,3");
  expect(seats.gather("b", OFFICE.overflow.desk[0], "b/0")).toBeNull();
});

test("nobody stands where somebody's subagent sits, or sits down where somebody stands", () => {
  const seats = new Seats();
  const desks = Array.from({ length: 8 }, (_, i) => seats.claim(`a${i}`, "desk"));
  const gathered = [0, 1].map((n) => at(seats.gather("a1", desks[1], `a1/${n}`)!));
  const aisle = Array.from({ length: 6 }, (_, i) => at(seats.claim(`b${i}`, "desk")));
  // The aisle's 5,5 is skipped because a subagent of `a1` already sits there.
  expect([...gathered, ...aisle]).toEqual(["8,5", "5,5", "3,5", "7,5", "9,5", "11,5", "13,5", "15,5"]);
  expect(at(seats.gather("a2", desks[2], "a2/0")!)).toBe("12,5");
  // The second seat at this desk would be 9,5, where `b2` stands, so the third is given.
  expect(at(seats.gather("a2", desks[2], "a2/1")!)).toBe("12,3");
});

test("boxes move apart in one direction, the first in it stays, and fixed ones never move", () => {
  const tags = [
    { id: "right", x: 8, y: 0, w: 10, h: 7 },
    { id: "left", x: 0, y: 0, w: 10, h: 7 },
    { id: "touching", x: 18, y: 0, w: 10, h: 7 },
  ];
  expect(Object.fromEntries(spread(tags, 1))).toEqual({ left: 0, right: 7, touching: 0 });
  const bubble = { id: "bubble", x: 0, y: 2, w: 13, h: 12 };
  // From 2 to -12: the bubble's lower edge then meets the upper edge of the tags at 0.
  expect(spread([bubble], -1, tags).get("bubble")).toBe(-14);
  const crowd = Array.from({ length: 12 }, (_, i) => ({ id: `${i}`, x: i, y: 0, w: 20, h: 7 }));
  // All twelve overlap across, so each has to clear those before it, 7 pixels a box.
  expect([...spread(crowd, 1).values()]).toEqual(crowd.map((_, i) => 7 * i));
});
