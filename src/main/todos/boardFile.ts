// A board's file. Years of finished tasks make it large, so it is read and written in pieces, and what didn't change is
// copied from the file before.
import { type FileHandle, open, rename, rm } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { isRecord } from "../../shared/clean";
import type { Todo, TodoBoard } from "../../shared/todos/board";

/** So few bytes are read, parsed or written at once that nobody waits for it. */
const PIECE = 256 * 1024;
const OPENING = '\n "todos": [\n';
const BETWEEN = ",\n";
const TASK_END = "\n  }";

/** Where something stands in the file, in bytes. */
interface Place {
  from: number;
  to: number;
}

export function boardFile(path: string) {
  /** Where the tasks stand in the file, as long as it is the one that was read or written last. */
  let places = new Map<Todo, Place>();
  let known = "";

  return {
    /** What the file holds; undefined when there is none. Fails when it can't be read. */
    async read() {
      const file = await open(path).catch((error) => {
        if (error.code === "ENOENT") return undefined;
        throw error;
      });
      if (!file) return undefined;
      try {
        const stored = await parse(await file.readFile());
        known = await stampOf(file);
        places = stored.places;
        return stored.value;
      } finally {
        await file.close();
      }
    },
    /** Replaces the file. Whatever else stands in `more` comes first. */
    async write({ todos, ...rest }: TodoBoard, more: Record<string, unknown>) {
      const next = `${path}.tmp`;
      const after = await open(next, "w");
      const before = await open(path).catch(() => undefined);
      try {
        const isKnown = before !== undefined && (await stampOf(before)) === known;
        const writer = pieceWriter(after, isKnown ? before : undefined);
        const nextPlaces = new Map<Todo, Place>();
        const [head, tail] = frameOf({ ...more, ...rest });
        writer.text(head);
        let last: Place | undefined;
        for (const todo of todos) {
          if (writer.isFull()) await writer.flush();
          const place = isKnown ? places.get(todo) : undefined;
          const follows = place && last && place.from === last.to + BETWEEN.length;
          if (nextPlaces.size > 0 && !follows) writer.text(BETWEEN);
          const from = writer.size() + (follows ? BETWEEN.length : 0);
          if (place) writer.copy(follows ? last!.to : place.from, place.to);
          else writer.text(taskText(todo));
          nextPlaces.set(todo, { from, to: writer.size() });
          last = place;
        }
        writer.text(tail);
        await writer.flush();
        // The journal goes as soon as this has taken its place: a power cut must not leave neither.
        await after.sync();
        const stamp = await stampOf(after);
        await after.close();
        await rename(next, path);
        places = nextPlaces;
        known = stamp;
      } catch (error) {
        await after.close();
        await rm(next, { force: true });
        throw error;
      } finally {
        await before?.close();
      }
    },
  };
}

async function stampOf(file: FileHandle): Promise<string> {
  const { ino, size, mtimeMs } = await file.stat();
  return `${ino} ${size} ${mtimeMs}`;
}

const taskText = (todo: Todo): string => `  ${JSON.stringify(todo, null, 1).replaceAll("\n", "\n  ")}`;

/** What stands before the tasks and behind them. */
function frameOf(rest: Omit<TodoBoard, "todos">): [string, string] {
  const { lists, next, labels, ...more } = rest;
  const [head, tail] = JSON.stringify({ ...more, lists, todos: [0], next, labels }, null, 1).split(`${OPENING}  0`);
  return [`${head}${OPENING}`, tail!];
}

/** A file that somebody laid out in another way is parsed at once. */
async function parse(bytes: Buffer): Promise<{ value: unknown; places: Map<Todo, Place> }> {
  try {
    return await parseInPieces(bytes);
  } catch {
    return { value: JSON.parse(bytes.toString("utf8")), places: new Map() };
  }
}

async function parseInPieces(bytes: Buffer): Promise<{ value: unknown; places: Map<Todo, Place> }> {
  const opening = bytes.indexOf(OPENING);
  if (opening < 0) throw new Error("There are no tasks.");
  const places = new Map<Todo, Place>();
  let from = opening + OPENING.length;
  let paused = from;
  let to: number;
  for (;;) {
    const end = bytes.indexOf(TASK_END, from);
    if (end < 0) throw new Error("A task has no end.");
    to = end + TASK_END.length;
    places.set(JSON.parse(bytes.toString("utf8", from, to)), { from, to });
    if (bytes.toString("utf8", to, to + BETWEEN.length) !== BETWEEN) break;
    from = to + BETWEEN.length;
    if (to - paused < PIECE) continue;
    paused = to;
    await nextTurn();
  }
  const frame = JSON.parse(`${bytes.toString("utf8", 0, opening)}${OPENING}${bytes.toString("utf8", to)}`);
  if (!isRecord(frame)) throw new Error("This is no board.");
  return { value: { ...frame, todos: [...places.keys()] }, places };
}

/** Writes texts and parts of another file, many at a stroke. */
function pieceWriter(to: FileHandle, source?: FileHandle) {
  /** What was given since the last flush, in order. */
  let parts: (string[] | Place)[] = [];
  let size = 0;
  let textSize = 0;

  async function copyPart({ from, to: end }: Place) {
    const bytes = Buffer.allocUnsafe(Math.min(4 * PIECE, end - from));
    for (let at = from; at < end; ) {
      const { bytesRead } = await source!.read(bytes, 0, Math.min(bytes.length, end - at), at);
      if (bytesRead === 0) throw new Error("The board's file became shorter.");
      await to.writeFile(bytes.subarray(0, bytesRead));
      at += bytesRead;
    }
  }

  return {
    size: () => size,
    isFull: () => textSize >= PIECE,
    text(text: string): void {
      const last = parts.at(-1);
      if (Array.isArray(last)) last.push(text);
      else parts.push([text]);
      const bytes = Buffer.byteLength(text);
      size += bytes;
      textSize += bytes;
    },
    /** Of the other file. */
    copy(from: number, end: number): void {
      const last = parts.at(-1);
      if (last && !Array.isArray(last) && last.to === from) last.to = end;
      else parts.push({ from, to: end });
      size += end - from;
    },
    async flush() {
      const given = parts;
      parts = [];
      textSize = 0;
      for (const part of given) await (Array.isArray(part) ? to.writeFile(part.join("")) : copyPart(part));
    },
  };
}
