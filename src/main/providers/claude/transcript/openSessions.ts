// Which conversations are open: the program notes that for each of its processes, whoever started them.
import { basename, dirname, join } from "node:path";
import { MINUTE } from "../../../../shared/times";
import { allProcesses, secondsIn } from "../../../base/allProcesses";
import { readPlainFile } from "../../../base/files";
import { parseJson, recordOf, textOf } from "../json";
import { listNames, projectsDir } from "./places";

const NOTE = ".json";

/** Those of the program's own login, and of the ones in `configDirs`. */
export async function openSessions(configDirs: readonly string[] = []): Promise<ReadonlySet<string>> {
  const folders = new Set([undefined, ...configDirs].map((dir) => join(dirname(projectsDir(dir)), "sessions")));
  const notes = [...folders].flatMap((folder) =>
    listNames(folder).flatMap((name) => (name.endsWith(NOTE) ? [join(folder, name)] : [])),
  );
  if (!notes.length) return new Set();
  const rows = (await allProcesses("pid", "etime", "command")).matchAll(/^ *(\d+) +([\d:-]+) .*claude/gim);
  const starts = new Map([...rows].map(([, pid, age]) => [pid, Date.now() - secondsIn(age!) * 1000]));
  const sessions = notes.map(async (note) => {
    const start = starts.get(basename(note, NOTE));
    if (start === undefined) return [];
    const { sessionId, startedAt = start } = recordOf(parseJson((await readPlainFile(note)) ?? ""));
    // One that was killed leaves its note, and its number goes to a later program.
    return Number(startedAt) > start - MINUTE ? (textOf(sessionId) ?? []) : [];
  });
  return new Set((await Promise.all(sessions)).flat());
}
