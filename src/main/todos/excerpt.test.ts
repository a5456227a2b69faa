/*
 * Checks excerptOf at exactly its limit after trimming, at a cut between lines, and without a line
 * break.
 */
import { expect, test } from "vitest";
import { excerptOf } from "./excerpt";

test("an excerpt ends with a line where it can", () => {
  expect(excerptOf(` ${"a".repeat(4_000)} `)).toHaveLength(4_000);
  expect(excerptOf(`${"a".repeat(3_000)}\n\n${"b".repeat(2_000)}`)).toBe(`${"a".repeat(3_000)}\n…`);
  expect(excerptOf("abcdef", 3)).toBe("abc…");
});
