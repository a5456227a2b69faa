import { expect, test } from "vitest";
import type { MailMessage } from "../../shared/agents";
import { groupByDay } from "../ui/days";
import { tracesOf } from "./traces";

test("the copies of a broadcast are one trace, where the first of them stood", () => {
  const mail = (id: string, broadcast?: string) => ({ id, broadcast, fromId: "ann", text: id, at: 1 }) as MailMessage;
  const traces = tracesOf([mail("1", "all"), mail("2", "all"), mail("3"), mail("4", "all")]);
  expect(traces.map(({ id, copies }) => [id, copies.length])).toEqual([
    ["all", 3],
    ["3", 1],
  ]);
});

test("things stand under their days, also the day before the clocks change", () => {
  const noon = (day: number) => new Date(2026, 2, day, 12).getTime();
  const groups = groupByDay([noon(29), noon(29), noon(28), noon(19)], (at) => at, noon(29));
  expect(groups.map(({ label, items }) => [label, items.length])).toEqual([
    ["Today", 2],
    ["Yesterday", 1],
    [expect.stringContaining("19"), 1],
  ]);
});
