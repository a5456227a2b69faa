/*
 * Writes the order in which queued jobs and a foreign callback run into one list.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import { inShortTurns } from "./pieces";

test("jobs that come together keep their order, the first is done at once, and others get their turn between them", async () => {
  const share = inShortTurns();
  const done: string[] = [];
  const job = (name: string) => () => {
    // Keeps the thread busy for 10 ms, twice a piece, so each of these jobs uses up a turn.
    for (const until = performance.now() + 10; performance.now() < until; );
    done.push(name);
  };
  // Set before the queue's own immediate, so it comes between "a" and "b".
  setImmediate(() => done.push("another's"));
  const all = ["a", "b", "c"].map((name) => share(job(name)));
  const fails = share(() => {
    throw new Error("no");
  });
  expect(done).toEqual(["a"]);
  await expect(fails).rejects.toThrow("no");
  await Promise.all(all);
  expect(done).toEqual(["a", "another's", "b", "c"]);
  // The queue has run empty by then, so "d" opens a new turn and is done within the call.
  await pause(5);
  void share(job("d"));
  expect(done.at(-1)).toBe("d");
});
