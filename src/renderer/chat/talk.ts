// One agent's conversation as the page knows it. All its views share this, so that what one of them sent, stopped or
// took back holds in the others.
import { createStore } from "zustand/vanilla";
import { errText } from "../../bridge/errors";
import type { Qm } from "../../bridge/qm";
import type { ChatItem, ChatSnapshot } from "../../shared/chat";
import type { BtwOverlay, PrefillReason } from "../../shared/events";
import { withoutSigns } from "../../shared/pasted";
import { isClear, isCommand } from "../../shared/queue";
import { norm, wordsOf } from "./messageWords";
import { EARLIER_MS, stillToCome, unsaid, withoutGone, withoutTaken } from "./pending";
import type { PendingSend, UserRow } from "./row";

/** How long a sent message alone shows the agent working. */
const EAGER_MS = 8_000;
/** An answer can come sooner than the word that the agent works; without one by then the turn is over. */
const ANSWERED_MS = 800;
const STOPPING_MS = 8_000;
/** How long a sent message waits to show in the transcript. */
export const PENDING_MS = 20_000;
/** Items kept, besides older ones that were asked for. */
const KEPT = 800;
/** Items kept while somebody reads what was said before. */
const KEPT_READING = 5_000;

/** A message that an interrupt gave back: what was saved of it isn't shown. The same words said before or after are. */
interface Gone {
  words: string;
  from: number;
  until: number;
}

/** What a rewind took out: from its first to its last item. */
interface Cut {
  from: string;
  to: string;
}

interface Pushed {
  session: string;
  items: readonly ChatItem[];
}

export interface TalkState {
  items: readonly ChatItem[];
  sent: readonly PendingSend[];
  /** The first answer is there. */
  known: boolean;
  loading: boolean;
  /** Older items can be asked for. */
  more: boolean;
  bytes: number;
  /** When a message was sent that the agent hasn't taken up yet; 0 without one. */
  eagerAt: number;
  stopping: boolean;
  error: string;
  btw: BtwOverlay | null;
  gone: readonly Gone[];
  cut: Cut | null;
  /** When the agent had nothing to do: no message waits from before. */
  idleAt: number;
  /** What waits for its program to run again. */
  undelivered: readonly string[];
  /** When its program was started. */
  runsSince: number;
}

const NOTHING: Pick<TalkState, "items" | "known" | "loading" | "more" | "bytes" | "undelivered"> = {
  items: [],
  undelivered: [],
  known: false,
  loading: false,
  more: false,
  bytes: 0,
};

type Requests = Pick<
  Qm,
  "chatGet" | "chatEarlier" | "chatSend" | "chatInterrupt" | "chatUnqueue" | "rewindTo" | "closeBtw"
>;

export type Talk = ReturnType<typeof createTalk>;

/** The items without what was stopped, taken back or rewound. */
export function shownItems({ items, gone, cut }: Pick<TalkState, "items" | "gone" | "cut">): readonly ChatItem[] {
  let shown = items;
  const from = cut ? items.findIndex((item) => item.id === cut.from) : -1;
  if (from >= 0) {
    const to = items.findIndex((item) => item.id === cut!.to);
    shown = [...items.slice(0, from), ...items.slice(Math.max(from, to) + 1)];
  }
  if (!gone.length) return shown;
  return shown.filter(
    (item) =>
      item.kind !== "user" ||
      !gone.some(({ words, from, until }) => item.at >= from && item.at <= until && wordsOf(item.text) === words),
  );
}

/**
 * The turn that was stopped is over, and a message has begun the next one. Of a turn that had not answered yet the
 * program notes no stop.
 */
function wentOn(items: readonly ChatItem[], stoppedAt: number): boolean {
  const said = items.findLastIndex(({ kind }) => kind === "user");
  if (said >= 0 && items[said]!.at > stoppedAt) return true;
  return items
    .slice(0, Math.max(said, 0))
    .some((item) => item.kind === "note" && item.event === "interrupted" && item.at >= stoppedAt);
}

export function createTalk(agentId: string, qm: Requests) {
  const state = createStore<TalkState>(() => ({
    ...NOTHING,
    sent: [],
    eagerAt: 0,
    stopping: false,
    error: "",
    btw: null,
    gone: [],
    cut: null,
    idleAt: 0,
    runsSince: 0,
  }));
  const { getState: now, setState: set } = state;
  const readers = new Set<() => boolean>();
  let asked = false;
  let session = "";
  let extra = 0;
  let asking: Promise<void> | undefined;
  /** The snapshot on its way is out of date already. */
  let stale = false;
  /** Runs right before a snapshot shows. */
  let hold: (() => void) | undefined;
  /** What was pushed while a snapshot was on its way: it may be newer. */
  let since: Pushed[] | undefined;
  let lastAt = 0;
  let rewinding: string | undefined;
  /** Messages on their way to the program; each is done once its refusal is dealt with too. */
  const sending = new Map<string, Promise<void>>();
  let stopTimer: ReturnType<typeof setTimeout> | undefined;
  let stoppedAt = 0;

  const join = (items: readonly ChatItem[], more: readonly ChatItem[]) => {
    // Few come at a time: looking through all is quicker than noting every id.
    const fresh = more.filter(({ id }) => !items.some((item) => item.id === id));
    return fresh.length ? [...items, ...fresh] : items;
  };

  /** One request at a time: an agent that talks faster than its conversation is read would never be shown. */
  function fetch(before?: () => void): Promise<void> {
    hold = before ?? hold;
    stale = asking !== undefined;
    asking ??= read().finally(() => {
      asking = undefined;
      if (stale && asked) void fetch();
    });
    return asking;
  }

  async function read(): Promise<void> {
    do {
      stale = false;
      since = [];
      const snapshot = await qm.chatGet(agentId).catch(() => undefined);
      const pushed = since;
      since = undefined;
      if (!asked) return;
      // What is shown stays until a newer one is there.
      if (stale && now().known) continue;
      if (snapshot) take(snapshot, pushed);
      else set({ known: true });
    } while (stale);
  }

  function take(snapshot: ChatSnapshot, pushed: readonly Pushed[]): void {
    const { sessionId, items, loading, more, bytes, queueSince = 0 } = snapshot;
    hold?.();
    hold = undefined;
    const isNew = session !== "" && (sessionId !== session || (!items.length && !loading));
    session = sessionId;
    extra = Math.max(0, items.length - KEPT);
    const newer = pushed.flatMap((one) => (one.session === session ? one.items : []));
    const all = join(items, newer);
    const undelivered = (snapshot.undelivered ?? []).map(withoutSigns);
    lookForAnswer(all);
    set(({ items: old, sent, idleAt, stopping }) => ({
      items: all,
      stopping: stopping && !wentOn(all, stoppedAt),
      sent: withoutTaken(isNew ? stillToCome(old, sent) : withoutGone(old, sent, all, undelivered), all),
      known: true,
      loading,
      more,
      bytes,
      idleAt: Math.max(idleAt, queueSince),
      undelivered,
      runsSince: queueSince,
    }));
    stale ||= pushed.some((one) => one.session !== session);
  }

  /** The message that was sent then alone shows the agent working no longer. */
  const restIn = (ms: number, at: number) =>
    setTimeout(() => set(({ eagerAt }) => (eagerAt === at ? { eagerAt: 0 } : {})), ms);
  function lookForAnswer(items: readonly ChatItem[]): void {
    const { eagerAt } = now();
    if (eagerAt && items.some(({ kind, at }) => kind === "assistant" && at >= eagerAt)) restIn(ANSWERED_MS, eagerAt);
  }

  function halt(): void {
    set({ stopping: true });
    stoppedAt = Date.now();
    clearTimeout(stopTimer);
    stopTimer = setTimeout(() => set({ stopping: false }), STOPPING_MS);
  }

  function rest(): void {
    clearTimeout(stopTimer);
    set(({ stopping }) => (stopping ? { stopping: false } : {}));
  }

  const drop = (id: string) =>
    set(({ sent }) => {
      const place = sent.findIndex((send) => send.id === id);
      // A younger message with the same words would be taken for the one that this send stands for.
      const twin = place >= 0 && sent.slice(place + 1).some((send) => norm(send.text) === norm(sent[place]!.text));
      return place < 0 || twin ? {} : { sent: sent.filter((send) => send.id !== id) };
    });

  return {
    state,
    /** A view shows it: from now on it is followed. */
    open() {
      if (asked) return;
      asked = true;
      void fetch();
    },
    /** No view is left. */
    close() {
      asked = false;
      set(NOTHING);
    },
    /** A view tells whether somebody reads back in it, who keeps what is being read. Returns what ends it. */
    readBy(isReading: () => boolean) {
      readers.add(isReading);
      return () => void readers.delete(isReading);
    },
    /** The next older part; how many items came. `before` runs right before they show. */
    async earlier(before?: () => void) {
      const held = now().items.length;
      const { items, more } = await qm.chatEarlier(agentId);
      // Another window may have asked for parts that this one lacks.
      await fetch(before);
      set({ more });
      return Math.max(items.length, now().items.length - held);
    },

    /** Fails with the refusal when the message did not reach the agent. With `now` its turn is stopped for it. */
    async send(message: string, queued: boolean, atOnce = false) {
      const text = withoutSigns(message);
      if (atOnce) halt();
      // It begins a turn of its own, which can be stopped in its turn.
      else if (!queued) rest();
      // The program stamps what it saves by the computer's clock, which may have been set back.
      const clock = Date.now();
      const at = lastAt - clock > EARLIER_MS ? clock : Math.max(clock, lastAt + 1);
      lastAt = at;
      const pending: PendingSend = { id: `pending-${at}`, text: text.trim(), at, queued };
      const aside = /^\/btw\s+/i.exec(text)?.[0];
      const clears = !queued && isClear(pending.text);
      // Its turn may be over, of which this page hears a moment later: this one begins the next, and can be stopped.
      const isEager = queued ? !isCommand(text) : !text.startsWith("/");
      set(({ sent, items, eagerAt, btw }) => ({
        error: "",
        items: clears ? [] : items,
        sent: clears ? [] : aside ? sent : [...sent, pending],
        btw: aside ? { question: text.slice(aside.length), answer: null } : btw,
        eagerAt: isEager ? at : eagerAt,
      }));
      if (isEager) restIn(EAGER_MS, at);
      let done = () => {};
      sending.set(pending.id, new Promise((resolve) => (done = resolve)));
      try {
        await qm.chatSend(agentId, message, ...(atOnce ? [true] : []));
        // The person may have stopped it on its way: then the conversation is still there.
        if (clears) void fetch();
        if (!queued && !aside) setTimeout(() => pending.queued || drop(pending.id), PENDING_MS);
      } catch (error) {
        await fetch();
        const { items, sent, btw } = now();
        const arrived = !aside && sent.includes(pending) && !unsaid(items, sent).includes(pending);
        set({ eagerAt: 0, btw: aside ? null : btw });
        // The answer was lost, not the message: putting it back would send it twice.
        if (arrived) return;
        set({ sent: sent.filter((send) => send !== pending), error: errText(error) });
        throw error;
      } finally {
        sending.delete(pending.id);
        done();
      }
    },

    /** `restore` comes back to the message box when the program gives its prompt back. */
    stop(restore?: string) {
      halt();
      qm.chatInterrupt(agentId, restore).catch(() => {});
    },
    /** Takes back all that waits, into the message box. */
    async takeBack() {
      // One that isn't in the program's queue yet would be sent after all.
      while (sending.size) await Promise.all(sending.values());
      const taken = await qm.chatUnqueue(agentId).catch((error): string[] => {
        set({ error: errText(error) });
        return [];
      });
      const at = Number.POSITIVE_INFINITY;
      const changes = taken.map((text): ChatItem => ({ kind: "queue", id: "", op: "popAll", text, at }));
      set(({ sent, undelivered, eagerAt }) => ({
        sent: withoutTaken(sent, changes),
        undelivered: undelivered.filter((text) => !taken.some((one) => withoutSigns(one) === text)),
        eagerAt: taken.length ? 0 : eagerAt,
      }));
    },
    /** Goes back to before that message. */
    async rewind({ id, text }: UserRow) {
      const before = rewinding;
      rewinding = id;
      await qm.rewindTo(agentId, text, id).catch((error) => {
        rewinding = before;
        set({ error: errText(error) });
      });
    },
    dismissBtw() {
      set({ btw: null });
      qm.closeBtw(agentId).catch(() => {});
    },
    tell: (error: string) => set({ error }),

    /** The agent says that it works, or that it doesn't any more. */
    heardWorking: () => set(({ eagerAt }) => (eagerAt ? { eagerAt: 0 } : {})),
    heardRest: rest,
    heardIdle: () => set({ idleAt: Date.now() }),
    /** Forgets what was sent long ago and never showed up. */
    forgetOld() {
      const clock = Date.now();
      for (const { id, at } of now().sent.toReversed()) if (Math.abs(clock - at) >= PENDING_MS) drop(id);
    },

    onItems(from: string, items: readonly ChatItem[]) {
      if (!asked) return;
      since?.push({ session: from, items });
      if (from !== session) {
        if (!since) void fetch();
        return;
      }
      lookForAnswer(items);
      set((before) => {
        const all = join(before.items, items);
        if (all === before.items) return {};
        return {
          items: all.slice(-([...readers].some((isReading) => isReading()) ? KEPT_READING : KEPT) - extra),
          sent: withoutTaken(before.sent, items),
          stopping: before.stopping && !wentOn(all, stoppedAt),
        };
      });
    },
    onReset() {
      if (asked) void fetch();
    },
    onBtw: (btw: BtwOverlay | null) => set({ btw }),
    /** A stop, a rewind or a refusal took the message out of the conversation, here or in another window. */
    onUnsaid(text: string, reason: PrefillReason) {
      const { items, sent, gone, eagerAt } = now();
      if (reason === "refused") {
        const refused = sent.findLast((send) => wordsOf(send.text) === wordsOf(text));
        set({ sent: sent.filter((send) => send !== refused) });
        return;
      }
      if (reason === "stop") {
        rest();
        const words = wordsOf(text);
        const isIt = (one: { text: string }) => wordsOf(one.text) === words;
        const until = Date.now();
        const left = unsaid(items, sent);
        const unsaved =
          left.findLast((send) => isIt(send) && !send.queued) ??
          // Sent right before the stop, it may have been thought to wait.
          left.findLast((send) => isIt(send) && send.at <= stoppedAt);
        // What waited begins a turn by itself.
        const next = left.findLast((send) => send !== unsaved && !isCommand(send.text))?.at ?? 0;
        const saved = items.findLast((item) => item.kind === "user" && isIt(item))?.at;
        // Messages that the program had joined come back as one.
        const others = unsaid([{ kind: "user", id: "", text, at: until }], sent);
        const joined = sent.filter((send) => !others.includes(send));
        const isJoined = wordsOf(joined.map((send) => send.text).join("\n")) === words;
        const from = unsaved ? Math.max(unsaved.at - EARLIER_MS, (saved ?? 0) + 1) : (saved ?? until);
        set({
          gone: [...gone, { words, from, until }],
          // The same words can wait in the queue once more.
          sent: (isJoined && joined.length > 1 ? others : sent).filter(
            (send) => !isIt(send) || (send !== unsaved && send.queued && left.includes(send)),
          ),
          // What was sent since begins a turn of its own.
          eagerAt: eagerAt > (unsaved?.at ?? stoppedAt) ? eagerAt : next,
        });
        restIn(EAGER_MS, next);
        return;
      }
      const words = wordsOf(text);
      const said = items.filter((item) => item.kind === "user");
      const isIt = rewinding
        ? ({ id }: ChatItem) => id === rewinding
        : (item: { text: string }) => wordsOf(item.text) === words;
      const from = said.findLast(isIt);
      if (from) set({ cut: { from: from.id, to: items.at(-1)!.id }, sent: unsaid(items, sent) });
    },
    /** Whether the rewind that just ended was asked for in this window. */
    rewound() {
      const own = rewinding !== undefined;
      rewinding = undefined;
      return own;
    },
  };
}
