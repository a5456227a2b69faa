import { type ChildProcess, spawn } from "node:child_process";

/**
 * Ends a program that outlives this process, with all that it started; it has to lead a group of its own. A shell hears
 * of our end, however that comes, from its own pipe.
 */
export function endWithUs(child: ChildProcess, graceMs = 0): void {
  if (!child.pid || process.platform === "win32") return;
  const script = `read _; sleep ${graceMs / 1_000}; kill -s KILL -- -${child.pid}`;
  const keeper = spawn("/bin/sh", ["-c", script], { stdio: ["pipe", "ignore", "ignore"], detached: true });
  keeper.on("error", (error) => console.error(`watching over ${child.spawnfile}:`, error));
  child.once("exit", () => keeper.kill("SIGKILL"));
}
