// Whether an agent's program took what was submitted to it. Its box lets go of a text also when a menu covers it.

import { setTimeout as pause } from "node:timers/promises";
import type { AgentRecord } from "../../../shared/agents";
import { isCommand } from "../../../shared/queue";
import { unspaced } from "../../../shared/words";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider } from "../../providers/provider";
import type { Stint } from "../program/stint";
import { allInProgram, type EnteredMessage, findEntered, messagesInProgram } from "./said";

const LOOK_MS = 25;
/** Its conversation is asked when no hook told of a prompt by then: of one that waits behind a command none does. */
const SILENT_MS = 300;
/** How late a busy program may tell of it. */
const REPORTS_MS = 1_500;
/** What nothing tells of by then was swallowed, as by something that was just closing. */
const SWALLOWED_MS = 3_000;
/** How long its way into the queue may take. */
const ARRIVES_MS = 5_000;

type ProgramReaders = Pick<AgentProvider, "screen" | "transcript">;

/** Where its conversation stood at that Enter. */
const pointOfEnter = ({ sessionId }: AgentRecord, { enter }: EnteredMessage) => ({
  at: onTheClock(enter.at),
  bytes: enter.sessionId === sessionId ? enter.bytes : undefined,
});

/** The program has told of it, or its conversation has it. */
export async function isTaken(
  { journal }: Stint,
  record: AgentRecord,
  { transcript }: ProgramReaders,
  entered: EnteredMessage,
) {
  const { id, enter } = entered;
  const isReported = () => findEntered(journal.said, id)?.heardAt !== undefined;
  if (isReported() || steadyNow() - enter.at < SILENT_MS) return isReported();
  const texts = await transcript.messagesSince(record, pointOfEnter(record, entered));
  journal.tell({ fate: "heard", texts, at: steadyNow(), id });
  return isReported();
}

/**
 * All that was said has come into the program's queue. While hooks of the person's still run it is on its way there, and lost
 * when the others are taken out.
 */
export async function untilAllQueued(
  { journal }: Stint,
  record: AgentRecord,
  { transcript }: ProgramReaders,
): Promise<void> {
  const recent = () => messagesInProgram(journal.said).filter(({ enter }) => steadyNow() - enter.at < ARRIVES_MS);
  for (let late = recent(); late[0]; late = recent()) {
    const reportedSince = async (since: EnteredMessage) =>
      (await transcript.messagesSince(record, pointOfEnter(record, since))).map(unspaced);
    const named = await reportedSince(late[0]);
    const others = late.filter(({ text }) => !named.includes(unspaced(text)));
    // Some stand in the queue without their words.
    if (!others[0] || (await reportedSince(others[0])).filter((words) => !words).length >= others.length) return;
    await pause(LOOK_MS);
  }
}

/**
 * It tells of no message yet: as long as the person's hooks for a new session run, those wait without a word. So it began
 * to work with this one, or hasn't told of the one before it either.
 */
async function reportsNoMessageYet(
  stint: Stint,
  record: AgentRecord,
  provider: ProgramReaders,
  entered: EnteredMessage,
): Promise<boolean> {
  // Without hooks a new conversation is known late.
  const begins = ({ text, enter }: EnteredMessage) => /^\/clear$/i.test(text) && enter.sessionId === record.sessionId;
  if (allInProgram(stint.journal.said).some(begins)) return true;
  if (entered.enter.wasIdle && provider.screen.looksWorking(stint.screen())) return true;
  const before = messagesInProgram(stint.journal.said).findLast(({ id }) => id !== entered.id);
  return before !== undefined && !(await isTaken(stint, record, provider, before));
}

/**
 * What became of a text that the box shows no more. "stands": it was only covered. "swallowed": nothing tells of it. Of a
 * command nothing ever does at once.
 */
export async function outcomeOfEnter(
  stint: Stint,
  record: AgentRecord,
  provider: ProgramReaders,
  entered: EnteredMessage,
  stands: () => boolean,
): Promise<"taken" | "menu" | "stands" | "swallowed"> {
  const { text, enter } = entered;
  const since = steadyNow();
  while (!isCommand(text) && !stint.ended && !stint.stopping && !stint.interrupt) {
    if (await isTaken(stint, record, provider, entered)) return "taken";
    if (stands()) return "stands";
    const waited = steadyNow() - since;
    // A fork's conversation may not be known yet: what it asks may be about this.
    const isKnown = !record.forkOf;
    if (waited >= REPORTS_MS && isKnown && provider.screen.anyMenu(stint.screen())) return "menu";
    // One that hangs has it before it.
    const mayTell = isKnown && stint.lastOutput > enter.at;
    if (waited >= SWALLOWED_MS)
      return mayTell && !(await reportsNoMessageYet(stint, record, provider, entered)) ? "swallowed" : "taken";
    await pause(LOOK_MS);
  }
  return "taken";
}
