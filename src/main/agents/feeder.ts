// Parsing is the dear part of an agent's output. All screen copies take turns at it, so that twenty agents which print
// at once never hold the main process for long.

/** About 1 ms of parsing: the most that one terminal takes at once. */
const SLICE_CHARS = 32_768;
/** How long one round may take before everything else gets its turn. */
const ROUND_MS = 10;
/** A screen that never rests is still read this often. */
const READ_MS = 100;

export interface Feed {
  add(data: string): void;
  /** Characters that don't stand on the screen yet. */
  waiting(): number;
  /** Settles once everything added so far stands on the screen. */
  settled(): Promise<void>;
  stop(): void;
}

export interface FeedTarget {
  write(data: string, done: () => void): void;
  /** The screen has changed and rests, or has changed for long. */
  changed(): void;
}

interface Entry {
  target: FeedTarget;
  /** What is still to be written, and how much of its first piece already is. */
  pieces: string[];
  offset: number;
  waiting: number;
  readAt: number;
  settle: (() => void)[];
  stopped: boolean;
}

export function createFeeder() {
  const busy = new Set<Entry>();
  let roundChars = 8 * SLICE_CHARS;
  let running = false;

  /** One slice for each terminal that has something, as many as fit into a round. */
  function round(): void {
    const began = performance.now();
    const turn: { entry: Entry; slice: string }[] = [];
    let chars = 0;
    for (const entry of [...busy]) {
      if (chars >= roundChars) break;
      const slice = takeSlice(entry, Math.min(SLICE_CHARS, roundChars));
      turn.push({ entry, slice });
      chars += slice.length;
      // To the end of the line, so that each gets its turn.
      busy.delete(entry);
      busy.add(entry);
    }
    let open = turn.length;
    for (const { entry, slice } of turn) {
      entry.target.write(slice, () => {
        entry.waiting -= slice.length;
        written(entry);
        if (--open > 0) return;
        const took = performance.now() - began;
        // The machine's speed decides how much fits.
        if (chars >= roundChars / 2) {
          const fitting = roundChars * Math.min(2, Math.max(0.5, ROUND_MS / took));
          roundChars = Math.round(Math.min(64 * SLICE_CHARS, Math.max(4_096, fitting)));
        }
        next();
      });
    }
  }

  function written(entry: Entry): void {
    if (entry.stopped) return;
    const now = performance.now();
    if (entry.waiting === 0) busy.delete(entry);
    if (entry.waiting === 0 || now - entry.readAt >= READ_MS) {
      entry.readAt = now;
      entry.target.changed();
    }
    if (entry.waiting === 0) for (const settle of entry.settle.splice(0)) settle();
  }

  function next(): void {
    running = busy.size > 0;
    if (running) setImmediate(() => (busy.size > 0 ? round() : next()));
  }

  return {
    feed(target: FeedTarget): Feed {
      const entry: Entry = {
        target,
        pieces: [],
        offset: 0,
        waiting: 0,
        readAt: 0,
        settle: [],
        stopped: false,
      };
      return {
        add(data) {
          if (entry.stopped || !data) return;
          entry.pieces.push(data);
          entry.waiting += data.length;
          busy.add(entry);
          if (running) return;
          running = true;
          round();
        },
        waiting: () => entry.waiting,
        settled: () =>
          entry.waiting === 0 || entry.stopped
            ? Promise.resolve()
            : new Promise((resolve) => entry.settle.push(resolve)),
        stop() {
          entry.stopped = true;
          busy.delete(entry);
          for (const settle of entry.settle.splice(0)) settle();
        },
      };
    },
  };
}

export type Feeder = ReturnType<typeof createFeeder>;

/** The next characters to write, at most `most`; small pieces are taken together. */
function takeSlice(entry: Entry, most: number): string {
  let slice = "";
  while (slice.length < most && entry.pieces.length > 0) {
    const piece = entry.pieces[0]!;
    const part = piece.slice(entry.offset, entry.offset + most - slice.length);
    slice += part;
    entry.offset += part.length;
    if (entry.offset < piece.length) break;
    entry.pieces.shift();
    entry.offset = 0;
  }
  return slice;
}
