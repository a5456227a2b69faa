// Joins what a terminal printed before with what it prints now. Offsets count everything it ever wrote, in characters.
import type { PtyBuffer } from "../../../shared/events";

/** `old` output was printed before: nobody waits for an answer to what it asks. */
type Write = (text: string, old: boolean) => void;

/**
 * Nothing is written before `start`. From then on every character is written once and in order, whichever of kept and
 * live output arrives first; what went missing on the way is asked for again.
 */
export function createReplay(load: () => Promise<PtyBuffer>, write: Write) {
  let started = false;
  let loading = false;
  let written = 0;
  let early: [data: string, end: number][] = [];

  function put(data: string, end: number, old: boolean): void {
    if (end <= written) return;
    const from = end - data.length;
    write(from < written ? data.slice(written - from) : data, old);
    written = end;
  }

  async function fill(): Promise<void> {
    loading = true;
    // A terminal that is gone has nothing old to show.
    const { text, end } = await load().catch(() => ({ text: "", end: 0 }));
    put(text, end, true);
    loading = false;
    for (const [data, chunkEnd] of early) put(data, chunkEnd, false);
    early = [];
  }

  return {
    start(): void {
      if (started) return;
      started = true;
      void fill();
    },
    /** A chunk of live output; `end` is how much there was after it. */
    take(data: string, end: number): void {
      if (!started) return;
      const gap = end - data.length > written;
      if (loading || gap) early.push([data, end]);
      else put(data, end, false);
      if (gap && !loading) void fill();
    },
  };
}
