// Joins what a terminal printed before with what it prints now. Offsets count everything it ever wrote, in characters.
import type { PtyBuffer } from "../../../shared/events";

/**
 * `old` output was printed before: nobody waits for an answer to what it asks. `afresh` when some of what stands before
 * it is no longer kept: it doesn't go on from what was written last.
 */
type Write = (text: string, old: boolean, afresh: boolean) => void;

/**
 * Nothing is written before `start`, or between `pause` and the next `start`. Else every character is written once and
 * in order, whichever of kept and live output arrives first; what went missing on the way is asked for again.
 */
export function createReplay(load: () => Promise<PtyBuffer>, write: Write) {
  let running = false;
  let written = 0;
  let loads = 0;
  let loading = false;
  let early: [data: string, end: number][] = [];

  function put(data: string, end: number, old: boolean): void {
    if (end <= written) return;
    const from = end - data.length;
    write(from < written ? data.slice(written - from) : data, old, old && written > 0 && from > written);
    written = end;
  }

  async function fill(): Promise<void> {
    const mine = ++loads;
    loading = true;
    // A terminal that is gone has nothing old to show.
    const { text, end } = await load().catch(() => ({ text: "", end: 0 }));
    put(text, end, true);
    // A later load knows more, and what came live goes on from there.
    if (mine !== loads) return;
    loading = false;
    for (const [data, chunkEnd] of early) put(data, chunkEnd, false);
    early = [];
  }

  return {
    start(): void {
      if (running) return;
      running = true;
      void fill();
    },
    pause(): void {
      running = false;
    },
    /** A chunk of live output; `end` is how much there was after it. */
    take(data: string, end: number): void {
      if (!running) return;
      const gap = end - data.length > written;
      if (loading || gap) early.push([data, end]);
      else put(data, end, false);
      if (gap && !loading) void fill();
    },
  };
}
