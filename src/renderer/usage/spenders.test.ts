import { expect, test } from "vitest";
import type { DailyReport, DailySpender } from "../../shared/usage/reports";
import { change, money, namesFor, tokenCount } from "./figureWords";
import { type Known, rowsOf, seriesOf } from "./spenders";

const report = (agents: Record<string, number[]>): DailyReport => {
  const agent = Object.entries(agents).map(
    ([name, daily]): DailySpender => ({
      key: name,
      name,
      total: daily.reduce((all, one) => all + one),
      estimated: 0,
      daily,
    }),
  );
  return {
    days: [0, 1],
    total: 0,
    estimated: 0,
    daily: [],
    by: { agent, provider: [], account: [], project: [], model: [] },
  };
};

test("everybody keeps a hue in money and tokens, and whoever has none of their own is in the sum of the others", () => {
  const reports = {
    money: report({ ann: [5, 0], bob: [3, 1], cleo: [2, 1], dev: [1, 1], eve: [0, 1] }),
    // Without a price only the tokens are known.
    tokens: report({ eve: [900, 0], finn: [0, 70], ann: [10, 10], bob: [5, 5], cleo: [1, 1], dev: [2, 2] }),
  };
  const rows = rowsOf("agent", reports);
  expect(rows.map(({ name }) => name)).toEqual(["ann", "bob", "cleo", "dev", "eve", "finn"]);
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
  expect(drawn("tokens").at(-1)).toEqual(["3 others", "var(--data-4)", [902, 72]]);
});

test("over another time somebody else may lead, and everybody keeps the hue they had", () => {
  const known: Known = new Map();
  const hues = (agents: Record<string, number[]>) =>
    rowsOf("agent", { money: report(agents), tokens: report({}) }, known).map(({ name, hue }) => `${name} ${hue}`);
  expect(hues({ ann: [9], bob: [5], cleo: [3], dev: [2], eve: [1] })).toEqual([
    "ann var(--data)",
    "bob var(--data-2)",
    "cleo var(--data-3)",
    "dev var(--data-4)",
    "eve var(--data-4)",
  ]);
  expect(hues({ eve: [9], bob: [5], ann: [3] })).toEqual(["eve var(--data-3)", "bob var(--data-2)", "ann var(--data)"]);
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

test("two agents of the same name are told apart by their projects", () => {
  const agents = ["shop", "notes"].map((project) => ({ key: project, name: "ann", project }));
  const bob = { key: "b", name: "bob", project: "shop" };
  const all = [...agents, bob];
  expect(all.map(namesFor("agent", all, {}))).toEqual(["ann · shop", "ann · notes", "bob"]);
});
