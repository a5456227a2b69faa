/*
 * Follows a tool call from its JSON to the pages it opens: a shell line is split into words, pages
 * are picked from them, and repeats are dropped. The first two steps are checked with tables of
 * input and expected result. The last one gets a made-up file lookup and a clock moved by hand, so
 * it needs neither real files nor waiting.
 */
import { expect, test } from "vitest";
import { commands, createOpenedPages, pagesOpenedBy } from "./openedPages";

test("reads a shell line as its commands", () => {
  const cases: [string, string[][]][] = [
    ["a 'b c' d\\ e && f|g;;\nh", [["a", "b c", "d e"], ["f"], ["g"], ["h"]]],
    [`x "" 'un;closed`, [["x", "", "un;closed"]]],
    ["path\\with\\slashes", [["path\\with\\slashes"]]],
    [" && ; ", []],
  ];
  for (const [line, words] of cases) expect(commands(line), line).toEqual(words);
});

test("finds the local pages that a tool call opens", () => {
  const cases: [object, string[]][] = [
    [{ command: "open -a 'Some Browser' page.html" }, ["page.html"]],
    [{ command: 'sudo xdg-open "my page.htm"' }, ["my page.htm"]],
    [{ command: "cmd /c start REPORT.HTML" }, ["REPORT.HTML"]],
    [{ command: "open https://example.com/page.html" }, []],
    [{ command: "cat page.html" }, []],
    [{ command: "open a.html && open b.html" }, ["a.html", "b.html"]],
    [{ url: "FILE:///tmp/x.html" }, ["FILE:///tmp/x.html"]],
    [{ url: "https://example.com/x.html" }, []],
  ];
  for (const [input, pages] of cases)
    expect(pagesOpenedBy(JSON.stringify(input)), JSON.stringify(input)).toEqual(pages);
  // Input without a usable record has to give an empty list, not an exception.
  expect(pagesOpenedBy("not JSON")).toEqual([]);
  expect(pagesOpenedBy("null")).toEqual([]);
});

test("a page is opened once for a call that is reported twice", () => {
  let time = 0;
  // Only a.html can be opened: b.html is found but is a folder, and gone.html isn't found at all.
  const kinds: Record<string, string> = { "a.html": "html", "b.html": "folder" };
  const find = (_: string, written: string) =>
    kinds[written]
      ? { path: `/shop/${written}`, name: written, size: 1, inside: true, kind: kinds[written] as "html" }
      : undefined;
  const opened = createOpenedPages(find, () => time);
  const call = JSON.stringify({ command: "open a.html && open b.html && open gone.html" });
  expect(opened("ann", call)).toEqual(["/shop/a.html"]);
  // One millisecond short of the 5,000 that a page is remembered. Bob still gets it, since the key
  // holds the agent as well as the path.
  time = 4_999;
  expect(opened("ann", call)).toEqual([]);
  expect(opened("bob", call)).toEqual(["/shop/a.html"]);
  // Ann's refused repeat at 4,999 didn't renew her entry, so it still dates from 0 and runs out
  // exactly now.
  time = 5_000;
  expect(opened("ann", call)).toEqual(["/shop/a.html"]);
});
