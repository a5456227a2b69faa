import { expect, test } from "vitest";
import { steadyNow } from "../../base/clock";
import { claudeProgram } from "../../providers/claude";
import type { Entered, Stint } from "../program/stint";
import { isTaken } from "./taken";

test("where hooks are switched off, a request of the turn before doesn't count as the word of a message", async () => {
  const entered = { text: "hello", at: steadyNow() - 5_000 } as Entered;
  const record = { sessionId: "s" } as Parameters<typeof isTaken>[1];
  const stint = { heard: [{ text: "", at: steadyNow() }], submitted: [] as string[] } as Stint;
  const told = async (texts: string[]) => {
    const transcript = { ...claudeProgram.transcript, toldSince: async () => texts };
    return isTaken(stint, record, { ...claudeProgram, transcript }, entered);
  };
  expect([await told([]), await told(["hello"])]).toEqual([false, true]);
});
