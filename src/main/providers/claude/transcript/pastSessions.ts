// The sessions of a project, and which of them a rewind began.
import { closeSync, existsSync, openSync, type Stats, statSync } from "node:fs";
import { open, realpath, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import type { PastSession } from "../../../../shared/chat";
import { parseAgentMail } from "../../../../shared/mail";
import { unwrapPasted } from "../../../../shared/pasted";
import { parseSubagentPrompt } from "../../../../shared/subagents";
import { oneLine } from "../../../../shared/words";
import { realFolder } from "../../../base/folders";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import { parseJson, recordOf, textOf } from "../json";
import { textsOf } from "./parse";
import { listNames, projectSlug, projectsDir } from "./places";

const HEAD_BYTES = 256 * 1024;
const TITLE_LEN = 160;
const BATCH = 8;
const LIMIT = 40;
const END = ".jsonl";

/** The first words that were typed into a session; undefined when its beginning holds none. A subagent's has no title. */
function titleOf(head: string): string | undefined {
  for (const line of head.split("\n")) {
    const record = recordOf(parseJson(line));
    if (record.type !== "user" || record.isMeta === true || record.isCompactSummary === true) continue;
    const text = textsOf(recordOf(record.message).content).join(" ");
    const words = unwrapPasted(text).trim();
    const asked = parseAgentMail(words)?.body ?? words;
    // The person never talked with a subagent, and there may be more of those than of all others.
    if (parseSubagentPrompt(asked) !== undefined) return "";
    const title = oneLine(asked);
    if (title && !title.startsWith("<")) return title.slice(0, TITLE_LEN);
  }
  return undefined;
}

async function headOf(file: string, length: number): Promise<string> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, 0);
    return buffer.toString("utf8", 0, bytesRead);
  } finally {
    await handle.close();
  }
}

/** Most sessions have their title near the start, and there may be thousands of them. */
async function readTitle(file: string): Promise<string> {
  return titleOf(await headOf(file, HEAD_BYTES / 16)) ?? titleOf(await headOf(file, HEAD_BYTES)) ?? "";
}

const sessionFiles = (folder: string, onUnreadable?: (error: unknown) => void) =>
  listNames(folder, onUnreadable).filter((name) => name.endsWith(END));

/** The newest of these sessions that hold something typed. */
async function listSessions(files: string[], limit: number): Promise<PastSession[]> {
  const looked = await Promise.all(
    files.map((file) =>
      stat(file).then(
        ({ mtimeMs, size }) => [{ file, id: basename(file, END), updated: Math.round(mtimeMs), bytes: size }],
        () => [],
      ),
    ),
  );
  const newest = looked.flat().sort((a, b) => b.updated - a.updated);
  const found = new Map<string, PastSession>();
  for (let next = 0; next < newest.length && found.size < limit; next += BATCH) {
    const batch = newest.slice(next, next + BATCH);
    const titles = await Promise.all(batch.map(({ file }) => readTitle(file).catch(() => "")));
    for (const [place, { id, updated, bytes }] of batch.entries()) {
      const title = titles[place]!;
      // A link to a session that lies in another folder names the same one.
      if (title && found.size < limit && !found.has(id)) found.set(id, { id, title, updated, bytes });
    }
  }
  return [...found.values()];
}

/** The newest sessions of a project and its worktrees, or all of them. Fails where none could be read. */
export async function history(
  folder: string,
  worktreeRoot: string,
  configDirs: readonly string[] = [],
  all = false,
): Promise<PastSession[]> {
  const own = projectSlug(await realpath(folder));
  const worktrees = `${projectSlug(realFolder(worktreeRoot))}-`;
  const logins = new Set([undefined, ...configDirs].map((configDir) => projectsDir(configDir)));
  const troubles: unknown[] = [];
  const note = (error: unknown) => void troubles.push(error);
  const folders = [...logins].flatMap((projects) =>
    listNames(projects, note)
      .filter((name) => name === own || name.startsWith(worktrees))
      .map((name) => join(projects, name)),
  );
  const files = folders.flatMap((folder) => sessionFiles(folder, note).map((name) => join(folder, name)));
  if (!files.length && troubles.length) throw troubles[0];
  return listSessions(files, all ? Infinity : LIMIT);
}

export function holds(sessionId: string, configDir?: string): boolean {
  const projects = projectsDir(configDir);
  return listNames(projects).some((folder) => existsSync(join(projects, folder, `${sessionId}${END}`)));
}

/** The field's value in the newest line that has it. */
export function newestIn(file: string, field: "gitBranch" | "permissionMode"): string | undefined {
  let handle: number;
  try {
    handle = openSync(file, "r");
  } catch {
    return undefined;
  }
  try {
    for (const lines of linesBefore(handle, endOfLines(handle))) {
      const named = lines.findLast(({ text }) => text.includes(`"${field}"`));
      if (named) return textOf(recordOf(parseJson(named.text))[field]) || undefined;
    }
    return undefined;
  } finally {
    closeSync(handle);
  }
}

const firstId = (head: string) => head.match(/"uuid":"[\w-]+"/)?.[0];

/**
 * The newest session in these folders that began since then as a fork of that conversation, except for those in
 * `taken`. A fork keeps the ids of the earlier lines, which tells it from other new sessions.
 */
export async function forkOf(
  file: string,
  folders: string[],
  sinceMs: number,
  sessionsOfOthers: ReadonlySet<string>,
): Promise<string | null> {
  const begun = folders.flatMap((folder) => {
    const names = sessionFiles(folder).filter((name) => !sessionsOfOthers.has(basename(name, END)));
    return names.map((name) => join(folder, name)).map((path) => ({ path, at: begunAt(path) }));
  });
  const newest = begun.filter(({ at }) => at >= sinceMs).sort((a, b) => b.at - a.at);
  const beginning = (path: string) => headOf(path, HEAD_BYTES).then(firstId, () => undefined);
  const id = newest.length ? await beginning(file) : undefined;
  for (const { path } of newest) if (id && (await beginning(path)) === id) return basename(path, END);
  return null;
}

function begunAt(file: string): number {
  let stats: Stats;
  try {
    stats = statSync(file);
  } catch {
    return 0;
  }
  // Zero where the file system doesn't keep that time: then no fork is found.
  return stats.birthtimeMs;
}
