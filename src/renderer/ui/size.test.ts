/*
 * Checks sizeText where its unit or rounding changes.
 */
import { expect, test } from "vitest";
import { sizeText } from "./size";

// One byte under 1000 KB is still KB, and rounds up.
test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1536, "1.5 KB"],
  [12.4 * 1024, "12 KB"],
  [1000 * 1024 - 1, "1000 KB"],
  [1000 * 1024, "1 MB"],
  [12.34 * 1024 ** 2, "12.3 MB"],
  [2 * 1024 ** 3, "2 GB"],
  [5000 * 1024 ** 4, "5000 TB"],
])("%d bytes read %s", (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});
