// What one end of a line has sent last. A socket that breaks swallows some of it, and the next one gets it again.
import type { Frame } from "./wire";

/** In characters or bytes. */
const MOST = 8 * 1024 * 1024;

export type Outbox = ReturnType<typeof createOutbox>;

export function createOutbox(most = MOST) {
  const frames = new Map<number, Frame>();
  let last = 0;
  let gone = 0;
  let size = 0;
  return {
    add(frame: Frame) {
      frames.set(++last, frame);
      size += frame.length;
      for (; size > most; frames.delete(gone)) size -= frames.get(++gone)?.length ?? 0;
    },
    /** How many of the first frames are kept no longer. */
    get gone() {
      return gone;
    },
    /** All but the first `count`, which has to reach back no further than `gone`. */
    after: (count: number) => [...frames].flatMap(([number, frame]) => (number > count ? [frame] : [])),
  };
}

/**
 * The first frame on a socket names the page's line: alone when it begins; else with how many frames the page has got,
 * and how many it can't send again. The answer to that is how many the main process has got, or nothing when it can't
 * go on where the line broke off: the page then begins another. Other frames hold objects.
 */
export type Greeting = [line: string, got?: number, gone?: number];
export type Welcome = [got?: number];

export const isGreeting = (frame: Frame): frame is string => typeof frame === "string" && frame.startsWith("[");
