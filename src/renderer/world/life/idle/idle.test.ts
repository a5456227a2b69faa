/*
 * Tests the rules behind the agents' pastimes, rests and cheers without an office. Time and chance
 * are handed in as plain numbers, so each case says exactly when something is seen and what is
 * drawn.
 */
import { describe, expect, test } from "vitest";
import type { AgentActivity } from "../../../../shared/agents";
import { MINUTE } from "../../../../shared/times";
import { Cheers, type Seen } from "./cheers";
import { type Mood, PastimePlanner } from "./planner";
import { Rests } from "./rests";

/** Gives these numbers in turn, then the last one for ever. */
const draws = (...numbers: number[]) => {
  let next = 0;
  return () => numbers[Math.min(next++, numbers.length - 1)]!;
};

describe("what resting agents do", () => {
  // The ordinary case, with full supplies and nobody away; each row names only what differs.
  const mood: Mood = { ritual: null, game: false, huddle: false, away: 0, water: 1, coffee: 1 };
  const first = (random: () => number, free: string[], given: Partial<Mood>) =>
    new PastimePlanner(random, () => 1).next(15_000, () => free, { ...mood, ...given });

  test.each<[string, () => number, string[], Partial<Mood>, object | null]>([
    ["lunch at one", draws(0.5), ["ann"], { ritual: "lunch" }, { kind: "eat", agent: "ann" }],
    ["coffee at four", draws(0.5), ["ann"], { ritual: "chai" }, { kind: "drink", what: "coffee" }],
    ["a talk of two", draws(0, 0.2, 0), ["ann", "bob"], {}, { kind: "huddle", agents: ["ann", "bob"] }],
    ["a game of two", draws(0, 0.4, 0.4, 0), ["ann", "bob"], {}, { kind: "game", agents: ["ann", "bob"] }],
    ["one alone only drinks", draws(0), ["ann"], {}, { kind: "drink", what: "coffee" }],
    ["water when the coffee is out", draws(0), ["ann"], { coffee: 0.1 }, { kind: "drink", what: "water" }],
    ["nothing left", draws(0), ["ann"], { coffee: 0.1, water: 0.04 }, null],
    ["one is away: nobody plays", draws(0), ["ann", "bob"], { away: 1 }, { kind: "drink" }],
    ["two are away", draws(0), ["ann", "bob"], { away: 2 }, null],
  ])("%s", (_, random, free, given, expected) => {
    const plan = first(random, free, given);
    // Other properties of the plan are ignored, so a row may name just those it is about.
    if (expected) expect(plan).toMatchObject(expected);
    else expect(plan).toBeNull();
  });
});

// Work lasts from minute 0 to 12, and waiting for permission in between doesn't break it. The
// stretch comes at 12 and not again at 13; sleepiness begins at 14, two minutes after the work
// ended.
test("who comes from a long turn stretches once, and two minutes later is sleepy", () => {
  const rests = new Rests();
  expect(rests.observe("ann", "thinking", 0)).toBe(false);
  rests.observe("ann", "permission", 5 * MINUTE);
  rests.observe("ann", "running", 11 * MINUTE);
  expect([12, 13].map((at) => rests.observe("ann", "idle", at * MINUTE))).toEqual([true, false]);
  expect([13, 14].map((at) => rests.sleepy("ann", at * MINUTE))).toEqual([false, true]);
});

describe("cheers", () => {
  /** What comes of each sighting, ten seconds apart. */
  function cheersOf(...sightings: [AgentActivity, Partial<Seen>?][]) {
    const cheers = new Cheers();
    // Ten seconds are more than a turn needs to count as long and more than the pause between two
    // cheers, so neither limit hides a result here.
    return sightings.map(([activity, more], i) =>
      cheers.observe("ann", { activity, taskOpen: false, tasksDone: 0, ...more }, i * 10_000),
    );
  }

  test("a turn that ended by itself is cheered, one that the person stopped is not", () => {
    // The first sighting is never cheered, and as nobody saw this turn begin, its length counts as
    // zero.
    expect(cheersOf(["running"], ["idle"])).toEqual([null, null]);
    expect(cheersOf(["idle"], ["running"], ["idle"])[2]).toBe("small");
    expect(cheersOf(["idle"], ["running"], ["idle", { cutOff: true }], ["idle"]).slice(2)).toEqual([null, null]);
    expect(cheersOf(["idle"], ["running"], ["idle", { taskOpen: true }])[2]).toBeNull();
  });

  test("a task that is done is cheered once, those that were done before the window knew them are not", () => {
    const unknown = { tasksDone: undefined };
    // From unknown to 9 is no rise; from 9 to 10 is one, and it is cheered at once though no turn
    // has ended.
    expect(cheersOf(["idle", unknown], ["idle", { tasksDone: 9 }], ["idle", { tasksDone: 10 }])).toEqual([
      null,
      null,
      "big",
    ]);
    const done = { tasksDone: 1 };
    // The task is done in the middle of a turn, so the cheer is owed until the agent is idle, and
    // then paid once.
    expect(cheersOf(["running"], ["running", done], ["idle", done], ["idle", done]).slice(1)).toEqual([
      null,
      "big",
      null,
    ]);
  });
});
