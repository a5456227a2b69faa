/*
 * Checks that sendOff lets only one move run at a time, with a bridge whose answer the test holds
 * back.
 */
import { afterEach, expect, test } from "vitest";
import type { SwitchAgent } from "../../shared/accounts";
import { connect } from "../ui/qm";
import { forgetMoves, sendOff } from "./moves";

const ann: SwitchAgent = {
  id: "ann",
  name: "Ann",
  provider: "claude",
  account: "",
  project: "/a",
  online: true,
  activity: null,
};

// The moves live in a store of the module, so what one test sent would block the next.
afterEach(forgetMoves);

test("a second press while agents are on their way sends nobody off again", async () => {
  const asked: unknown[][] = [];
  let arrive = () => {};
  const there = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  connect({
    async ask(channel, args) {
      asked.push([channel, ...args]);
      await there;
      return [{ id: "ann", name: "Ann", state: "moved" }];
    },
    tell: () => {},
    hear: () => () => {},
    pathOf: async () => "",
  });
  // The first call sets the store's sent before it awaits anything, so the second finds it and
  // returns without asking.
  const presses = [sendOff([ann], "work", "Work", false), sendOff([ann], "work", "Work", false)];
  arrive();
  await Promise.all(presses);
  expect(asked).toEqual([["accounts:switch-all", "work", false, ["ann"]]]);
});
