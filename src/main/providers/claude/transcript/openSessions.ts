// Which conversations are open: the program notes that for each of its processes, whoever started them.
import { basename, dirname, join } from "node:path";
import { MINUTE } from "../../../../shared/times";
import { allProcesses, secondsIn } from "../../../base/allProcesses";
import { readPlainFile } from "../../../base/files";
import type { OpenSession } from "../../provider";
import { parseJson, recordOf, textOf } from "../json";
import { listNames, projectsDir } from "./places";

const NOTE = ".json";
/** One that ended stays listed as "Z" until its parent has heard of it; one that is ending has its name in brackets. */
const PROGRAM = /^ *(\d+) +[^Z\s]\S* +([\d:-]+) +(?![[( ])(.*claude.*)/gim;

async function noteIn(path: string) {
  const { sessionId, startedAt } = recordOf(parseJson((await readPlainFile(path)) ?? ""));
  return { pid: basename(path, NOTE), sessionId: textOf(sessionId), startedAt };
}

/** Those of the program's own login, and of the ones in `configDirs`; or just the programs in that one conversation. */
export async function openSessions(configDirs: readonly string[] = [], only?: string): Promise<OpenSession[]> {
  const folders = new Set([undefined, ...configDirs].map((dir) => join(dirname(projectsDir(dir)), "sessions")));
  const files = [...folders].flatMap((folder) =>
    listNames(folder).flatMap((name) => (name.endsWith(NOTE) ? [join(folder, name)] : [])),
  );
  const notes = (await Promise.all(files.map(noteIn))).filter(({ sessionId }) => !only || sessionId === only);
  if (!notes.length) return [];
  const rows = (await allProcesses("pid", "stat", "etime", "command")).matchAll(PROGRAM);
  const programs = new Map(
    [...rows].map(([, pid, age, command]) => [pid, { start: Date.now() - secondsIn(age!) * 1000, command: command! }]),
  );
  return notes.flatMap(({ pid, sessionId, startedAt }) => {
    const program = programs.get(pid);
    // One that was killed leaves its note, and its number goes to a later program.
    const isLeft = !program || Number(startedAt ?? program.start) <= program.start - MINUTE;
    return isLeft || !sessionId ? [] : [{ sessionId, command: program.command }];
  });
}
