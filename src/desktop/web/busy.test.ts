/*
 * Checks answersWithin against a fake session whose thread time is a fixed share of the real time
 * passed, so work and waiting can differ.
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Session } from "../protocol";
import { answersWithin } from "./busy";

// With the limit at 100, 400 ms at 0.01 is about 4 ms of work; at 0.9 the limit falls after some
// 111 ms.
test.each([
  ["a healthy page on a busy computer, which answers late", 0.01, 400, true],
  ["a script that never ends", 0.9, 5_000, false],
])("%s", async (_what, share, answersAfter, free) => {
  const begun = performance.now();
  const send = async (method: string) => {
    if (method === "Runtime.evaluate") return pause(answersAfter, {}, { ref: false });
    return { metrics: [{ name: "ThreadTime", value: (share * (performance.now() - begun)) / 1_000 }] };
  };
  expect(await answersWithin({ send } as unknown as Session, 100)).toBe(free);
});
