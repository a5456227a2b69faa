import { type ChildProcess, spawn } from "node:child_process";

/**
 * Starts a program that ends with this process, with all that it started; it has to lead a group of its own. A shell
 * hears of our end, however that comes, from its own pipe. It runs first: we may end right after the program's start.
 */
export function endsWithUs<Child extends ChildProcess>(start: () => Child, graceMs = 0): Child {
  if (process.platform === "win32") return start();
  const script = `read id && { read _; sleep ${graceMs / 1_000}; kill -s KILL -- "-$id"; }`;
  const keeper = spawn("/bin/sh", ["-c", script], { stdio: ["pipe", "ignore", "ignore"], detached: true });
  for (const part of [keeper, keeper.stdin]) part.on("error", (error) => console.error("watching a program:", error));
  const end = () => keeper.kill("SIGKILL");
  try {
    const child = start();
    if (child.pid) keeper.stdin.write(`${child.pid}\n`);
    else end();
    child.once("exit", end);
    return child;
  } catch (error) {
    end();
    throw error;
  }
}
