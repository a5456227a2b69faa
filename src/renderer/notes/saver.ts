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
  /** The latest text of each note that isn't kept yet: one may be left before that. */
  const unkept = new Map<string, Typed>();
  const onTheWay = new Map<Typed, Promise<void>>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const keep = () => void now().catch(onFailed);

  async function send(key: string, typed: Typed): Promise<void> {
    try {
      await write(typed);
      if (unkept.get(key) === typed) unkept.delete(key);
    } catch (error) {
      if (unkept.get(key) === typed) timer ??= setTimeout(keep, AGAIN_MS);
      throw error;
    } finally {
      onTheWay.delete(typed);
    }
  }

  /** Settles once all that was typed until now is kept; fails when it can't be. */
  async function now(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    // All are sent before this waits for anything: the page may be closing.
    for (const [key, typed] of unkept) if (!onTheWay.has(typed)) onTheWay.set(typed, send(key, typed));
    await Promise.all(onTheWay.values());
  }

  return {
    later(typed: Typed) {
      unkept.set(`${typed.id} ${typed.folder}`, typed);
      keepTyped("notes", keep);
    },
    now,
  };
}
