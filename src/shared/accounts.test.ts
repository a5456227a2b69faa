/*
 * Runs planSwitch twice over one list of agents, without and with picked ids, and checks which
 * group each agent falls into and in what order.
 */
import { expect, test } from "vitest";
import { planSwitch, type SwitchAgent } from "./accounts";

/**
 * A null activity also puts the agent offline, so "asleep" doesn't count as working and moves
 * without a stop.
 */
const agent = (id: string, account: string, activity: SwitchAgent["activity"], provider = "claude"): SwitchAgent => ({
  ...{ id, name: id, provider, account, project: "/shop", online: activity !== null, activity },
});
const agents = [
  agent("busy", "", "running"),
  agent("held", "", "permission"),
  agent("free", "", "waiting"),
  agent("at its limit", "", "blocked"),
  agent("asleep", "", null),
  agent("there", "work", "idle"),
  agent("other", "", "idle", "agy"),
];

// In the second row the four left are held, free, at its limit and asleep; "other" is unsupported
// before the picks are looked at.
test.each([
  ["all that aren't there", undefined, ["busy", "held"], ["free", "at its limit", "asleep"], ["there"], 0],
  ["only the picked ones, anew where they are there", ["busy", "there"], ["busy"], ["there"], [], 4],
] as const)("a move takes %s", (_who, picked, stop, quiet, already, left) => {
  const plan = planSwitch(agents, "work", ({ provider }) => provider === "claude", picked);
  const ids = (list: SwitchAgent[]) => list.map(({ id }) => id);
  expect([ids(plan.stop), ids(plan.quiet), ids(plan.already)]).toEqual([stop, quiet, already]);
  expect([ids(plan.unsupported), plan.left.length, plan.moving]).toEqual([["other"], left, stop.length + quiet.length]);
});
