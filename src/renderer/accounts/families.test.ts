/*
 * Follows one set of four agents through the family functions: grouping, who works, who may leave,
 * progress and the final sum. The steps share one map of reports, which is filled further on the
 * way, so their order matters.
 */
import { expect, test } from "vitest";
import type { SwitchAgent, SwitchReport } from "../../shared/accounts";
import { familiesOf, isWhole, leavers, progressOf, sumOf, works } from "./families";

const agent = (id: string, parent?: string, activity: SwitchAgent["activity"] = "idle"): SwitchAgent => ({
  ...{ id, name: id, provider: "claude", account: "", project: "/shop", online: true, activity },
  ...(parent && { parent }),
});

test("who works for an agent moves with it, and what went wrong for one of them is told", () => {
  // "low" reaches "ann" through "mid", two steps up. It comes first in the input, so its family
  // opens the result, and members keep the input order rather than starting with the top.
  const families = familiesOf([agent("low", "mid", "running"), agent("ann"), agent("mid", "ann"), agent("bob")]);
  expect(families.map(({ top, members }) => [top.id, members.map(({ id }) => id)])).toEqual([
    ["ann", ["low", "ann", "mid"]],
    ["bob", ["bob"]],
  ]);
  expect(families.map(works)).toEqual([true, false]);
  // "ann" is free, but stays with "low".
  expect(leavers(families, false).map(({ top }) => top.id)).toEqual(["bob"]);
  expect(leavers(families, true)).toEqual(families);

  // "bob" has no report, which reads as waiting until the last argument says that the move is
  // over.
  const reports = new Map<string, SwitchReport>([["ann", { id: "ann", name: "ann", state: "moved" }]]);
  const told = () => families.map((family) => progressOf(family, reports, false).state);
  expect(told()).toEqual(["moved", "waiting"]);
  reports.set("low", { id: "low", name: "low", state: "failed", error: "Its program ended." });
  expect(progressOf(families[0]!, reports, true).error).toBe("low, which works for it: Its program ended.");
  expect(progressOf(families[1]!, reports, true).state).toBe("left");

  const outcome = families.map((family) => progressOf(family, reports, true));
  expect([sumOf(outcome), isWhole(outcome)]).toEqual(["0 of 2 moved · 1 failed · 1 not moved", false]);
});
