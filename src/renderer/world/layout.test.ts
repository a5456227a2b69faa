/*
 * Pins the floor plan as text and checks the routes that findPath finds on it, nearly all of them
 * from the door. Moving a piece or a seat changes the plan's text and can change the routes too.
 */
import { describe, expect, test } from "vitest";
import { OFFICE, retinueSpot, type Tile } from "./layout";
import { findPath } from "./path";

const { map, door } = OFFICE;
const route = (from: Tile, to: Tile) => findPath(map, from, to);
/**
 * A missing route becomes undefined, which no expected text equals.
 */
const words = (tiles: Tile[] | null) => tiles?.map(({ x, y }) => `${x},${y}`).join(" ");

test("the plan", () => {
  expect(OFFICE.rows.join("\n")).toBe(
    `#FFFFFFFFFFFFFFFFF#FFFFFFFFFF#
#FFFFFFFFFFFFFFFFF#FFFFFFFFFF#
#XwwwwwwwwwwwXwwwX#XbbbbbbbXX#
#wXXwwXXwwXXwwXXwwbbbbbbbbbbb#
#wSwwwSwwwSwwwSwwwbbSbSbSbbbb#
#wwwwwwwwwwwwwwwww#bbbbbbXXbb#
#wwwwwwwwwwwwwwwww#bbbbbbXXbb#
#wXXwwXXwwXXwwXXww#bbbbbbbbbb#
#wSwwwSwwwSwwwSwww#XbbSSSSbbX#
#wwwwwwwwwwwwwwwww#bbbbbbbbbb#
#wwwwSwSwSwwwwwwwwbbbbbXXbbbb#
#wwwwXXXXXXwwwwwwwbbbbSSSSbbb#
#wwwwXXXXXXwwwwwww#bbbbbbbbbb#
#wwwwSwSwSwwwwwwww#kkkkkkkkkk#
#XwwwwwwwwwwwwwwXX#kXkkkkkkkX#
#wXwwwwwwwwwwwwwww#kkkXXXXXXX#
########EE####################`,
  );
});

describe("routes", () => {
  test("the way to the first desk and back", () => {
    // A route leaves out its start and includes its goal. These 18 tiles are the least possible, 6
    // across and 12 up, and the text also fixes which of several equally short ways is taken.
    const there = "8,15 8,14 7,14 6,14 5,14 4,14 4,13 4,12 4,11 4,10 4,9 4,8 4,7 4,6 4,5 4,4 3,4 2,4";
    expect(words(route(door, { x: 2, y: 4 }))).toBe(there);
    expect(words(route({ x: 2, y: 4 }, door))).toMatch(/^2,5 2,6 3,6 4,6 .* 4,15 5,15 6,15 7,15 8,15 8,16$/);
    expect(route(door, { x: 23, y: 8 })).toHaveLength(23);
    expect(route(door, { x: 24, y: 4 })).toHaveLength(28);
  });

  test("every seat and standing spot can be reached, and no route crosses a seat", () => {
    const gathered = OFFICE.desks.flatMap((desk) => [0, 1, 2, 3, 4, 5].map((n) => retinueSpot(desk, n)!));
    const { desks, interns, sofas, whiteboard, shelf, overflow } = OFFICE;
    const spots = [desks, interns, sofas, whiteboard, shelf, ...Object.values(overflow), gathered].flat();
    for (const spot of spots) {
      const tiles = route(door, spot);
      expect(tiles, `${spot.x},${spot.y}`).not.toBeNull();
      // The last tile is left out because a seat is marked "S", which isn't walkable, though a
      // route may end there.
      for (const tile of tiles!.slice(0, -1)) expect(map.walkable(tile)).toBe(true);
    }
    expect(retinueSpot(OFFICE.desks[0]!, 6)).toBeNull();
  });

  // The corner is floor itself, but plant, bin and walls close it in; the street lies below the
  // last row, which counts as wall.
  test.each([
    ["a desk", { x: 2, y: 3 }],
    ["the wall", { x: 5, y: 0 }],
    ["the street", { x: 8, y: 17 }],
    ["the corner behind the bin", { x: 1, y: 15 }],
  ])("no way leads to %s", (_, to) => {
    expect(route(door, to)).toBeNull();
  });

  test("staying is an empty route", () => {
    expect(route({ x: 2, y: 4 }, { x: 2, y: 4 })).toEqual([]);
  });
});
