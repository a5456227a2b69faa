/*
 * Runs single passes of the sleeper over made-up agents, with a clock that stands at 100, and
 * looks at whom it put to sleep.
 */
import { expect, test } from "vitest";
import { createSleeper, type SleeperAgent } from "./sleeper";

/**
 * Quiet for 100 by that clock, which just reaches the default limit; the agent with `quietSince:
 * 1` misses it by one.
 */
const quiet: SleeperAgent = { id: "quiet", idle: true, quietSince: 0 };

async function slept(agents: SleeperAgent[], afterMs = 100, blocker = async (_id: string) => "") {
  const asleep: string[] = [];
  const sleeper = createSleeper({
    agents: () => agents,
    afterMs: () => afterMs,
    blocker,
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
    { ...quiet, id: "serves" },
  ];
  expect(
    await slept(agents, 100, async (id) => (id === "serves" ? "A command it left running would stop." : "")),
  ).toEqual(["quiet"]);
  // A limit of 0 turns sleeping off.
  expect(await slept(agents, 0)).toEqual([]);
});

test("looks again after asking, which takes its time", async () => {
  const agent = { ...quiet };
  expect(
    await slept([agent], 100, async () => {
      // The agent was due when the pass began, but is now quiet for only 1, so the second look
      // spares it.
      agent.quietSince = 99;
      return "";
    }),
  ).toEqual([]);
});
