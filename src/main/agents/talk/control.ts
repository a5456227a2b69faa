// Stopping an agent's turn, taking queued messages back, and switching its permission mode.

import { setTimeout as pause } from "node:timers/promises";
import type { Push } from "../../../bridge/table";
import type { ChatItem } from "../../../shared/chat";
import { Refusal } from "../../../shared/refusal";
import { unspaced } from "../../../shared/words";
import { isOffices } from "../../../shared/workflows/workflowMessage";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider, ScreenIo } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import { type Agent, activityEvent, becomes, isBusy } from "../agent";
import type { Permissions } from "../asks/permissions";
import { isRunning } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Turns } from "../doing/turns";
import type { Modes } from "../modes";
import type { Launcher } from "../program/launch";
import type { Interrupt, PromptInBox, Stint } from "../program/stint";
import { untilAllQueued } from "./afterEnter";
import { hasBegunTurn, unansweredMessages } from "./inConversation";
import { allInProgram } from "./said";
import { emptyInputBox, hasInterruptSettled, leaveRewindList, tookInterrupt } from "./typing";
import type { Undelivered } from "./undelivered";

const GIVE_BACK_MS = 800;
const LOOK_MS = 200;
const LATE_MS = 10_000;
/** The further keys of the first stop begin after this long. */
const AGAIN_MS = 1_000;
const UNQUEUE_STEPS = 24;
/** How long a busy program may take to show what a key did. */
const UNQUEUE_MS = 1_000;
const SETTLES_MS = 2_000;
const RECORDED_MS = 1_500;
/** A message may take that long to get into the queue of a busy program. */
const ARRIVES_MS = 5_000;

const ASKS = "Answer what it asks first: until then its program gives nothing back.";

/** With `known` the texts are messages that were sent; else they were read off the screen, and may be a draft. */
type GiveBackStopped = (texts: readonly string[], known: boolean) => void;

export interface Control {
  /** Stops the turn. `giveBack` gets the person's messages that began it, if they had no answer yet. */
  interrupt(agent: Agent, giveBack?: GiveBackStopped, restore?: string): void;
  /** Follows whenever the app presses Esc on a turn: open permission requests are denied. */
  settleAfterEsc(agent: Agent): void;
  /** Stops the subagents that run inside the agent's program. */
  stopAgents(agent: Agent): Promise<void>;
  /** Takes all messages out of the program's queue; an empty text is one that the queue held without words. */
  emptyQueue(agent: Agent): Promise<string[]>;
  cycleMode(agent: Agent): Promise<void>;
  setMode(agent: Agent, mode: string): Promise<void>;
}

/**
 * The turn is being stopped already. One more Esc would stop the messages queued behind it, clear the prompt that the
 * program gives back, or open its rewind list.
 */
function isNeedless(stint: Stint, { at }: NonNullable<Stint["interrupt"]>, { screen: ui }: AgentProvider): boolean {
  const screen = stint.screen();
  return steadyNow() - at < AGAIN_MS || (ui.inputReady(screen) && !ui.looksWorking(screen));
}

interface ControlDeps extends Pick<AgentsParts, "providerOf"> {
  push: Push;
  turns: Pick<Turns, "cutOff">;
  modes: Modes;
  undelivered: Pick<Undelivered, "hasQueued">;
}

export function createControl(
  { push, providerOf, turns, modes, undelivered }: ControlDeps,
  launcher: Launcher,
  permissions: Permissions,
): Control {
  function settleAfterEsc(agent: Agent) {
    permissions.denyAll(agent.record.id);
    if (agent.turn.activity !== "permission") return;
    becomes(agent, "thinking");
    push("agent-event", activityEvent(agent, "thinking"));
  }

  /**
   * Moves the stopped prompt from the program's input box to the message box, as soon as it stands there: a busy
   * program may be late, and a menu may cover it. Once the person types in the terminal, the text there is theirs.
   */
  async function giveBackStoppedPrompt(agent: Agent, stint: Stint, interrupt: Interrupt) {
    const provider = providerOf(agent.record);
    const { screen: ui } = provider;
    const isOver = () => stint.typedAt > interrupt.at || steadyNow() - interrupt.at > LATE_MS;
    const isOpen = () => stint.interrupt === interrupt && interrupt.onPromptBack !== undefined && !isOver();
    const isBack = (screen: Screen) => ui.inputReady(screen) && !ui.anyMenu(screen) && ui.typedText(screen) !== "";
    if (isOpen() && hasInterruptSettled(stint, interrupt, provider) && isBack(stint.screen())) {
      const put = (io: ScreenIo) => isOpen() && isBack(io.screen()) && emptyInputBox(stint, io, provider);
      // The person's next message begins a turn.
      if (await stint.keyboard.take(put)) turns.cutOff(agent);
    } else if (isOpen() && ui.inRewind(stint.screen()))
      await stint.keyboard.take((io) => leaveRewindList(stint, io, provider));
    if (isOver()) interrupt.onPromptBack = undefined;
    if (isOpen()) stint.later(LOOK_MS, () => void giveBackStoppedPrompt(agent, stint, interrupt).catch(() => {}));
  }

  /**
   * The messages that such a prompt is made of, as they were said; none when it is the person's draft. `asked` is the one
   * that the window takes for unanswered.
   */
  async function messagesIn(agent: Agent, stint: Stint, { shown, holds }: PromptInBox, asked: readonly string[]) {
    const inProgram = allInProgram(agent.journal.said).map(({ text }) => text);
    // Queued messages began the turn together, which the window may not know yet.
    const fits = [asked, ...inProgram.map((_, from) => inProgram.slice(from))].filter(
      (texts) => texts.length && holds(texts.join("\n")),
    );
    // Of a long text the box shows only the end.
    const items = fits.length > 1 ? await providerOf(agent.record).transcript.readAll(agent.record) : [];
    const unanswered = unansweredMessages(items);
    const whole = fits.find((texts) => texts.length > 1 && texts.every((text) => unanswered.includes(unspaced(text))));
    // Other messages may have come between them.
    const separate = inProgram.filter((text) => unspaced(shown).includes(unspaced(text)));
    const isAll = separate.length > 0 && unspaced(separate.join("")) === unspaced(shown);
    // The program may have kept the prompt, and the text is the person's draft.
    return whole ?? (isAll ? separate : fits.at(-1)) ?? (stint.mayHoldDraft ? [] : asked);
  }

  /**
   * Whether the conversation tells that the turn is over: queued messages may push the screen's note of that away, and a
   * queued "/clear" takes it along.
   */
  async function recordsInterrupt({ record }: Agent, { at }: Interrupt): Promise<boolean> {
    const items = await providerOf(record).transcript.readAll(record);
    const endsTurn = (item: ChatItem) =>
      (item.kind === "note" && item.event === "interrupted") || (item.kind === "queue" && item.op === "dequeue");
    return items.some((item) => item.at >= onTheClock(at) && endsTurn(item));
  }

  /**
   * Whether one more key could stop a message that waits behind the turn: a busy program begins with that before it says
   * that the turn is over.
   */
  async function endangersNext(agent: Agent, { at }: Interrupt): Promise<boolean> {
    const isOnItsWay = allInProgram(agent.journal.said).some(
      ({ enter }) => !enter.wasIdle && at - enter.at < ARRIVES_MS,
    );
    return isOnItsWay || undelivered.hasQueued(agent);
  }

  /** Programs whose queue is being emptied, with the stops that wait until that is done. */
  const emptying = new Map<Stint, (() => void)[]>();

  const control: Control = {
    settleAfterEsc,
    interrupt(agent, giveBack, restore) {
      const { stint } = agent;
      if (!stint) return;
      const waitingStops = emptying.get(stint);
      // The stopped prompt in the input box would be taken for a queued message.
      if (waitingStops) return void waitingStops.push(() => control.interrupt(agent, giveBack, restore));
      const provider = providerOf(agent.record);
      if (provider.screen.inSubagent(stint.screen())) {
        // In the same turn at the keyboard: the next text must come after the stop.
        const stop = async (io: ScreenIo) => {
          if (await provider.screen.toMainBox(io)) control.interrupt(agent, giveBack, restore);
        };
        stint.keyboard.take(stop).catch(() => {});
        return;
      }
      if (stint.interrupt && isNeedless(stint, stint.interrupt, provider)) return;
      settleAfterEsc(agent);
      if (stint.interrupt) stint.interrupt.done = true;
      const { stopAgain, cancel } = provider.keys;
      const press = (keys?: string) => {
        // A menu that is open doesn't know the key that the person gave to stopping a turn.
        const now = keys ?? (provider.screen.anyMenu(stint.screen()) ? cancel : undefined);
        if (now) stint.write(now);
        else void stint.bound().then(({ stop }) => stint.write(stop));
      };
      const interrupt: Interrupt = { at: steadyNow(), before: stint.screen(), done: stopAgain.length === 0 };
      if (giveBack) {
        interrupt.onPromptBack = async (prompt) => {
          const sent = await messagesIn(agent, stint, prompt, restore ? [restore] : []);
          if (!sent.length) return giveBack([prompt.shown], false);
          agent.journal.tell({ fate: "stopped", texts: sent, at: steadyNow() });
          const own = sent.filter((text) => !isOffices(text));
          if (own.length) giveBack(own, true);
        };
      }
      stint.interrupt = interrupt;
      press();
      for (const [index, [delay, keys]] of stopAgain.entries()) {
        stint.later(delay, async () => {
          // After the interrupt has worked, one more key would stop the next queued message.
          const took = () => tookInterrupt(stint, interrupt, provider);
          if (!interrupt.done && (took() || (await recordsInterrupt(agent, interrupt)))) interrupt.done = true;
          const isNeeded = index === 0 && provider.keys.stopTakesTwo(interrupt.before);
          const isSafe = isNeeded || interrupt.done || !(await endangersNext(agent, interrupt));
          if (interrupt.done) return;
          // A program that has drawn nothing since hasn't come to the first key yet.
          if (isSafe && stint.lastOutput > interrupt.at) press(keys);
          interrupt.done = index === stopAgain.length - 1;
        });
      }
      if (giveBack)
        stint.later(GIVE_BACK_MS - LOOK_MS, () => void giveBackStoppedPrompt(agent, stint, interrupt).catch(() => {}));
    },
    async stopAgents({ stint, record }) {
      await stint?.keyboard.take(providerOf(record).screen.stopAgents);
    },
    async emptyQueue({ stint, record, journal }) {
      const provider = providerOf(record);
      const { screen: ui, keys, transcript } = provider;
      if (!stint) return [];
      let since: { at: number; bytes: number } | undefined;
      let asks = false;
      const shown: string[] = [];
      const empty = async (io: ScreenIo) => {
        for (let step = 0; step < UNQUEUE_STEPS; step++) {
          const key = keys.unqueueStep(io.screen(), step > 0);
          // A prompt that came up meanwhile gets no key.
          if (!key) return;
          since ??= { at: Date.now(), bytes: transcript.length(record) };
          // The key fills the box: no hook refused that text.
          journal.tell({ fate: "kept" });
          // The queued messages stand in the box now.
          if (key !== keys.clearInput) io.write(key);
          else {
            const known = journal.said.map(({ text }) => text);
            shown.push(ui.draftText(io.screen(), known));
            // Queued shell commands come out after the messages.
            if (!(await ui.clearBox(io))) return;
            await io.sleep(LOOK_MS);
          }
          // Pressed again too early, the key would bring back a message from long ago. If a new turn has just emptied the
          // queue, it brings the last message after a moment: left there, that would pass for a draft.
          const isDrawn = () => {
            const next = keys.unqueueStep(io.screen(), true);
            return next !== key && (next !== null || key === keys.clearInput || ui.anyMenu(io.screen()));
          };
          for (let waited = 0; waited < UNQUEUE_MS && !isDrawn(); waited += LOOK_MS / 4) await io.sleep(LOOK_MS / 4);
        }
      };
      const take = async (io: ScreenIo) => {
        if (!(await ui.toMainBox(io))) return;
        await untilAllQueued(stint, record, provider);
        // A turn that is being stopped makes room for a queued message, which the screen may still show as queued.
        const stops = () => stint.interrupt && !hasInterruptSettled(stint, stint.interrupt, provider);
        for (let waited = 0; stops() && waited < SETTLES_MS; waited += LOOK_MS) await io.sleep(LOOK_MS);
        const waitingStops: (() => void)[] = [];
        emptying.set(stint, waitingStops);
        await empty(io).finally(() => emptying.delete(stint));
        asks = !shown.length && ui.anyMenu(io.screen());
        for (const stop of waitingStops) stop();
      };
      await stint.keyboard.take(take).catch(() => {});
      if (asks) throw new Refusal(ASKS);
      // The conversation has the messages one by one. The screen doesn't tell where one ends, nor what was a command.
      let recorded: string[] = [];
      for (let waited = 0; since && waited < RECORDED_MS; waited += LOOK_MS) {
        const found = await transcript.takenOutOfQueue(record, since);
        if (found.length && found.length === recorded.length) break;
        recorded = found;
        await pause(LOOK_MS);
      }
      if (recorded.length || !shown.length) return recorded;
      // If a new turn has just emptied the queue, the key brought back the message that began it.
      const items = await transcript.readAll(record);
      return shown.filter((text) => !hasBegunTurn(items, text));
    },
    cycleMode: async (agent) => agent.stint?.keyboard.take((io) => modes.cycle(agent, io)),
    async setMode(agent, mode) {
      if (!isRunning(agent)) throw new Refusal("That agent is not running.");
      const { stint, record } = agent;
      const provider = providerOf(record);
      const { screen: ui, label } = provider;
      if (provider.liveModes.includes(mode)) {
        if (await modes.press(agent, mode)) return;
      } else if (ui.anyMenu(stint.screen())) throw new Refusal("Answer the open menu first.");
      if (mode === "auto" && ui.autoUnavailable(stint.screen())) {
        throw new Refusal(`${label} says Auto mode is unavailable for this account or model.`);
      }
      if (!provider.relaunchModes.includes(mode)) {
        throw new Refusal(`${label} did not switch to that mode. Try Shift+Tab in the Terminal tab.`);
      }
      if (isBusy(agent)) throw new Refusal("Wait until it finishes its turn to switch to that mode.");
      modes.choose(agent, mode);
      launcher.relaunch(agent);
    },
  };
  return control;
}
