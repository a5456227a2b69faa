import type { PtyBuffer } from "../../shared/events";

/** How much of a terminal's output is kept for views that open later. */
export const KEPT_CHARS = 262_144;
const BYTES = KEPT_CHARS * 2;

/** The last part of what a terminal printed, in one block of memory that is written round and round. */
export class KeptOutput {
  private ring?: Buffer;
  /** Characters ever printed. */
  end = 0;

  add(text: string): void {
    this.ring ??= Buffer.allocUnsafe(BYTES);
    const kept = text.length > KEPT_CHARS ? text.slice(-KEPT_CHARS) : text;
    const at = (this.end + text.length - kept.length) % KEPT_CHARS;
    const fits = KEPT_CHARS - at;
    this.ring.write(kept, at * 2, "utf16le");
    if (kept.length > fits) this.ring.write(kept.slice(fits), 0, "utf16le");
    this.end += text.length;
  }

  /** The newest characters, at most that many. */
  last(chars: number): string {
    const length = Math.min(chars, this.end, KEPT_CHARS);
    if (!this.ring || length === 0) return "";
    const from = (this.end - length) % KEPT_CHARS;
    const to = from + length;
    if (to <= KEPT_CHARS) return this.ring.toString("utf16le", from * 2, to * 2);
    return this.ring.toString("utf16le", from * 2) + this.ring.toString("utf16le", 0, (to - KEPT_CHARS) * 2);
  }

  buffer(): PtyBuffer {
    return { text: this.last(KEPT_CHARS), end: this.end };
  }
}

/** Hands on what comes in: the first at once, what follows it gathered for a few ms. */
export function gather(onBatch: (text: string) => void, delayMs = 5) {
  let pieces: string[] = [];
  let timer: NodeJS.Timeout | undefined;
  const flush = () => {
    clearTimeout(timer);
    timer = undefined;
    if (pieces.length === 0) return;
    const text = pieces.join("");
    pieces = [];
    timer = setTimeout(flush, delayMs);
    onBatch(text);
  };
  return {
    add(text: string) {
      pieces.push(text);
      if (!timer) flush();
    },
    flush,
  };
}
