// The program's own menus and prompts, offered to the person and answered for them. The screen is read in the agent's
// queue before every key, and only what the person has before them is answered.

import { setTimeout as pause } from "node:timers/promises";
import type { AgentActivity } from "../../../shared/agents";
import type { QuestionAnswer, TerminalMenu } from "../../../shared/events";
import { listKey, menuKey, questionsKey } from "../../../shared/prompts";
import { Refusal } from "../../../shared/refusal";
import { typeable } from "../../../shared/typed";
import { steadyNow } from "../../base/clock";
import type { AgentProvider, ScreenIo, ScreenMenu } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import { type Agent, activityEvent, becomes, seemsAtRest, stillDelegates } from "../agent";
import type { RunningAgent } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { byHand } from "../modes";
import type { Stint } from "../program/stint";
import type { Control } from "../talk/control";
import { ProgramGone } from "../talk/keyboard";
import { closeSideQuestion } from "../talk/typing";
import type { Attention } from "./attention";
import type { Permissions } from "./permissions";

const AFTER_CANCEL_MS = 300;
const NEED_WAIT_MS = 2_000;
const NEED_LOOK_MS = 100;
const BY_HAND_MS = 10_000;
const HELD_UP_MS = 1_500;

const isByHand = ({ typedAt }: Stint) => steadyNow() - typedAt < BY_HAND_MS;

export type Menus = ReturnType<typeof createMenus>;

interface MenusDeps extends Pick<AgentsParts, "push" | "providerOf" | "eventsOf"> {
  attention: Pick<Attention, "refresh">;
  control: Control;
  permissions: Pick<Permissions, "ask" | "settled">;
}

export function createMenus({ push, providerOf, eventsOf, attention, control, permissions }: MenusDeps) {
  const cancelling = new WeakSet<Stint>();
  /** The cards on which subagents' menus stand. */
  const cardOf = new Map<string, string>();
  /** What agents were that had nothing to do when their menu came: it may be the program's own, before any work. */
  const restedAs = new WeakMap<Stint, { activity?: AgentActivity }>();
  const running = ({ stint }: Agent): Stint => {
    if (!stint) throw new ProgramGone();
    return stint;
  };

  /** Another card already shows what is on the screen. */
  const isCovered = ({ stint: { prompts }, record }: RunningAgent, provider: AgentProvider) =>
    Object.keys(prompts.asks).length > 0 ||
    prompts.trustAnswer === "under way" ||
    prompts.addingFolder ||
    eventsOf(provider)?.hasPending(record.id) === true;

  /** The program begins no turn and asks nothing as long as its side question is open. */
  const holdsUp = (agent: Agent, screen: Screen) =>
    !seemsAtRest(agent) && !providerOf(agent.record).screen.looksWorking(screen);

  const questionsOpen = ({ prompts: { asks } }: Stint) => asks.question ?? [];
  const needOpen = ({ prompts: { asks } }: Stint) => asks.question || asks.plan !== undefined;

  /** Its plans all offer the same: only their words tell them apart. */
  const isOther = (now: string | undefined, read: string | undefined) => Boolean(read) && now !== read;

  /** No window shows a subagent's menus: they become questions on the card of the agent at the top. */
  function show(agent: Agent, menu: TerminalMenu | null) {
    const { id: agentId, sessionId, name, parent } = agent.record;
    if (!parent) {
      push("terminal-menu", agentId, menu);
      return attention.refresh();
    }
    // An answer to one that has gone must not reach the next.
    const id = menu && `menu:${agentId}:${listKey(menu)}`;
    const before = cardOf.get(agentId);
    if (before && before !== id) permissions.settled(before);
    if (!menu || !id) return void cardOf.delete(agentId);
    cardOf.set(agentId, id);
    const { title, context, options } = menu;
    // One that can't be answered here can only be left: nobody sees its terminal.
    const answers = options.length ? options : ["Cancel"];
    const card = { id, agentId, sessionId, tool: "", title: `${name}’s program asks something`, options: answers };
    permissions.ask({ ...card, detail: [title, context].filter(Boolean).join("\n") }, (decision) => {
      const read = menuKey(menu);
      const answered =
        typeof decision === "object" && options.length
          ? menus.answer(agent, decision.option, read)
          : menus.cancel(agent, read);
      // A menu that stays is offered again.
      answered.catch(() => {});
    });
  }

  function offer(agent: Agent, menu: ScreenMenu) {
    const { highlighted: _highlighted, ...offered } = menu;
    const { stint, turn, record } = agent;
    const { waitsOutLimit = Number.POSITIVE_INFINITY, queueSince = 0 } = record;
    const goesOn = waitsOutLimit < queueSince ? providerOf(record).screen.goOnLaterOption(menu) : -1;
    if (goesOn >= 0) {
      // They answered it so for this turn in an earlier program.
      delete record.waitsOutLimit;
      menus.answer(agent, goesOn, menuKey(menu)).catch(() => stint?.menus.again());
      return;
    }
    show(agent, offered);
    if (stint && seemsAtRest(agent)) restedAs.set(stint, { activity: turn.activity });
    else if (stint && turn.activity !== "permission") restedAs.delete(stint);
    becomes(agent, "permission");
    push("agent-event", activityEvent(agent, "permission", menu.title));
  }

  /** Its options may be out of view: they are read on a larger screen. */
  async function offerWhole(agent: RunningAgent, menu: ScreenMenu) {
    const { stint, record } = agent;
    const { screen: ui } = providerOf(record);
    const whole = await stint.keyboard.take((io) => stint.withRoom(async () => ui.genericMenu(io.screen())));
    if (!stint.menus.isOffered(menu)) return;
    if (whole) stint.menus.readWhole(whole);
    offer(agent, whole ?? menu);
  }

  /** As the menu was read, so it is answered. */
  const asRead = <T>(stint: Stint, job: () => Promise<T>): Promise<T> =>
    stint.menus.isWhole() ? stint.withRoom(job) : job();

  /** Behind a rewind's confirmation stands the list again, which has no card. */
  async function leaveRewindList(io: ScreenIo, { screen: ui, keys }: AgentProvider, withinMs: number) {
    for (let waited = 0; waited < withinMs; waited += NEED_LOOK_MS) {
      await io.sleep(NEED_LOOK_MS);
      const screen = io.screen();
      if (ui.rewindList(screen)) return io.write(keys.cancel);
      if (ui.inputReady(screen)) return;
    }
  }

  const menus = {
    /** Takes back what was offered of a stint that is over. */
    stintOver(agent: Agent, stint: Stint) {
      if (stint.menus.offering()) show(agent, null);
    },
    /** One look at the screen for a menu that has no card of its own. */
    look(agent: RunningAgent, screen: Screen) {
      const { stint, record, turn } = agent;
      const provider = providerOf(record);
      const menu = provider.screen.genericMenu(screen);
      const covered = isCovered(agent, provider);
      const what = stint.menus.update(menu, covered);
      if (what === "withdraw") {
        show(agent, null);
        const rested = restedAs.get(stint);
        restedAs.delete(stint);
        // Another card may ask the same now.
        if (turn.activity !== "permission" || covered) return;
        becomes(agent, rested ? rested.activity : "thinking");
        if (rested) turn.background = stillDelegates(agent);
        // What its subagents go on with the windows know by themselves.
        push("agent-event", activityEvent(agent, turn.activity ?? "idle"));
      }
      if (what !== "offer" || !menu) return;
      // Whoever is at work in the terminal sees it there, and shouldn't see it redrawn.
      if (!isByHand(stint) && provider.screen.isCut(screen)) offerWhole(agent, menu).catch(() => {});
      else offer(agent, menu);
    },
    /** One look for the side question over the conversation; true when it was closed. */
    lookAside(agent: RunningAgent, screen: Screen) {
      const { stint, record } = agent;
      const provider = providerOf(record);
      const overlay = provider.screen.btwOverlay(screen);
      const close = () => void stint.keyboard.take((io) => closeSideQuestion(stint, io, provider)).catch(() => {});
      if (overlay && stint.sideQuestion.closeWhenSeen) {
        stint.sideQuestion.closeWhenSeen = false;
        close();
        return true;
      }
      const isHeldUp = stint.sideQuestion.inTheWay || holdsUp(agent, screen);
      if (!overlay?.answer || !isHeldUp || isByHand(stint)) stint.sideQuestion.stillSince = 0;
      else {
        stint.sideQuestion.stillSince ||= steadyNow();
        if (steadyNow() - stint.sideQuestion.stillSince >= HELD_UP_MS) {
          stint.sideQuestion.readAt = steadyNow();
          close();
        }
      }
      // The window goes on showing its answer until something else is said.
      if (!overlay && stint.sideQuestion.readAt > stint.submittedAt) return false;
      const shown = overlay ? JSON.stringify(overlay) : "";
      if (shown === stint.sideQuestion.shown) return false;
      stint.sideQuestion.shown = shown;
      push("btw", record.id, overlay);
      return false;
    },
    /** Here and below `read` is the key of the prompt that the person read: another one may have come since. */
    async answer(agent: Agent, option: number, read?: string) {
      const stint = running(agent);
      const provider = providerOf(agent.record);
      const { screen: ui } = provider;
      const choose = async (io: ScreenIo) => {
        const menu = ui.genericMenu(io.screen());
        if (!menu || !stint.menus.isOffered(menu, read)) throw new Refusal("That menu is gone.");
        const detect = (screen: Screen) => {
          const now = ui.genericMenu(screen);
          return now && { highlighted: now.highlighted, key: menuKey(now) };
        };
        byHand(stint, stint.rewind !== undefined || ui.inRewind(io.screen()));
        const answered = option in menu.options && (await ui.answerMenu(io, detect, option));
        // Not before: while a slow program takes the answer, nothing is asked anew.
        stint.menus.pressed();
        if (answered) stint.menus.answered();
        if (answered && option === ui.goOnLaterOption(menu)) agent.record.waitsOutLimit = Date.now();
        const now = answered && !stint.menus.isWhole() && ui.genericMenu(io.screen());
        if (now && listKey(now) === listKey(menu)) {
          stint.menus.changed(now);
          offer(agent, now);
        }
        if (answered && stint.rewind) await leaveRewindList(io, provider, NEED_WAIT_MS);
        return answered;
      };
      const took = await stint.keyboard.take((io) => asRead(stint, () => choose(io)));
      if (!took) throw new Refusal("Could not pick that option. Finish it in the Terminal tab.");
    },
    async cancel({ stint, record }: Agent, read?: string) {
      const provider = providerOf(record);
      const { screen: ui, keys } = provider;
      if (!stint) return;
      const leave = async (io: ScreenIo) => {
        const menu = ui.genericMenu(io.screen());
        // Esc on a menu that went by itself would stop the turn.
        if (!menu || !stint.menus.isOffered(menu, read)) return;
        io.write(keys.cancel);
        await leaveRewindList(io, provider, stint.rewind ? NEED_WAIT_MS : AFTER_CANCEL_MS);
        // One that is slow to go isn't offered again, and what is said next waits until it has gone.
        let again = menu.options.length > 0;
        for (let waited = 0; waited < NEED_WAIT_MS; waited += NEED_LOOK_MS) {
          const now = ui.genericMenu(io.screen());
          if (now?.title !== menu.title) break;
          // That may only have left a panel's search field: it names other keys then.
          if (!again && now.hint !== menu.hint) {
            again = true;
            io.write(keys.cancel);
          }
          await io.sleep(NEED_LOOK_MS);
        }
        stint.menus.pressed();
      };
      await stint.keyboard.take((io) => asRead(stint, () => leave(io)));
    },
    async answerPlan(agent: Agent, option: number, feedback?: string, read?: string) {
      const stint = running(agent);
      const { screen: ui } = providerOf(agent.record);
      const words = typeable(feedback ?? "").trim();
      const took = await stint.keyboard.take(async (io) => {
        const menu = ui.planMenu(io.screen());
        if (isOther(agent.turn.plan?.plan, read)) throw new Refusal("That plan is gone: there is a newer one.");
        if (!menu || menu.options.join("\n") !== stint.prompts.asks.plan?.join("\n")) return false;
        byHand(stint);
        // In a small terminal the part of the plan that shows changes as the options do: it would read as another one.
        return stint.withRoom(() => ui.answerPlan(io, option, words));
      });
      if (!took) throw new Refusal("Could not answer the plan menu; answer it in the terminal.");
    },
    async answerQuestions(agent: Agent, answers: QuestionAnswer[], read?: string) {
      const { stint, record } = agent;
      const { screen: ui } = providerOf(record);
      const gone = new Refusal("That question is no longer open; answer it in the terminal.");
      if (!stint || !questionsOpen(stint).length) throw gone;
      const took = await stint.keyboard.take((io) => {
        const questions = questionsOpen(stint);
        const asked = questionsKey(questions);
        if (!ui.parseAsk(io.screen()) || (read ?? asked) !== asked) throw gone;
        return stint.withRoom(() => ui.driveAnswers(io, questions, answers));
      });
      if (!took) throw new Refusal("Could not answer the question menu; finish it in the terminal.");
    },
    async answerTrust({ stint, record }: Agent, trust: boolean) {
      if (!stint) return;
      const { screen: ui } = providerOf(record);
      stint.prompts.refused = !trust;
      const took = await stint.keyboard
        .take((io) => !ui.trustPrompt(io.screen()) || ui.answerTrust(io, trust))
        // A program that isn't to trust the folder ends.
        .catch((error) => error instanceof ProgramGone);
      if (took) return;
      stint.prompts.refused = false;
      throw new Refusal("Could not answer the trust prompt; answer it in the terminal.");
    },
    /** Esc on an open question or plan. */
    async cancelNeed(agent: Agent, read?: string) {
      const { stint, record, turn } = agent;
      if (stint && cancelling.has(stint)) return;
      if (!stint || !needOpen(stint)) throw new Refusal("That is no longer open.");
      cancelling.add(stint);
      try {
        const { screen: ui, keys } = providerOf(record);
        await stint.keyboard.take((io) => {
          // An answer may have been under way; Esc would then stop the turn that goes on.
          const asks = ui.parseAsk(io.screen());
          if (!asks && !ui.planMenu(io.screen())) return;
          if (isOther(asks ? questionsKey(questionsOpen(stint)) : turn.plan?.plan, read))
            throw new Refusal("That is no longer open.");
          control.settleAfterEsc(agent);
          io.write(keys.cancel);
        });
        for (let waited = 0; waited < NEED_WAIT_MS; waited += NEED_LOOK_MS) {
          await pause(NEED_LOOK_MS);
          if (stint.ended || !needOpen(stint)) return;
        }
        throw new Refusal("The program did not take Esc. Answer it in the terminal.");
      } finally {
        cancelling.delete(stint);
      }
    },
    async closeAside({ stint, record }: Agent) {
      await stint?.keyboard.take((io) => {
        if (!closeSideQuestion(stint, io, providerOf(record))) stint.sideQuestion.closeWhenSeen = true;
      });
    },
  };
  return menus;
}
