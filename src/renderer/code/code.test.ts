/*
 * Pins down the pure helpers behind the code view: which repositories get a chip, where divider
 * lines fall among commits, which old lines a selection covers, and what is said of a diff that
 * looks empty. The helpers are called directly with small literals, so nothing is rendered.
 */
import { expect, test } from "vitest";
import type { HistoryPage } from "../../shared/code";
import { emptyDiff, replacedLines } from "./changes/diff";
import { hireDividers } from "./changes/hired";
import { chipsOf, pickRepo } from "./repos";

test("the picked repository always has a chip, and a lost one gives way to the first", () => {
  const repos = ["a", "b", "c"].map((name) => ({ name, branch: "main", dirty: 0 }));
  const names = (list: { name: string }[]) => list.map((repo) => repo.name).join("");
  // Joins names into strings, so ["ac", "b"] reads as a and c shown with b behind them. Picking c
  // moves it into the second place, and with two repositories nothing is left over.
  const chips = (picked: string, count = 3) => {
    const { shown, more } = chipsOf(repos.slice(0, count), picked);
    return [names(shown), names(more)];
  };
  expect([chips("a"), chips("c"), chips("b", 2)]).toEqual([
    ["ab", "c"],
    ["ac", "b"],
    ["ab", ""],
  ]);
  expect([pickRepo(repos, "c")?.name, pickRepo(repos, "gone")?.name, pickRepo([], "c")]).toEqual(["c", "a", undefined]);
});

const none = undefined;
/**
 * The 700 ms matter: HIRED - 700 is the start of the same second and counts as since, while HIRED
 * - 1700 lies in the second before.
 */
const HIRED = 1_700_000_000_700;

test.each([
  // A commit of the same second counts as made since.
  [
    [HIRED + 5000, HIRED - 700, HIRED - 1700, HIRED - 9000],
    2,
    ["Since ann started · 2", none, "Before ann started · 8", none],
  ],
  [[HIRED - 1700, HIRED - 9000], 0, ["Before ann started · 10", none]],
  [[HIRED + 5000], 1, ["Since ann started · 1"]],
])("commits at %j of an agent in place", (times, count, lines) => {
  const commits = times.map((at) => ({ at })) as HistoryPage["commits"];
  // The total covers more commits than the page holds, so the older group's number is 10 - 2 = 8
  // in the first case.
  const page = { commits, total: 10, more: true, sinceHire: { at: HIRED, count } };
  expect(hireDividers(page, "ann")).toEqual([...lines]);
});

test("the old lines under a selection are those of every change it touches", () => {
  const change = (old: [number, number], now: [number, number]) => ({
    originalStartLineNumber: old[0],
    originalEndLineNumber: old[1],
    modifiedStartLineNumber: now[0],
    modifiedEndLineNumber: now[1],
  });
  // Changed, added, removed.
  const changes = [change([3, 4], [3, 3]), change([8, 0], [8, 9]), change([12, 14], [13, 0])];
  expect(replacedLines(changes, 1, 3)).toEqual({ from: 3, to: 4 });
  expect(replacedLines(changes, 8, 9)).toBeUndefined();
  expect(replacedLines(changes, 13, 13)).toEqual({ from: 12, to: 14 });
  // The range runs from the first touched change to the last, 3 to 14, and the addition between
  // them adds no old lines.
  expect(replacedLines(changes, 3, 20)).toEqual({ from: 3, to: 14 });
});

test("a diff without anything to see says why", () => {
  expect(emptyDiff({ original: "a\nb", current: "a\r\nb" })).toBe("Only the line ends differ.");
  expect(emptyDiff({ original: "a\n", current: "a" })).toBeUndefined();
});
