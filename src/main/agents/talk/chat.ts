// Brings messages to an agent: from the person, the office, and other agents.

import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { Asker } from "../../../bridge/table";
import { isClear, isCommand, together } from "../../../shared/queue";
import { Refusal } from "../../../shared/refusal";
import { undeliveredIn } from "../../../shared/said";
import { typeable } from "../../../shared/typed";
import { withoutDirections } from "../../../shared/unseen";
import { isOffices } from "../../../shared/workflows/workflowMessage";
import { steadyNow } from "../../base/clock";
import { BLANK } from "../../providers/screen";
import { type Agent, isAtRest, isStarting } from "../agent";
import type { Roster, RunningAgent } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { byCommand } from "../modes";
import type { Control } from "./control";
import { ProgramGone } from "./keyboard";
import type { Pastes } from "./pastes";
import { giveBackRefused } from "./refusedByHook";
import { type GiveBack, inOrderSaid, officeMessagesToRepeat, splitMessages, wasEntered } from "./said";
import { type Delivery, isSideQuestion, type OutgoingMessage, type TypingResult, tryType } from "./typing";
import type { Undelivered } from "./undelivered";

/** How long a message waits for the input box of a program that is starting. */
const READY_WAIT_MS = 20_000;
/** How long it waits for a box that is only being drawn, or that a side question covers. */
const PATIENCE_MS = 5_000;
/** How long it waits for a program that has shown neither its box nor a prompt: twenty may be starting at once. */
const SLOW_START_MS = 40_000;
const LOOK_MS = 25;
const AGAIN_MS = 1_000;
const MAIL_DELAY_MS = 700;
const MAIL_LOOK_MS = 1_000;
const MAIL_LOOKS = 60;

/** A program takes direction marks out of a text by itself, but then waits for another Enter. */
const sayable = (text: string): string => withoutDirections(typeable(text));

const RESUMES = /^\/(?:resume|continue)\b/i;
const ASLEEP = "That agent is not running. Wake it first.";
const RENEWED = "Its conversation began afresh meanwhile.";
const MENU = "Claude is showing a menu. Answer it first (or finish it in the Terminal tab).";
const NOT_FREE = "Its program takes no message right now. The Terminal tab shows what it is at.";
/** A mere mark opens a box for shell commands, or the first command; what stands apart from a "/" is dropped. */
const UNFINISHED = /^(?:!|\/(?:\s.*)?)$/s;

export interface Chat {
  /**
   * Types the person's message, after those sent before it. With `now` the turn is stopped for it, and messages that
   * the turn had not answered yet go along. A message that can't be said goes back to the person.
   */
  send(asker: Asker, agent: Agent, text: string, giveBack: GiveBack, now?: boolean): Promise<void>;
  /**
   * Stops the turn, or the person's last messages if the program hasn't got them yet. Unanswered messages go back to the
   * person; `restore` is the one that the window takes for unanswered.
   */
  stop(agent: Agent, giveBack: GiveBack, restore?: string): void;
  /** The agent's program is up: types the undelivered messages of the one before. */
  programIsUp(agent: Agent): void;
  /** Takes back queued and undelivered messages, and gives those of the person. */
  takeBack(agent: Agent): Promise<string[]>;
  /** Types a letter of the mailbox once the agent's input box is free. */
  deliver(agent: Agent, text: string, isOver: () => boolean): Promise<Delivery>;
  /** Types a command of the agent's program. */
  command(asker: Asker, agent: Agent, line: string): Promise<void>;
}

interface ChatDeps extends Pick<AgentsParts, "providerOf" | "chats" | "push" | "unsent"> {
  control: Control;
  pastes: Pastes;
}

export function createChat(
  { providerOf, chats, push, unsent, control, pastes }: ChatDeps,
  roster: Roster,
  undelivered: Undelivered,
): Chat {
  /** Messages that the person has sent and the program may not have taken yet. */
  const outgoing = new Map<Agent, OutgoingMessage[]>();
  function typeOnce(agent: Agent, message: OutgoingMessage): Promise<TypingResult> {
    const running = agent as RunningAgent;
    byCommand(running.stint, message.text);
    return tryType(running, providerOf(agent.record), message);
  }

  /** A draft from the terminal goes to the message box of the window in which the person sends another message. */
  const draftKeeper =
    (asker: Asker, { record }: Agent) =>
    (draft: string) =>
      unsent.giveBack(asker, record, draft, "stop");

  /** The program works without its input box, as during a rewind: the box comes back by itself. */
  const isOccupied = ({ stint, record }: Agent) => {
    const { screen: ui } = providerOf(record);
    const screen = stint?.screen() ?? BLANK;
    return ui.looksWorking(screen) && !ui.inputReady(screen) && !ui.anyMenu(screen);
  };

  /** Between two programs there is nobody to try it with, however long the message has waited. */
  const isStartingStill = (agent: Agent, since: number) =>
    isStarting(agent) && (!agent.stint || steadyNow() - since < READY_WAIT_MS);

  /**
   * Types a message as soon as that is possible, behind all that was said before it; false when the person stopped it
   * before.
   */
  async function sayOne(agent: Agent, message: OutgoingMessage, since: number): Promise<boolean> {
    const { repeats } = message;
    let patience = 0;
    for (; ; await pause(LOOK_MS)) {
      if (message.isStopped) return false;
      if (agent.renewedAt > since) throw new Refusal(RENEWED);
      if (isStartingStill(agent, since)) {
        patience = 0;
        continue;
      }
      const { said } = agent.journal;
      // The program has ended meanwhile, and left this one among the undelivered.
      if (repeats && !said.some(({ id }) => id === repeats)) return true;
      // It may also have left others.
      const [first] = undeliveredIn(said);
      if (first && first.id !== repeats) {
        await sayUndelivered(agent, message.keepDraft, since, repeats);
        continue;
      }
      if (!agent.stint) throw new Refusal(ASLEEP);
      if (message.keepDraft) patience ||= steadyNow() + (agent.stint.ready ? PATIENCE_MS : SLOW_START_MS);
      // On a busy computer a single attempt may take that long.
      const began = steadyNow();
      const typed = await typeOnce(agent, message).catch(laterWhenGone);
      if (typed === "stopped") return false;
      if (typed === "typed") {
        // It may lead back to one that was left a moment ago.
        if (RESUMES.test(message.text)) agent.stint?.leftConversations.clear();
        return true;
      }
      if (isOccupied(agent)) patience = 0;
      else if (typed === "menu") throw new Refusal(MENU);
      else if (began >= patience) throw new Refusal(NOT_FREE);
    }
  }

  /** Says the undelivered messages, or those before the given one. */
  async function sayUndelivered(
    agent: Agent,
    keepDraft?: OutgoingMessage["keepDraft"],
    since = steadyNow(),
    before?: string,
  ) {
    while (isStartingStill(agent, since)) await pause(LOOK_MS);
    const next = () => undeliveredIn(agent.journal.said)[0];
    for (let message = next(); message && message.id !== before; message = next()) {
      const { id: repeats, text } = message;
      await sayOne(agent, { id: randomUUID(), repeats, text, keepDraft }, since);
      undelivered.delivered(agent, repeats);
    }
  }

  /** Each is said alone: among other words nobody would know it as the office's. */
  async function repeatOfficeMessages({ journal }: Agent, say: (text: string, repeats: string) => Promise<unknown>) {
    const next = () => officeMessagesToRepeat(journal.said)[0];
    for (let message = next(); message; message = next()) {
      await say(message.text, message.id);
      journal.tell({ fate: "done", id: message.id });
    }
  }

  /** Says what stood behind a message or a command. What can't be said goes back to the person without it. */
  async function sayRest(rest: readonly string[], say: (text: string) => Promise<boolean>, giveBack: GiveBack) {
    for (const [at, text] of rest.entries()) {
      if (!(await say(text).catch(() => false))) return giveBack(rest.slice(at), "stop");
    }
  }

  function programIsUp(agent: Agent) {
    if (!undeliveredIn(agent.journal.said).length) return;
    agent.inTurn(() => sayUndelivered(agent)).catch(() => agent.stint?.later(AGAIN_MS, () => programIsUp(agent)));
  }

  /** Stops the turn for a message. The function that it gives is called once the message is typed, or can't be. */
  function stopFor(agent: Agent, message: OutgoingMessage, giveBack: GiveBack): (typed: boolean) => void {
    const stoppedTexts: string[] = [];
    // A command would take the text behind it for its own words.
    let open = !isCommand(message.text);
    control.interrupt(agent, (texts, known) => {
      if (!open || !known || texts.some(isCommand)) return giveBack(texts, "stop");
      stoppedTexts.push(...texts);
      message.text = together([...texts, message.text]);
    });
    return (typed) => {
      open = false;
      if (!typed && stoppedTexts.length) giveBack(stoppedTexts, "stop");
    };
  }

  return {
    send(asker, agent, raw, giveBack, now = false) {
      roster.touch(agent);
      const whole = sayable(raw).trim();
      const [text = "", ...rest] = splitMessages(agent.journal.said, whole).map(pastes.markTyped);
      const keepDraft = draftKeeper(asker, agent);
      const message: OutgoingMessage = { id: randomUUID(), text, keepDraft, giveBack };
      const endStop = now && text ? stopFor(agent, message, giveBack) : undefined;
      const sentAt = steadyNow();
      let typed = false;
      const typing = agent.inTurn(async () => {
        if (agent.renewedAt > sentAt) throw new Refusal(RENEWED);
        if (!agent.stint && !isStarting(agent)) throw new Refusal(ASLEEP);
        if (!text) return;
        if (UNFINISHED.test(text)) throw new Refusal(`Write the command right behind the “${text[0]}”.`);
        const since = steadyNow();
        await sayUndelivered(agent, keepDraft, since);
        // The old side question is being closed: that must not happen to the new one.
        if (isSideQuestion(text) && agent.stint) agent.stint.sideQuestion.closeWhenSeen = false;
        const clears = isClear(text) && isAtRest(agent);
        const say = (text: string, repeats?: string) =>
          sayOne(agent, { id: randomUUID(), repeats, text, keepDraft }, since);
        await repeatOfficeMessages(agent, say);
        typed = await sayOne(agent, message, since);
        // Messages of a stopped turn that had joined this one come back by themselves.
        if (!typed) return giveBack([whole], "stop");
        // The window showed them as one message: now each gets a row of its own.
        if (rest.length) push("chat-unsaid", agent.record.id, whole, "refused");
        if (agent.stint) giveBackRefused(agent.stint, providerOf(agent.record));
        // The turn was stopped for this message. If the office's can't be said now, the person must not get theirs back.
        await repeatOfficeMessages(agent, say).catch(() => {});
        if (clears) chats.clearNow(agent.record.id);
        await sayRest(rest, say, giveBack);
      });
      outgoing.set(agent, [...(outgoing.get(agent) ?? []), message]);
      return typing.finally(() => {
        const others = outgoing.get(agent)!.filter((other) => other !== message);
        if (others.length) outgoing.set(agent, others);
        else outgoing.delete(agent);
        endStop?.(typed);
        if (!typed && text) agent.journal.tell({ fate: "unsent", text });
      });
    },
    stop(agent, giveBack, restore) {
      const { stint, record, journal } = agent;
      const onTheWay = outgoing.get(agent) ?? [];
      const isWorking = stint !== undefined && providerOf(record).screen.looksWorking(stint.screen());
      // Behind a turn a message waits as in the program's own queue, which goes on after a stop.
      if (onTheWay.length && !isWorking && !onTheWay.some((what) => wasEntered(journal.said, what))) {
        for (const what of onTheWay) what.isStopped = true;
        return;
      }
      // That ends a pause of its own, too. What else is to wake it its next turn tells.
      if (Number(record.wakesUntil) <= Date.now()) record.wakesUntil = Number.MAX_SAFE_INTEGER;
      // The person's draft in the terminal stays there.
      const isDraft = !restore && stint?.mayHoldDraft;
      control.interrupt(agent, isDraft ? undefined : (texts) => giveBack(texts, "stop"), restore);
    },
    programIsUp,
    async takeBack(agent) {
      const fromLastProgram = await agent.inTurn(() => undelivered.takeBack(agent));
      const queued = control.emptyQueue(agent).catch((refusal) => {
        if (!fromLastProgram.length) throw refusal;
        return [];
      });
      const withWords = await undelivered.restoreWords(agent, await queued);
      const texts = inOrderSaid(agent.journal.said, withWords);
      agent.journal.tell({ fate: "returned", texts });
      return [...texts.filter((text) => !isOffices(text)), ...fromLastProgram];
    },
    async deliver(agent, raw, isOver) {
      const { stint } = agent;
      const message = { id: randomUUID(), text: sayable(raw) };
      await pause(MAIL_DELAY_MS);
      for (let look = 0; look < MAIL_LOOKS; look++) {
        if (!stint || agent.stint !== stint || stint.ended)
          return agent.stint || isStarting(agent) ? "restarted" : "gone";
        if (isOver()) return "over";
        if ((await typeOnce(agent, message).catch(laterWhenGone)) === "typed") return "typed";
        await pause(MAIL_LOOK_MS);
      }
      return "busy";
    },
    async command(asker, agent, line) {
      if (!agent.stint) throw new ProgramGone();
      const message = { id: randomUUID(), text: withoutDirections(line), keepDraft: draftKeeper(asker, agent) };
      for (const end = steadyNow() + PATIENCE_MS; ; await pause(LOOK_MS)) {
        const typed = await typeOnce(agent, message);
        if (typed === "typed") return;
        if (typed === "menu") throw new Refusal("Answer the open menu first.");
        if (steadyNow() >= end) throw new Refusal(NOT_FREE);
      }
    },
  };
}

/** A program that has gone is no failure yet: the next attempt finds out whether another one starts. */
function laterWhenGone(error: unknown): TypingResult {
  if (error instanceof ProgramGone) return "later";
  throw error;
}
