// What waits in the message box of one agent: words, quotes, files and chips. All boxes of the agent in this page share it.
import { createStore } from "zustand/vanilla";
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

export type Box = ReturnType<typeof createBox>;

export function createBox(release: (preview: string) => void = URL.revokeObjectURL) {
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
  /** What came back, and when: it may not have been seen yet. */
  let came: { words: string; at: number }[] = [];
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
  /** What stands there, without the blanks around it. */
  function part(from = 0, to = now().text.length): string {
    const piece = now().text.slice(from, to);
    const start = to - piece.trimStart().length;
    return partAsMessage(now(), start, Math.max(start, from + piece.trimEnd().length));
  }
  function parts(): Parts {
    const { text, quotes, attachments } = now();
    const bare = unwrapPasted(text);
    const words = bare === text ? part() : bare.trim();
    return { words, quotes, attachments };
  }
  const unseen = () => came.filter(({ at }) => performance.now() - at < UNSEEN_MS);
  /** Where that stands which came back a moment ago; what the person has changed they have seen. */
  function news(): [from: number, to: number][] {
    const text = `\n${now().text}\n`;
    const found: [number, number][] = [];
    for (const { words } of unseen()) {
      let from = text.indexOf(`\n${words}\n`);
      while (found.some(([taken]) => taken === from)) from = text.indexOf(`\n${words}\n`, from + 1);
      if (words && from >= 0) found.push([from, from + words.length]);
    }
    return found.sort(([one], [other]) => one - other);
  }
  /** What the person wrote beside what came back a moment ago, and that; nothing when they may mean both. */
  function apart(): [own: Parts, back: Parts] | undefined {
    const { text, quotes, attachments } = now();
    const [late, places] = [unseen(), news()];
    if (!late.length || (!places.length && late.some(({ words }) => words))) return undefined;
    const around = [...places, [text.length]].map(([to], i) => part(places[i - 1]?.[1], to));
    const of = (words: string, areBack: boolean): Parts => ({
      words,
      quotes: quotes.filter(({ id }) => heldIds.has(id) === areBack),
      attachments: attachments.filter(({ id }) => heldIds.has(id) === areBack),
    });
    return [of(lines(...around), false), of(lines(...places.map(([from, to]) => part(from, to))), true)];
  }
  /** The words go nowhere: they were the box's own command. */
  function clear() {
    held = "";
    heldIds.clear();
    came = [];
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
  function putBack({ words, quotes, attachments }: Parts, waited = false) {
    endWalk(words);
    const { text: before, caret } = now();
    checkHeld();
    const since = before.slice(held.length).replace(/^\n/, "");
    const from = before.length - since.length;
    const [first, draft] = [partAsMessage(now(), 0, held.length), partAsMessage(now(), from)];
    const all = waited ? lines(first, draft, words) : lines(first, words, draft);
    if (!waited) held = withoutSigns(lines(first, words));
    for (const { id } of [...quotes, ...attachments]) heldIds.add(id);
    came = [...unseen(), { words: withoutSigns(words), at: performance.now() }];
    set((box) => ({
      quotes: [...quotes, ...box.quotes],
      attachments: [...attachments, ...box.attachments],
      // It was not sent after all.
      sent: words ? box.sent.toSpliced(box.sent.indexOf(words) >>> 0, 1) : box.sent,
    }));
    const text = withoutSigns(all);
    // The caret stays with what the person is writing.
    const start = `\n${text}\n`.indexOf(`\n${since}\n`);
    write(all, since.trim() ? start + Math.max(0, caret - from) : text.length);
  }

  return {
    state,
    edit,
    /** The person typed: a search through what was sent is over. */
    typed(text: string, kind: EditKind, caret: number) {
      term = undefined;
      const { text: before } = now();
      const isLast = news().some(([, to]) => to === before.length);
      const more = isLast && text.startsWith(before) ? text.slice(before.length) : "";
      // They had begun the next message when this one came back under their hands.
      const isNext = /^[\p{L}\p{N}!/]/u.test(more);
      // Who changes it has seen it, or writes the same again.
      if (!more && apart()?.[0].words === "") came = [];
      if (!isNext) return edit(text, kind, caret);
      const whole = withoutSigns(lines(before, more));
      edit(whole, kind, whole.endsWith(more) ? caret + 1 : more.length);
    },
    moved: (caret: number) => set({ caret }),
    undo() {
      const before = undo.undo();
      if (before) set(before);
    },
    redo() {
      const after = undo.redo();
      if (after) set(after);
    },

    /** Each says whether there was a message to go to. */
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
    /**
     * Empties the box for sending; undefined when there is nothing to send. What has only just come back stays, when something
     * stood there before: the person meant that.
     */
    take() {
      const [taken, back] = apart() ?? [parts()];
      const { words } = taken;
      if (isEmpty(taken)) return undefined;
      for (const { preview } of last?.attachments ?? []) if (preview) release(preview);
      last = taken;
      const late = unseen().at(-1);
      clear();
      const sent = words ? [words, ...now().sent] : now().sent;
      set({ quotes: [], attachments: [], sent });
      if (back) {
        putBack(back);
        came[0]!.at = late!.at;
      }
      return taken;
    },
    /** Puts what didn't go out back before whatever was written since. */
    putBack(parts: Parts) {
      // The pictures of an older one are released already.
      const bare = parts.attachments.map((one) => ({ ...one, preview: undefined }));
      putBack(last === parts ? parts : { ...parts, attachments: bare });
      if (last === parts) last = undefined;
    },
    /**
     * A message that was stopped, refused or taken back: the one sent last comes back as it was written, any other as its
     * text. What only `waited` comes behind the draft.
     */
    comeBack(text: string, waited?: boolean) {
      const own = last && norm(messageOf(last)) === norm(text) ? last : undefined;
      if (own) last = undefined;
      putBack(own ?? { words: text, quotes: [], attachments: [] }, waited);
    },
    /** Words go on a new line after the draft, and the person goes on writing there. */
    add(text: string) {
      if (!text) return;
      endWalk(text);
      write(lines(partAsMessage(now(), 0, now().text.trimEnd().length), text));
    },
    /** The draft makes room for it, but not what was sent meanwhile and came back. */
    replace(text: string) {
      set({ walk: FRESH });
      checkHeld();
      write(lines(partAsMessage(now(), 0, held.length), text));
    },

    /** Files are on their way into the box until this is done. */
    awaits(files: Promise<void>) {
      coming.add(files);
      void files.finally(() => coming.delete(files));
    },
    /** Acts now, or once all files are there. */
    whenWhole: function whenWhole(act: () => void) {
      // What was begun meanwhile counts, too.
      if (coming.size) void Promise.allSettled(coming).then(() => whenWhole(act));
      else act();
    },
    attach: (attachment: Omit<Attachment, "id">) =>
      set(({ attachments }) => ({ attachments: [...attachments, { ...attachment, id: newId() }] })),
    /** A picture that was drawn on takes the place of the one before. */
    change(id: string, picture: Required<Pick<Attachment, "name" | "path" | "preview">>) {
      const before = now().attachments.find((one) => one.id === id);
      set(({ attachments }) => ({
        attachments: attachments.map((one) => (one === before ? { ...one, ...picture } : one)),
      }));
      if (before?.preview) release(before.preview);
    },
    detach: (id: string) => set(({ attachments }) => ({ attachments: attachments.filter((one) => one.id !== id) })),
    quote(raw: string, note = "") {
      const text = raw.trim();
      if (!text) return;
      set(({ quotes }) => ({ quotes: [...quotes, { id: newId(), text, note }] }));
    },
    noteOn: (id: string, note: string) =>
      set(({ quotes }) => ({ quotes: quotes.map((one) => (one.id === id ? { ...one, note } : one)) })),
    unquote: (id: string) => set(({ quotes }) => ({ quotes: quotes.filter((one) => one.id !== id) })),
  };
}
