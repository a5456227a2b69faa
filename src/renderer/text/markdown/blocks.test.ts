/*
 * Checks how `fencedIn` scans Markdown for fenced blocks, also when the text stops inside one.
 */
import { expect, it } from "vitest";
import { fencedIn } from "./blocks";

it.each([
  ["```mermaid\nflowchart", true],
  ["```mermaid\nflowchart\n```", false],
  ["```mermaid\nflowchart\n``", true],
  ["````md\n```\ninner\n```", true],
  ["````md\n```\ninner\n````\nafter", false],
  ["~~~\n```\n~~~", false],
  ["1. first\n   ```sh\n   ls", true],
  ["- ```sh\n  ls\n  ```", false],
  ["> ```sh\n> ls\n> ```", false],
  ["```one line``` and on", false],
  ["words", false],
])("%j breaks off inside a block: %s", (text, open) => {
  // A text without blocks gives undefined here, which counts as not open.
  expect(fencedIn(text).at(-1)?.closed === false).toBe(open);
});

it("finds the blocks of a text, not those that another block quotes", () => {
  // The four backticks keep "```a" inside the first block, since a shorter fence can't close it.
  const text = "````md\n```a\nx\n```\n````\n- ```b c\n  y\n  ```\n~~~d\nz";
  // A block's text keeps its indent and last line end, hence the trim.
  const blocks = fencedIn(text).map(({ info, text }) => [info, text.trim()]);
  expect(blocks).toEqual([
    ["md", "```a\nx\n```"],
    ["b c", "y"],
    ["d", "z"],
  ]);
});
