/*
 * Checks the tile tree from layout to pointer. Most results are compared as the one-line drawing
 * that `drawn` makes of a tree, while `rectsOf` and `splitsOf` serve where sizes, shares or
 * positions matter. Several tests start from the same `square` tree, which works because each
 * operation returns a new tree or the untouched old one. `toBe` on a tree therefore checks that
 * nothing was copied, where `toEqual` only checks that it looks the same.
 */
import { expect, test } from "vitest";
import { zoneAt } from "./drop";
import {
  add,
  addAll,
  collapse,
  even,
  keepOnly,
  leaf,
  neighbour,
  place,
  rectsOf,
  remove,
  resizeAt,
  split,
  splitsOf,
  type Tree,
  tilesOf,
} from "./tiling";

/** A tree in one line: "(a|b)" lie side by side, "(a/b)" above each other. */
function drawn(node: Tree): string {
  if (!node) return "";
  if (node.kind === "leaf") return node.tile;
  // A share other than a half is written in whole percent after the first side, so 0.3 gives
  // "(a30|b)" and an even split has no number.
  const share = node.at === 0.5 ? "" : String(Math.round(node.at * 100));
  return `(${drawn(node.a)}${share}${node.dir === "row" ? "|" : "/"}${drawn(node.b)})`;
}
/**
 * The alphabet ends at ten letters, so a count above 10 would still give ten names.
 */
const names = (count: number) => [..."abcdefghij"].slice(0, count);

// Each case gives the count, the tiles in each row from the top, and the number of rows. Five
// tiles make ceil(5 / 3) = 2 rows of at least two, and the one left over goes to the first: [3,
// 2]. Up to four tiles are divided by 2 instead, so three become [2, 1].
test.each([
  [0, [], 0],
  [1, [1], 1],
  [2, [2], 1],
  [3, [2, 1], 2],
  [5, [3, 2], 2],
  [7, [3, 2, 2], 3],
  [8, [3, 3, 2], 3],
  [10, [3, 3, 2, 2], 4],
])("%d tiles lie evenly in rows of %j", (count, rows, high) => {
  const placed = rectsOf(even(names(count)));
  expect(placed.map(({ tile }) => tile)).toEqual(names(count));
  // Tiles of one row take over the same `y` unchanged when the row is cut, so exact equality is
  // enough to group them.
  const tops = [...new Set(placed.map(({ rect }) => rect.y))];
  expect(tops.map((top) => placed.filter(({ rect }) => rect.y === top).length)).toEqual(rows);
  for (const { rect } of placed) {
    // Widths come from nested cuts: of three tiles the first gets 1/3 and the second half of the
    // remaining 2/3, so rounding needs a tolerance.
    expect(rect.w).toBeCloseTo(1 / rows[tops.indexOf(rect.y)]!);
    expect(rect.h).toBeCloseTo(1 / high);
  }
});

test("what is added finds room: agents in the half of the largest tile, a shell along the bottom", () => {
  // Tile b splits a's place side by side. Then a and b are equally large and the first one wins,
  // so c goes there, below a, because a half is 0.5 wide and 1 high. The second b is skipped as
  // already present.
  const three = addAll(null, ["a", "b", "c", "b"]);
  expect(drawn(three)).toBe("((a/c)|b)");
  // A shell doesn't divide the largest tile: it goes below the whole tree, which keeps 68 percent
  // of the height.
  expect(drawn(add(three, "term:1"))).toBe("(((a/c)|b)68/term:1)");
  expect(drawn(add(null, "term:1"))).toBe("term:1");
  // Added once more, it moves.
  expect(drawn(add(three, "a"))).toBe("((c/a)|b)");
});

/**
 * a fills the left 30 percent; b and c share the right 70 percent, each half as high as the
 * window.
 */
const square = split("row", leaf("a"), split("col", leaf("b"), leaf("c")), 0.3);

// A target that isn't in the tree makes `place` ignore the zone and look for room as `add` does.
// In the center two tiles of the grid swap, while a new one cuts the target across its longer
// side: a is 0.3 by 1, so d goes below it, and b is 0.7 by 0.5, so d goes beside it. In the last
// case a leaves its old split, and the share of 30 goes with it.
test.each([
  ["a", "a", "left", "(a30|(b/c))"],
  ["d", "gone", "top", "(a30|((b|d)/c))"],
  ["a", "c", "center", "(c30|(b/a))"],
  ["d", "a", "center", "((a/d)30|(b/c))"],
  ["d", "b", "center", "(a30|((b|d)/c))"],
  ["d", "b", "left", "(a30|((d|b)/c))"],
  ["d", "b", "bottom", "(a30|((b/d)/c))"],
  ["a", "c", "top", "(b/(a/c))"],
] as const)("%s dropped on %s at its %s", (tile, target, zone, result) => {
  expect(drawn(place(square, tile, target, zone))).toBe(result);
});

test("a share stays where both sides can be seen, and a path that leads nowhere changes nothing", () => {
  // Path [1] leads to the split of b and c, which `splitsOf` lists second because a split comes
  // before those inside it.
  const shares = [0.05, 0.95, 0.6].map((share) => splitsOf(resizeAt(square, [1], share))[1]!.at);
  expect(shares).toEqual([0.12, 0.88, 0.6]);
  // The first turn ends at leaf a, so the rest of the path is dropped. The splits passed on the
  // way are still copied, hence `toEqual` and not `toBe`.
  expect(resizeAt(square, [0, 1], 0.6)).toEqual(square);
});

test("a tile that shows elsewhere leaves its place to its neighbour, and finds it again", () => {
  const hidden = collapse(square, "b");
  expect(rectsOf(hidden).find(({ tile }) => tile === "c")!.rect).toMatchObject({ y: 0, h: 1 });
  // b stays in the tree with a share of 0; only the split that holds it changes.
  expect(splitsOf(hidden).map(({ at }) => at)).toEqual([0.3, 0]);
  // The tree that was passed in still has the old 0.5, which is what b gets back when it is drawn
  // from there again.
  expect(splitsOf(square).map(({ at }) => at)).toEqual([0.3, 0.5]);
  expect(collapse(square, "gone")).toBe(square);
});

test("what goes leaves its place to its neighbour; nothing else is made anew", () => {
  // The split of b and c dissolves into c, while the outer split keeps its 30 percent.
  expect(drawn(remove(square, "b"))).toBe("(a30|c)");
  expect(remove(square, "gone")).toBe(square);
  expect(keepOnly(square, () => false)).toBeNull();
  expect(tilesOf(keepOnly(square, (tile) => tile !== "a"))).toEqual(["b", "c"]);
});

// Five tiles stand as a, b, c over d, e, so the columns of the two rows don't line up.
test("the arrow keys lead to the tile beside this one", () => {
  const grid = even(names(5));
  const to = (tile: string) =>
    (["left", "right", "top", "bottom"] as const).map((side) => neighbour(grid, tile, side) ?? "-").join("");
  // The letters stand for left, right, top and bottom, with "-" where there is no tile. Below b
  // its middle, 0.5, lies right on the border of d and e; both match within the tolerance, and d
  // is found first.
  expect(names(5).map(to)).toEqual(["-b-d", "ac-d", "b--e", "-ea-", "d-c-"]);
});

// The tile is 100 by 100, so the numbers are pixels and percent alike. 27 and 29 lie on either
// side of the border between edge and center, and 10, 10 is equally near to two edges, where the
// left one wins.
test.each([
  [50, 50, "center"],
  [10, 10, "left"],
  [95, 50, "right"],
  [50, 27, "top"],
  [50, 29, "center"],
  [60, 90, "bottom"],
])("a pointer at %d, %d of a tile drops at its %s", (x, y, zone) => {
  // The tile starts at 100, 200 and not at zero, so the result also depends on the pointer being
  // measured from the tile's own corner.
  expect(zoneAt({ left: 100, top: 200, width: 100, height: 100 }, 100 + x, 200 + y)).toBe(zone);
});
