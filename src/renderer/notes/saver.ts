// What was typed goes into its file with each letter, and is there before anything else is done with the notes.
import { keepTyped } from "../ui/keepTyped";

export interface Typed {
  folder: string;
  id: string;
  text: string;
}

/** A disk that was full is tried again. */
const AGAIN_MS = 5_000;

export function createSaver(write: (typed: Typed) => Promise<void>, onFailed: (error: unknown) => void) {
  /** By note: one may be left before its text is kept. */
  const newest = new Map<string, Typed>();
  const waiting = new Set<Typed>();
  const onTheWay = new Set<Promise<void>>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const keyOf = ({ folder, id }: Typed) => `${id} ${folder}`;

  const keep = () => void now().catch(onFailed);

  async function send(typed: Typed): Promise<void> {
    const isNewest = () => newest.get(keyOf(typed)) === typed;
    try {
      await write(typed);
      if (isNewest()) newest.delete(keyOf(typed));
    } catch (error) {
      // A later text of the note may be kept by now.
      if (isNewest()) {
        waiting.add(typed);
        timer ??= setTimeout(keep, AGAIN_MS);
      }
      throw error;
    }
  }

  /** Settles once all that was typed until now is kept; fails when it can't be. */
  async function now(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    const all = [...waiting];
    waiting.clear();
    // All are sent before this waits for anything: the page may be closing.
    for (const typed of all) {
      const sending = send(typed).finally(() => onTheWay.delete(sending));
      onTheWay.add(sending);
    }
    await Promise.all(onTheWay);
  }

  return {
    later(typed: Typed) {
      waiting.delete(newest.get(keyOf(typed))!);
      newest.set(keyOf(typed), typed);
      waiting.add(typed);
      keepTyped("notes", keep);
    },
    now,
  };
}
