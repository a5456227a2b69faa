// Which conversations are open: the program notes that for each of its processes, whoever started them.
import { basename, dirname, join } from "node:path";
import { allProcesses } from "../../../base/allProcesses";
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
  // One that was killed leaves its note, and its number goes to another program.
  const running = new Set((await allProcesses("pid", "command")).match(/^ *\d+(?=.*claude)/gim)?.map(Number));
  const texts = await Promise.all(
    notes.filter((note) => running.has(Number(basename(note, NOTE)))).map((note) => readPlainFile(note)),
  );
  return new Set(texts.flatMap((text) => textOf(recordOf(parseJson(text ?? "")).sessionId) ?? []));
}
