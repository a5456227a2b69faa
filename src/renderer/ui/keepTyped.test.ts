/*
 * Runs keepTyped on a fake clock that the saving itself moves on.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { keepTyped } from "./keepTyped";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a long text takes little of the page's time, and its last letter is kept all the same", async () => {
  const kept: string[] = [];
  const type = (text: string, atOnce = false) =>
    keepTyped(
      "file",
      () => {
        // Saving takes 10 ms, so at a share of 0.05 the name rests 200 ms.
        vi.advanceTimersByTime(10);
        kept.push(text);
      },
      atOnce,
    );
  for (const text of ["a", "ab", "abc"]) type(text);
  expect(kept).toEqual(["a"]);
  await vi.advanceTimersByTimeAsync(199);
  expect(kept).toEqual(["a"]);
  await vi.advanceTimersByTimeAsync(2);
  expect(kept).toEqual(["a", "abc"]);
  type("abcd");
  // Clears the running timer and replaces its entry, so the waiting "abcd" never overwrites the
  // empty text.
  type("", true);
  expect(kept).toEqual(["a", "abc", ""]);
  await vi.advanceTimersByTimeAsync(9_999);
  expect(kept).toHaveLength(3);
});
