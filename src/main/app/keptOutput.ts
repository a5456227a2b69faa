import type { PtyBuffer } from "../../shared/events";

/** How much of a terminal's output is kept for views that open later. */
export const KEPT_CHARS = 262_144;
/** Small pieces grow together up to this size, so that the list stays short. */
const PIECE_CHARS = 4_096;

/** The last part of what a terminal printed, as a list of pieces: adding to it never copies the rest. */
export class KeptOutput {
  private pieces: string[] = [];
  private held = 0;
  /** Characters ever printed. */
  end = 0;

  add(text: string): void {
    const last = this.pieces.length - 1;
    if (last >= 0 && this.pieces[last]!.length + text.length <= PIECE_CHARS) this.pieces[last] += text;
    else this.pieces.push(text);
    this.held += text.length;
    this.end += text.length;
    let spare = 0;
    while (this.held - this.pieces[spare]!.length >= KEPT_CHARS) this.held -= this.pieces[spare++]!.length;
    if (spare) this.pieces.splice(0, spare);
  }

  /** The newest characters, at most that many. */
  last(chars: number): string {
    let from = this.pieces.length;
    for (let found = 0; from > 0 && found < chars; ) found += this.pieces[--from]!.length;
    return this.pieces.slice(from).join("").slice(-chars);
  }

  buffer(): PtyBuffer {
    return { text: this.last(KEPT_CHARS), end: this.end };
  }
}

/** Gathers what comes in for a few ms and hands it on at once. */
export function gather(onBatch: (text: string) => void, delayMs = 5) {
  let pieces: string[] = [];
  let timer: NodeJS.Timeout | undefined;
  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    if (pieces.length === 0) return;
    const text = pieces.join("");
    pieces = [];
    onBatch(text);
  };
  return {
    add(text: string) {
      pieces.push(text);
      timer ??= setTimeout(flush, delayMs);
    },
    flush,
  };
}
