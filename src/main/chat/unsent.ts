// What the person wrote to agents and didn't send yet. Every window has message boxes of its own; what stood in those of a
// window that is gone goes to the next one that asks.
import { randomUUID } from "node:crypto";
import type { Asker, Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import { comparable } from "../../shared/unseen";
import type { ComingBack, Unsent } from "../../shared/unsent";
import { unspaced } from "../../shared/words";
import { readClean, writeJson } from "../base/files";
import { quietly } from "../base/saving";

interface Entry extends Unsent {
  agent: string;
  /** Empty when none was open. */
  window: string;
  /** What is given back to that box and doesn't stand there yet: a page may go at any moment. */
  back: ComingBack[];
}

type Addressee = Pick<AgentRecord, "id" | "repoPath">;

const PRIVATE = 0o600;
/** A page that takes the place of another one has asked by then. */
const HEARD_MS = 60_000;
/** Its agent's program has written it down by then. */
const RECORDED_MS = 5_000;

const isEntry = (value: unknown): value is Omit<Entry, "back"> & { back?: unknown } =>
  isRecord(value) &&
  typeof value.agent === "string" &&
  typeof value.window === "string" &&
  Array.isArray(value.boxed) &&
  Array.isArray(value.leaving) &&
  value.leaving.every((one) => isRecord(one) && typeof one.text === "string" && typeof one.at === "number");

const isBack = (value: unknown): value is ComingBack =>
  isRecord(value) && [value.id, value.text, value.reason].every((part) => typeof part === "string");

const entriesIn = (stored: unknown): Entry[] =>
  Array.isArray(stored)
    ? stored
        .filter(isEntry)
        .map((entry) => ({ ...entry, back: Array.isArray(entry.back) ? entry.back.filter(isBack) : [] }))
    : [];

interface UnsentDeps {
  file: string;
  isOpen(window: string): boolean;
  /** The window that asked, or the one that shows the project when that one is gone. */
  windowFor(asker: Asker, project: string): { id: string; push: Push } | undefined;
  /** Whether the agent got a message that was on its way when the app ended. */
  arrived(agent: string, text: string, at: number): Promise<boolean>;
}

export type UnsentStore = ReturnType<typeof createUnsent>;

export function createUnsent({ file, isOpen, windowFor, arrived }: UnsentDeps) {
  let entries = readClean(file, entriesIn);
  const ready = bringBack();

  const save = () => writeJson(file, entries, PRIVATE);
  function set(next: Entry[]): void {
    const hadNone = entries.length === 0;
    entries = next;
    if (next.length > 0 || !hadNone) quietly(save);
  }

  /** Changes what is kept of an agent's box in a window; what another window left may stand beside it. */
  function change(window: string, agent: string, next: (before: Entry) => Partial<Entry>): void {
    const isIts = (entry: Entry) => entry.agent === agent && entry.window === window;
    const its = entries.filter(isIts);
    const before: Entry = {
      agent,
      window,
      boxed: its.flatMap(({ boxed }) => boxed),
      leaving: its.flatMap(({ leaving }) => leaving),
      back: its.flatMap(({ back }) => back),
    };
    const now = { ...before, ...next(before) };
    const isEmpty = [now.boxed, now.leaving, now.back].every(({ length }) => length === 0);
    set([...entries.filter((entry) => !isIts(entry)), ...(isEmpty ? [] : [now])]);
  }

  /** What was on its way before this start is brought to its agent by nobody any more. */
  async function bringBack(): Promise<void> {
    for (const { window, agent, leaving } of entries) {
      const lost: unknown[] = [];
      const backs = entries.flatMap((entry) => (entry.agent === agent ? entry.back : []));
      for (const { parts, text, at } of leaving) {
        // A message may have been stopped just as the app ended.
        const isBack = backs.some((one) => `\n${comparable(one.text)}\n`.includes(`\n${comparable(text)}\n`));
        if (!isBack && !(await arrived(agent, text, at).catch(() => false))) lost.push(parts);
      }
      if (leaving.length) change(window, agent, ({ boxed }) => ({ boxed: [...lost, ...boxed], leaving: [] }));
    }
  }

  /** What pages are sending, and whether it was said. */
  const sends = new Map<string, Promise<boolean>>();
  const keyOf = (agent: string, text: string) => `${agent} ${unspaced(text)}`;

  /** Hands words to the message box of whoever asked. They are kept until they stand there. */
  function giveBack(asker: Asker, agent: Addressee, text: string, reason: ComingBack["reason"]): void {
    const window = windowFor(asker, agent.repoPath);
    const one: ComingBack = { id: randomUUID(), text, reason };
    change(window?.id ?? "", agent.id, ({ back }) => ({ back: [...back, one] }));
    window?.push("composer-prefill", agent.id, text, reason, one.id);
  }

  /** It is on its way no more. A page does that by itself, unless it is gone. */
  function arrive(agent: string, text: string): void {
    const isIts = (one: Unsent["leaving"][number]) => keyOf(agent, one.text) === keyOf(agent, text);
    for (const entry of entries.filter((entry) => entry.agent === agent && entry.leaving.some(isIts)))
      change(entry.window, agent, ({ leaving }) => ({ leaving: leaving.filter((one) => !isIts(one)) }));
  }

  /** The page that was sending it would have put it back. */
  async function backIfRefused(id: string, { agent, leaving }: Entry): Promise<void> {
    for (const { text } of leaving) {
      const key = keyOf(agent, text);
      // Pages that were loaded one after the other wait for the same.
      if ((await sends.get(key)) === false && sends.delete(key)) {
        giveBack({ id }, { id: agent, repoPath: "" }, text, "refused");
        arrive(agent, text);
      }
    }
  }

  return {
    keep: (window: string, agent: string, { boxed, leaving }: Unsent): void =>
      change(window, agent, () => ({ boxed, leaving })),
    giveBack,
    /** A page sends it: should that go before it hears how that ended, its message isn't lost. */
    sending(agent: string, text: string, said: Promise<unknown>): void {
      const key = keyOf(agent, text);
      const known = said.then(
        () => true,
        () => false,
      );
      sends.set(key, known);
      // The same may be said again meanwhile.
      const later = (ms: number, job: () => void) => setTimeout(() => sends.get(key) === known && job(), ms).unref();
      void known.then((wasSaid) => wasSaid && later(RECORDED_MS, () => arrive(agent, text)));
      void known.then(() => later(HEARD_MS, () => sends.delete(key)));
    },
    /** It stands in the box. */
    isBack(id: string): void {
      const its = entries.find(({ back }) => back.some((one) => one.id === id));
      if (its) change(its.window, its.agent, ({ back }) => ({ back: back.filter((one) => one.id !== id) }));
    },
    /** Gives a window that begins what it had before, and what windows had that are gone. */
    async take(window: string): Promise<{ agent: string; boxed: unknown[]; back: ComingBack[] }[]> {
      await ready;
      const isTheirs = (entry: Entry) => entry.window === window || !isOpen(entry.window);
      const theirs = entries.filter(isTheirs);
      set([...entries.filter((entry) => !isTheirs(entry)), ...theirs.map((entry) => ({ ...entry, window }))]);
      for (const entry of theirs) void backIfRefused(window, entry);
      return theirs.map(({ agent, boxed, back }) => ({ agent, boxed, back }));
    },
    /** Whether that message stands in a box, maybe among other words, or will. */
    async holds(agent: string, text: string): Promise<boolean> {
      await ready;
      const its = entries.filter((entry) => entry.agent === agent);
      return its
        .flatMap(({ boxed, back }) => [...boxed, ...back])
        .some((one) => isRecord(one) && typeof one.text === "string" && unspaced(one.text).includes(unspaced(text)));
    },
    forget: (agent: string): void => set(entries.filter((entry) => entry.agent !== agent)),
  };
}
