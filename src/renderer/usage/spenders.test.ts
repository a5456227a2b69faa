/*
 * Pins down how usage is put into hues, series and words. The hue tests run `rowsOf` on a small
 * made-up report, and the first also passes the rows on to `seriesOf`. The others give plain
 * figures or spenders to the word helpers and compare the exact text.
 */
import { expect, test } from "vitest";
import { type DailyReport, type DailySpender, type Figures, noFigures, type Spender } from "../../shared/usage/reports";
import { momentLabel } from "../ui/days";
import { change, figureNow, money, namesFor, tokenCount } from "./figureWords";
import { type Known, rowsOf, seriesOf } from "./spenders";

/**
 * Agents stand in the order given, which is what decides the hues. Their totals stay those of
 * `noFigures`, so just the daily numbers tell them apart.
 */
const report = (agents: [name: string, money: number[], tokens: number[]][]): Pick<DailyReport, "by"> => {
  const agent = agents.map(
    ([name, money, tokens]): DailySpender => ({ ...noFigures(), key: name, name, daily: { money, tokens } }),
  );
  return { by: { agent, provider: [], account: [], project: [], model: [] } };
};

// Six agents exceed the four hues: the first three keep their own and the last hue stands for the
// rest. Their money adds up day by day to [1+0+0, 1+1+0], which is [1, 2].
test("everybody keeps a hue in money and tokens, and whoever has none of their own is in the sum of the others", () => {
  const spent = report([
    ["ann", [5, 0], [10, 10]],
    ["bob", [3, 1], [5, 5]],
    ["cleo", [2, 1], [1, 1]],
    ["dev", [1, 1], [2, 2]],
    ["eve", [0, 1], [900, 0]],
    // Without a price only the tokens are known.
    ["finn", [0, 0], [0, 70]],
  ]);
  // Both measures draw from the same rows, so a hue can't differ between them.
  const rows = rowsOf("agent", spent);
  const drawn = (measure: "money" | "tokens") =>
    seriesOf(
      rows,
      measure,
      ({ name }) => name,
      (daily) => [...daily],
    ).map(({ name, hue, values }) => [name, hue, values]);
  expect(drawn("money")).toEqual([
    ["ann", "var(--data)", [5, 0]],
    ["bob", "var(--data-2)", [3, 1]],
    ["cleo", "var(--data-3)", [2, 1]],
    ["3 others", "var(--data-4)", [1, 2]],
  ]);
  // The order of the report counts, not the measure: eve has the most tokens by far and still is
  // among the others. 2+900+0 and 2+0+70 give [902, 72].
  expect(drawn("tokens").at(-1)).toEqual(["3 others", "var(--data-4)", [902, 72]]);
});

test("over another time somebody else may lead, and everybody keeps the hue they had", () => {
  // Shared by both calls below; it is what carries the hues from one to the next.
  const known: Known = new Map();
  const hues = (...names: string[]) =>
    rowsOf("agent", report(names.map((name) => [name, [1], [1]])), known).map(({ name, hue }) => `${name} ${hue}`);
  expect(hues("ann", "bob", "cleo", "dev", "eve")).toEqual([
    "ann var(--data)",
    "bob var(--data-2)",
    "cleo var(--data-3)",
    "dev var(--data-4)",
    "eve var(--data-4)",
  ]);
  // Eve had shared the last hue, which isn't remembered. Bob and ann take theirs back first,
  // although eve leads, and she gets the one that is left of the first three.
  expect(hues("eve", "bob", "ann")).toEqual(["eve var(--data-3)", "bob var(--data-2)", "ann var(--data)"]);
});

test.each([
  [money(0), "$0.00"],
  [money(0.004), "<$0.01"],
  [money(1234.5, 1), "≈ $1,234.50"],
  [tokenCount(999_949_999), "999.9M"],
  [tokenCount(16_506_558_003), "16.5B"],
  [change(12, 10), "+20%"],
  [change(8, 10), "−20%"],
  [change(100, 1), "×100"],
  [change(3, 0), undefined],
])("%s", (shown, expected) => expect(shown).toBe(expected));

// A zero is ambiguous: it may be a true nothing or a figure that wasn't told. It counts as nothing
// when the other figures are zero as well.
test("what a program doesn't tell is not shown as nothing, nor as less than before", () => {
  const before = { ...noFigures(), usd: 2, requests: 4, tokens: { ...noFigures().tokens, input: 9 } };
  const told = (now: Partial<Figures>) =>
    (["usd", "tokens", "requests"] as const).map((name) => {
      const { value, change } = figureNow(name, { ...noFigures(), ...now }, before);
      return change ? `${value} ${change}` : value;
    });
  // With a cost but no tokens or requests, those two must be unknown, and no change is given for
  // them.
  expect(told({ usd: 1 })).toEqual(["$1.00 −50%", "not known", "not known"]);
  // Tokens without a cost mean that the price is missing, hence a dash and not $0.00.
  expect(told({ tokens: before.tokens })).toEqual(["–", "9 ±0%", "not known"]);
  expect(told({})).toEqual(["$0.00 −100%", "0 −100%", "0 −100%"]);
});

test("agents of the same name are told apart by their projects, and by when they left", () => {
  const ann = (project: string, day: number) => ({
    ...{ key: `${project} ${day}`, name: "ann", project },
    until: new Date(2026, 9, day, 14, 5).getTime(),
  });
  const names = (...all: Spender[]) => all.map(namesFor("agent", all, {}));
  const bob = { key: "b", name: "bob", project: "shop" };
  expect(names(ann("shop", 1), ann("notes", 2), bob)).toEqual(["ann · shop", "ann · notes", "bob"]);
  const left = `ann · until ${momentLabel(ann("shop", 1).until)}`;
  // The same project can't tell them apart, so the time of leaving does. The one who left last
  // keeps the plain name.
  expect(names(ann("shop", 1), ann("shop", 2), bob)).toEqual([left, "ann", "bob"]);
});
