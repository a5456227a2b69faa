/*
 * Asks `isTaken` twice about the same message, with a conversation that tells first nothing and
 * then the message's own words. A heard prompt without text is there both times, so the differing
 * answers come from `toldSince`.
 */
import { expect, test } from "vitest";
import { steadyNow } from "../../base/clock";
import { claudeProgram } from "../../providers/claude";
import type { Stint } from "../program/stint";
import { createJournal, type Entered } from "./said";
import { isTaken } from "./taken";

test("where hooks are switched off, a request of the turn before doesn't count as the word of a message", async () => {
  const enter = { at: steadyNow() - 5_000, sessionId: "s", bytes: 0, rested: true };
  const entered: Entered = { id: "1", text: "hello", fate: "entered", enter };
  const record = { sessionId: "s" } as Parameters<typeof isTaken>[1];
  const stint = { heard: [{ text: "", at: steadyNow() }], journal: createJournal() } as Stint;
  const told = async (texts: string[]) => {
    // Only `toldSince` is replaced; everything else of the transcript stays that of
    // `claudeProgram`.
    const transcript = { ...claudeProgram.transcript, toldSince: async () => texts };
    return isTaken(stint, record, { ...claudeProgram, transcript }, entered);
  };
  expect([await told([]), await told(["hello"])]).toEqual([false, true]);
});
