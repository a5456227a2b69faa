/*
 * Pins down how a path picks its view, how kept fold settings are read back, and how the tab list
 * changes as tabs open and close. The functions under test take plain values and return new ones,
 * so no editor has to load here.
 */
import { expect, test } from "vitest";
import { closeTab, fileShows, openTab, type TabState } from "./fileShows";
import { CONTEXT_KEY, FOLD_KEY, readFold } from "./options";

test.each([
  ["Notes.MD", "markdown"],
  ["index.htm", "html"],
  ["scan.PDF", "pdf"],
  ["report.pdf.txt", "source"],
  ["shots/cart.PNG", "picture"],
  ["logo.svg", "source"],
])("%s shows as %s", (path, shows) => expect(fileShows(path)).toBe(shows));

// Only the exact text "show" unfolds, so "yes" still folds. A context of 7 isn't among 3, 5 and
// 10, and an empty text becomes 0, so both fall back to 3.
test.each([
  [undefined, undefined, true, 3],
  ["show", "10", false, 10],
  ["yes", "7", true, 3],
  ["fold", "", true, 3],
])("fold %s with context %s", (fold, context, folded, lines) => {
  const kept: Record<string, string | undefined> = { [FOLD_KEY]: fold, [CONTEXT_KEY]: context };
  expect(readFold((key) => kept[key])).toEqual({ fold: folded, context: lines });
});

test("a memory that can't be read folds as usual", () => {
  const refuse = () => {
    throw new Error("denied");
  };
  expect(readFold(refuse)).toEqual({ fold: true, context: 3 });
});

/**
 * Each letter is one path: "abc" spreads into three tabs, "" into none.
 */
const tabs = (open: string, active?: string): TabState => ({ open: [...open], active });

test("tabs open at the right, and a closed one gives way to its neighbour", () => {
  expect(openTab(tabs("abc", "c"), "a")).toEqual(tabs("abc", "a"));
  expect(openTab(tabs("ab", "a"), "c")).toEqual(tabs("abc", "c"));
  // "b" stood at index 1, where "c" stands once it is gone. Closing the last tab leaves nothing at
  // its index, so the new last one takes over.
  expect(closeTab(tabs("abc", "b"), "b")).toEqual(tabs("ac", "c"));
  expect(closeTab(tabs("abc", "c"), "c")).toEqual(tabs("ab", "b"));
  expect(closeTab(tabs("a", "a"), "a")).toEqual(tabs("", undefined));
  expect(closeTab(tabs("abc", "a"), "b")).toEqual(tabs("ac", "a"));
  expect(closeTab(tabs("abc", "a"), "x")).toEqual(tabs("abc", "a"));
});
