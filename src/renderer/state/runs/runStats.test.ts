/*
 * Pins the wording and sums that the cost and figure helpers give for fixed input. The sums rest
 * on the constants in the cost table, so a new estimate there needs new numbers here.
 */
import { expect, test } from "vitest";
import type { PlanReadback } from "../../../shared/workflows/events";
import { planCounts } from "../../../shared/workflows/plan";
import { DIALS } from "../../../shared/workflows/prefs";
import { checkText, dialSummary, workflowCost } from "./cost";
import { spendText } from "./runStats";

test("figures", () => {
  // The second has dollars, but `known: false` turns it into a dash too.
  const spends = [undefined, { usd: 1, tokens: 5, known: false }, { usd: 0, tokens: 1500 }, { usd: 0, tokens: 0 }];
  expect(spends.map(spendText)).toEqual(["—", "—", "1.5k tokens", "$0"]);
});

test("what each level of care adds", () => {
  const costs = DIALS.map((dial) => [dialSummary(dial), workflowCost(dial).context, workflowCost(dial).calls]);
  // 750 is 5 briefs of 150; the read-back adds 250, and the audit and intent check 4000 each.
  expect(costs).toEqual([
    ["step briefs only", 750, 0],
    ["+ plan read-back, merge audit", 1000, 4000],
    ["+ intent check", 1000, 8000],
  ]);
  expect(checkText({ added: 1, model: "haiku", cost: 0.0002 })).toBe(
    "The intent check added 1 question · haiku · $0.0002",
  );
  expect(checkText({ added: 0, tokens: 4000 })).toBe("The intent check found nothing to add · about 4k tokens");
});

test("what a plan holds for the person", () => {
  const questions = ["A?", "B?"].map((text) => ({ text, options: [] }));
  const plan: PlanReadback = { goal: "g", assumptions: [{ kind: "given", text: "x" }], outOfScope: [], questions };
  // B's answer is only a space, so it stays open.
  expect(planCounts(plan, { "A?": "yes", "B?": " " })).toBe("1 given · 1 question open");
  expect(planCounts({ ...plan, assumptions: [], questions: [] }, {})).toBe("nothing to check");
});
