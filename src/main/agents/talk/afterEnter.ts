// What became of a message after its Enter. That it left the input box tells little: a menu may cover it.

import { setTimeout as pause } from "node:timers/promises";
import type { AgentRecord } from "../../../shared/agents";
import { isClear, isCommand } from "../../../shared/queue";
import { unspaced } from "../../../shared/words";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider } from "../../providers/provider";
import type { Stint } from "../program/stint";
import { allInProgram, type EnteredMessage, findEntered, messagesInProgram } from "./said";

const LOOK_MS = 25;
/** The conversation is read when no hook reported the message by then: none does for one that waits behind a command. */
const SILENT_MS = 300;
/** How late a busy program may report a message. */
const REPORTS_MS = 1_500;
/** A message that nothing reports by then was swallowed, as by a menu that was just closing. */
const SWALLOWED_MS = 3_000;
/** How long a message may take to get into the program's queue. */
const ARRIVES_MS = 5_000;

type Readers = Pick<AgentProvider, "screen" | "transcript">;

/** Where the conversation stood when Enter was pressed. */
const pointOfEnter = ({ sessionId }: AgentRecord, { enter }: EnteredMessage) => ({
  at: onTheClock(enter.at),
  bytes: enter.sessionId === sessionId ? enter.bytes : undefined,
});

/** Whether the program has reported the message, or the conversation has it. */
export async function isTaken(
  { journal }: Stint,
  record: AgentRecord,
  { transcript }: Readers,
  entered: EnteredMessage,
) {
  const { id, enter } = entered;
  const isReported = () => findEntered(journal.said, id)?.reportedAt !== undefined;
  if (isReported() || steadyNow() - enter.at < SILENT_MS) return isReported();
  const texts = await transcript.messagesSince(record, pointOfEnter(record, entered));
  journal.tell({ fate: "reported", texts, at: steadyNow(), id });
  return isReported();
}

/**
 * Waits until all messages stand in the program's queue. As long as the person's hooks run for one it is on its way
 * there, and would be lost when the queue is emptied.
 */
export async function untilAllQueued({ journal }: Stint, record: AgentRecord, { transcript }: Readers): Promise<void> {
  const recent = () => messagesInProgram(journal.said).filter(({ enter }) => steadyNow() - enter.at < ARRIVES_MS);
  for (let late = recent(); late[0]; late = recent()) {
    const reportedSince = async (since: EnteredMessage) =>
      (await transcript.messagesSince(record, pointOfEnter(record, since))).map(unspaced);
    const named = await reportedSince(late[0]);
    const others = late.filter(({ text }) => !named.includes(unspaced(text)));
    // The queue holds some messages without words.
    if (!others[0] || (await reportedSince(others[0])).filter((words) => !words).length >= others.length) return;
    await pause(LOOK_MS);
  }
}

/**
 * Whether the program reports no messages yet, as long as the person's hooks for another or for a new session run. Then it
 * began to work with this message, or hasn't reported the one before it either.
 */
async function reportsNoMessageYet(
  stint: Stint,
  record: AgentRecord,
  provider: Readers,
  entered: EnteredMessage,
): Promise<boolean> {
  // Without hooks the app learns late of a new conversation.
  const begins = ({ text, enter }: EnteredMessage) => isClear(text) && enter.sessionId === record.sessionId;
  if (allInProgram(stint.journal.said).some(begins) || provider.screen.checksPrompt(stint.screen())) return true;
  if (entered.enter.wasIdle && provider.screen.looksWorking(stint.screen())) return true;
  const before = messagesInProgram(stint.journal.said).findLast(({ id }) => id !== entered.id);
  return before !== undefined && !(await isTaken(stint, record, provider, before));
}

/**
 * What became of a message that left the input box. "stands": it was only covered, and shows again. "swallowed": nothing
 * reports it. Commands aren't reported at once, and count as taken.
 */
export async function outcomeOfEnter(
  stint: Stint,
  record: AgentRecord,
  provider: Readers,
  entered: EnteredMessage,
  isInBox: () => boolean,
): Promise<"taken" | "menu" | "stands" | "swallowed"> {
  const { text, enter } = entered;
  const since = steadyNow();
  while (!isCommand(text) && !stint.ended && !stint.stopping && !stint.interrupt) {
    if (await isTaken(stint, record, provider, entered)) return "taken";
    if (isInBox()) return "stands";
    const waited = steadyNow() - since;
    // What the program gets while a new conversation begins stands in its queue, and maybe in no file.
    if (waited >= REPORTS_MS && enter.sessionId !== record.sessionId) return "taken";
    // The conversation of a fork may not be known yet: a menu may already be about this message.
    const isKnown = !record.forkOf;
    if (waited >= REPORTS_MS && isKnown && provider.screen.anyMenu(stint.screen())) return "menu";
    // A program that hangs hasn't come to the message yet.
    const mayTell = isKnown && stint.lastOutput > enter.at;
    if (waited >= SWALLOWED_MS)
      return mayTell && !(await reportsNoMessageYet(stint, record, provider, entered)) ? "swallowed" : "taken";
    await pause(LOOK_MS);
  }
  return "taken";
}
