// Stopping an agent's turn, taking queued messages back, and switching its permission mode.

import type { Push } from "../../../bridge/table";
import { Refusal } from "../../../shared/refusal";
import { unspaced } from "../../../shared/words";
import { isOffices } from "../../../shared/workflows/workflowMessage";
import { steadyNow } from "../../base/clock";
import type { AgentProvider, ScreenIo } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import { type Agent, activityEvent, becomes, forgetMode, isBusy } from "../agent";
import type { Permissions } from "../asks/permissions";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { tellMode } from "../doing/screenWatch";
import type { Turns } from "../doing/turns";
import type { Launcher } from "../program/launch";
import type { Interrupt, Stint } from "../program/stint";
import { hasSettled, returnPrompt, tookInterrupt } from "./typing";

const GIVE_BACK_MS = 800;
const LOOK_MS = 200;
const LATE_MS = 10_000;
/** The first stop's own further keys begin after this long. */
const AGAIN_MS = 1_000;
const UNQUEUE_STEPS = 24;
const UNQUEUE_MS = 250;

/** `known` are messages that were sent; else the words are read off the screen, and may be a draft. */
type GetBack = (texts: readonly string[], known: boolean) => void;

export interface Control {
  /** Stops the turn. `giveBack` gets the person's words that began it, when the program gives them back unanswered. */
  interrupt(agent: Agent, giveBack?: GetBack, restore?: string): void;
  /** What follows whenever the app presses Esc on a turn. */
  settleAfterEsc(agent: Agent): void;
  /** Takes the queued messages back; false when there was nothing to take. */
  unqueue(agent: Agent): Promise<boolean>;
  cycleMode(agent: Agent): Promise<void>;
  setMode(agent: Agent, mode: string): Promise<void>;
}

/**
 * Stopped once more without need: one more Esc would stop what was queued behind the turn, or clear the prompt that the
 * program gives back, or open its list of messages.
 */
function isAgain(stint: Stint, { at }: NonNullable<Stint["interrupt"]>, { screen: ui }: AgentProvider): boolean {
  const screen = stint.screen();
  return steadyNow() - at < AGAIN_MS || (ui.inputReady(screen) && !ui.looksWorking(screen));
}

/** What was taken back began no turn: an interrupt must not take it for a part of what did. */
function forgetSaid(stint: Stint, back: string): void {
  let left = unspaced(back);
  // They stand there in their order, each once: the turn's own message may be a part of one that waited.
  const kept = stint.submitted.findLastIndex((text) => {
    const at = left.lastIndexOf(unspaced(text));
    left = left.slice(0, Math.max(at, 0));
    return at < 0;
  });
  stint.submitted = stint.submitted.slice(0, kept + 1);
}

interface ControlDeps extends Pick<AgentsParts, "providerOf"> {
  push: Push;
  turns: Pick<Turns, "cutOff">;
}

export function createControl(
  { push, providerOf, turns }: ControlDeps,
  roster: Roster,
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
   * Moves what the program put back to the message box, once the interrupt has settled. A busy program does it late, and
   * a menu may cover it. What the person has typed in the terminal since is their own.
   */
  async function takePromptBack(agent: Agent, stint: Stint, interrupt: Interrupt) {
    const provider = providerOf(agent.record);
    const { screen: ui } = provider;
    const isOver = () => stint.typedAt > interrupt.at || steadyNow() - interrupt.at > LATE_MS;
    const isOpen = () => stint.interrupt === interrupt && interrupt.giveBack !== undefined && !isOver();
    const isBack = (screen: Screen) => ui.inputReady(screen) && !ui.anyMenu(screen) && ui.typedText(screen) !== "";
    if (isOpen() && hasSettled(stint, interrupt, provider) && isBack(stint.screen())) {
      const put = (io: ScreenIo) => isOpen() && isBack(io.screen()) && returnPrompt(stint, io, provider);
      // What the person says next begins a turn.
      if (await stint.keyboard.take(put)) turns.cutOff(agent);
    }
    if (isOver()) interrupt.giveBack = undefined;
    if (isOpen()) stint.later(LOOK_MS, () => void takePromptBack(agent, stint, interrupt).catch(() => {}));
  }

  const control: Control = {
    settleAfterEsc,
    interrupt(agent, giveBack, restore) {
      const { stint } = agent;
      if (!stint) return;
      const provider = providerOf(agent.record);
      if (provider.screen.inSubagent(stint.screen())) {
        // In the same job: what is typed next is for after the stop.
        const stop = async (io: ScreenIo) => {
          if (await provider.screen.toMainBox(io)) control.interrupt(agent, giveBack, restore);
        };
        stint.keyboard.take(stop).catch(() => {});
        return;
      }
      if (stint.interrupt && isAgain(stint, stint.interrupt, provider)) return;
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
        interrupt.giveBack = (shown, stands) => {
          // Messages that waited together began the turn together, and the window may not know yet that they did.
          const said = stint.submitted.map((_, from) => stint.submitted.slice(from));
          const last = restore ? [restore] : [];
          const fits = [last, ...said].findLast((texts) => texts.length && stands(texts.join("\n")));
          // The program may have kept it, and the person writes in the terminal.
          const sent = fits ?? (stint.draft ? [] : last);
          if (!sent.length) return giveBack([shown], false);
          stint.unsaid.push(...sent.filter(isOffices));
          const own = sent.filter((text) => !isOffices(text));
          if (own.length) giveBack(own, true);
        };
      }
      stint.interrupt = interrupt;
      press();
      for (const [index, [delay, keys]] of stopAgain.entries()) {
        stint.later(delay, () => {
          // Once it took, one more would stop what was queued behind it.
          if (!interrupt.done && tookInterrupt(stint, interrupt, provider)) interrupt.done = true;
          if (interrupt.done) return;
          // A program that has drawn nothing since still has the first one before it.
          if (stint.lastOutput > interrupt.at) press(keys);
          interrupt.done = index === stopAgain.length - 1;
        });
      }
      if (giveBack)
        stint.later(GIVE_BACK_MS - LOOK_MS, () => void takePromptBack(agent, stint, interrupt).catch(() => {}));
    },
    async unqueue({ stint, record }) {
      const { screen: ui, keys } = providerOf(record);
      if (!stint) return false;
      return stint.keyboard
        .take(async (io) => {
          if (!(await ui.toMainBox(io))) return false;
          for (let step = 0; step < UNQUEUE_STEPS; step++) {
            const screen = io.screen();
            const key = keys.unqueueStep(screen, step > 0);
            // A prompt that came up meanwhile got the key, and all of it still waits.
            if (!key) return step > 0 && !ui.anyMenu(screen);
            // What was queued stands in the box now.
            if (key === keys.clearInput) {
              forgetSaid(stint, ui.draftText(screen, stint.submitted));
              return ui.clearBox(io);
            }
            io.write(key);
            await io.sleep(UNQUEUE_MS);
          }
          return false;
        })
        .catch(() => false);
    },
    async cycleMode({ stint, record }) {
      const { screen: ui } = providerOf(record);
      await stint?.keyboard.take(async (io) => {
        const { nextMode } = await io.bound();
        if (ui.anyMenu(io.screen())) throw new Refusal("Answer the open menu first.");
        io.write(nextMode);
      });
    },
    async setMode(agent, mode) {
      const { stint, record } = agent;
      if (!stint) throw new Refusal("That agent is not running.");
      const provider = providerOf(record);
      const { screen: ui, label } = provider;
      const switched = await stint.keyboard.take(async (io) => {
        const screen = io.screen();
        if (ui.anyMenu(screen)) throw new Refusal("Answer the open menu first.");
        return provider.liveModes.includes(mode) && (await ui.setMode(io, mode));
      });
      if (switched) return tellMode(push, agent, mode);
      if (mode === "auto" && ui.autoUnavailable(stint.screen())) {
        throw new Refusal(`${label} says Auto mode is unavailable for this account or model.`);
      }
      if (!provider.relaunchModes.includes(mode)) {
        throw new Refusal(`${label} did not switch to that mode. Try Shift+Tab in the Terminal tab.`);
      }
      if (isBusy(agent)) throw new Refusal("Wait until it finishes its turn to switch to that mode.");
      roster.change(agent, { options: { ...record.options, permissionMode: mode } });
      forgetMode(agent);
      launcher.relaunch(agent);
    },
  };
  return control;
}
