/*
 * Checks how one window's changes to the rules are made again on what another made of them
 * meanwhile: first the sentence of a single rule, then rules that one side removed.
 */
import { expect, test } from "vitest";
import { changeAgain, type PlaybookRule } from "./playbook";

const rule = (when: string, id = "a"): PlaybookRule => ({ id, mode: "on-demand", when, strength: "soft" });

test.each([
  // before, mine, theirs, what stands, what gave way
  ["for billing", "for billing today", "only for billing", "only for billing today", []],
  ["for billing", "for invoices", "for Monday", "for invoices", ["for Monday"]],
  ["", "mine", "theirs", "mine", ["theirs"]],
  ["for billing", "for billing", "for Monday", "for Monday", []],
  ["for billing", "for Monday", "for Monday", "for Monday", []],
  ["for billing", "", "for Monday", "", ["for Monday"]],
])("%j changed to %j here and to %j elsewhere is %j", (before, mine, theirs, stands, gave) => {
  const gaveWay: string[] = [];
  // "today" is added at the end and "only" at the start, so both fit. "invoices" and "Monday"
  // replace the same word, so mine stands and theirs is reported.
  const rules = changeAgain([rule(before)], [rule(mine)], [rule(theirs)], ({ when }) => gaveWay.push(when));
  expect([rules, gaveWay]).toEqual([[rule(stands)], gave]);
});

test("a rule that one removed goes, unless the other wrote in it", () => {
  const [a, b] = [rule("for a"), rule("for b", "b")];
  const typed = rule("for a, too");
  const again = (mine: PlaybookRule[], theirs: PlaybookRule[]) => changeAgain([a, b], mine, theirs, () => {});
  expect(again([a, b], [b])).toEqual([b]);
  expect(again([b], [a, b])).toEqual([b]);
  expect(again([typed, b], [b])).toEqual([typed, b]);
  // Rules that only the others still have come after mine, hence b first.
  expect(again([b], [typed, b])).toEqual([b, typed]);
});
