// Whose a server on this computer is: agents that work on copies of one project print the same address.
import { readlink } from "node:fs/promises";
import { allProcesses } from "../base/allProcesses";
import { isInside, realFolder } from "../base/folders";
import { run } from "../base/run";

const ASK_MS = 3_000;
const MAX_BYTES = 8_000_000;

interface Program {
  agentId: string;
  /** Its program's process, while it runs. */
  pid?: number;
  /** Where it works. */
  folder: string;
}

export interface Listener {
  pid: number;
  /** The processes above it, the nearest first. */
  above: number[];
  folder?: string;
}

const ask = (program: string, ...args: string[]) =>
  run(program, args, { timeoutMs: ASK_MS, maxBytes: MAX_BYTES, okCodes: [0, 1] }).then(
    ({ stdout }) => stdout,
    () => "",
  );

async function listenerPids(port: number): Promise<number[]> {
  const listed = await ask("lsof", "-nP", `-iTCP:${port}`, "-sTCP:LISTEN", "-Fp");
  const pids = [...listed.matchAll(/^p(\d+)$/gm)];
  const found = pids.length ? pids : [...(await ask("ss", "-Hltnp", `sport = :${port}`)).matchAll(/pid=(\d+)/g)];
  return [...new Set(found.map(([, digits]) => Number(digits)))];
}

async function folderOf(pid: number): Promise<string | undefined> {
  if (process.platform === "linux") return readlink(`/proc/${pid}/cwd`).catch(() => undefined);
  return /^n(.+)$/m.exec(await ask("lsof", "-a", "-p", `${pid}`, "-d", "cwd", "-Fn"))?.[1];
}

/** Who answers at a port; nobody where the system doesn't tell. */
export async function listenersAt(port: number): Promise<Listener[]> {
  const pids = await listenerPids(port);
  if (!pids.length) return [];
  const parents = new Map(
    [...(await allProcesses("pid", "ppid")).matchAll(/^\s*(\d+)\s+(\d+)\s*$/gm)].map(([, pid, parent]) => [
      Number(pid),
      Number(parent),
    ]),
  );
  return Promise.all(
    pids.map(async (pid) => {
      const above: number[] = [];
      for (let up = parents.get(pid); up && !above.includes(up); up = parents.get(up)) above.push(up);
      return { pid, above, folder: await folderOf(pid) };
    }),
  );
}

/** Whether the agent may be offered it: not what runs under another agent, nor the app's own servers. */
export function isFor(agentId: string, listeners: readonly Listener[], programs: readonly Program[], app: number) {
  return listeners.every(({ pid, above, folder }) => {
    if (pid === app) return false;
    const over = above.map((up) => programs.find((program) => program.pid === up)).find((program) => program);
    if (over) return over.agentId === agentId;
    if (!folder) return true;
    // It outlived the command that started it: the folder tells, the innermost one.
    const around = programs
      .map((program) => ({ ...program, folder: realFolder(program.folder) }))
      .filter((program) => isInside(program.folder, folder));
    const innermost = Math.max(...around.map((program) => program.folder.length));
    const owners = around.filter((program) => program.folder.length === innermost);
    return !owners.length || owners.some((program) => program.agentId === agentId);
  });
}
