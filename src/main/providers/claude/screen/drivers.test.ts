/*
 * Checks setMode against a footer that goes one mode on with each key: it has to stop after a full
 * round, and not press again while a key is still to be taken.
 */
import { expect, test } from "vitest";
import { late, usualKeys } from "../../fixture";
import { shown } from "../fixtures/screens";
import { setMode } from "./drivers";

test("a mode that can't be reached leaves the agent in the one it had", async () => {
  const modes = ["manual mode", "accept edits", "plan mode"];
  let at = 2;
  // The program is drawing itself anew: its footer comes last.
  let drawing = true;
  const rule = "─".repeat(20);
  const io = {
    screen: () => shown([rule, "❯\u00a0", rule, drawing ? "" : `  ⏸ ${modes[at]} on`].join("\n")),
    write: () => {
      at = (at + 1) % modes.length;
      drawing = true;
    },
    sleep: async () => {
      drawing = false;
    },
    bound: usualKeys,
  };
  // From plan mode, 2, the keys lead over 0 and 1 back to 2, where it gives up; accept edits then
  // takes two.
  expect([await setMode(io, "auto"), at]).toEqual([false, 2]);
  expect([await setMode(io, "acceptEdits"), at]).toEqual([true, 1]);
});

test("a program that takes its keys late ends in the mode that was asked for", async () => {
  const modes = ["manual mode", "accept edits", "plan mode", "auto mode"];
  let at = 0;
  const rule = "─".repeat(20);
  const io = {
    screen: () => shown([rule, "❯\u00a0", rule, `  ⏸ ${modes[at]} on`].join("\n")),
    write() {
      at = (at + 1) % modes.length;
    },
    sleep: async () => {},
    bound: usualKeys,
  };
  for (const byMs of [900, 1_300, 3_500]) {
    at = 0;
    const slow = late(io, byMs);
    expect(await setMode(slow, "acceptEdits")).toBe(true);
    // A second press sent too early would land by now and show plan mode.
    await slow.sleep(10_000);
    expect(modes[at]).toBe("accept edits");
  }
});
