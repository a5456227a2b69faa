/*
 * Checks how a message's fate is settled when no hook reports it: from the texts in the
 * conversation, or else from the menu and the session. Journals are real, while screen and
 * transcript are partly replaced.
 */
import { expect, test } from "vitest";
import { steadyNow } from "../../base/clock";
import { claudeProgram } from "../../providers/claude";
import { BLANK } from "../../providers/screen";
import type { Stint } from "../program/stint";
import { isTaken, outcomeOfEnter } from "./afterEnter";
import { createJournal, findEntered } from "./said";

/** A message whose Enter was pressed in the conversation "s" some seconds ago. */
function entered() {
  const journal = createJournal();
  // Five seconds is past the 300 ms in which only a hook's report counts, so `isTaken` reads the
  // conversation at once.
  const enter = { at: steadyNow() - 5_000, sessionId: "s", bytes: 0, wasIdle: true };
  journal.tell({ fate: "typed", id: "1", text: "hello" });
  journal.tell({ fate: "entered", id: "1", enter });
  return { journal, message: findEntered(journal.said, "1")! };
}
const recordIn = (sessionId: string) => ({ sessionId }) as Parameters<typeof isTaken>[1];
const telling = (texts: string[]) => ({
  screen: { ...claudeProgram.screen, anyMenu: () => true },
  transcript: { ...claudeProgram.transcript, messagesSince: async () => texts },
});

test("where hooks are switched off, the conversation tells of a message", async () => {
  const { journal, message } = entered();
  // Both calls share one journal, so the empty reading must come first: once reported, the message
  // stays taken.
  const told = (texts: string[]) => isTaken({ journal } as Stint, recordIn("s"), telling(texts), message);
  expect([await told([]), await told(["hello"])]).toEqual([false, true]);
});

test("a menu keeps out what nothing reports, unless a new conversation began meanwhile: its queue has that", async () => {
  const outcomes = ["s", "next"].map((sessionId) => {
    const { journal, message } = entered();
    const stint = { journal, screen: () => BLANK } as Stint;
    // The wait is counted from this call, not from Enter, so each outcome takes about 1.5 real
    // seconds. Then "s" against "next" gives "taken" before the menu is looked at.
    return outcomeOfEnter(stint, recordIn(sessionId), telling([]), message, () => false);
  });
  expect(await Promise.all(outcomes)).toEqual(["menu", "taken"]);
});
