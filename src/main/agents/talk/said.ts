// The journal: every message to an agent's program and its fate, in one list that only `tell` changes. Whoever wants to
// know something of a message asks one of the functions below.

import { randomUUID } from "node:crypto";
import type { PrefillReason } from "../../../shared/events";
import { isClear, isCommand, isCompaction, partClear, together } from "../../../shared/queue";
import {
  type Fate,
  isInProgram,
  type KeptSaid,
  lastCompaction,
  shellCommands,
  undeliveredIn,
} from "../../../shared/said";
import { comparable } from "../../../shared/unseen";
import { unspaced } from "../../../shared/words";
import { isOffices } from "../../../shared/workflows/workflowMessage";

export interface Said extends KeptSaid {
  /** The last Enter that was pressed on the message. */
  readonly enter?: Enter;
  /** When the program reported the message since that Enter. */
  readonly reportedAt?: number;
  /** Only messages that a window has just sent have this. */
  readonly giveBack?: GiveBack;
}

export interface Enter {
  at: number;
  /** The conversation, and how long its file was. */
  sessionId: string;
  bytes: number;
  /** The program was at rest. */
  wasIdle: boolean;
}

export type EnteredMessage = Said & { enter: Enter };

/** Puts the person's messages back into the message box of their window. */
export type GiveBack = (texts: readonly string[], reason: PrefillReason) => void;

export type Told =
  | { fate: "typed"; id: string; text: string; giveBack?: GiveBack }
  /** With `repeats` it says again what is kept under that id. */
  | { fate: "entered"; id: string; enter: Enter; repeats?: string }
  | { fate: "missed" | "taken"; id: string }
  /** A hook reported these messages; with `id`, the conversation has them behind that message's Enter. */
  | { fate: "reported"; texts: readonly string[]; at: number; id?: string }
  /** The app's own keys fill the input box from now on: what stands there wasn't refused by a hook. */
  | { fate: "kept" }
  /** The program has no ids for messages: here they are known by their texts. */
  | { fate: "returned"; texts: readonly string[] }
  | { fate: "stopped"; texts: readonly string[]; at: number; item?: string }
  /** The stopped messages stay in the conversation after all. */
  | { fate: "stays" }
  /** The message was said again. */
  | { fate: "done"; id: string }
  /** The person took an undelivered message back. */
  | { fate: "takenBack"; id: string }
  /** The message never reached the program, and the person has it again. */
  | { fate: "unsent"; text: string }
  /** The program has ended, and left these messages undelivered. */
  | { fate: "ended"; texts: readonly string[] }
  /** A new conversation begins: no message was meant for that one. */
  | { fate: "renewed" };

/** Older messages matter to nobody. */
const MAX_SAID = 20;

const IN_INPUT_BOX = new Set<Fate>(["typed", "entered", "missed"]);

const isOutOfProgram = ({ fate }: Said) => fate === "returned" || fate === "stopped";
const hasWords = (text: string) => (message: Said) => unspaced(message.text) === unspaced(text);

export function tell(said: readonly Said[], told: Told): readonly Said[] {
  const change = (isMeant: (message: Said) => boolean, next: Partial<Said>) =>
    said.map((message) => (isMeant(message) ? { ...message, ...next } : message));
  const settled = () => change(({ fate }) => fate === "taken", { fate: "kept" });
  const waits = (texts: readonly string[]) => texts.map((text): Said => ({ id: randomUUID(), text, fate: "waits" }));
  switch (told.fate) {
    case "typed": {
      const before = said.find(({ id }) => id === told.id);
      const others = settled().filter(({ id }) => id !== told.id);
      const kept = new Set([...keptOnDisk(others), ...others.slice(-MAX_SAID)]);
      return [...others.filter((message) => kept.has(message)), { ...before, ...told }];
    }
    case "entered": {
      const { id, repeats, enter } = told;
      const entered: Partial<Said> = { fate: "entered", enter, enteredAt: enter.at, reportedAt: undefined };
      return said.map((message) => {
        if (message.id === id) return { ...message, ...entered };
        return message.id === repeats ? { ...message, enteredAt: enter.at } : message;
      });
    }
    case "missed":
      return change(({ id, fate }) => id === told.id && fate === "entered", { fate: "missed" });
    case "taken":
      // A stop may have brought the message back already.
      return change((message) => message.id === told.id && !isOutOfProgram(message), { fate: "taken" });
    case "reported": {
      // The program has words of its own for a picture. So behind a message's Enter any text counts that isn't another
      // message's. The queue holds some messages without words.
      const isOf = (message: Said) => (text: string) =>
        hasWords(text)(message) || !unspaced(text) || (message.fate === "entered" && !said.some(hasWords(text)));
      return change((message) => (!told.id || message.id === told.id) && told.texts.some(isOf(message)), {
        reportedAt: told.at,
      });
    }
    case "kept":
      return settled();
    case "returned":
      return changeByWords(said, told.texts, { fate: "returned" });
    case "stopped": {
      const stop = { at: told.at, item: told.item };
      const now = changeByWords(said, told.texts, { fate: "stopped", stop });
      // A rewind also takes out all messages behind the one that the person went back to.
      const last = stop.item ? now.findLastIndex((message) => message.stop === stop) : now.length;
      return now.filter((message, at) => at <= last || !isInProgram(message));
    }
    case "stays":
      return change(({ fate }) => fate === "stopped", { fate: "kept" });
    case "done":
      return said.filter(({ id }) => id !== told.id);
    case "takenBack":
      return change(({ id }) => id === told.id, { fate: "returned" });
    case "unsent": {
      if (isOffices(told.text)) return said;
      // The message may still stand in the program's box, whose text is the last of the list.
      const end = leftInInputBox(said) === undefined ? said.length : said.length - 1;
      return said.toSpliced(end, 0, { id: randomUUID(), text: told.text, fate: "returned" });
    }
    case "ended": {
      const returned = inMessageBox(said);
      // The program's queue may still name a message that was stopped before its turn began.
      const reached = returned.filter(({ enter, stop }) => enter || stop);
      return [
        ...returned.map((message): Said => ({ ...message, fate: "returned", enter: undefined, stop: undefined })),
        ...waits(told.texts.filter((text) => !reached.some(hasWords(text)))),
        // This program had not got these yet: they were said behind all that it had.
        ...undeliveredIn(said).map((message) => ({ ...message, enteredAt: undefined })),
        // Such a message is still being said: its last Enter may have reached the program after all.
        ...said.flatMap((message) => (message.fate === "missed" ? { ...message, reportedAt: undefined } : [])),
      ];
    }
    case "renewed":
      return [];
  }
}

/** Changes the newest message with each text. One that isn't known was said long ago, or in the terminal. */
function changeByWords(
  said: readonly Said[],
  texts: readonly string[],
  now: Pick<Said, "fate" | "stop">,
): readonly Said[] {
  const all = [...said];
  const unknown: Said[] = [];
  for (const text of texts) {
    const at = all.findLastIndex((message) => isInProgram(message) && hasWords(text)(message));
    if (at < 0) unknown.push({ id: randomUUID(), text, ...now });
    else all[at] = { ...all[at]!, ...now, enteredAt: undefined };
  }
  return [...unknown, ...all];
}

/** The text that the app typed last, if the program didn't take it: it may still stand in the input box. */
export function leftInInputBox(said: readonly Said[]): string | undefined {
  const last = said.at(-1);
  return last && IN_INPUT_BOX.has(last.fate) ? last.text : undefined;
}

/** The message that a hook may still refuse. */
export const refusableMessage = (said: readonly Said[]): (Said & { giveBack: GiveBack }) | undefined =>
  said.find(
    (message): message is Said & { giveBack: GiveBack } => message.fate === "taken" && message.giveBack !== undefined,
  );

export const findEntered = (said: readonly Said[], id: string): EnteredMessage | undefined =>
  said.find((message): message is EnteredMessage => message.id === id && message.enter !== undefined);

/** Enter was pressed on the message: only an interrupt stops it now. */
export const wasEntered = (said: readonly Said[], what: { id: string }): boolean =>
  said.some(({ id, fate }) => id === what.id && fate !== "typed");

/** Every message and command that the program got and that didn't come back. */
export const allInProgram = (said: readonly Said[]): EnteredMessage[] =>
  said.filter((message): message is EnteredMessage => isInProgram(message) && message.enter !== undefined);

/** The same without commands, which the program doesn't report. */
export const messagesInProgram = (said: readonly Said[]): EnteredMessage[] =>
  allInProgram(said).filter(({ text }) => !isCommand(text));

/** The "/clear" that the program may not have carried out yet: that would have begun another conversation. */
export const clearUnderWay = (said: readonly Said[], sessionId: string): string[] =>
  allInProgram(said)
    .flatMap(({ text, enter }) => (isClear(text) && enter.sessionId === sessionId ? text : []))
    .slice(-1);

/** Sorts texts from the program's queue as they were said. */
export const inOrderSaid = (said: readonly Said[], texts: readonly string[]): string[] => {
  const placeOf = (text: string) => said.findLastIndex(hasWords(text));
  return texts.toSorted((a, b) => placeOf(a) - placeOf(b));
};

/** The messages that went back to the person's message box and weren't sent again. */
function inMessageBox(said: readonly Said[]): Said[] {
  const known = said.filter(({ fate }) => fate !== "typed" && fate !== "missed");
  return known.filter(
    (message) =>
      isOutOfProgram(message) && !isOffices(message.text) && known.findLast(hasWords(message.text)) === message,
  );
}

/**
 * Splits a text that the person sends into what is said one after the other. Messages and commands that came back
 * together stand in one text, where a command would be mere words.
 */
export function splitMessages(said: readonly Said[], whole: string): string[] {
  const [clear, below] = partClear(whole);
  if (clear && below) return [clear, ...splitMessages(said, below)];
  const inBox = inMessageBox(said).toReversed();
  const partsOf = (text: string): string[] => {
    for (const message of inBox) {
      const words = comparable(message.text);
      if (text === words) return [message.text];
      const before = text.endsWith(`\n${words}`) ? partsOf(text.slice(0, -words.length - 1)) : [];
      const last = before.pop();
      if (last === undefined) continue;
      const areMessages = !isCommand(last) && !isCommand(message.text);
      return [...before, ...(areMessages ? [together([last, message.text])] : [last, message.text])];
    }
    return [];
  };
  const parts = partsOf(comparable(whole));
  return parts.some(isCommand) ? parts : [whole];
}

/** Messages of the office that came back: they are said again with the person's next message. */
export const officeMessagesToRepeat = (said: readonly Said[]): Said[] =>
  said.filter((message) => isOutOfProgram(message) && isOffices(message.text));

/** What the last stop or rewind took out of the conversation. Its file still ends with that. */
export function lastStop(said: readonly Said[]): LastStop | undefined {
  const stopped = said.filter(({ fate }) => fate === "stopped");
  const stop = stopped
    .flatMap((message) => message.stop ?? [])
    .toSorted((a, b) => a.at - b.at)
    .at(-1);
  if (!stop) return undefined;
  return { ...stop, texts: stopped.flatMap((message) => (message.stop?.at === stop.at ? message.text : [])) };
}

export interface LastStop {
  texts: readonly string[];
  at: number;
  item?: string;
}

/** What was said behind a command that may take long: the program's queue holds that without its words. */
function behindCommand(said: readonly Said[]): Said[] {
  const inProgram = said.filter(isInProgram);
  const command = inProgram.findLastIndex(({ text }) => text.startsWith("!") || isCompaction(text));
  return command < 0 ? [] : inProgram.slice(command + 1).slice(0, MAX_SAID);
}

/** The messages that must outlive the app. */
function keptOnDisk(said: readonly Said[]): Said[] {
  const last = lastStop(said);
  const queued = [...shellCommands(said), lastCompaction(said), ...behindCommand(said)];
  // Without these, a stopped message that was sent again would pass for one that is still in the message box.
  const sentAgain = said.filter(
    (message) => isInProgram(message) && last?.texts.some((text) => hasWords(text)(message)),
  );
  const kept = new Set([...undeliveredIn(said), ...officeMessagesToRepeat(said), ...queued, ...sentAgain]);
  return said.filter((message) => kept.has(message) || (message.stop && message.stop.at === last?.at));
}

export interface Journal {
  readonly said: readonly Said[];
  tell(told: Told): void;
}

/** `keep` gets the messages that must outlive the app, whenever they change. */
export function createJournal(
  kept: readonly KeptSaid[] = [],
  keep: (said: readonly KeptSaid[]) => void = () => {},
): Journal {
  let said: readonly Said[] = kept;
  let last = JSON.stringify(kept);
  return {
    get said() {
      return said;
    },
    tell(told) {
      said = tell(said, told);
      const next = keptOnDisk(said).map(({ id, text, fate, enteredAt, stop }): KeptSaid => {
        return { id, text, fate: isInProgram({ fate }) ? "kept" : fate, enteredAt, stop };
      });
      const now = JSON.stringify(next);
      if (now === last) return;
      last = now;
      keep(next);
    },
  };
}
