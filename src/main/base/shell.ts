import { existsSync } from "node:fs";
import { userInfo } from "node:os";

/** The person's login shell. What didn't start from a shell may not be told of it; the system knows it then. */
export function loginShell(env: NodeJS.ProcessEnv = process.env): string {
  return env.SHELL || systemsShell() || (existsSync("/bin/zsh") ? "/bin/zsh" : "/bin/sh");
}

function systemsShell(): string | null {
  try {
    return userInfo().shell;
  } catch {
    // Containers may run as somebody whom the system doesn't list.
    return null;
  }
}
