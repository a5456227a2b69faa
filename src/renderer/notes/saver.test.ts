import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createSaver, type Typed } from "./saver";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const typed = (id: string, text: string): Typed => ({ folder: "/p", id, text });

test("a text is kept soon, also while somebody types on, in the note that it was typed in", async () => {
  const kept: string[] = [];
  const saver = createSaver(
    async ({ id, text }) => void kept.push(`${id} ${text}`),
    () => expect.unreachable(),
  );
  saver.later(typed("a", "one"));
  await vi.advanceTimersByTimeAsync(399);
  saver.later(typed("a", "one two"));
  expect(kept).toEqual([]);
  await vi.advanceTimersByTimeAsync(399);
  expect(kept).toEqual(["a one two"]);
  saver.later(typed("a", "one two three"));
  // The note is left for another.
  saver.later(typed("b", "four"));
  const all = saver.now();
  expect(kept.slice(1)).toEqual(["a one two three", "b four"]);
  await all;
  await vi.advanceTimersByTimeAsync(9_999);
  expect(kept).toHaveLength(3);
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
  expect(failed).toHaveLength(1);
  saver.later(typed("a", "one two"));
  full = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(kept).toEqual(["one two"]);
});
