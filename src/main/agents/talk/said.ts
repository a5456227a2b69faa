// What became of each message that was said to an agent's program: one list, which only `tell` changes. Whoever wants to
// know something of a message asks one of the questions below.

import { randomUUID } from "node:crypto";
import type { PrefillReason } from "../../../shared/events";
import { isCommand, together } from "../../../shared/queue";
import { type Fate, isInProgram, type KeptSaid, shellCommands, waiting } from "../../../shared/said";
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
  rested: boolean;
}

export type Entered = Said & { enter: Enter };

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
  | { fate: "back"; id: string }
  /** The program didn't get it, and the person has it again. */
  | { fate: "unsaid"; text: string }
  /** The program has ended, and the next one is told that first. */
  | { fate: "ended"; texts: readonly string[] }
  /** A new conversation begins, for which nothing of it was meant. */
  | { fate: "renewed" };

/** Older ones matter to nobody. */
const MAX_SAID = 20;

const IN_BOX = new Set<Fate>(["typed", "entered", "missed"]);

const isBack = ({ fate }: Said) => fate === "returned" || fate === "stopped";
const isSame = (text: string) => (one: Said) => unspaced(one.text) === unspaced(text);

export function tell(said: readonly Said[], told: Told): readonly Said[] {
  const change = (isIt: (one: Said) => boolean, next: Partial<Said>) =>
    said.map((one) => (isIt(one) ? { ...one, ...next } : one));
  const settled = () => change(({ fate }) => fate === "taken", { fate: "kept" });
  const waits = (texts: readonly string[]) => texts.map((text): Said => ({ id: randomUUID(), text, fate: "waits" }));
  switch (told.fate) {
    case "waits":
      return [...waiting(said), ...waits(told.texts), ...said.filter(({ fate }) => fate !== "waits")];
    case "typed": {
      const before = said.find(({ id }) => id === told.id);
      const others = settled().filter(({ id }) => id !== told.id);
      const kept = new Set([...lasting(others), ...others.slice(-MAX_SAID)]);
      return [...others.filter((one) => kept.has(one)), { ...before, ...told }];
    }
    case "entered":
      return change(({ id }) => id === told.id, { fate: "entered", enter: told.enter, heardAt: undefined });
    case "missed":
      return change(({ id, fate }) => id === told.id && fate === "entered", { fate: "missed" });
    case "taken":
      // A stop may have been quicker.
      return change((one) => one.id === told.id && !isBack(one), { fate: "taken" });
    case "heard": {
      // Of a picture the program has other words: right behind its Enter any count that aren't known to be another's. Some
      // messages stand in the queue without theirs.
      const isOf = (one: Said) => (text: string) =>
        isSame(text)(one) || !unspaced(text) || (one.fate === "entered" && !said.some(isSame(text)));
      return change((one) => (!told.id || one.id === told.id) && told.texts.some(isOf(one)), { heardAt: told.at });
    }
    case "kept":
      return settled();
    case "returned":
      return back(said, told.texts, { fate: "returned" });
    case "stopped": {
      const stop = { at: told.at, item: told.item };
      const now = back(said, told.texts, { fate: "stopped", stop });
      // What was said behind a message that the person went back to went with it.
      const last = stop.item ? now.findLastIndex((one) => one.stop === stop) : now.length;
      return now.filter((one, at) => at <= last || !isInProgram(one));
    }
    case "stays":
      return change(({ fate }) => fate === "stopped", { fate: "kept" });
    case "done":
      return said.filter(({ id }) => id !== told.id);
    case "back":
      return change(({ id }) => id === told.id, { fate: "returned" });
    case "unsaid": {
      if (isOffices(told.text)) return said;
      // An attempt to say it may have left it in the program's box.
      const end = inBox(said) === undefined ? said.length : said.length - 1;
      return said.toSpliced(end, 0, { id: randomUUID(), text: told.text, fate: "returned" });
    }
    case "ended": {
      const has = inMessageBox(said);
      return [
        ...has.map((one): Said => ({ ...one, fate: "returned", stop: undefined })),
        ...waiting(said),
        // What was stopped before its turn began, the program's queue may still name.
        ...waits(told.texts.filter((text) => !has.some(isSame(text)))),
        // Somebody is still saying it: its last Enter may have reached that program after all.
        ...said.flatMap((one) => (one.fate === "missed" ? { ...one, heardAt: undefined } : [])),
      ];
    }
    case "renewed":
      return [];
  }
}

/** Each is the newest with those words that is still there. The others were said long ago, or in the program's terminal. */
function back(said: readonly Said[], texts: readonly string[], now: Pick<Said, "fate" | "stop">): readonly Said[] {
  const all = [...said];
  const unknown: Said[] = [];
  for (const text of texts) {
    const at = all.findLastIndex((one) => isInProgram(one) && isSame(text)(one));
    if (at < 0) unknown.push({ id: randomUUID(), text, ...now });
    else all[at] = { ...all[at]!, ...now };
  }
  return [...unknown, ...all];
}

/** The app typed it last and the program didn't take it: it may stand in the box, and whoever said it knows. */
export function inBox(said: readonly Said[]): string | undefined {
  const last = said.at(-1);
  return last && IN_BOX.has(last.fate) ? last.text : undefined;
}

/** A hook may still refuse it. */
export const refusable = (said: readonly Said[]): (Said & { giveBack: GiveBack }) | undefined =>
  said.find((one): one is Said & { giveBack: GiveBack } => one.fate === "taken" && one.giveBack !== undefined);

/** It with its last Enter, if that was pressed at all. */
export const enterOf = (said: readonly Said[], id: string): Entered | undefined =>
  said.find((one): one is Entered => one.id === id && one.enter !== undefined);

/** Only an interrupt stops it now. */
export const isEntered = (said: readonly Said[], what: { id: string }): boolean =>
  said.some(({ id, fate }) => id === what.id && fate !== "typed");

/** What the program was told that nobody has back. */
export const toldTo = (said: readonly Said[]): Entered[] =>
  said.filter((one): one is Entered => isInProgram(one) && one.enter !== undefined);

/** The same without commands, of which the program tells nothing. */
export const messagesTo = (said: readonly Said[]): Entered[] => toldTo(said).filter(({ text }) => !isCommand(text));

/** Texts that came out of the program's queue, in the order in which they were said. */
export const inOrder = (said: readonly Said[], texts: readonly string[]): string[] => {
  const placeOf = (text: string) => said.findLastIndex(isSame(text));
  return texts.toSorted((a, b) => placeOf(a) - placeOf(b));
};

/** What the person got back and didn't say again, as far as the program has that. */
function inMessageBox(said: readonly Said[]): Said[] {
  const known = said.filter(({ fate }) => fate !== "typed" && fate !== "missed");
  return known.filter((one) => isBack(one) && !isOffices(one.text) && known.findLast(isSame(one.text)) === one);
}

/**
 * What is said by itself of a text that the person sends. Messages and commands that came back together stand in it as
 * they were; there a command would be words.
 */
export function apart(said: readonly Said[], whole: string): string[] {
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
export const due = (said: readonly Said[]): Said[] => said.filter((one) => isBack(one) && isOffices(one.text));

/** What the last stop or rewind took out. Until something else is said, the transcript ends later than the conversation. */
export function wentBack(said: readonly Said[]): WentBack | undefined {
  const stopped = said.filter(({ fate }) => fate === "stopped");
  const stop = stopped
    .flatMap((one) => one.stop ?? [])
    .toSorted((a, b) => a.at - b.at)
    .at(-1);
  if (!stop) return undefined;
  return { ...stop, texts: stopped.flatMap((one) => (one.stop?.at === stop.at ? one.text : [])) };
}

export interface WentBack {
  texts: readonly string[];
  at: number;
  item?: string;
}

/** What must outlive the app. */
function lasting(said: readonly Said[]): Said[] {
  const last = wentBack(said)?.at;
  const lasts = new Set([...waiting(said), ...due(said), ...shellCommands(said)]);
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
      const next = lasting(said).map(
        ({ id, text, fate, stop }): KeptSaid => ({ id, text, fate: isInProgram({ fate }) ? "kept" : fate, stop }),
      );
      const now = JSON.stringify(next);
      if (now === last) return;
      last = now;
      keep(next);
    },
  };
}
