// Lines of a file that grows at its end, read in windows of bytes: a character is never cut, and a line as long as
// many windows costs no more than its length.
import { closeSync, fstatSync, openSync, readSync, statSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";

export const WINDOW = 1024 * 1024;
const BREAK = 0x0a;

export interface Line {
  text: string;
  /** Where it begins in the file. */
  at: number;
}

function readAt(handle: number, from: number, length: number): Buffer {
  const bytes = Buffer.allocUnsafe(length);
  return bytes.subarray(0, readSync(handle, bytes, 0, length, from));
}

/** Splits bytes that end with a line break. */
function split(bytes: Buffer, at: number): Line[] {
  const lines: Line[] = [];
  for (let from = 0, to = bytes.indexOf(BREAK); to >= 0; from = to + 1, to = bytes.indexOf(BREAK, from)) {
    if (to > from) lines.push({ text: decode(bytes, from, to), at: at + from });
  }
  return lines;
}

function decode(bytes: Buffer, from: number, to: number): string {
  try {
    return bytes.toString("utf8", from, to);
  } catch {
    // Longer than any text can be.
    return "";
  }
}

/** The lines that end at `end` or before, the last window first; each window's lines are in file order. */
export function* linesBefore(handle: number, end: number, window = WINDOW): Generator<Line[]> {
  // What was read of a line that begins further ahead in the file.
  let rest: Buffer[] = [];
  for (let to = end; to > 0; ) {
    const from = Math.max(0, to - window);
    const bytes = readAt(handle, from, to - from);
    if (bytes.length < to - from) throw new Error("The file became shorter while it was read.");
    const cut = from === 0 ? 0 : bytes.indexOf(BREAK) + 1;
    if (from > 0 && cut === 0) {
      rest.unshift(bytes);
      yield [];
    } else {
      const lines = split(Buffer.concat([bytes.subarray(cut), ...rest]), from + cut);
      rest = [bytes.subarray(0, cut)];
      yield lines;
    }
    to = from;
  }
}

/** The position behind the file's last line break. */
export function endOfLines(handle: number, window = WINDOW): number {
  for (let to = fstatSync(handle).size; to > 0; to -= window) {
    const from = Math.max(0, to - window);
    const last = readAt(handle, from, to - from).lastIndexOf(BREAK);
    if (last >= 0) return from + last + 1;
  }
  return 0;
}

/** A file that is read on from where the last read ended. */
export class GrowingFile {
  /** Where the next line begins. */
  offset = 0;
  size = 0;
  private inode = 0;

  constructor(
    readonly path: string,
    private readonly window = WINDOW,
  ) {}

  /** What became of it since the last look; "other" when what was read is not its beginning any more. */
  look(): "same" | "grown" | "other" {
    const now = statSync(this.path, { throwIfNoEntry: false });
    if (!now) return "same";
    const { size, inode } = this;
    const replaced = size > 0 && (now.ino !== inode || now.size < size || (now.size > size && !this.endsLine()));
    this.size = now.size;
    this.inode = now.ino;
    if (replaced) return "other";
    return now.size === size ? "same" : "grown";
  }

  /** What was read ended with a line break: where none stands any more, the file was written anew in its place. */
  private endsLine(): boolean {
    if (this.offset === 0) return true;
    const handle = openSync(this.path, "r");
    try {
      return readAt(handle, this.offset - 1, 1)[0] === BREAK;
    } finally {
      closeSync(handle);
    }
  }

  /** The whole lines that weren't read yet, a window at a time. */
  *lines(): Generator<Line[]> {
    const handle = openSync(this.path, "r");
    try {
      let rest: Buffer[] = [];
      for (let from = this.offset; from < this.size; ) {
        const bytes = readAt(handle, from, Math.min(this.window, this.size - from));
        if (bytes.length === 0) return;
        from += bytes.length;
        const cut = bytes.lastIndexOf(BREAK) + 1;
        rest.push(bytes.subarray(0, cut || bytes.length));
        if (cut === 0) continue;
        const lines = split(Buffer.concat(rest), this.offset);
        rest = [bytes.subarray(cut)];
        this.offset = from - bytes.length + cut;
        yield lines;
      }
    } catch (error) {
      // The next look finds it grown, and tries again.
      this.size = this.offset;
      throw error;
    } finally {
      closeSync(handle);
    }
  }

  /** Reads what was added; `restart` comes first when the file is another one. Other work runs between windows. */
  async readOn(restart: () => void, onLines: (lines: Line[]) => void): Promise<void> {
    const found = this.look();
    if (found === "same") return;
    if (found === "other") {
      this.offset = 0;
      restart();
    }
    for (const lines of this.lines()) {
      onLines(lines);
      await nextTurn();
    }
  }
}
