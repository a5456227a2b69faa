import { expect, test } from "vitest";
import { usualKeys } from "../../fixture";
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
  expect([await setMode(io, "auto"), at]).toEqual([false, 2]);
  expect([await setMode(io, "acceptEdits"), at]).toEqual([true, 1]);
});
