// The program saves the system prompt it began with in its transcript, and takes it from there when it resumes.
import { chmod, open, readFile, realpath, rename, rm, stat } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { isRecord } from "../../../../shared/clean";
import { WINDOW } from "../../../base/growingFile";
import { type Json, parseJson, recordOf, textOf } from "../json";

const MARK = '"prompt_snapshot"';
/** How much of a line's beginning may hold its links to other lines. */
const HEAD = 400;
const UUID = /"([0-9a-f]{8}-[0-9a-f-]{27})"/g;

/** Replaces links to dropped lines by the links of those; in a list of links they are left out. */
function relink(value: unknown, dropped: ReadonlyMap<string, string | null>): unknown {
  if (typeof value === "string") return dropped.has(value) ? dropped.get(value) : value;
  if (Array.isArray(value)) {
    return value.filter((part) => !dropped.has(part as string)).map((part) => relink(part, dropped));
  }
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, relink(part, dropped)]));
}

function snapshotIn(line: Buffer): Json | undefined {
  if (!line.includes(MARK)) return undefined;
  const record = recordOf(parseJson(line.toString("utf8")));
  return recordOf(record.attachment).type === "prompt_snapshot" ? record : undefined;
}

/**
 * Removes the saved prompts from a transcript, so that the next resume takes the launch's; gives how many there were.
 * When it fails, the transcript is as it was.
 */
export async function dropPromptSnapshots(path: string): Promise<number> {
  try {
    // Behind a link lies the file that other logins share.
    const file = await realpath(path);
    const bytes = await readFile(file);
    const kept: Buffer[] = [];
    const dropped = new Map<string, string | null>();
    let count = 0;
    let whole = 0;
    let rested = 0;
    for (let from = 0; from < bytes.length; ) {
      if (from - rested > WINDOW) {
        rested = from;
        await nextTurn();
      }
      const end = bytes.indexOf(0x0a, from);
      const to = end < 0 ? bytes.length : end + 1;
      const line = bytes.subarray(from, to);
      const snapshot = snapshotIn(line);
      const mended = !snapshot && dropped.size > 0 ? mend(line, dropped) : undefined;
      if (snapshot || mended) {
        if (from > whole) kept.push(bytes.subarray(whole, from));
        if (mended) kept.push(mended);
        whole = to;
      }
      if (snapshot) {
        count++;
        const parent = textOf(snapshot.parentUuid) ?? null;
        const uuid = textOf(snapshot.uuid);
        if (uuid) dropped.set(uuid, parent === null ? null : (dropped.get(parent) ?? parent));
      }
      from = to;
    }
    if (count === 0) return 0;
    kept.push(bytes.subarray(whole));
    await replace(file, kept, bytes.length);
    return count;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return 0;
    throw error;
  }
}

function mend(line: Buffer, dropped: ReadonlyMap<string, string | null>): Buffer | undefined {
  const head = line.toString("latin1", 0, HEAD);
  const linked = [...head.matchAll(UUID)].some(([, id]) => dropped.has(id!));
  if (!linked && !head.includes('"compact_boundary"')) return undefined;
  const record = parseJson(line.toString("utf8"));
  if (!isRecord(record)) return undefined;
  const { message, ...links } = record;
  const mended = relink(links, dropped) as Json;
  // The message stays word for word, and all fields in their order.
  const ordered = Object.fromEntries(
    Object.keys(record).map((key) => [key, key === "message" ? message : mended[key]]),
  );
  return Buffer.from(`${JSON.stringify(ordered)}\n`);
}

/** Replaces the file by a rename, with its old rights. `size` is its length when it was read. */
async function replace(file: string, parts: Buffer[], size: number) {
  const next = `${file}.tmp`;
  await rm(next, { force: true });
  const handle = await open(next, "w", 0o600);
  try {
    for (const part of parts) await handle.writeFile(part);
    const now = await stat(file);
    // Somebody may have gone on with the conversation in a terminal of their own.
    if (now.size !== size) throw new Error("The conversation went on while it was read.");
    await chmod(next, now.mode & 0o777);
    await rename(next, file);
  } catch (error) {
    await rm(next, { force: true });
    throw error;
  } finally {
    await handle.close();
  }
}
