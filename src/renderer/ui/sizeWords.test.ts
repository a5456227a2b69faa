/*
 * Checks that sizeWords gives whole KB, but MB with a decimal.
 */
import { expect, test } from "vitest";
import { sizeWords } from "./sizeWords";

test("sizes as a person reads them", () => {
  expect([1023, 1536, 3_145_728].map(sizeWords)).toEqual(["1023 B", "2 KB", "3.0 MB"]);
});
