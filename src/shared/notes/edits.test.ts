/*
 * Runs the edits of the notes window on small notes. Enter and retyped bullets work at a cursor or
 * on one line, while indenting, ticking and carrying marks take line indexes from 0 and give back
 * the whole note.
 */
import { expect, test } from "vitest";
import { carryMarks, childLines, continueList, indentUnder, tickLine, typedAgain } from "./edits";

/** The text with "|" where the cursor is, before Enter and after it. */
test.each([
  ["  * [X] one|", "  * [X] one\n  * [ ] |"],
  ["- one| two", "- one\n- | two"],
  ["- one| two (todo#1)\nb", "- one (todo#1)\n- | two\nb"],
  ["a\n- [ ] |\nb", "a\n|\nb"],
  ["-| one", undefined],
  ["plain|", undefined],
  ["1. one|", undefined],
])("Enter in %j", (before, after) => {
  // The bar's index is the cursor once the bar is taken out. Without an edit the expected value is
  // undefined, which leaves Enter to do its usual thing.
  const cursor = before.indexOf("|");
  const text = before.replace("|", "");
  const edit = continueList(text, cursor);
  const next = edit && text.slice(0, edit.from) + edit.insert + text.slice(edit.to);
  expect(edit && `${next!.slice(0, edit.cursor)}|${next!.slice(edit.cursor)}`).toBe(after);
});

test("a bullet and a box that stand there already are typed again, and stand there once", () => {
  // Plays the keys one by one: a space is swallowed when typedAgain gives a shorter line. So "- [
  // ] -" goes back to "- [ ] ", and so does "- [ ] [ ]".
  const typed = (start: string, keys: string) =>
    [...keys].reduce((line, key) => (key === " " ? typedAgain(line) : undefined) ?? line + key, start);
  expect(typed("- [ ] ", "- [ ] oil it - [ ] twice")).toBe("- [ ] oil it - [ ] twice");
  expect(typed("  - ", "- oil")).toBe("  - oil");
  expect(typed("", "- [ ] [x] a - b")).toBe("- [ ] [x] a - b");
});

test("an item moves in under the one above with all its parts", () => {
  const note = "- a\n\n- b\n  - c\n\t- d\ntext\n- e";
  expect(childLines(note, 2)).toEqual([3, 4]);
  expect(childLines(note, 5)).toEqual([]);
  expect(indentUnder(note, 2)).toBe("- a\n\n  - b\n    - c\n  \t- d\ntext\n- e");
  expect([0, 3, 5].map((line) => indentUnder(note, line))).toEqual([undefined, undefined, undefined]);
});

test("a box is flipped where it stands", () => {
  expect(tickLine("-  [ ] a [ ]\n- [X] b", 0)).toBe("-  [x] a [ ]\n- [X] b");
  expect(tickLine("-  [ ] a [ ]\n> 1. [X] b", 1)).toBe("-  [ ] a [ ]\n> 1. [ ] b");
});

const before = "# List\n- a\n- b\n- c";
/**
 * These lines count in the old note. With "- new" typed in between, two lines match at the start
 * and two at the end, so b moves from 2 to 2 + 5 - 4 = 3. The rewritten "- better" takes the mark
 * of b as the first free item in the changed stretch; a deleted b gets place -1, and its mark is
 * dropped.
 */
const made = [
  { line: 1, id: "1" },
  { line: 2, id: "2" },
  { line: 3, id: "3" },
];
test.each([
  ["nothing", before, "# List\n- a (todo#1)\n- b (todo#2)\n- c (todo#3)"],
  ["a line above", `new\n${before}`, "new\n# List\n- a (todo#1)\n- b (todo#2)\n- c (todo#3)"],
  ["the end of a line", "# List\n- a\n- better\n- c", "# List\n- a (todo#1)\n- better (todo#2)\n- c (todo#3)"],
  ["an item in between", "# List\n- a\n- new\n- b\n- c", "# List\n- a (todo#1)\n- new\n- b (todo#2)\n- c (todo#3)"],
  ["a line away", "# List\n- a\n- c", "# List\n- a (todo#1)\n- c (todo#3)"],
])("marks find their lines after somebody typed %s", (_, now, marked) => {
  expect(carryMarks(before, now, made)).toBe(marked);
});
