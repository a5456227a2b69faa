/*
 * Checks `renewed` with titles alone: rows as they stood, the pad as it was read, and the titles
 * that should come out, blank rows included.
 */
import { expect, test } from "vitest";
import { newRow, type Row, renewed } from "./usePad";

test.each<[string, string[], string[], string[]]>([
  ["a row that was just begun between others", ["a", "", "b", ""], ["a", "b"], ["a", "", "b", ""]],
  ["a row that was just emptied", ["", "b", ""], ["b"], ["", "b", ""]],
  ["what another window added", ["a", ""], ["a", "theirs"], ["a", "theirs", ""]],
  ["an emptied pad", ["a", "", "b", ""], [], [""]],
  ["a pad that was just opened", [], ["a"], ["a", ""]],
])("the pad comes again, with %s", (_, before, pad, after) => {
  // Each row gets a fresh id here, so where the lengths match, comparing whole rows also proves
  // that the ids were kept.
  const rows = before.map((title) => newRow({ title }));
  const next: readonly Row[] = renewed(
    rows,
    pad.map((title) => ({ title, done: false, notes: "" })),
  );
  expect(next.map(({ title }) => title)).toEqual(after);
  // The keyboard stays with the row that it is in.
  if (next.length === rows.length) expect(next).toEqual(rows);
});
