// Messages that an agent's program had not taken up when it ended, as those in its queue. They are kept in the agent's
// record and said again to its next program, also after a new start of the app.

import { randomUUID } from "node:crypto";
import type { AgentRecord } from "../../../shared/agents";
import { type ChatItem, goesAlong, type UserItem } from "../../../shared/chat";
import { unwrapPasted } from "../../../shared/pasted";
import { GO_ON, isClear, isCommand } from "../../../shared/queue";
import { isInProgram, shellCommands, undeliveredIn } from "../../../shared/said";
import { unspaced } from "../../../shared/words";
import { isOffices } from "../../../shared/workflows/workflowMessage";
import { onTheClock, steadyNow } from "../../base/clock";
import { shared } from "../../base/once";
import type { Agent } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Stint } from "../program/stint";
import { CLOCK_MS, conversationHas } from "./inConversation";
import { firstStoppedMessage } from "./lastStop";
import { allInProgram, clearUnderWay, lastStop, officeMessagesToRepeat } from "./said";
import { NO_WINDOW, toMessageBox } from "./toMessageBox";

/** A busy program may never have recorded messages that it got this long before its end. */
const UNRECORDED_MS = 10_000;
/** Nobody has seen a queued message begin its turn so shortly before the program was ended. */
const JUST_BEGUN_MS = 1_000;
/** No queue holds more shell commands. */
const MAX_TYPED = 20;
/** Said again, these would end every next program as well. */
const EXIT_COMMAND = /^(?:\/?(?:exit|quit)|:w?q!?)$/;

export interface Undelivered {
  /** Keeps the messages that the last program left undelivered; with `stint` that has ended just now. */
  collect(agent: Agent, stint?: Stint): Promise<void>;
  /** Whether messages wait in the queue of the program that runs. */
  hasQueued(agent: Agent): Promise<boolean>;
  /** A program starts, with an empty queue. */
  programStarts(agent: Agent): void;
  /** The person pressed keys in the terminal while its input box held `shown`: they may submit a shell command. */
  keysPressed(agent: Agent, keys: string, shown: string, at: number): void;
  /** Finds the words of messages that the program's queue holds without them. */
  restoreWords(agent: Agent, queued: string[]): Promise<string[]>;
  /** The message was said again. */
  delivered(agent: Agent, id: string): void;
  /** Gives the person their undelivered messages back. */
  takeBack(agent: Agent): string[];
}

/** The conversation without the messages that the person took out of the program's queue. */
export function withoutTakenBack(items: readonly ChatItem[]): ChatItem[] {
  const isOut = (text: string, from: number) =>
    items.some((item, at) => at >= from && item.kind === "queue" && item.op === "popAll" && item.text === text);
  return items.filter((item, at) => item.kind !== "queue" || !isOut(item.text, at));
}

/**
 * Finds the words of messages that a queue holds without them: those of the first that the program got and the
 * conversation lacks. Commands always keep their words.
 */
export function restoreQueuedWords(
  queued: readonly string[],
  inProgram: readonly string[],
  items: readonly ChatItem[],
): string[] {
  const missing = inProgram.filter((text) => !isCommand(text) && !conversationHas(items, text, 0));
  return queued.flatMap((text) => text || (missing.shift() ?? []));
}

/** The conversations that the program has had, oldest first. */
export const conversationsOf = ({ queueWasIn = [], sessionId: now }: AgentRecord) => [...new Set([...queueWasIn, now])];

export function createUndelivered(
  { push, providerOf, unsent }: Pick<AgentsParts, "push" | "providerOf" | "unsent">,
  roster: Roster,
): Undelivered {
  const collecting = shared<void>(0);

  function settle({ record, journal }: Agent, fate: "done" | "takenBack", id: string) {
    journal.tell({ fate, id });
    push("chat-reset", record.id, record.sessionId);
  }

  /** The items of all conversations that the last program had. */
  async function allItemsOf(record: AgentRecord): Promise<ChatItem[]> {
    const { transcript } = providerOf(record);
    const conversations = conversationsOf(record).map((sessionId) => transcript.readAll({ ...record, sessionId }));
    return (await Promise.all(conversations)).flat();
  }

  /** An app that was killed right behind an Enter couldn't note any more that the program got what was said again. */
  async function noteArrived({ record, journal }: Agent) {
    const repeated = [...undeliveredIn(journal.said), ...officeMessagesToRepeat(journal.said)];
    if (!repeated.some(({ enteredAt }) => enteredAt)) return;
    const items = await allItemsOf(record);
    for (const { id, text, enteredAt } of repeated) {
      if (!enteredAt) continue;
      if (conversationHas(items, text, onTheClock(enteredAt))) journal.tell({ fate: "done", id });
      else if (text.startsWith("!")) {
        journal.tell({ fate: "takenBack", id });
        backToPerson(record)([text], "refused");
      }
    }
  }

  /** A shell command may have run though nothing tells: only the person can say whether it should run again. */
  const backToPerson = (record: AgentRecord) => toMessageBox({ push, unsent }, NO_WINDOW, record);

  /**
   * Whether the program has written down that message since its Enter, also where the person took it out again by a
   * rewind in the terminal; a shell command only once it has run.
   */
  async function isRecorded(record: AgentRecord, text: string, enteredAt: number): Promise<boolean> {
    const { transcript } = providerOf(record);
    const since = { at: onTheClock(enteredAt) - CLOCK_MS };
    const told = conversationsOf(record).map((sessionId) => transcript.messagesSince({ ...record, sessionId }, since));
    const words = unspaced(text);
    // Queued messages begin a turn together.
    const isIt = (one: string) => (text.startsWith("!") ? one === words : one.includes(words));
    return (await Promise.all(told)).flat().map(unspaced).some(isIt);
  }

  /** The messages that the program got right before its end and had no time to record. */
  async function unrecorded(
    { record, journal }: Agent,
    { interrupt }: Stint,
    queued: readonly string[],
  ): Promise<string[]> {
    const now = steadyNow();
    const recent = allInProgram(journal.said).filter(({ enter }) => now - enter.at <= UNRECORDED_MS);
    const waits = new Set(queued.map(unspaced));
    const lost: typeof recent = [];
    for (const message of recent) {
      const { text, enter } = message;
      if (!waits.has(unspaced(text)) && !(await isRecorded(record, text, enter.at))) lost.push(message);
    }
    return lost.flatMap(({ text, enter, giveBack }) => {
      const isShell = text.startsWith("!");
      const isStopped = interrupt !== undefined && interrupt.at >= enter.at;
      if (isCommand(text) && !isShell) return [];
      if (!isShell && !(isStopped && giveBack)) return text;
      const back = giveBack ?? backToPerson(record);
      journal.tell({ fate: "returned", texts: [text] });
      back([text], isStopped ? "stop" : "refused");
      return [];
    });
  }

  /** The program may have ended in the middle of a shell command: only once that has run the conversation has it. */
  async function giveBackCutOff({ record, journal }: Agent, queued: readonly string[]) {
    const waits = new Set(queued.map(unspaced));
    const last = shellCommands(journal.said).findLast(({ text }) => !waits.has(unspaced(text)));
    if (!last?.enteredAt) return;
    const { text, enteredAt } = last;
    if ((await isRecorded(record, text, enteredAt)) || (await unsent.holds(record.id, text))) return;
    journal.tell({ fate: "returned", texts: [text] });
    backToPerson(record)([text], "refused");
  }

  /**
   * The messages that began a turn just as the program was ended. The conversation has them, without an answer: they are
   * taken out there, and said again.
   */
  async function cutOffTurn({ record, journal }: Agent, { stoppingAt, interrupt }: Stint): Promise<string[]> {
    if (stoppingAt === undefined) return [];
    const { transcript } = providerOf(record);
    const since = onTheClock(Math.max(stoppingAt - JUST_BEGUN_MS, interrupt?.at ?? 0));
    // Reads only the end of most conversations: all programs may end together.
    if (!(await transcript.messagesSince(record, { at: since })).length) return [];
    const items = await transcript.readAll(record);
    const spoken = items.filter((item) => item.kind !== "queue" && !goesAlong(item));
    const words = (text: string) => unspaced(unwrapPasted(text));
    const messageOf = (item: ChatItem) =>
      allInProgram(journal.said).findLast(({ text }) => item.kind === "user" && words(text) === words(item.text));
    const queue = items.filter((item) => item.kind === "queue");
    const wasQueued = (message = { text: "", enter: { at: 0 } }) =>
      message.text !== "" && conversationHas(queue, message.text, onTheClock(message.enter.at));
    // What goes into a running turn is stamped with when it was queued.
    const begunAt = ({ at, text }: UserItem) =>
      Math.max(at, ...queue.map((one) => (one.op === "remove" && words(one.text) === words(text) ? one.at : 0)));
    // A turn that the person saw under way was cut off on purpose.
    const isLate = (item: ChatItem) =>
      item.kind === "user" &&
      begunAt(item) >= since &&
      (item.at >= onTheClock(stoppingAt) || wasQueued(messageOf(item)));
    const before = spoken.findLastIndex((item) => !isLate(item));
    const begun = spoken.slice(before + 1);
    if (!begun[0]) return [];
    const messages = begun.map(messageOf);
    // Messages from the terminal, and those that the program put together, stay in the conversation. So do those that went
    // into a running turn: its program takes them up again with the result that they came behind.
    const canGo = spoken[before]?.kind !== "tool-result" && messages.every((one) => one !== undefined);
    const isTakenOut = canGo && (await resumeBefore(record, items, begun[0].id));
    return isTakenOut ? messages.flatMap((one) => one?.text ?? []) : [GO_ON];
  }

  async function restoreWords({ record, journal }: Agent, queued: string[]) {
    const since = record.queueSince;
    if (!queued.includes("") || since === undefined) return queued.filter(Boolean);
    const inProgram = journal.said.filter(isInProgram).map(({ text }) => text);
    const items = await allItemsOf(record);
    // The program before this one may have got the same message a moment earlier.
    const sinceStart = items.filter(({ at }) => at >= since);
    return restoreQueuedWords(queued, inProgram, sinceStart);
  }

  async function queuedIn({ record }: Agent): Promise<string[]> {
    const { queueSince: at, queueFrom } = record;
    if (at === undefined) return [];
    const bytesIn = (sessionId: string) => (queueFrom?.sessionId === sessionId ? queueFrom.bytes : undefined);
    const parts = conversationsOf(record).map((sessionId) => ({ sessionId, at, bytes: bytesIn(sessionId) }));
    return providerOf(record).transcript.leftInQueue(record, parts);
  }

  /** Has the next program resume the conversation from before that message. */
  async function resumeBefore(record: AgentRecord, items: readonly ChatItem[], id: string): Promise<boolean> {
    const isFirst = items.find(({ kind }) => kind !== "queue")?.id === id;
    // Before the first message there is no conversation to resume.
    if (isFirst) Object.assign(record, { sessionId: randomUUID(), started: false });
    return (
      isFirst ||
      providerOf(record)
        .transcript.resumeBefore(record, id)
        .catch(() => false)
    );
  }

  /**
   * Has the next program resume the conversation from before the last stop or rewind. Gives the office's messages that
   * were taken out there: they were to be said again with the person's next message.
   */
  async function resumeBeforeStop({ record, journal }: Agent, since: number, wasKilled: boolean): Promise<string[]> {
    const last = lastStop(journal.said);
    const stop = last && (!wasKilled || (await isInMessageBox(record, last.texts))) ? last : undefined;
    const toRepeat = officeMessagesToRepeat(journal.said).map(({ text }) => text);
    if (!stop && !toRepeat.length) return [];
    const items = await providerOf(record).transcript.readAll(record);
    const id = firstStoppedMessage(items, stop);
    const isTakenOut = id !== undefined && (await resumeBefore(record, items, id));
    const end = isTakenOut ? items.findIndex((item) => item.id === id) : items.length;
    const spoken = items.slice(0, end).filter(({ kind }) => kind !== "queue");
    return toRepeat.filter((text) => !conversationHas(spoken, text, since));
  }

  /** The message box is saved later than the record: a message that no box has must stay in the conversation. */
  const isInMessageBox = async ({ id }: AgentRecord, texts: readonly string[]) =>
    (await Promise.all(texts.map((text) => isOffices(text) || unsent.holds(id, text)))).every(Boolean);

  async function collectNow(agent: Agent, stint?: Stint) {
    const { record, journal } = agent;
    if (record.queueSince === undefined) return;
    if (!stint) await noteArrived(agent);
    const queued = await restoreWords(agent, await queuedIn(agent));
    const lost = stint ? await unrecorded(agent, stint, queued) : [];
    const clear = queued.some(isClear) ? [] : clearUnderWay(journal.said, record.sessionId);
    await giveBackCutOff(agent, queued);
    const goOnLater = record.goesOnLater ? [GO_ON] : [];
    const repeated = await resumeBeforeStop(agent, record.queueSince, !stint);
    const begun = stint ? await cutOffTurn(agent, stint) : [];
    const left = [...clear, ...goOnLater, ...begun, ...repeated, ...queued, ...lost];
    const all = left.filter((text) => !EXIT_COMMAND.test(text));
    delete record.goesOnLater;
    delete record.queueSince;
    delete record.queueFrom;
    delete record.queueWasIn;
    journal.tell({ fate: "ended", texts: all });
    roster.persistNews();
    if (all.length) push("chat-reset", record.id, record.sessionId);
  }

  // An app that was killed had no time to collect them.
  for (const agent of roster.all()) void collecting.get(agent.record.id, () => collectNow(agent));

  return {
    collect: (agent, stint) => collecting.get(agent.record.id, () => collectNow(agent, stint)),
    hasQueued: async (agent) => (await queuedIn(agent)).length > 0,
    restoreWords,
    programStarts({ record }) {
      const { sessionId } = record;
      record.queueSince = Date.now();
      delete record.queueWasIn;
      delete record.shellTyped;
      record.queueFrom = { sessionId, bytes: providerOf(record).transcript.length(record) };
      roster.persistNews();
      // The chat ends what the last program watched and waited for.
      push("chat-reset", record.id, sessionId);
    },
    async keysPressed({ record }, keys, shown, at) {
      // The screen may lack the last letters, and breaks long lines: the queue has the whole command, without "!".
      const begins = unspaced(shown.slice(1));
      if (!shown.startsWith("!") || !begins) return;
      const { submit } = await providerOf(record).keys.bound(record.configDir);
      if (!keys.includes(submit)) return;
      record.shellTyped = [...(record.shellTyped ?? []), { begins, at }].slice(-MAX_TYPED);
      roster.persistNews();
    },
    delivered: (agent, id) => settle(agent, "done", id),
    takeBack(agent) {
      const fromPerson = undeliveredIn(agent.journal.said).filter(({ text }) => !isOffices(text));
      for (const { id } of fromPerson) settle(agent, "takenBack", id);
      return fromPerson.map(({ text }) => text);
    },
  };
}
