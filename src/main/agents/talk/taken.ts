// Whether an agent's program took what was submitted to it. Its box lets go of a text also when a menu covers it.

import { setTimeout as pause } from "node:timers/promises";
import type { AgentRecord } from "../../../shared/agents";
import { isCommand } from "../../../shared/queue";
import { unspaced } from "../../../shared/words";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider } from "../../providers/provider";
import type { Entered, Stint } from "../program/stint";

const LOOK_MS = 25;
/** Its conversation is asked when no hook told of a prompt by then: of one that waits behind a command none does. */
const SILENT_MS = 300;
/** How late a busy program may tell of it. */
const TOLD_MS = 1_500;
/** What nothing tells of by then was swallowed, as by something that was just closing. */
const SWALLOWED_MS = 3_000;
/** How long words that nobody else said may be its own. */
const FRESH_MS = 4_000;

type Asked = Pick<AgentProvider, "screen" | "transcript">;

/**
 * The program has told of it, or its conversation has it: as a prompt, or in its queue. Of a picture they have other words,
 * and some stand in the queue without theirs. So right behind its Enter any counts that isn't known to be another.
 */
export async function isTaken(
  stint: Stint,
  record: AgentRecord,
  { transcript }: Asked,
  { text, at, sessionId, bytes }: Entered,
): Promise<boolean> {
  const isFresh = steadyNow() - at < FRESH_MS;
  const isIts = (told: string) => {
    const words = unspaced(told);
    if (words === unspaced(text) || words === "") return true;
    return isFresh && !stint.submitted.some((one) => unspaced(one) === words);
  };
  if (stint.heard.some((prompt) => prompt.at >= at && isIts(prompt.text))) return true;
  if (steadyNow() - at < SILENT_MS) return false;
  const since = { at: onTheClock(at), bytes: record.sessionId === sessionId ? bytes : undefined };
  return (await transcript.toldSince(record, since)).some(isIts);
}

/**
 * What became of a text that the box shows no more. "stands": it was only covered. "swallowed": nothing tells of it. Of a
 * command nothing ever does at once.
 */
export async function becameOf(
  stint: Stint,
  record: AgentRecord,
  provider: Asked,
  entered: Entered,
  stands: () => boolean,
): Promise<"taken" | "menu" | "stands" | "swallowed"> {
  const { text, at } = entered;
  const since = steadyNow();
  while (!isCommand(text) && !stint.over && !stint.stopping && !stint.interrupt) {
    if (await isTaken(stint, record, provider, entered)) return "taken";
    if (stands()) return "stands";
    const waited = steadyNow() - since;
    if (waited >= TOLD_MS && provider.screen.anyMenu(stint.screen())) return "menu";
    // One that hangs has it before it. Where no hook gets through, a picture may have other words in the conversation.
    const isAwake = stint.lastOutput > at && stint.heard.some((prompt) => prompt.at < at);
    if (waited >= SWALLOWED_MS) return isAwake ? "swallowed" : "taken";
    await pause(LOOK_MS);
  }
  return "taken";
}
