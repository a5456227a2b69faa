/*
 * Pins down how `tracesOf` groups: copies 1, 2 and 4 become one trace under their broadcast's id,
 * ahead of 3 although 4 came after it.
 */
import { expect, test } from "vitest";
import type { MailMessage } from "../../shared/agents";
import { tracesOf } from "./traces";

test("the copies of a broadcast are one trace, where the first of them stood", () => {
  const mail = (id: string, broadcast?: string) => ({ id, broadcast, fromId: "ann", text: id, at: 1 }) as MailMessage;
  const traces = tracesOf([mail("1", "all"), mail("2", "all"), mail("3"), mail("4", "all")]);
  expect(traces.map(({ id, copies }) => [id, copies.length])).toEqual([
    ["all", 3],
    ["3", 1],
  ]);
});
