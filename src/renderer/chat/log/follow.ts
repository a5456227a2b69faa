// When a conversation stays at its end.

/** A smaller gap to the end counts as being there. */
export const NEAR_PX = 80;

interface Scrolled {
  /** Pixels from the bottom of what is shown to the end. */
  gap: number;
  byReader: boolean;
  /** It followed before. */
  was: boolean;
  up: boolean;
}

/** Only the reader's own scrolling leaves the end; what the layout does changes nothing. */
export function followsEnd({ gap, byReader, was, up }: Scrolled): boolean {
  // A conversation that shrinks scrolls up too, but ends at its end.
  if (byReader && up && gap >= 1) return false;
  if (gap < NEAR_PX) return true;
  return !byReader && was;
}

export interface Settling {
  stable: number;
  height: number;
}

const STABLE_LOOKS = 8;
const SETTLE_MS = 4000;

/** One look at a jump that settles: rows that come into sight get their real height only then. */
export function settleStep(
  prev: Settling | undefined,
  { ms, height, off }: { ms: number; height: number; off: number },
): { state: Settling; done: boolean } {
  const still = prev !== undefined && prev.height === height && Math.abs(off) < 1;
  const stable = still ? prev.stable + 1 : 0;
  return { state: { stable, height }, done: stable >= STABLE_LOOKS || ms >= SETTLE_MS };
}

/** The message a jump begins from: an index into their tops, or undefined when none lies that way. */
export function jumpStart(tops: readonly number[], mid: number, dir: 1 | -1, atEnd: boolean): number | undefined {
  if (!tops.length) return undefined;
  if (dir < 0 && atEnd) return tops.length - 1;
  const above = tops.filter((top) => top < mid).length;
  if (dir < 0) return Math.max(0, above - 1);
  return above < tops.length ? above : undefined;
}
