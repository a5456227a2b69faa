/*
 * Checks that a queue keeps its order past a job that fails.
 */
import { expect, test } from "vitest";
import { inTurn } from "./inTurn";

test("jobs wait for those before them, also for one that fails", async () => {
  const line = inTurn();
  const done: string[] = [];
  const slow = line(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    done.push("slow");
    throw new Error("no");
  });
  const next = line(() => done.push("next"));
  await expect(slow).rejects.toThrow("no");
  await line.rest();
  // push returns the new length, so 2 means that "slow" was in the list before.
  expect([await next, done]).toEqual([2, ["slow", "next"]]);
});
