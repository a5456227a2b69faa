import { type ChildProcess, spawn } from "node:child_process";
import type { Writable } from "node:stream";

/**
 * Stands before a shell's command that must not outlive us, also when we end right as it starts: it begins with
 * `letBegin`. The shell's fourth stream has to be a pipe.
 */
export const ONCE_KEPT = process.platform === "win32" ? "" : "read _ <&3 || exit; exec 3<&-; ";
export function letBegin(shell: ChildProcess): void {
  const gate = shell.stdio[3] as Writable;
  gate.on("error", () => {});
  gate.end("\n");
}

/**
 * Starts a program that ends with this process, with all that it started; it has to lead a group of its own. A shell
 * hears of our end, however that comes, from its own pipe. It runs first: we may end right after the program's start.
 * `onKept` is called once it knows of the program.
 */
export function endsWithUs<Child extends ChildProcess>(
  start: () => Child,
  graceMs = 0,
  onKept?: (child: Child) => void,
): Child {
  if (process.platform === "win32") return start();
  const script = `read id && { read _; sleep ${graceMs / 1_000}; kill -s KILL -- "-$id"; }`;
  const keeper = spawn("/bin/sh", ["-c", script], { stdio: ["pipe", "ignore", "ignore"], detached: true });
  for (const part of [keeper, keeper.stdin]) part.on("error", (error) => console.error("watching a program:", error));
  const end = () => keeper.kill("SIGKILL");
  try {
    const child = start();
    if (child.pid) keeper.stdin.write(`${child.pid}\n`, () => onKept?.(child));
    else end();
    child.once("exit", end);
    return child;
  } catch (error) {
    end();
    throw error;
  }
}
