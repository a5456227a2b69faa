// What waits in the message box of one agent: words, quotes, files and chips. All boxes of the agent in this page share it.
import { createStore, type StoreApi } from "zustand/vanilla";
import { asMessage, partsOf, signed, unwrapPasted, withoutSigns, written } from "../../../shared/pasted";
import { together } from "../../../shared/queue";
import type { ContextChip } from "../../ui/context";
import { composeMessage, type Quote } from "../message/compose";
import { norm } from "../messageWords";
import { changed, fromMessage, partAsMessage, type Written } from "./pasted";
import { back, FRESH, newer, older, type Step, search, type Walk } from "./sentBefore";
import { type EditKind, UndoStack } from "./undo";

export interface Attachment {
  id: string;
  name: string;
  /** Empty for a chip without a picture. */
  path: string;
  /** A local address of the picture. */
  preview?: string;
  /** A chip's own words; a plain file has none. */
  context?: Required<Pick<ContextChip, "text" | "label">> & Pick<ContextChip, "source" | "jump" | "view">;
}

export interface BoxQuote extends Quote {
  id: string;
}

/** What one message is made of. Its words tell what of them was pasted. */
export interface Parts {
  words: string;
  quotes: readonly BoxQuote[];
  attachments: readonly Attachment[];
}

interface BoxState extends Written {
  /** Where the caret stands, and belongs after the box changed the text itself. */
  caret: number;
  quotes: readonly BoxQuote[];
  attachments: readonly Attachment[];
  /** The words of what was sent, newest first. */
  sent: readonly string[];
  walk: Walk;
}

export const isEmpty = ({ words, quotes, attachments }: Parts) => !words && !quotes.length && !attachments.length;

export function messageOf({ words, quotes, attachments }: Parts): string {
  const message = composeMessage({
    quotes: quotes.map(({ text, note }) => ({ text: withoutSigns(text), note: written(note.trim()) })),
    files: attachments.filter((one) => !one.context).map(({ path }) => path),
    picks: attachments.flatMap(({ context, path }) =>
      context ? { ...context, text: withoutSigns(context.text), path } : [],
    ),
    words: signed(words.trim()),
  });
  return asMessage(partsOf(message));
}

/** Who types so soon behind words that came back hasn't seen them. */
const UNSEEN_MS = 500;

const EMPTY: Written = { text: "", pasted: [] };

const lines = (...texts: string[]) => together(texts.filter((text) => text.trim()));

export interface Box {
  state: StoreApi<BoxState>;
  edit(text: string, kind: EditKind, caret?: number): void;
  /** The person typed: a search through what was sent is over. */
  typed(text: string, kind: EditKind, caret: number): void;
  moved(caret: number): void;
  undo(): void;
  redo(): void;
  /** Each says whether there was a message to go to. */
  older(): boolean;
  newer(): boolean;
  toDraft(): boolean;
  search(): void;
  parts(): Parts;
  /** The words go nowhere: they were the box's own command. */
  clear(): void;
  /**
   * Empties the box for sending; undefined when there is nothing to send. What has only just come back stays, when something
   * stood there before: the person meant that.
   */
  take(): Parts | undefined;
  /** Puts what didn't go out back before whatever was written since. */
  putBack(parts: Parts): void;
  /** A stopped message: the one sent last comes back as it was written, any other as its text. */
  takeStopped(text: string): void;
  /** Words go on a new line after the draft. Who `expects` them goes on writing there. */
  add(text: string, expects?: boolean): void;
  /** The draft makes room for it, but not what was sent meanwhile and came back. */
  replace(text: string): void;
  /** Files are on their way into the box until this is done. */
  awaits(files: Promise<void>): void;
  /** Acts now, or once all files are there. */
  whenWhole(act: () => void): void;
  attach(attachment: Omit<Attachment, "id">): void;
  /** A picture that was drawn on takes the place of the one before. */
  change(id: string, picture: Required<Pick<Attachment, "name" | "path" | "preview">>): void;
  detach(id: string): void;
  quote(text: string, note?: string): void;
  noteOn(id: string, note: string): void;
  unquote(id: string): void;
}

export function createBox(release: (preview: string) => void = URL.revokeObjectURL): Box {
  const state = createStore<BoxState>(() => ({
    text: "",
    pasted: [],
    caret: 0,
    quotes: [],
    attachments: [],
    sent: [],
    walk: FRESH,
  }));
  const { getState: now, setState: set } = state;
  const undo = new UndoStack<Written & { caret: number }>({ ...EMPTY, caret: 0 });
  let term: string | undefined;
  let last: Parts | undefined;
  /** What refused sends put back at the start: the next one belongs behind it. */
  let held = "";
  /** The quotes and attachments that came back with it. */
  const heldIds = new Set<string>();
  /** What came back last, and when. */
  let came = "";
  let cameAt = Number.NEGATIVE_INFINITY;
  const coming = new Set<Promise<void>>();
  let ids = 0;
  const newId = () => `${Date.now()}-${ids++}`;

  function put(written: Written, kind: EditKind, caret: number) {
    const next = { ...written, caret };
    undo.record(next, kind, performance.now());
    set(next);
  }
  const edit = (text: string, kind: EditKind, caret = text.length) =>
    put(changed(now(), text, kind === "paste"), kind, caret);
  /** Words that know what of them was pasted. */
  function write(words: string, caret?: number) {
    const written = fromMessage(words);
    put(written, "edit", caret ?? written.text.length);
  }
  function parts(): Parts {
    const { text, quotes, attachments } = now();
    const bare = unwrapPasted(text);
    const from = text.length - text.trimStart().length;
    const words = bare === text ? partAsMessage(now(), from, Math.max(from, text.trimEnd().length)) : bare.trim();
    return { words, quotes, attachments };
  }
  const isUnseen = () => performance.now() - cameAt < UNSEEN_MS;
  /** Words come back to `before`, which may have come back as well: the box then holds `all`. */
  function comes(words: string, before: string, all: string) {
    came = before.trim() && !(isUnseen() && before === came) ? words : all;
    cameAt = performance.now();
  }
  /** What the person wrote beside what came back a moment ago, and that; nothing when they may mean both. */
  function apart(): [own: Parts, back: Parts] | undefined {
    const { text, quotes, attachments } = now();
    if (!isUnseen()) return undefined;
    // What was taken back stands behind it, and so does a command.
    const isBehind = came !== "" && text.endsWith(`\n${came}`);
    if (!isBehind && came && !`${text}\n`.startsWith(`${came}\n`)) return undefined;
    const cut = isBehind ? text.length - came.length : came.length;
    const [before, behind] = [partAsMessage(now(), 0, cut).trim(), partAsMessage(now(), cut, text.length).trim()];
    const of = (words: string, areBack: boolean): Parts => ({
      words,
      quotes: quotes.filter(({ id }) => heldIds.has(id) === areBack),
      attachments: attachments.filter(({ id }) => heldIds.has(id) === areBack),
    });
    return [of(isBehind ? before : behind, false), of(isBehind ? behind : before, true)];
  }
  function clear() {
    held = "";
    heldIds.clear();
    [came, cameAt] = ["", Number.NEGATIVE_INFINITY];
    term = undefined;
    undo.reset({ ...EMPTY, caret: 0 });
    set({ ...EMPTY, caret: 0, walk: FRESH });
  }
  function step(found: Step | undefined, caret?: number): boolean {
    if (!found) return false;
    set({ walk: found.walk });
    write(found.text, caret);
    return true;
  }
  /** Ends a walk through what was sent; the draft that waited aside stays, and the message that shows unless it comes. */
  function endWalk(coming: string) {
    const { walk, text } = now();
    if (walk.index < 0) return;
    set({ walk: FRESH });
    write(lines(walk.draft, text === withoutSigns(coming) ? "" : partAsMessage(now())));
  }
  function checkHeld() {
    const { text } = now();
    if (text !== held && !text.startsWith(`${held}\n`)) held = "";
  }
  function putBack({ words, quotes, attachments }: Parts) {
    endWalk(words);
    const { text: before, caret } = now();
    checkHeld();
    const since = before.slice(held.length).replace(/^\n/, "");
    const first = lines(partAsMessage(now(), 0, held.length), words);
    const all = lines(first, partAsMessage(now(), before.length - since.length));
    held = withoutSigns(first);
    for (const { id } of [...quotes, ...attachments]) heldIds.add(id);
    const text = withoutSigns(all);
    comes(held, before, text);
    set((box) => ({
      quotes: [...quotes, ...box.quotes],
      attachments: [...attachments, ...box.attachments],
      // It was not sent after all.
      sent: words ? box.sent.toSpliced(box.sent.indexOf(words) >>> 0, 1) : box.sent,
    }));
    // The caret stays with what the person is writing.
    const end = text.endsWith(since) ? text.length : since.length;
    write(all, since.trim() ? end - Math.min(since.length, before.length - caret) : text.length);
  }

  return {
    state,
    edit,
    typed(text, kind, caret) {
      term = undefined;
      const more = came && now().text === came && text.startsWith(came) ? text.slice(came.length) : "";
      // They had begun the next message when this one came back under their hands.
      const isNext = /^[\p{L}\p{N}!/]/u.test(more) && isUnseen();
      // Who changes it has seen it, or writes the same again.
      if (!more && now().text === came) cameAt = Number.NEGATIVE_INFINITY;
      if (!isNext) return edit(text, kind, caret);
      const whole = withoutSigns(lines(came, more));
      edit(whole, kind, whole.endsWith(more) ? caret + 1 : more.length);
    },
    moved: (caret) => set({ caret }),
    undo() {
      const before = undo.undo();
      if (before) set(before);
    },
    redo() {
      const after = undo.redo();
      if (after) set(after);
    },

    older: () => step(older(now().walk, now().sent, partAsMessage(now())), 0),
    newer: () => step(newer(now().walk, now().sent)),
    toDraft: () => step(back(now().walk)),
    search() {
      const { text, walk, sent } = now();
      term ??= text.trim().toLowerCase();
      step(search(walk, sent, partAsMessage(now()), term));
    },

    parts,
    clear,
    take() {
      const [taken, back] = apart() ?? [parts()];
      const { words } = taken;
      if (isEmpty(taken)) return undefined;
      for (const { preview } of last?.attachments ?? []) if (preview) release(preview);
      last = taken;
      const at = cameAt;
      clear();
      const sent = words ? [words, ...now().sent] : now().sent;
      set({ quotes: [], attachments: [], sent });
      if (back) {
        putBack(back);
        cameAt = at;
      }
      return taken;
    },
    putBack(parts) {
      // The pictures of an older one are released already.
      const bare = parts.attachments.map((one) => ({ ...one, preview: undefined }));
      putBack(last === parts ? parts : { ...parts, attachments: bare });
      if (last === parts) last = undefined;
    },
    takeStopped(text) {
      const own = last && norm(messageOf(last)) === norm(text) ? last : undefined;
      if (own) last = undefined;
      putBack(own ?? { words: text, quotes: [], attachments: [] });
    },
    add(text, expects) {
      if (!text) return;
      endWalk(text);
      const { text: own } = now();
      write(lines(partAsMessage(now(), 0, own.trimEnd().length), text));
      if (!expects) comes(withoutSigns(text), own, now().text);
    },
    replace(text) {
      set({ walk: FRESH });
      checkHeld();
      write(lines(partAsMessage(now(), 0, held.length), text));
    },

    awaits(files) {
      coming.add(files);
      void files.finally(() => coming.delete(files));
    },
    whenWhole: function whenWhole(act) {
      // What was begun meanwhile counts, too.
      if (coming.size) void Promise.allSettled(coming).then(() => whenWhole(act));
      else act();
    },
    attach: (attachment) =>
      set(({ attachments }) => ({ attachments: [...attachments, { ...attachment, id: newId() }] })),
    change(id, picture) {
      const before = now().attachments.find((one) => one.id === id);
      set(({ attachments }) => ({
        attachments: attachments.map((one) => (one === before ? { ...one, ...picture } : one)),
      }));
      if (before?.preview) release(before.preview);
    },
    detach: (id) => set(({ attachments }) => ({ attachments: attachments.filter((one) => one.id !== id) })),
    quote(raw, note = "") {
      const text = raw.trim();
      if (!text) return;
      set(({ quotes }) => ({ quotes: [...quotes, { id: newId(), text, note }] }));
    },
    noteOn: (id, note) =>
      set(({ quotes }) => ({ quotes: quotes.map((one) => (one.id === id ? { ...one, note } : one)) })),
    unquote: (id) => set(({ quotes }) => ({ quotes: quotes.filter((one) => one.id !== id) })),
  };
}
