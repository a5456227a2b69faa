// Follows one transcript while the agent works.
import { closeSync, type FSWatcher, openSync, watch } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { ChatItem } from "../../../../shared/chat";
import { steadyNow } from "../../../base/clock";
import { endOfLines, GrowingFile, linesBefore, WINDOW } from "../../../base/growingFile";
import type { OnItems, TranscriptFollower } from "../../provider";
import { Conversation, canBeginWith, lineNode, type TranscriptNode } from "./conversation";
import type { ParseOptions } from "./parse";

/** How many earlier items are read at a time. */
const WANT = 200;
/** How many bytes are read for them, once any were found. */
const BUDGET = 16 * WINDOW;
/** How many items are held while the conversation is followed; older ones are read again on demand. */
const KEEP = 1_000;
const POLL_MS = 3_000;
/** The first message creates the conversation's file, and must show soon. */
const NEW_MS = 300;
/** Reads lines that were written before the file was watched. */
const CATCH_UP_MS = 150;

export interface TailOptions extends ParseOptions {
  chunk?: number;
  want?: number;
  budget?: number;
  keep?: number;
  /** Lets other work run between two windows. */
  pause?: () => Promise<unknown>;
}

export class TranscriptTail implements TranscriptFollower {
  /** The file's size when the first read began. */
  bytes = 0;
  /** Settles when the first read is over. */
  ready: Promise<void> = Promise.resolve();

  private readonly options: Required<TailOptions>;
  private file: GrowingFile;
  private conversation = new Conversation();
  /** The items handed out so far; `isOtherText` when they were of another file or another state of it. */
  private handedOut: ChatItem[] = [];
  private isOtherText = true;
  /** Where the first held line begins: earlier lines aren't read yet. */
  private heldFrom = 0;
  /** The number of the newest read: an older one that waits between windows gives up. */
  private readNumber = 0;
  private reading = false;
  private timer?: NodeJS.Timeout;
  private watcher?: FSWatcher;
  private catchUp?: NodeJS.Timeout;

  /** A conversation can begin in another place than expected, and moves along with its agent: the path is asked for again. */
  constructor(
    private readonly place: string | (() => string),
    private readonly onItems: OnItems,
    options: TailOptions = {},
  ) {
    this.options = {
      subagent: false,
      chunk: WINDOW,
      want: WANT,
      budget: BUDGET,
      keep: KEEP,
      pause: () => nextTurn(),
      ...options,
    };
    this.file = this.open();
  }

  get hasEarlier(): boolean {
    return this.heldFrom > 0;
  }

  start(everyMs = POLL_MS): void {
    if (this.timer) return;
    this.ready = this.reload();
    this.arm();
    let last = steadyNow();
    this.timer = setInterval(
      () => {
        if (this.watcher && steadyNow() - last < everyMs) return;
        last = steadyNow();
        this.poll();
        if (!this.watcher) this.arm();
      },
      Math.min(everyMs, NEW_MS),
    );
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
    this.disarm();
    this.readNumber++;
    this.reading = false;
  }

  /** Reads what was added and hands out what is new. */
  poll(): void {
    if (this.reading) return;
    try {
      this.readOn();
    } catch {
      // The file isn't there, or not readable now: the next poll tries again.
    }
  }

  /**
   * The items in front of those held, or with `replace` the whole list, when the older lines changed what is shown.
   * `before` is the first item that the asker still has: what it gave up since is found without reading.
   */
  async earlier(before?: string): Promise<{ items: ChatItem[]; replace: boolean }> {
    const nothing = { items: [], replace: false };
    if (this.reading) return nothing;
    const place = before === undefined ? 0 : this.handedOut.findIndex(({ id }) => id === before);
    if (place > 0) {
      const from = Math.max(0, place - this.options.want);
      // What the asker holds is not given up here, or the next look would begin in the middle of it.
      this.options.keep = Math.max(this.options.keep, this.handedOut.length - from);
      return { items: this.handedOut.slice(from, place), replace: false };
    }
    if (place < 0 && this.handedOut.length > 0) return { items: this.handedOut, replace: true };
    if (this.heldFrom === 0) return nothing;

    const conversation = this.conversation.copy();
    const head = await this.read((handle, stale) => this.readBack(handle, this.heldFrom, conversation, stale));
    if (head === undefined) return nothing;
    this.heldFrom = head;
    this.conversation = conversation;
    const { items } = conversation.shown();
    const older = items.length - this.handedOut.length;
    const replace = older < 0 || !sameIds(items, this.handedOut, older);
    this.handedOut = items;
    this.options.keep += Math.max(0, older);
    // New items follow once the asker has put these in front of its own.
    setImmediate(() => this.poll());
    return { items: replace ? items : items.slice(0, older), replace };
  }

  holdsBefore(id: string): boolean {
    return this.handedOut.findIndex((item) => item.id === id) > 0;
  }

  private path(): string {
    return typeof this.place === "string" ? this.place : this.place();
  }

  private open(): GrowingFile {
    return new GrowingFile(this.path(), this.options.chunk);
  }

  private readOn() {
    if (this.file.size === 0) this.file = this.open();
    else if (this.path() !== this.file.path) {
      this.disarm();
      this.reset();
      void this.reload();
      return;
    }
    const found = this.file.look();
    if (found === "same") return;
    const { budget, chunk } = this.options;
    const much = found === "other" ? this.file.size > chunk : this.file.size - this.file.offset > budget;
    if (much) {
      void this.reload();
      return;
    }
    if (found === "other") this.reset();
    for (const lines of this.file.lines())
      this.conversation.add(lines.flatMap((line) => lineNode(line, this.options) ?? []));
    this.emit();
  }

  private reset() {
    this.conversation = new Conversation();
    this.file.offset = 0;
    this.heldFrom = 0;
    this.isOtherText = true;
  }

  /** Reads from the file's end until there is enough to show. */
  private async reload(): Promise<void> {
    this.file = this.open();
    const found = await this.read(async (handle, stale) => {
      this.file.look();
      this.bytes ||= this.file.size;
      const end = endOfLines(handle, this.options.chunk);
      const conversation = new Conversation();
      const head = await this.readBack(handle, end, conversation, stale);
      return head === undefined ? undefined : { talk: conversation, head, end };
    });
    if (!found) return;
    this.reset();
    this.conversation = found.talk;
    this.heldFrom = found.head;
    this.file.offset = found.end;
    this.emit();
    this.poll();
  }

  /** Runs one read of several windows; gives nothing when it failed, or when its answer comes too late. */
  private async read<T>(
    work: (handle: number, stale: () => boolean) => Promise<T | undefined>,
  ): Promise<T | undefined> {
    const turn = ++this.readNumber;
    const stale = () => turn !== this.readNumber;
    this.reading = true;
    let handle: number | undefined;
    try {
      handle = openSync(this.file.path, "r");
      const found = await work(handle, stale);
      return stale() ? undefined : found;
    } catch {
      return undefined;
    } finally {
      if (handle !== undefined) closeSync(handle);
      if (!stale()) this.reading = false;
    }
  }

  /** Puts the lines before `end` in front of the conversation until it shows enough more; gives where they begin. */
  private async readBack(
    handle: number,
    end: number,
    conversation: Conversation,
    stale: () => boolean,
  ): Promise<number | undefined> {
    const { want, budget, chunk, pause } = this.options;
    const had = conversation.shown().items.length;
    conversation.begins = false;
    let head = end;
    let spent = 0;
    let unsure = 0;
    let batch: TranscriptNode[] = [];
    let next: TranscriptNode | undefined;
    const shows = (count: number) => {
      conversation.addBefore(batch.reverse());
      batch = [];
      unsure = 0;
      return conversation.shown().items.length - had >= count;
    };

    for (const lines of linesBefore(handle, end, chunk)) {
      for (const line of lines.toReversed()) {
        const node = lineNode(line, this.options);
        if (node?.message) {
          if (unsure >= want && next && canBeginWith(next, node) && shows(want)) return head;
          next = node;
        }
        if (node) {
          batch.push(node);
          unsure += node.items.length;
        }
        head = line.at;
      }
      spent += chunk;
      if (spent >= budget && head < end) {
        if (shows(1)) return head;
        // All these lines belong to an abandoned branch.
        conversation.dropUnshown();
        spent = 0;
      }
      await pause();
      if (stale()) return undefined;
    }
    conversation.begins = true;
    shows(0);
    return 0;
  }

  private emit() {
    const { items, hasEarlier } = this.conversation.shown();
    const { handedOut, isOtherText } = this;
    const grown =
      !isOtherText && handedOut.length > 0 && items.length >= handedOut.length && sameIds(items, handedOut, 0);
    if (!grown && !isOtherText && hasEarlier && items.length < this.options.want) {
      // A rewind went back to a message before the held lines.
      void this.reload();
      return;
    }
    this.isOtherText = false;
    this.handedOut = items;
    if (!grown && (items.length > 0 || handedOut.length > 0)) this.onItems(items, true);
    if (grown && items.length > handedOut.length) this.onItems(items.slice(handedOut.length), false);
    if (items.length > this.options.keep * 1.5) this.forgetOldest();
  }

  private forgetOldest() {
    const head = this.conversation.cutTo(this.options.keep);
    if (head === undefined) return;
    this.heldFrom = head;
    this.handedOut = this.conversation.shown().items;
  }

  private arm() {
    try {
      const watcher = watch(this.file.path, (event) => {
        this.poll();
        if (event === "rename") this.disarm();
      });
      watcher.on("error", () => this.disarm());
      this.watcher = watcher;
    } catch {
      // The file isn't there yet; the timer tries again.
      return;
    }
    clearTimeout(this.catchUp);
    this.catchUp = setTimeout(() => this.poll(), CATCH_UP_MS);
  }

  private disarm() {
    this.watcher?.close();
    this.watcher = undefined;
    clearTimeout(this.catchUp);
  }
}

/** Whether the items of a list from there on begin with those of another. */
function sameIds(items: readonly ChatItem[], others: readonly ChatItem[], from: number): boolean {
  return others.every(({ id }, place) => items[from + place]?.id === id);
}
