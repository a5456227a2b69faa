// The processes under an agent's program: the commands it left running.
import type { AgentProc } from "../../../shared/agents";
import { baseName } from "../../../shared/paths";
import { SHELLS } from "../../../shared/shellWord";
import { allProcesses } from "../../base/allProcesses";
import { shared } from "../../base/once";

/** Younger ones are still starting, or a hook. */
const SETTLED_SEC = 3;
const LIST_FRESH_MS = 2_000;

interface Row extends AgentProc {
  parent: number;
}

function parseRow(line: string): Row | undefined {
  const [, pid, parent, age, command] = /^\s*(\d+)\s+(\d+)\s+([\d:-]+)\s+(.*)$/.exec(line) ?? [];
  return pid ? { pid: Number(pid), parent: Number(parent), age: seconds(age!), command: command!.trim() } : undefined;
}

/** Reads "days-hours:minutes:seconds", where the first fields may be missing. */
function seconds(elapsed: string): number {
  const [clock, days] = elapsed.split("-").reverse();
  return clock!.split(":").reduce((sum, field) => sum * 60 + Number(field), 0) + Number(days ?? 0) * 86_400;
}

function isShell(command: string): boolean {
  return SHELLS.has(baseName(command.split(/\s/, 1)[0]!));
}

/**
 * The commands under a program, in the output of `ps`. What it started without a shell is its own (its tool servers) and
 * stays out, with all below it.
 */
export function descendants(output: string, root: number): AgentProc[] {
  const rows = output.split("\n").flatMap((line) => parseRow(line) ?? []);
  const taken = new Map<number, Row>();
  for (let before = -1; before !== taken.size; ) {
    before = taken.size;
    for (const row of rows) {
      if (taken.has(row.pid)) continue;
      if (row.parent === root ? isShell(row.command) : taken.has(row.parent)) taken.set(row.pid, row);
    }
  }
  const settled = [...taken.values()].filter(({ age }) => age >= SETTLED_SEC);
  // The command stands for the shell it runs in.
  const standsBack = ({ pid, parent }: Row) => parent === root && settled.some((child) => child.parent === pid);
  return settled.filter((row) => !standsBack(row)).map(({ pid, command, age }) => ({ pid, command, age }));
}

const listAll = () => allProcesses("pid", "ppid", "etime", "command");

export interface Processes {
  /** The commands running under a program; `fresh` asks the system anew. */
  list(root: number, fresh?: boolean): Promise<AgentProc[]>;
  /** Ends one of them; false when it isn't one, or not any more. */
  stop(root: number, pid: number): Promise<boolean>;
}

/** One look at the system's processes serves all who ask within two seconds. */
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
