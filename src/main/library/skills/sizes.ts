// What each skill's folder takes on the disk. One may hold gigabytes, so they are counted behind everybody's back.
import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { entriesOf, isRecord } from "../../../shared/clean";
import type { LibraryText, ListedItem } from "../../../shared/library/items";
import { ownJson } from "../ownJson";

const AT_ONCE = 64;
const FRESH_MS = 86_400_000;
const PAUSE_MS = 60_000;
/** Each answer to the news holds the whole library, so it comes at most that often. */
const NEWS_MS = 1_000;

/** Bytes of all files below a folder; what is linked twice counts once, what lies behind links not at all. */
async function measure(folder: string): Promise<number> {
  const counted = new Set<string>();
  const sizeOf = async (path: string): Promise<number> => {
    const entry = await lstat(path, { bigint: true }).catch(() => undefined);
    if (entry?.isDirectory()) return sizeBelow(path);
    if (!entry?.isFile()) return 0;
    const file = `${entry.dev}:${entry.ino}`;
    if (entry.nlink > 1n && counted.has(file)) return 0;
    if (entry.nlink > 1n) counted.add(file);
    return Number(entry.size);
  };
  const sizeBelow = async (path: string): Promise<number> => {
    const names = await readdir(path).catch(() => []);
    let sum = 0;
    for (let at = 0; at < names.length; at += AT_ONCE) {
      const sizes = await Promise.all(names.slice(at, at + AT_ONCE).map((name) => sizeOf(join(path, name))));
      for (const size of sizes) sum += size;
    }
    return sum;
  };
  const isFolder = await lstat(folder).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
  return isFolder ? sizeBelow(folder) : 0;
}

/** The folder a skill really has: where it is linked to, or the library's own. */
const folderOf = ({ place, dir }: LibraryText): string => place?.real ?? dir;

interface Measured {
  bytes: number;
  at: number;
  /** The folder that was measured. */
  real: string;
}

/** Whatever is damaged is measured anew. */
const measuredIn = (content: unknown): Map<string, Measured> =>
  new Map(
    entriesOf(content).filter(
      (entry): entry is [string, Measured] => isRecord(entry[1]) && typeof entry[1].bytes === "number",
    ),
  );

interface SizesDeps {
  file: string;
  list(): Promise<LibraryText[]>;
  /** Some sizes are known now. */
  onSizes(): void;
  now?(): number;
}

export function createSizes({ file, list, onSizes, now = Date.now }: SizesDeps) {
  const kept = ownJson(file, measuredIn, new Map());
  let askedAt = Number.NEGATIVE_INFINITY;
  let soon = false;
  let scan: Promise<void> | undefined;

  async function measureAll() {
    const sizes = new Map(kept.read());
    let toldAt = now();
    let untold = false;
    const tell = () => {
      kept.write(Object.fromEntries(sizes));
      [toldAt, untold] = [now(), false];
      onSizes();
    };
    for (const item of await list()) {
      const real = folderOf(item);
      const known = sizes.get(item.id);
      if (item.kind !== "skill" || item.missing) continue;
      if (known?.real === real && now() - known.at < FRESH_MS) continue;
      sizes.set(item.id, { bytes: await measure(real), at: now(), real });
      untold = true;
      if (now() - toldAt >= NEWS_MS) tell();
    }
    if (untold) tell();
  }

  return {
    of(id: string): ListedItem["size"] {
      const size = kept.read().get(id);
      return size && { bytes: size.bytes, at: size.at };
    },
    /** Somebody looks at the sizes: those that are old or missing are measured, without anybody waiting. */
    ask(): void {
      if (!soon && !scan && now() - askedAt < PAUSE_MS) return;
      askedAt = now();
      if (scan) return;
      soon = false;
      scan = measureAll()
        .catch((error) => console.error("library:", error))
        .finally(() => {
          scan = undefined;
        });
    },
    /** There is a new skill: the next one who asks doesn't wait for the minute to pass. */
    measureSoon(): void {
      soon = true;
    },
  };
}
