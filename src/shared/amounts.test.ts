/*
 * Pins how the amount formatters round and where they change units, with values at and around the
 * thresholds.
 */
import { expect, test } from "vitest";
import { dollars, formatCallCost, formatTokens, shortCount, sizeText, sizeWords } from "./amounts";

test("counts", () => {
  // The form is chosen before rounding: 999.6 reads "1000" without a k, while 999_500 already
  // counts in millions.
  const counts = [999.6, 1000, 1234, 9990, 12_345, 999_499, 999_500, 1_250_000];
  expect(counts.map(shortCount)).toEqual(["1000", "1k", "1.2k", "10k", "12k", "999k", "1M", "1.3M"]);
  expect([999, 1000, 1234, 9960, 14_400, 1_500_000].map(formatTokens)).toEqual([
    ...["999", "1k", "1.2k", "10k", "14k", "1500k"],
  ]);
});

test("money", () => {
  expect([0, 0.0049, 0.0123, 3].map(formatCallCost)).toEqual(["$0", "$0.0049", "$0.01", "$3.00"]);
  expect([12.5, 999.994, 1234.5, 2_107_380].map(dollars)).toEqual([
    ...["$12.50", "$999.99", "$1,234.50", "$2,107,380.00"],
  ]);
});

test("sizes", () => {
  const MB = 1024 ** 2;
  // One byte under 1000 KB stays in KB and rounds up to 1000; at 1000 KB it becomes 0.98 MB, shown
  // as 1.
  const sizes = [0, 1023, 1536, 12.4 * 1024, 1000 * 1024 - 1, 1000 * 1024, 12.34 * MB, 2048 * MB, 5000 * MB ** 2];
  expect(sizes.map(sizeText)).toEqual([
    ...["0 B", "1023 B", "1.5 KB", "12 KB", "1000 KB", "1 MB", "12.3 MB", "2 GB", "5000 TB"],
  ]);
  expect([1023, 1536, 3 * MB].map(sizeWords)).toEqual(["1023 B", "2 KB", "3.0 MB"]);
});
