// The processes under an agent's program: the commands it left running.
import type { AgentProc } from "../../../shared/agents";
import { baseName } from "../../../shared/paths";
import { SHELLS } from "../../../shared/shellWord";
import { allProcesses, secondsIn } from "../../base/allProcesses";
import { shared } from "../../base/once";

/** Younger processes are still starting, or are hooks. */
const SETTLED_SEC = 3;
const LIST_FRESH_MS = 2_000;

interface Row extends AgentProc {
  parent: number;
}

function parseRow(line: string): Row | undefined {
  const [, pid, parent, age, command] = /^\s*(\d+)\s+(\d+)\s+([\d:-]+)\s+(.*)$/.exec(line) ?? [];
  return pid ? { pid: Number(pid), parent: Number(parent), age: secondsIn(age!), command: command!.trim() } : undefined;
}

function isShell(command: string): boolean {
  return SHELLS.has(baseName(command.split(/\s/, 1)[0]!));
}

/**
 * The commands under a program, in the output of `ps`. Processes that it started without a shell, such as its tool
 * servers, are left out with all below them.
 */
export function descendants(output: string, root: number): AgentProc[] {
  const rows = output.split("\n").flatMap((line) => parseRow(line) ?? []);
  const found = new Map<number, Row>();
  for (let before = -1; before !== found.size; ) {
    before = found.size;
    for (const row of rows) {
      if (found.has(row.pid)) continue;
      if (row.parent === root ? isShell(row.command) : found.has(row.parent)) found.set(row.pid, row);
    }
  }
  const settled = [...found.values()].filter(({ age }) => age >= SETTLED_SEC);
  // The command stands for the shell it runs in.
  const standsBack = ({ pid, parent }: Row) => parent === root && settled.some((child) => child.parent === pid);
  return settled.filter((row) => !standsBack(row)).map(({ pid, command, age }) => ({ pid, command, age }));
}

const listAll = () => allProcesses("pid", "ppid", "etime", "command");

export interface Processes {
  /** The commands running under a program; `fresh` asks the system anew. */
  list(root: number, fresh?: boolean): Promise<AgentProc[]>;
  /** Ends such a command; false when the process is none, or not any more. */
  stop(root: number, pid: number): Promise<boolean>;
}

/** One list of the system's processes serves all who ask within two seconds. */
export function createProcesses(
  look: () => Promise<string> = listAll,
  kill: (pid: number) => void = (pid) => process.kill(pid, "SIGTERM"),
): Processes {
  const looks = shared<string>(LIST_FRESH_MS);
  const list = async (root: number, fresh = false) => descendants(await (fresh ? look() : looks.get("ps", look)), root);
  return {
    list,
    async stop(root, pid) {
      if (!(await list(root, true)).some((proc) => proc.pid === pid)) return false;
      try {
        kill(pid);
      } catch {
        return false;
      }
      looks.clear();
      return true;
    },
  };
}
