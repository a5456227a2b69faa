// What became of each message that was said to an agent's program: one list, which only `tell` changes. Whoever wants to
// know something of a message asks one of the questions below.

import { randomUUID } from "node:crypto";
import type { PrefillReason } from "../../../shared/events";
import { isCommand, together } from "../../../shared/queue";
import { type Fate, isInProgram, type KeptSaid, shellCommands, undeliveredIn } from "../../../shared/said";
import { withoutUnseen } from "../../../shared/unseen";
import { unspaced } from "../../../shared/words";
import { isOffices } from "../../../shared/workflows/workflowMessage";

export interface Said extends KeptSaid {
  /** Its last Enter. */
  readonly enter?: Enter;
  /** When the program told of it since then. */
  readonly heardAt?: number;
  /** The way back for the person's words. */
  readonly giveBack?: GiveBack;
}

export interface Enter {
  at: number;
  /** The conversation, and where it ended. */
  sessionId: string;
  bytes: number;
  /** The program did nothing then. */
  wasIdle: boolean;
}

export type EnteredMessage = Said & { enter: Enter };

/** Hands messages to the message box of the window that asked. */
export type GiveBack = (texts: readonly string[], reason: PrefillReason) => void;

export type Told =
  | { fate: "waits"; texts: readonly string[] }
  | { fate: "typed"; id: string; text: string; giveBack?: GiveBack }
  | { fate: "entered"; id: string; enter: Enter }
  | { fate: "missed" | "taken"; id: string }
  /** A hook told that, or the conversation behind the Enter of `id`. */
  | { fate: "heard"; texts: readonly string[]; at: number; id?: string }
  /** What the box holds from now on, the app's own keys brought there: nothing was refused. */
  | { fate: "kept" }
  /** The program names messages by their words. */
  | { fate: "returned"; texts: readonly string[] }
  | { fate: "stopped"; texts: readonly string[]; at: number; item?: string }
  /** What was stopped stays in the conversation after all. */
  | { fate: "stays" }
  /** It was said again. */
  | { fate: "done"; id: string }
  /** It waited, and the person has it now. */
  | { fate: "takenBack"; id: string }
  /** The program didn't get it, and the person has it again. */
  | { fate: "unsent"; text: string }
  /** The program has ended, and the next one is told that first. */
  | { fate: "ended"; texts: readonly string[] }
  /** A new conversation begins, for which nothing of it was meant. */
  | { fate: "renewed" };

/** Older ones matter to nobody. */
const MAX_SAID = 20;

const IN_INPUT_BOX = new Set<Fate>(["typed", "entered", "missed"]);

const isOutOfProgram = ({ fate }: Said) => fate === "returned" || fate === "stopped";
const hasWords = (text: string) => (one: Said) => unspaced(one.text) === unspaced(text);

export function tell(said: readonly Said[], told: Told): readonly Said[] {
  const change = (isIt: (one: Said) => boolean, next: Partial<Said>) =>
    said.map((one) => (isIt(one) ? { ...one, ...next } : one));
  const settled = () => change(({ fate }) => fate === "taken", { fate: "kept" });
  const waits = (texts: readonly string[]) => texts.map((text): Said => ({ id: randomUUID(), text, fate: "waits" }));
  switch (told.fate) {
    case "waits":
      return [...undeliveredIn(said), ...waits(told.texts), ...said.filter(({ fate }) => fate !== "waits")];
    case "typed": {
      const before = said.find(({ id }) => id === told.id);
      const others = settled().filter(({ id }) => id !== told.id);
      const kept = new Set([...keptOnDisk(others), ...others.slice(-MAX_SAID)]);
      return [...others.filter((one) => kept.has(one)), { ...before, ...told }];
    }
    case "entered":
      return change(({ id }) => id === told.id, { fate: "entered", enter: told.enter, heardAt: undefined });
    case "missed":
      return change(({ id, fate }) => id === told.id && fate === "entered", { fate: "missed" });
    case "taken":
      // A stop may have been quicker.
      return change((one) => one.id === told.id && !isOutOfProgram(one), { fate: "taken" });
    case "heard": {
      // Of a picture the program has other words: right behind its Enter any count that aren't known to be another's. Some
      // messages stand in the queue without theirs.
      const isOf = (one: Said) => (text: string) =>
        hasWords(text)(one) || !unspaced(text) || (one.fate === "entered" && !said.some(hasWords(text)));
      return change((one) => (!told.id || one.id === told.id) && told.texts.some(isOf(one)), { heardAt: told.at });
    }
    case "kept":
      return settled();
    case "returned":
      return changeByWords(said, told.texts, { fate: "returned" });
    case "stopped": {
      const stop = { at: told.at, item: told.item };
      const now = changeByWords(said, told.texts, { fate: "stopped", stop });
      // What was said behind a message that the person went back to went with it.
      const last = stop.item ? now.findLastIndex((one) => one.stop === stop) : now.length;
      return now.filter((one, at) => at <= last || !isInProgram(one));
    }
    case "stays":
      return change(({ fate }) => fate === "stopped", { fate: "kept" });
    case "done":
      return said.filter(({ id }) => id !== told.id);
    case "takenBack":
      return change(({ id }) => id === told.id, { fate: "returned" });
    case "unsent": {
      if (isOffices(told.text)) return said;
      // An attempt to say it may have left it in the program's box.
      const end = leftInInputBox(said) === undefined ? said.length : said.length - 1;
      return said.toSpliced(end, 0, { id: randomUUID(), text: told.text, fate: "returned" });
    }
    case "ended":
      return [
        ...inMessageBox(said).map((one): Said => ({ ...one, fate: "returned", stop: undefined })),
        ...undeliveredIn(said),
        ...waits(told.texts),
        // Somebody is still saying it: its last Enter may have reached that program after all.
        ...said.flatMap((one) => (one.fate === "missed" ? { ...one, heardAt: undefined } : [])),
      ];
    case "renewed":
      return [];
  }
}

/** Each is the newest with those words that is still there. The others were said long ago, or in the program's terminal. */
function changeByWords(
  said: readonly Said[],
  texts: readonly string[],
  now: Pick<Said, "fate" | "stop">,
): readonly Said[] {
  const all = [...said];
  const unknown: Said[] = [];
  for (const text of texts) {
    const at = all.findLastIndex((one) => isInProgram(one) && hasWords(text)(one));
    if (at < 0) unknown.push({ id: randomUUID(), text, ...now });
    else all[at] = { ...all[at]!, ...now };
  }
  return [...unknown, ...all];
}

/** The app typed it last and the program didn't take it: it may stand in the box, and whoever said it knows. */
export function leftInInputBox(said: readonly Said[]): string | undefined {
  const last = said.at(-1);
  return last && IN_INPUT_BOX.has(last.fate) ? last.text : undefined;
}

/** A hook may still refuse it. */
export const refusableMessage = (said: readonly Said[]): (Said & { giveBack: GiveBack }) | undefined =>
  said.find((one): one is Said & { giveBack: GiveBack } => one.fate === "taken" && one.giveBack !== undefined);

/** It with its last Enter, if that was pressed at all. */
export const findEntered = (said: readonly Said[], id: string): EnteredMessage | undefined =>
  said.find((one): one is EnteredMessage => one.id === id && one.enter !== undefined);

/** Only an interrupt stops it now. */
export const wasEntered = (said: readonly Said[], what: { id: string }): boolean =>
  said.some(({ id, fate }) => id === what.id && fate !== "typed");

/** What the program was told that nobody has back. */
export const allInProgram = (said: readonly Said[]): EnteredMessage[] =>
  said.filter((one): one is EnteredMessage => isInProgram(one) && one.enter !== undefined);

/** The same without commands, of which the program tells nothing. */
export const messagesInProgram = (said: readonly Said[]): EnteredMessage[] =>
  allInProgram(said).filter(({ text }) => !isCommand(text));

/** Texts that came out of the program's queue, in the order in which they were said. */
export const inOrderSaid = (said: readonly Said[], texts: readonly string[]): string[] => {
  const placeOf = (text: string) => said.findLastIndex(hasWords(text));
  return texts.toSorted((a, b) => placeOf(a) - placeOf(b));
};

/** What the person got back and didn't say again, as far as the program has that. */
function inMessageBox(said: readonly Said[]): Said[] {
  const known = said.filter(({ fate }) => fate !== "typed" && fate !== "missed");
  return known.filter(
    (one) => isOutOfProgram(one) && !isOffices(one.text) && known.findLast(hasWords(one.text)) === one,
  );
}

/**
 * What is said by itself of a text that the person sends. Messages and commands that came back together stand in it as
 * they were; there a command would be words.
 */
export function splitMessages(said: readonly Said[], whole: string): string[] {
  const has = inMessageBox(said).toReversed();
  const partsOf = (text: string): string[] => {
    for (const one of has) {
      const its = withoutUnseen(one.text);
      if (text === its) return [one.text];
      const before = text.endsWith(`\n${its}`) ? partsOf(text.slice(0, -its.length - 1)) : [];
      if (before.length) return [...before, one.text];
    }
    return [];
  };
  const parts = partsOf(withoutUnseen(whole));
  const commands = parts.filter(isCommand);
  const messages = parts.filter((text) => !isCommand(text));
  if (!commands.length) return [whole];
  return messages.length ? [together(messages), ...commands] : commands;
}

/** What the office had said and the agent hears again, with what the person says next. */
export const officeMessagesToRepeat = (said: readonly Said[]): Said[] =>
  said.filter((one) => isOutOfProgram(one) && isOffices(one.text));

/** What the last stop or rewind took out. Until something else is said, the transcript ends later than the conversation. */
export function lastStop(said: readonly Said[]): LastStop | undefined {
  const stopped = said.filter(({ fate }) => fate === "stopped");
  const stop = stopped
    .flatMap((one) => one.stop ?? [])
    .toSorted((a, b) => a.at - b.at)
    .at(-1);
  if (!stop) return undefined;
  return { ...stop, texts: stopped.flatMap((one) => (one.stop?.at === stop.at ? one.text : [])) };
}

export interface LastStop {
  texts: readonly string[];
  at: number;
  item?: string;
}

/** What must outlive the app. */
function keptOnDisk(said: readonly Said[]): Said[] {
  const last = lastStop(said)?.at;
  const lasts = new Set([...undeliveredIn(said), ...officeMessagesToRepeat(said), ...shellCommands(said)]);
  return said.filter((one) => lasts.has(one) || (one.stop && one.stop.at === last));
}

export interface Journal {
  readonly said: readonly Said[];
  tell(told: Told): void;
}

/** `keep` gets what must outlive the app, whenever that changes. */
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
      const next = keptOnDisk(said).map(
        ({ id, text, fate, stop }): KeptSaid => ({ id, text, fate: isInProgram({ fate }) ? "kept" : fate, stop }),
      );
      const now = JSON.stringify(next);
      if (now === last) return;
      last = now;
      keep(next);
    },
  };
}
