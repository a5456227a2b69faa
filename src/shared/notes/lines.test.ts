/*
 * Checks how single lines are read, marked as tasks and turned into a note's title. The mark
 * counts only at the end of a line, which noteLines and linkLine both rely on.
 */
import { expect, test } from "vitest";
import { linkLine, noteLines, noteTitle } from "./lines";

test("each line by the first rule that fits", () => {
  const note = "   ## Back end ##\n- [X] ship it  (todo#12) \n\t* tab (todo#3) no\n-none\n1. one\n- [ ]\n#not";
  expect(noteLines(note)).toEqual([
    { line: 0, kind: "heading", indent: 0, title: "Back end", done: false },
    { line: 1, kind: "item", indent: 0, title: "ship it", done: true, todo: "12" },
    { line: 2, kind: "item", indent: 4, title: "tab (todo#3) no", done: false },
    { line: 3, kind: "text", indent: 0, title: "-none", done: false },
    { line: 4, kind: "text", indent: 0, title: "1. one", done: false },
    { line: 5, kind: "item", indent: 0, title: "", done: false },
    { line: 6, kind: "text", indent: 0, title: "#not", done: false },
  ]);
});

test("a line is marked once", () => {
  const marked = linkLine("a\n- b  \n\nc", 1, "7");
  expect(marked).toBe("a\n- b (todo#7)\n\nc");
  // A second mark is refused, and so is index 9, which lies past the end: both give the text back
  // unchanged.
  expect(linkLine(marked, 1, "8")).toBe(marked);
  expect(linkLine(marked, 9, "8")).toBe(marked);
});

// The title comes from the first line that isn't blank; when nothing is left without its markup,
// as in "# ***", the fallback steps in.
test.each([
  ["\n\n## **Door** `lock` (todo#4)\nmore", "Door lock"],
  ["- [ ] buy paint", "buy paint"],
  ["> said", "said"],
  ["# ***", "New note"],
  ["", "New note"],
  ["- [ ]", "New note"],
  ["##tag", "##tag"],
  ["x".repeat(70), "x".repeat(60)],
])("%j is titled %s", (text, title) => expect(noteTitle(text)).toBe(title));
