import { expect, test } from "vitest";
import { steadyNow } from "../../base/clock";
import { claudeProgram } from "../../providers/claude";
import type { Stint } from "../program/stint";
import { isTaken } from "./afterEnter";
import { createJournal, findEntered } from "./said";

test("where hooks are switched off, the conversation tells of a message", async () => {
  const journal = createJournal();
  const enter = { at: steadyNow() - 5_000, sessionId: "s", bytes: 0, wasIdle: true };
  journal.tell({ fate: "typed", id: "1", text: "hello" });
  journal.tell({ fate: "entered", id: "1", enter });
  const record = { sessionId: "s" } as Parameters<typeof isTaken>[1];
  const told = async (texts: string[]) => {
    const transcript = { ...claudeProgram.transcript, messagesSince: async () => texts };
    return isTaken({ journal } as Stint, record, { ...claudeProgram, transcript }, findEntered(journal.said, "1")!);
  };
  expect([await told([]), await told(["hello"])]).toEqual([false, true]);
});
