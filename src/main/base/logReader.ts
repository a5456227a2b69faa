// A log of one JSON value a line (`jsonLog` writes it), read once and then only what was added.
import { setImmediate as nextTurn } from "node:timers/promises";
import { isFile } from "./files";
import { GrowingFile } from "./growingFile";

/** Few enough bytes that parsing their lines keeps nobody waiting. */
const PIECE = 256 * 1024;

interface LogReader<Entry> {
  /**
   * All entries, oldest first. A long log is read in pieces, and other work goes on between them.
   * The list grows in place; it is another one after the file was replaced, shortened or removed.
   */
  read(): Promise<readonly Entry[]>;
  /** The same at once: for where `read` has been waited for, so that little can be new. */
  readNow(): readonly Entry[];
}

/**
 * Reads whole lines only: one that is still being written waits for its end. `entryOf` gives undefined for a value
 * that doesn't belong there; that and a damaged line are passed over. A log that can't be read holds nothing new.
 */
export function logReader<Entry>(
  path: string,
  entryOf: (value: unknown) => Entry | undefined,
  piece = PIECE,
): LogReader<Entry> {
  let file = new GrowingFile(path, piece);
  let entries: Entry[] = [];

  function look() {
    if (!isFile(path)) {
      if (file.size > 0) file = new GrowingFile(path, piece);
      if (entries.length > 0) entries = [];
    } else if (file.look() === "other") {
      file.offset = 0;
      entries = [];
    }
  }

  /** Where reading goes on stands in `file` alone, so that both ways to read can take turns. */
  function readPiece(): boolean {
    if (file.offset >= file.size) return false;
    for (const lines of file.lines()) {
      for (const { text } of lines) {
        const entry = parse(text);
        if (entry !== undefined) entries.push(entry);
      }
      return true;
    }
    return false;
  }

  function parse(line: string): Entry | undefined {
    try {
      return entryOf(JSON.parse(line));
    } catch {
      return undefined;
    }
  }

  return {
    async read() {
      try {
        look();
        while (readPiece()) await nextTurn();
      } catch {
        // The next reading tries again.
      }
      return entries;
    },
    readNow() {
      try {
        look();
        while (readPiece());
      } catch {
        // As above.
      }
      return entries;
    },
  };
}
