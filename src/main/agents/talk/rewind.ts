// Going back to an earlier message of the conversation.

import { Refusal } from "../../../shared/refusal";
import { onTheClock, steadyNow } from "../../base/clock";
import type { ScreenIo } from "../../providers/provider";
import { type Agent, isAtRest } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Turns } from "../doing/turns";
import type { Stint } from "../program/stint";
import { ProgramGone } from "./keyboard";
import { type GiveBack, lastStop } from "./said";
import { emptyInputBox } from "./typing";

/** The rewind is over once the program shows its input box for this long. */
const BACK_MS = 1_500;
const LOOK_MS = 300;
const GIVE_UP_MS = 600_000;

type RunningRewind = NonNullable<Stint["rewind"]>;

const NOT_FOUND = "Could not find that message in the rewind list (older ones may be out of range).";

/** `id` is the message's item in the chat: the same words can have been said more than once. */
export type Rewind = (agent: Agent, text: string, id: string | undefined, giveBack: GiveBack) => Promise<void>;

export function createRewind({ providerOf }: Pick<AgentsParts, "providerOf">, roster: Roster, turns: Turns): Rewind {
  /** Waits for the input box: how the program asks for confirmation differs. */
  function awaitEnd(agent: Agent, stint: Stint, rewind: RunningRewind, backSince = 0, listSince = 0) {
    stint.later(LOOK_MS, () => {
      // Another rewind may have begun.
      if (stint.rewind !== rewind) return;
      const { screen: ui, keys } = providerOf(agent.record);
      const screen = stint.screen();
      // An Esc that was meant for the turn led back from the confirmation to the rewind list, which has no card.
      const listed = ui.rewindList(screen) && stint.typedAt < rewind.at ? listSince || steadyNow() : 0;
      if (listed && steadyNow() - listed >= BACK_MS) {
        const leave = (io: ScreenIo) => void (ui.rewindList(io.screen()) && io.write(keys.cancel));
        stint.keyboard.take(leave).catch(() => {});
        return awaitEnd(agent, stint, rewind);
      }
      const back = ui.inputReady(screen) && !ui.anyMenu(screen);
      const since = back ? backSince || steadyNow() : 0;
      if (since && steadyNow() - since >= BACK_MS) finish(agent, stint, rewind).catch(() => {});
      else if (steadyNow() - rewind.at < GIVE_UP_MS) awaitEnd(agent, stint, rewind, since, listed);
      else stint.rewind = undefined;
    });
  }

  async function finish(agent: Agent, stint: Stint, rewind: RunningRewind) {
    const provider = providerOf(agent.record);
    const { at, message } = rewind;
    await stint.keyboard.take(async (io) => {
      // Any other text in the input box is the person's own by now.
      if (provider.screen.holdsText(io.screen(), message.text)) await emptyInputBox(stint, io, provider);
    });
    if (stint.rewind === rewind) stint.rewind = undefined;
    const sessionsOfOthers = new Set(
      roster.all().flatMap(({ record }) => (record === agent.record ? [] : [record.sessionId])),
    );
    const forked = await provider.transcript.forkedSession(agent.record, onTheClock(at) - 1_000, sessionsOfOthers);
    if (forked) turns.noteSession(agent, forked);
  }

  /** The conversation as the program has it, and the message in it. */
  async function findMessage(agent: Agent, stint: Stint, text: string, id: string | undefined) {
    const all = await providerOf(agent.record).transcript.readAll(agent.record);
    const end = all.findIndex((item) => item.id === lastStop(stint.journal.said)?.item);
    const items = end < 0 ? all : all.slice(0, end);
    const sameWords = items.flatMap((item) => (item.kind === "user" && item.text === text ? [item] : []));
    const message = sameWords.find((item) => item.id === id) ?? (sameWords.length === 1 ? sameWords[0] : undefined);
    if (!message) throw new Refusal(NOT_FOUND);
    return { items, message };
  }

  return async (agent, text, id, giveBack) => {
    const { stint } = agent;
    if (!stint) throw new ProgramGone();
    const checkRest = () => {
      if (!isAtRest(agent)) throw new Refusal("Wait until it finishes, or stop it first.");
    };
    checkRest();
    const { items, message } = await findMessage(agent, stint, text, id);
    const provider = providerOf(agent.record);
    const { screen: ui, keys } = provider;
    await stint.keyboard.take(async (io) => {
      checkRest();
      if (ui.anyMenu(io.screen())) throw new Refusal("Answer the open menu first.");
      if (ui.inputReady(io.screen())) await emptyInputBox(stint, io, provider);
      const trouble = await ui.openRewindList(io);
      if (trouble) throw new Refusal(trouble);
      const target = { id: message.id, items, startedAt: onTheClock(stint.startedAt) };
      if (await stint.withRoom(() => ui.driveRewind(io, target))) return;
      io.write(keys.cancel);
      throw new Refusal(NOT_FOUND);
    });
    const rewind = { message, at: steadyNow(), giveBack };
    stint.rewind = rewind;
    awaitEnd(agent, stint, rewind);
  };
}
