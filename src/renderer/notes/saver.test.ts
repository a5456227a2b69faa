/*
 * Runs the saver against fake timers, with a write that either notes what it got or throws. The
 * first test follows texts through later() to the write, and through now(), which sends two notes
 * at once. The second follows a failed write through its retry.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createSaver, type Typed } from "./saver";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const typed = (id: string, text: string): Typed => ({ folder: "/p", id, text });

test("each letter is kept, in the note that it was typed in", async () => {
  const kept: string[] = [];
  const saver = createSaver(
    async ({ id, text }) => void kept.push(`${id} ${text}`),
    () => expect.unreachable(),
  );
  for (const text of ["o", "on", "one"]) {
    saver.later(typed("a", text));
    await vi.advanceTimersByTimeAsync(1);
    expect(kept.at(-1)).toBe(`a ${text}`);
  }
  saver.later(typed("a", "one two"));
  // The note is left for another.
  saver.later(typed("b", "four"));
  // The promise is awaited further down: now() has to hand over both texts before it first waits,
  // so they are checked right after the call.
  const all = saver.now();
  expect(kept.slice(3)).toEqual(["a one two", "b four"]);
  await all;
  await vi.advanceTimersByTimeAsync(9_999);
  expect(kept).toHaveLength(5);
});

test("what could not be kept is tried again, unless the person went on writing", async () => {
  const kept: string[] = [];
  const failed: unknown[] = [];
  let full = true;
  const write = async ({ text }: Typed) => {
    await Promise.resolve();
    if (full) throw new Error("full");
    kept.push(text);
  };
  const saver = createSaver(write, (error) => failed.push(error));
  saver.later(typed("a", "one"));
  await expect(saver.now()).rejects.toThrow("full");
  await vi.advanceTimersByTimeAsync(5_000);
  // The rejection that now() gave its caller isn't among these two: onFailed hears of saves that
  // the saver started by itself.
  expect(failed).toHaveLength(2);
  // This replaces "one" under the same key, so the retry finds the newer text alone.
  saver.later(typed("a", "one two"));
  full = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(kept).toEqual(["one two"]);
});
