// What is said to an agent: by the person, by the office, and by other agents.

import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { Asker } from "../../../bridge/table";
import { isCommand, together } from "../../../shared/queue";
import { Refusal } from "../../../shared/refusal";
import { waiting } from "../../../shared/said";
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
import { takeRefusedBack } from "./refused";
import { apart, due, type GiveBack, inOrder, isEntered } from "./said";
import { type Delivery, isAside, type Typed, type TypedText, tryType } from "./typing";
import type { Unheard } from "./unheard";

/** How long a message waits for the input box of a program that is starting. */
const READY_WAIT_MS = 20_000;
/** How long it waits for one that is up and is only being drawn, or closes an overlay. */
const PATIENCE_MS = 5_000;
/** How much longer for one that has shown neither its box nor a prompt: twenty may be starting at once. */
const SLOW_START_MS = 40_000;
const LOOK_MS = 25;
const AGAIN_MS = 1_000;
const MAIL_DELAY_MS = 700;
const MAIL_LOOK_MS = 1_000;
const MAIL_LOOKS = 60;

/** A program takes direction marks out by itself, but then it waits for another Enter. */
const sayable = (text: string): string => withoutDirections(typeable(text));

const ASLEEP = "That agent is not running. Wake it first.";
const RENEWED = "Its conversation began afresh meanwhile.";
const MENU = "Claude is showing a menu. Answer it first (or finish it in the Terminal tab).";
const NOT_FREE = "Its program takes no message right now. The Terminal tab shows what it is at.";
const NO_COMMAND = "Write the shell command behind the “!”.";

export interface Chat {
  /**
   * Types the person's message, after those sent before it. With `now` the turn is stopped for it; what that had not
   * answered yet goes along. What can't be said after all goes back to the person.
   */
  send(asker: Asker, agent: Agent, text: string, giveBack: GiveBack, now?: boolean): Promise<void>;
  /**
   * Stops the turn, or what the person said last and its program hasn't got yet. What had no answer goes back to them;
   * `restore` is what the window takes for that.
   */
  stop(agent: Agent, giveBack: GiveBack, restore?: string): void;
  /** Its program is up: types what the one before didn't take up. */
  sayAgain(agent: Agent): void;
  /** Takes back what waits in the program's queue, or for it to run again; gives what of it the person said. */
  takeBack(agent: Agent): Promise<string[]>;
  /** Types a mail once the agent's input box is free for it. */
  deliver(agent: Agent, text: string): Promise<Delivery>;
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
  unheard: Unheard,
): Chat {
  /** What the person has said and its program may not have taken up. */
  const outgoing = new Map<Agent, TypedText[]>();
  function attempt(agent: Agent, what: TypedText): Promise<Typed> {
    const running = agent as RunningAgent;
    byCommand(running.stint, what.text);
    return tryType(running, providerOf(agent.record), what);
  }

  /** What the person had begun in the terminal goes to the message box of the window in which they say something else. */
  const keeper =
    (asker: Asker, { record }: Agent) =>
    (draft: string) =>
      unsent.giveBack(asker, record, draft, "stop");

  /** It goes back to an earlier message, say: its box comes back by itself. */
  const isOccupied = ({ stint, record }: Agent) => {
    const { screen: ui } = providerOf(record);
    const screen = stint?.screen() ?? BLANK;
    return ui.looksWorking(screen) && !ui.inputReady(screen) && !ui.anyMenu(screen);
  };

  const comesUp = (agent: Agent, since: number) => isStarting(agent) && steadyNow() - since < READY_WAIT_MS;

  /** False when the person stopped it before it was said. */
  async function sendNow(agent: Agent, what: TypedText, since: number): Promise<boolean> {
    let patience = 0;
    for (; ; await pause(LOOK_MS)) {
      if (what.isStopped) return false;
      if (agent.renewedAt > since) throw new Refusal(RENEWED);
      if (comesUp(agent, since)) {
        patience = 0;
        continue;
      }
      if (!agent.stint) throw new Refusal(ASLEEP);
      if (what.keepDraft) patience ||= steadyNow() + (agent.stint.ready ? PATIENCE_MS : SLOW_START_MS);
      // On a busy computer one attempt may take as long.
      const began = steadyNow();
      const typed = await attempt(agent, what).catch(whenGone);
      if (typed === "stopped") return false;
      if (typed === "typed") return true;
      if (isOccupied(agent)) patience = 0;
      else if (typed === "menu") throw new Refusal(MENU);
      else if (began >= patience) throw new Refusal(NOT_FREE);
    }
  }

  /** What waits from an earlier stint comes before anything new. */
  async function sayUnheard(agent: Agent, keepDraft?: TypedText["keepDraft"], since = steadyNow()) {
    while (comesUp(agent, since)) await pause(LOOK_MS);
    const next = () => waiting(agent.journal.said)[0];
    for (let one = next(); one; one = next()) {
      await sendNow(agent, { id: randomUUID(), text: one.text, keepDraft }, since);
      unheard.said(agent, one.id);
    }
  }

  /** It would not be known as the office's among other words. */
  async function sayDue({ journal }: Agent, say: (text: string) => Promise<unknown>) {
    for (let [one] = due(journal.said); one; [one] = due(journal.said)) {
      await say(one.text);
      journal.tell({ fate: "done", id: one.id });
    }
  }

  /** What can't be said any more goes back alone: the message before it was said. */
  async function sayBehind(commands: readonly string[], say: (text: string) => Promise<boolean>, giveBack: GiveBack) {
    for (const [at, command] of commands.entries()) {
      if (!(await say(command).catch(() => false))) return giveBack(commands.slice(at), "stop");
    }
  }

  function sayAgain(agent: Agent) {
    if (!waiting(agent.journal.said).length) return;
    agent.inTurn(() => sayUnheard(agent)).catch(() => agent.stint?.later(AGAIN_MS, () => sayAgain(agent)));
  }

  /** Stops the turn for a message; gives what to call when that is typed, or can't be. */
  function stopFor(agent: Agent, what: TypedText, giveBack: GiveBack): (typed: boolean) => void {
    const along: string[] = [];
    // A command would take what stands behind it for its own words.
    let open = !isCommand(what.text);
    control.interrupt(agent, (texts, known) => {
      if (!open || !known || texts.some(isCommand)) return giveBack(texts, "stop");
      along.push(...texts);
      what.text = together([...texts, what.text]);
    });
    return (typed) => {
      open = false;
      if (!typed && along.length) giveBack(along, "stop");
    };
  }

  return {
    send(asker, agent, raw, giveBack, now = false) {
      roster.touch(agent);
      const whole = sayable(raw).trim();
      const [first = "", ...commands] = apart(agent.journal.said, whole);
      const text = pastes.apart(first);
      const keepDraft = keeper(asker, agent);
      const what: TypedText = { id: randomUUID(), text, keepDraft, giveBack };
      const stopped = now && text ? stopFor(agent, what, giveBack) : undefined;
      const said = steadyNow();
      let typed = false;
      const typing = agent.inTurn(async () => {
        if (agent.renewedAt > said) throw new Refusal(RENEWED);
        if (!agent.stint && !isStarting(agent)) throw new Refusal(ASLEEP);
        if (!text) return;
        // It would only turn the input box into one for shell commands, where nothing more can be said.
        if (text === "!") throw new Refusal(NO_COMMAND);
        const since = steadyNow();
        await sayUnheard(agent, keepDraft, since);
        // A new side question must not be closed in place of the old one.
        if (isAside(text) && agent.stint) agent.stint.btw.closeWhenSeen = false;
        const clears = /^\/clear$/i.test(text) && isAtRest(agent);
        const say = (text: string) => sendNow(agent, { id: randomUUID(), text, keepDraft }, since);
        await sayDue(agent, say);
        typed = await sendNow(agent, what, since);
        // What a stopped turn had added to it comes back by itself.
        if (!typed) return giveBack([whole], "stop");
        // Its row stood for all of them, and each gets one of its own.
        if (commands.length) push("chat-unsaid", agent.record.id, whole, "refused");
        if (agent.stint) takeRefusedBack(agent.stint, providerOf(agent.record));
        // The turn was stopped for this message. What can't be said now stays due: the person must not get theirs back.
        await sayDue(agent, say).catch(() => {});
        if (clears) chats.clearNow(agent.record.id);
        await sayBehind(commands, say, giveBack);
      });
      outgoing.set(agent, [...(outgoing.get(agent) ?? []), what]);
      return typing.finally(() => {
        const others = outgoing.get(agent)!.filter((other) => other !== what);
        if (others.length) outgoing.set(agent, others);
        else outgoing.delete(agent);
        stopped?.(typed);
        if (!typed && text) agent.journal.tell({ fate: "unsaid", text });
      });
    },
    stop(agent, giveBack, restore) {
      const { stint, record, journal } = agent;
      const said = outgoing.get(agent) ?? [];
      const isWorking = stint !== undefined && providerOf(record).screen.looksWorking(stint.screen());
      // Behind a turn it waits like what is in the program's own queue, which a stop lets go on.
      if (said.length && !isWorking && !said.some((what) => isEntered(journal.said, what))) {
        for (const what of said) what.isStopped = true;
        return;
      }
      // What the person writes in its terminal stays there.
      const isTheirs = !restore && stint?.draft;
      control.interrupt(agent, isTheirs ? undefined : (texts) => giveBack(texts, "stop"), restore);
    },
    sayAgain,
    async takeBack(agent) {
      const left = await agent.inTurn(() => unheard.takeBack(agent));
      const queued = control.unqueue(agent).catch((refusal) => {
        if (!left.length) throw refusal;
        return [];
      });
      const taken = await unheard.withWords(agent, await queued);
      const back = inOrder(agent.journal.said, taken);
      agent.journal.tell({ fate: "returned", texts: back });
      return [...left, ...back.filter((text) => !isOffices(text))];
    },
    async deliver(agent, raw) {
      const { stint } = agent;
      const what = { id: randomUUID(), text: sayable(raw) };
      await pause(MAIL_DELAY_MS);
      for (let look = 0; look < MAIL_LOOKS; look++) {
        if (!stint || agent.stint !== stint || stint.over)
          return agent.stint || isStarting(agent) ? "restarted" : "gone";
        if ((await attempt(agent, what).catch(whenGone)) === "typed") return "typed";
        await pause(MAIL_LOOK_MS);
      }
      return "busy";
    },
    async command(asker, agent, line) {
      if (!agent.stint) throw new ProgramGone();
      const what = { id: randomUUID(), text: withoutDirections(line), keepDraft: keeper(asker, agent) };
      for (const end = steadyNow() + PATIENCE_MS; ; await pause(LOOK_MS)) {
        const typed = await attempt(agent, what);
        if (typed === "typed") return;
        if (typed === "menu") throw new Refusal("Answer the open menu first.");
        if (steadyNow() >= end) throw new Refusal(NOT_FREE);
      }
    },
  };
}

/** The next look finds out what became of the program. */
function whenGone(error: unknown): Typed {
  if (error instanceof ProgramGone) return "later";
  throw error;
}
