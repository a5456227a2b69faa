// Which of the person's messages the conversation doesn't show yet.

import type { QueueItem } from "../../shared/chat";
import { asHappened, changeQueue, isClear } from "../../shared/queue";
import { isOffices } from "../../shared/workflows/workflowMessage";
import { norm, wordsOf } from "./messageWords";
import type { PageItem, PendingSend, UserRow } from "./row";

/** How much earlier than a send its saved message may be stamped. */
export const EARLIER_MS = 2000;

interface Said {
  at: number;
  /** The words no send has been matched with. */
  left: string;
  /** Saved as a message: it may stand for several that the program joined. */
  joins: boolean;
  /** A command that the program doesn't know: only its name was saved. */
  unknown?: boolean;
  picture?: boolean;
}

/** A shell command may have blanks behind its mark. */
const lineOf = (text: string) => norm(text).replace(/^!\s+/, "!");

function saidIn(item: PageItem): Said | undefined {
  const { at } = item;
  // What the office typed, other agents' mail above all, may hold the same words and is no message of the person's.
  if (item.kind === "user") return isOffices(item.text) ? undefined : { at, left: wordsOf(item.text), joins: true };
  if (item.kind === "shell") return { at, left: `!${norm(item.command)}`, joins: false };
  if (item.kind === "command") return { at, left: norm(`${item.name} ${item.args}`), joins: false };
  if (item.kind === "image") return { at, left: "", joins: false, picture: true };
  const unknown = item.kind === "note" && /^Unknown command: (\S+?)\.?(?:\s|$)/.exec(item.text)?.[1];
  if (unknown) return { at, left: unknown, joins: false, unknown: true };
  return undefined;
}

/** The text without the first standing of these words in it, or undefined when they don't stand there. */
function without(text: string, words: string): string | undefined {
  const at = ` ${text} `.indexOf(` ${words} `);
  return at < 0 ? undefined : `${text.slice(0, at)}${text.slice(at + words.length)}`.replace(/ {2,}/g, " ").trim();
}

/**
 * Matches sends with what was saved since: each saved message stands for one send, or for as many as the program joined
 * in it, so that of two equal messages the second still shows while only the first is saved.
 */
export function unsaid(items: readonly PageItem[], sent: readonly PendingSend[]): PendingSend[] {
  if (!sent.length) return [];
  const first = Math.min(...sent.map((send) => send.at)) - EARLIER_MS;
  const said = items.flatMap((item) => (item.at >= first && saidIn(item)) || []);
  const sinceSent = (send: PendingSend) => said.filter((one) => one.at >= send.at - EARLIER_MS);
  // Whole messages first: a short one must not take a part of another's.
  const left = sent.filter((send) => {
    const words = lineOf(send.text);
    const same = words && sinceSent(send).find((one) => one.left === (one.unknown ? words.split(" ", 1)[0] : words));
    if (same) same.left = "";
    return !same;
  });
  return left.filter((send) => {
    const since = sinceSent(send);
    const words = lineOf(send.text);
    if (!words) {
      // Only files: the program saves the mentions, or the picture itself.
      const shown = since.find((one) => one.left === send.text.trim() || one.picture);
      if (shown) Object.assign(shown, { left: "", picture: false });
      return !shown;
    }
    const holder = since.find((one) => one.joins && without(one.left, words) !== undefined);
    if (holder) holder.left = without(holder.left, words)!;
    return !holder;
  });
}

/** The program's queue tells a shell command without its mark; what its end left over has it again. */
const isQueuedAs = (text: string, words: string) => [words, `!${words}`].includes(lineOf(text));

/** The sends without those that were taken out of the program's queue again: here, in another window, in the terminal. */
export function withoutTaken(sent: readonly PendingSend[], items: readonly PageItem[]): readonly PendingSend[] {
  let left = sent;
  for (const item of items) {
    if (item.kind !== "queue") continue;
    const words = norm(item.text);
    if (item.op === "enqueue") {
      // The agent seemed at rest when it was sent. It stays the same send for whoever waits for it.
      const held = left.find((send) => !send.queued && send.at <= item.at && isQueuedAs(send.text, words));
      if (held) held.queued = true;
    }
    if (item.op !== "popAll") continue;
    // Of equal ones the older may have been taken up.
    const at = left.findLastIndex((send) => send.queued && send.at <= item.at && isQueuedAs(send.text, words));
    if (at >= 0) left = left.toSpliced(at, 1);
  }
  return left;
}

/** The sends that a new conversation still has to bring: what the old one had said by its end is gone with it. */
export function stillToCome(old: readonly PageItem[], sent: readonly PendingSend[]): PendingSend[] {
  const cleared = sent.findLastIndex(({ text }) => isClear(text));
  return unsaid(old, sent.slice(cleared + 1));
}

/**
 * The sends without those that a rewind took out of the conversation: they would seem to wait once more. What the end of
 * a program took out there, and left over, is said again.
 */
export function withoutGone(
  old: readonly PageItem[],
  sent: readonly PendingSend[],
  now: readonly PageItem[],
  undelivered: readonly string[],
): PendingSend[] {
  const before = unsaid(old, sent);
  const missing = unsaid(now, sent);
  const isLeft = (send: PendingSend) => undelivered.some((text) => norm(text) === norm(send.text));
  return sent.filter((send) => before.includes(send) || !missing.includes(send) || isLeft(send));
}

/** The program's own queue as its changes leave it. What waited when a program was ended stays in the record for good. */
function queueOf(items: readonly PageItem[], since: number): string[] {
  const queue: string[] = [];
  const changes = items.filter((item) => item.kind === "queue" && item.at >= since) as QueueItem[];
  for (const change of asHappened(changes)) changeQueue(queue, change, (a, b) => norm(a) === norm(b));
  return queue;
}

/** What waits, besides what the page itself sent. */
export interface Waiting {
  /** The program's queue has nothing from before. */
  idleAt: number;
  /** Left over from the program's last run. */
  undelivered: readonly string[];
}

/** The rows after the conversation: what was left over, what was sent and isn't saved yet, then what only the queue knows. */
export function pendingRows(items: readonly PageItem[], sent: readonly PendingSend[], waiting: Waiting): UserRow[] {
  const own = unsaid(items, sent).map(
    ({ id, text, at, queued }): UserRow => ({ kind: "user", id, text, at, pending: true, queued }),
  );
  const unmatched = new Set(own);
  /** The row of what waits: the page's own when it sent that. */
  const rowOf = (text: string, place: number): UserRow => {
    const words = norm(text);
    const known = [...unmatched].find((row) => isQueuedAs(row.text, words));
    if (known) unmatched.delete(known);
    const id = `waiting-${place}-${text.slice(0, 24)}`;
    return known ?? { kind: "user", id, text, pending: true, queued: true, waiting: true };
  };
  const left = waiting.undelivered.map(rowOf);
  const queue = queueOf(items, waiting.idleAt).filter((text) => norm(text));
  const queued = queue.map((text, place) => rowOf(text, left.length + place));
  // The program gets what was left over one by one: what it has was said before the rest.
  const firstLeft = own.findIndex((row) => left.includes(row));
  const had = [...own.slice(0, Math.max(0, firstLeft)), ...(left.length ? queued : [])];
  const inOrder = new Set([...had, ...left, ...own, ...queued]);
  const rows = [...inOrder].map((row): UserRow => (left.includes(row) ? { ...row, undelivered: true } : row));
  const last = rows.findLast((row) => row.queued);
  if (last) last.takeback = true;
  return rows;
}

/** What is said under a message that the conversation doesn't show yet. */
export function pendingWords({ queued, undelivered }: UserRow): string {
  if (undelivered) return "Queued: sends when the agent's program runs again";
  return queued ? "Queued: sends when the agent finishes its current step" : "Sending…";
}
