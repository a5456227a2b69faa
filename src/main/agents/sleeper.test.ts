/*
 * Runs a single pass over made-up agents, with the clock fixed at 100, and compares the ids that
 * were put to sleep.
 */
import { expect, test } from "vitest";
import { createSleeper, type SleeperAgent } from "./sleeper";

/**
 * Quiet for 100 at the fixed clock, which just reaches the limit of 100; "typed to" has 99 and
 * stays awake.
 */
const quiet: SleeperAgent = { id: "quiet", idle: true, quietSince: 0, wanted: false };

async function slept(agents: SleeperAgent[], afterMs = 100, processes = async (_id: string) => 0) {
  const asleep: string[] = [];
  const sleeper = createSleeper({
    agents: () => agents,
    afterMs: () => afterMs,
    processes,
    sleep: (id) => asleep.push(id),
    now: () => 100,
  });
  await sleeper.pass();
  return asleep;
}

test("puts only agents to sleep that nobody and nothing needs", async () => {
  const agents = [
    quiet,
    { ...quiet, id: "works", idle: false },
    { ...quiet, id: "typed to", quietSince: 1 },
    { ...quiet, id: "wanted", wanted: true },
    { ...quiet, id: "serves" },
  ];
  expect(await slept(agents, 100, async (id) => (id === "serves" ? 1 : 0))).toEqual(["quiet"]);
  // A limit of 0 puts nobody to sleep, rather than everybody at once.
  expect(await slept(agents, 0)).toEqual([]);
});

test("looks again after counting, which takes its time", async () => {
  const agent = { ...quiet };
  expect(
    await slept([agent], 100, async () => {
      // The same object changes during the count: its silence shrinks from 100 to 1.
      agent.quietSince = 99;
      return 0;
    }),
  ).toEqual([]);
});
