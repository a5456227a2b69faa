/*
 * Checks how layout rules sort chat rows into single rows and packs, how packs are named and which
 * rows a rule matches. The table cases write rows as letters, send them through the arranger and
 * compare the letters that come back. The later tests call the arranger, the naming and the
 * matcher directly, for what letters can't show: object identity, the number of judgements and the
 * computing time.
 */
import { expect, test } from "vitest";
import type { LayoutRule } from "../../../shared/looks/look";
import { arranger, look, matcher, type RowDescription } from "./arrange";

interface Row {
  id: string;
  kind: string;
  bad?: boolean;
}

/** Rows by the first letters of their kinds: "u t t! a" has a failed call. */
const KINDS: Record<string, string> = { u: "user", t: "tool", h: "thinking", a: "assistant", n: "note" };
/**
 * The id is the word's place, counted from 0, so "2" as the shown row means the third word.
 */
const rowsOf = (text: string): Row[] =>
  text.split(" ").map((word, i) => ({ id: `${i}`, kind: KINDS[word[0]!]!, bad: word.endsWith("!") }));
/**
 * Tools and text stay empty, so the rules of the letter cases can tell rows apart only by kind and
 * tone.
 */
const describe = ({ kind, bad = false }: Row): RowDescription => ({ kind, tools: [], text: "", bad });
const rule = (kind: string | string[], place: LayoutRule["place"], more: Partial<LayoutRule> = {}): LayoutRule => ({
  match: { kind: [kind].flat() },
  place,
  ...more,
});
/** The rows again as letters, packs in brackets. */
const letters = (rows: Row[]) => rows.map(({ kind }) => (kind === "thinking" ? "h" : kind[0])).join("");
/**
 * A row with "items" is a pack. The "!" of a failed call isn't written back.
 */
const arranged = (text: string, rules: LayoutRule[], shown?: string) =>
  arranger({ rules }, describe)(rowsOf(text), shown)
    .map((row) => ("items" in row ? `[${letters([...row.items])}]` : letters([row])))
    .join(" ");

const badge = rule("tool", "badge");
// In the footer case both notes of the first turn land behind its last row, before the next "u";
// the second turn gets a pack of its own.
test.each<[string, string, LayoutRule[], string]>([
  ["a run of calls is one chip where it began", "u t t a t u", [badge], "u [tt] a [t] u"],
  ["what is hidden doesn't break a run", "t h t", [rule("thinking", "hidden"), badge], "[tt]"],
  ["what stays does", "t h t", [badge], "[t] h [t]"],
  ["a footer gathers a whole turn", "u n a n t u n", [rule("note", "footer")], "u a t [nn] u [n]"],
  [
    "rules of a group share chips",
    "t h t h",
    [badge, rule("thinking", "badge")].map((one) => ({ ...one, group: "w" })),
    "[thth]",
  ],
  ["the first rule decides", "t t! t", [{ match: { tone: "bad" }, place: "stream" }, rule("tool", "hidden")], "t"],
  ["the person's messages never move", "u t u", [{ match: {}, place: "hidden" }], "u u"],
])("%s", (_, rows, rules, expected) => expect(arranged(rows, rules)).toBe(expected));

test("the row that the person was led to stands in the chat", () => {
  // The shown row splits the run: the calls before and behind it become separate chips.
  expect(arranged("u t t t", [badge], "2")).toBe("u [t] t [t]");
  expect(arranged("u t t t", [rule("tool", "hidden")], "2")).toBe("u t");
});

test("without rules the rows are the same list, and each row is judged once", () => {
  const rows = rowsOf("u t a");
  // toBe asks for the very same array, not an equal copy.
  expect(arranger({ rules: [] }, describe)(rows)).toBe(rows);
  let judged = 0;
  const arrange = arranger({ rules: [badge] }, (row: Row) => {
    judged++;
    return describe(row);
  });
  // The second list is a new array around the same row objects, so only the added call is judged
  // then. The user's row isn't judged at all: two judgements, then one more.
  arrange(rows);
  arrange([...rows, { id: "9", kind: "tool" }]);
  expect(judged).toBe(3);
});

test("a chip without words of its own is named after what it holds", () => {
  const named = (kinds: string[], more = {}) => Object.values(look(rule(kinds, "badge", more))).join(" ");
  expect([named(["image"]), named(["tool", "note"]), named(["tool"]), named(["tool"], { group: "steps" })]).toEqual([
    "images •",
    "items •",
    "tool calls ⚙",
    "steps ⚙",
  ]);
});

const row = { kind: "tool", tools: ["Bash", "mcp__Shop__find"], text: "Error: 3 tests FAILURE", bad: false };
// Tool patterns must cover the whole name, in any case, and "*" is their only wildcard: "ash"
// doesn't fit "Bash". Text between slashes is a pattern, other text is looked for as it stands. A
// broken or empty pattern, an unknown flag or a lookahead matches nothing.
test.each<[LayoutRule["match"], boolean]>([
  [{}, true],
  [{ tool: ["mcp__*"] }, true],
  [{ tool: ["*shop*d"] }, true],
  [{ tool: ["bash"] }, true],
  [{ tool: ["Ba?h", "ash", "mcp__*x"] }, false],
  [{ text: "error" }, true],
  [{ text: "/fail(ed|ure)/" }, true],
  [{ text: "/^\\w+: \\d tests\\b/" }, true],
  [{ text: "/[/" }, false],
  [{ text: "/error/x" }, false],
  [{ text: "/(?=E)Error/" }, false],
  [{ text: "//" }, false],
  [{ tone: "bad" }, false],
  [{ kind: ["tool"], text: "none" }, false],
])("a row matches %j: %s", (match, expected) => expect(matcher(match)(row)).toBe(expected));

test("no pattern holds the window up", () => {
  const rows = Array.from({ length: 300 }, () => `${"ab".repeat(500)}!`);
  // Not by the clock: the computer may be busy.
  const began = process.cpuUsage();
  // Patterns that can take exponential time in a backtracking engine. Each meets 300 texts of 1001
  // characters and must fail on all of them.
  for (const text of ["/(a+)+$/", "/(a?){900}b/", "/(a|b)*a(a|b){20}c/", "/(.*.*=.*)+x/"]) {
    const fits = matcher({ text });
    for (const words of rows) expect(fits({ ...row, text: words })).toBe(false);
  }
  // Microseconds of the process's own computing: three seconds for all 1200 matches.
  expect(process.cpuUsage(began).user).toBeLessThan(3_000_000);
});
