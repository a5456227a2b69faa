/*
 * Checks what `checkSeries` keeps or refuses of raw series, and which number `computeSeries` makes
 * of one fixed list of readings. Refusals and figures run as tables, whose rows mostly change one
 * part of a valid base. The last test feeds the catalogue's example back through `checkSeries`, so
 * the text that agents read can't drift from the rules that judge their answer.
 */
import { expect, test } from "vitest";
import type { Series } from "../../shared/looks/look";
import { MINUTE } from "../../shared/times";
import { catalogText, checkSeries, computeSeries, type Reading } from "./readings";

/**
 * Valid as it stands, so a row that spreads it and changes one part is refused for that part.
 */
const good = { id: "rate", kind: "request", op: "sum", of: ["input"], over: "last:20" };

test("a series is kept with what it needs, and nothing else", () => {
  const raw = [
    { ...good, of: ["output", "input", "output"], per: ["cacheRead"], html: "<b>" },
    { id: "calls", kind: "tool", op: "count", over: "mins:1440", tool: "mcp__office__*" },
  ];
  // The doubled "output" goes and the order of first mention stays. `per` is dropped because the
  // op is no ratio, `html` because it is unknown, and a count without `of` gets an empty list.
  expect(checkSeries(raw)).toEqual({
    series: [
      { ...good, of: ["output", "input"] },
      { id: "calls", kind: "tool", of: [], op: "count", over: "mins:1440", tool: "mcp__office__*" },
    ],
    problems: [],
  });
  // Nothing given means no series, which is no mistake.
  expect(checkSeries(null)).toEqual({ series: [], problems: [] });
});

const over = "over must be turn, last:N (1 to 500) or mins:N (1 to 1440).";
const tool = "tool must be a tool name, and only for kind tool.";
const requestFields = "input, output, cacheRead, cacheWrite, costUsd, durationMs, firstTokenMs (kind request)";

test.each<[string, unknown, string[]]>([
  ["a record", { id: "a" }, ["series must be a list."]],
  ["nine of them", Array(9).fill(good), ["series: at most 8 per widget."]],
  ["no record", [7], ["Series 1: id must be 1 to 20 characters of a-z, 0-9 and -, starting with a letter."]],
  ["an id twice", [good, good], ["Series 2: id rate is used twice."]],
  [
    "a name that every record has",
    [{ ...good, kind: "constructor" }],
    ["Series 1: kind must be one of request, tool."],
  ],
  [
    "a bad third",
    [good, { ...good, id: "b" }, { ...good, id: "c", op: "median" }],
    ["Series 3: op must be one of sum, avg, max, last, count, ratio."],
  ],
  ...["last:0", "last:501", "last:050", "mins:1441", "minutes:5", "last:", 5].map(
    (window): [string, unknown, string[]] => [`over ${window}`, [{ ...good, over: window }], [`Series 1: ${over}`]],
  ),
  [
    "no lists",
    [{ ...good, of: "input", per: ["failed"] }],
    [
      `Series 1: of must be a list of ${requestFields}; "input" is not.`,
      `Series 1: per must be a list of ${requestFields}; ["failed"] is not.`,
    ],
  ],
  ["no field", [{ ...good, of: [] }], ["Series 1: of must name at least one field (only count may leave it out)."]],
  ["a ratio of nothing", [{ ...good, op: "ratio" }], ["Series 1: a ratio needs per: the fields it is divided by."]],
  ["a tool of a request", [{ ...good, tool: "Bash" }], [`Series 1: ${tool}`]],
  ["a tool's name in words", [{ ...good, kind: "tool", of: ["failed"], tool: "a b" }], [`Series 1: ${tool}`]],
])("refuses %s", (_, raw, problems) => {
  // One bad series costs the whole list: the row with a bad third expects none back, though the
  // first two are valid.
  expect(checkSeries(raw)).toEqual({ series: [], problems });
});

/**
 * `at` is in minutes here. Without a turn the key is left out, as for a reading whose prompt is
 * unknown.
 */
const request = (at: number, turn: string | undefined, v: Record<string, number>): Reading => ({
  kind: "request",
  at: at * MINUTE,
  ...(turn && { turn }),
  v,
});
/**
 * Oldest first, as `computeSeries` needs it. The newest is a tool call, so "turn" takes its prompt
 * from another kind than the requests it counts.
 */
const READINGS: Reading[] = [
  request(1, "one", { input: 10, cacheRead: 90, cacheWrite: 0, firstTokenMs: 400 }),
  request(2, "one", { input: 50, cacheRead: 50 }),
  { kind: "tool", at: 3 * MINUTE, turn: "one", tool: "Bash", v: { durationMs: 5, failed: 1 } },
  request(8, "two", { input: 60, cacheRead: 20, cacheWrite: 20, firstTokenMs: 200 }),
  { kind: "tool", at: 9 * MINUTE, turn: "two", tool: "BashOutput", v: { failed: 0 } },
];

// The ratio skips the second request, which lacks cacheWrite: (90 + 20) / (100 + 100) = 0.55. The
// mean is (400 + 200) / 2 = 300, and the last two requests sum to 50 + 60 = 110.
test.each<[string, Partial<Series>, number | null]>([
  [
    "a ratio counts only readings that report all",
    { op: "ratio", of: ["cacheRead"], per: ["input", "cacheRead", "cacheWrite"] },
    0.55,
  ],
  ["a ratio of nothing reported", { op: "ratio", of: ["costUsd"], per: ["input"] }, null],
  ["a mean leaves out who didn't report", { op: "avg", of: ["firstTokenMs"], over: "last:3" }, 300],
  ["the newest N of its own kind", { op: "sum", of: ["input"], over: "last:2" }, 110],
  ["the last minutes", { op: "max", of: ["input"], over: "mins:8" }, 60],
  ["none in the last minute", { op: "avg", of: ["input"], over: "mins:1" }, null],
  ["a count of none", { op: "count", of: [], over: "mins:1" }, 0],
  ["the prompt of the newest reading, of whatever kind", { op: "count", of: [], over: "turn" }, 1],
  ["a tool by its whole name", { kind: "tool", op: "sum", of: ["failed"], tool: "Bash" }, 1],
  ["the newest", { op: "last", of: ["input", "cacheRead"] }, 80],
])("%s", (_, part, figure) => {
  const series: Series = { id: "x", kind: "request", of: [], op: "count", over: "last:500", ...part };
  // Now is minute 10, so mins:8 begins with minute 2 and mins:1 with minute 9, where only a tool
  // call lies.
  expect(computeSeries(READINGS, series, 10 * MINUTE)).toBe(figure);
});

test("without a prompt's id no reading belongs to the latest prompt", () => {
  const series: Series = { id: "x", kind: "request", of: [], op: "count", over: "turn" };
  // The newest reading has no prompt, so the result is 0: it doesn't fall back to prompt "two".
  expect(computeSeries([...READINGS, request(10, undefined, {})], series, 10 * MINUTE)).toBe(0);
});

test("the catalogue's own example passes the checks", () => {
  // If the catalogue's wording no longer matches, both lists are undefined and the check below
  // fails.
  const [, of, per] = /of \[(.*?)\], per \[(.*?)\]/.exec(catalogText()) ?? [];
  const hits = { id: "hits", kind: "request", op: "ratio", of: of?.split(", "), per: per?.split(", "), over: "turn" };
  expect(checkSeries([hits])).toEqual({ series: [hits], problems: [] });
});
