// A small JSON file of the library's, which the person and other copies of the app may change, too.
import { statSync } from "node:fs";
import { readJson, writeJson } from "../base/files";
import { keepDamaged } from "../base/kept";

export interface OwnJson<Value> {
  /** What the file says now, or said before it was damaged; it is read again only when it changed. */
  read(): Value;
  write(content: unknown): void;
  /** When it last changed; 0 when there is none. */
  changedAt(): number;
}

/** `clean` gives what a file holds, and undefined for one that makes no sense: that one is kept before it is replaced. */
export function ownJson<Value>(
  file: string,
  clean: (content: unknown) => Value | undefined,
  none: Value,
): OwnJson<Value> {
  let seen: string | undefined;
  let value = none;
  const look = () => statSync(file, { throwIfNoEntry: false });

  return {
    read() {
      const { mtimeMs, size, ino } = look() ?? {};
      const now = `${mtimeMs}:${size}:${ino}`;
      if (now === seen) return value;
      try {
        const found = clean(readJson(file));
        if (found === undefined && look()) keepDamaged(file);
        else value = found ?? none;
        seen = now;
      } catch {
        // It can't be opened this moment.
      }
      return value;
    },
    write(content) {
      const unreadable = (_file: string, error: unknown) => {
        if (!(error instanceof SyntaxError)) throw error;
      };
      if (clean(readJson(file, unreadable)) === undefined) keepDamaged(file);
      writeJson(file, content);
      // A quick second change may look just like the first.
      seen = undefined;
    },
    changedAt: () => Math.floor(look()?.mtimeMs ?? 0),
  };
}
