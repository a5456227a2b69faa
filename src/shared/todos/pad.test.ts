/*
 * Follows a Markdown pad through its conversions: `padPlan` splits it into tasks and leftover
 * text, `padRows` and `padFromRows` turn it into rows and back, and `padWith` puts tasks back in
 * front. The exact strings matter, because headings decide which list a task lands in.
 */
import { expect, test } from "vitest";
import { padFromRows, padPlan, padRows, padWith } from "./pad";

const lists = ["Inbox", "Checkout"];

test("bullets make tasks; the rest stays, and a heading goes with its last task", () => {
  const pad = `
Ideas:
- [ ] Gift cards
  ask accounting
  - which codes?

  left alone
## Checkouts ##
* [X] Totals
+ plain
- [ ]
#### Deeper
## Docs
- Write a guide


## C#
 - Port it
`;
  // "Checkouts" resolves to the known "Checkout". Its heading stays because the empty "- [ ]"
  // makes no task and is left over, while "## Docs" goes with its only task. The blank line ends
  // "Gift cards", so "left alone" is no note.
  const { tasks, left } = padPlan(pad, lists);
  expect(tasks).toEqual([
    {
      title: "Gift cards",
      notes: "ask accounting\n- which codes?",
      done: false,
      raw: "- [ ] Gift cards\n  ask accounting\n  - which codes?",
    },
    { title: "Totals", notes: "", list: "Checkout", done: true, raw: "* [X] Totals" },
    { title: "plain", notes: "", list: "Checkout", done: false, raw: "+ plain" },
    { title: "Write a guide", notes: "", list: "Docs", done: false, raw: "- Write a guide" },
    { title: "Port it", notes: "", list: "C#", done: false, raw: " - Port it" },
  ]);
  expect(left).toBe("Ideas:\n\n  left alone\n## Checkouts ##\n- [ ]\n#### Deeper\n");
  expect(padPlan("## Docs\n- one\n\n", lists).left).toBe("");
  expect(padPlan("## Docs\n\n", lists)).toEqual({ tasks: [], left: "## Docs\n" });
});

test("rows survive the way to the file and back", () => {
  const rows = [
    { title: "Gift cards", done: false, notes: "ask accounting\ncodes" },
    { title: "Totals", list: "Checkout", done: true, notes: "" },
    { title: "Later", done: false, notes: "" },
  ];
  // A blank title drops the whole row, notes and heading included. "Later" needs "## Inbox", or it
  // would be read back under Checkout.
  const text = padFromRows([...rows, { title: " \n", list: "Docs", done: false, notes: "lost" }]);
  expect(text).toBe("- [ ] Gift cards\n  ask accounting\n  codes\n## Checkout\n- [x] Totals\n## Inbox\n- [ ] Later\n");
  expect(padRows(text, lists)).toEqual(rows);
});

test("a pad written by hand shows as rows, plain lines too", () => {
  // A box without a bullet loses its mark but doesn't count as ticked.
  expect(padRows("Call Bob\n\t- [x] first\n\n# inbox\n[x] box\n-\n- a\n", lists)).toEqual([
    { title: "Call Bob", done: false, notes: "- [x] first" },
    { title: "box", done: false, notes: "" },
    { title: "a", done: false, notes: "" },
  ]);
});

test("tasks taken back stand under their lists, and what was below no heading doesn't join them", () => {
  const items = [{ raw: "- a" }, { raw: "- b\n  note", list: "Docs" }, { raw: "- c", list: "Docs" }];
  // Without "## Inbox", "- new" would fall under Docs.
  expect(padWith(items, "- new\n")).toBe("- a\n## Docs\n- b\n  note\n- c\n## Inbox\n- new\n");
  expect(padWith(items, "\n## Other\n")).toBe("- a\n## Docs\n- b\n  note\n- c\n\n## Other\n");
  expect(padWith(items.slice(0, 1), "- new\n")).toBe("- a\n- new\n");
});
